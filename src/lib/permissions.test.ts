/*
 * Checks the translation of server messages and the role rules for writes. The two are linked:
 * isPermanentPermissionError translates a message before comparing it with the refusals of its
 * kind, so a changed translation can also change which writes count as refused for good.
 */
import { expect, test } from 'vitest'
import {
  canSubmitSyncAction,
  getSyncActionRestrictionMessage,
  isPermanentPermissionError,
} from './permissions'
import {
  ATHLETE_EXECUTION_REQUIRED_MESSAGE,
  COACH_EXECUTION_READ_ONLY_MESSAGE,
  translateApiErrorMessage,
} from './server-messages'

// Letter case matters: the capitalised credentials message is about the login, the lower-case one
// about the fields. 'constructor' is a name that plain objects inherit, and it must get the
// general text like other unknown messages.
test.each([
  [' Invalid credentials ', 'Неверный логин или пароль.'],
  ['invalid credentials', 'Проверьте заполненные поля.'],
  ['Session expired or invalid', 'Сессия истекла. Войдите снова.'],
  ['Only canteen accounts can do this', 'Недостаточно прав для этого действия.'],
  ['Only on weekdays', 'Ошибка сервера. Повторите действие позже.'],
  ['A name is required.', 'Проверьте заполненные поля.'],
  ['Plan not found', 'Данные не найдены.'],
  ['Invalidated', 'Ошибка сервера. Повторите действие позже.'],
  ['Bad gateway', 'Ошибка сервера. Повторите действие позже.'],
  ['constructor', 'Ошибка сервера. Повторите действие позже.'],
  ['Ошибка API 503', 'Ошибка API 503'],
  ['404', '404'],
])('shows the server message %j as %j', (message, text) => {
  expect(translateApiErrorMessage(message)).toBe(text)
  // Translating a translated text must change nothing, since a message can arrive here already
  // translated, as in the last check below.
  expect(translateApiErrorMessage(text)).toBe(text)
})

test('allows a kind of write only for the roles to which it belongs', () => {
  const roles = ['athlete', 'coach', 'admin', 'canteen', null]
  const rolesFor = (kind: string) => roles.filter(role => canSubmitSyncAction(role, kind))
  expect(rolesFor('device-workouts')).toEqual(['athlete'])
  expect(rolesFor('coach-diary')).toEqual(['coach', 'admin'])
  expect(rolesFor('a kind of a later version')).toEqual([])

  expect(getSyncActionRestrictionMessage('coach', 'execution')).toBe(COACH_EXECUTION_READ_ONLY_MESSAGE)
  // The canteen role has no refusal of its own for this kind, so it gets the general one.
  expect(getSyncActionRestrictionMessage('canteen', 'execution')).toBe(ATHLETE_EXECUTION_REQUIRED_MESSAGE)
})

test('a refusal because of the role is permanent only for its own kind of write', () => {
  const refusal = 'Only athlete accounts can sync device health data'
  expect(isPermanentPermissionError('device-workouts', refusal)).toBe(true)
  expect(isPermanentPermissionError('coach-diary', refusal)).toBe(false)
  expect(isPermanentPermissionError('execution', COACH_EXECUTION_READ_ONLY_MESSAGE)).toBe(true)
})
