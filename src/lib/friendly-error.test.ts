/*
 * Checks the text shown for five values: a null status counts as no reply and hides the technical
 * message, while an empty 502 message falls back to the unknown text.
 */
import { expect, it } from 'vitest'
import { MobileApiError } from '../api/request'
import { toFriendlyError } from './friendly-error'

it.each([
  ['no error', 'Неизвестная ошибка'],
  [new Error(' '), 'Неизвестная ошибка'],
  [new Error('Часы заняты.'), 'Часы заняты.'],
  [new MobileApiError('', 502), 'Неизвестная ошибка'],
  [
    new MobileApiError('Failed to fetch', null),
    'Нет соединения с сервером. Можно работать с сохранёнными данными.',
  ],
])('shows the error "%s" as "%s"', (error, text) => {
  expect(toFriendlyError(error)).toBe(text)
})
