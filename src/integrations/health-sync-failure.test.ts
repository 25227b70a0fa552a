/*
 * Checks that errors, plain texts and a missing error are each sorted into the right kind of
 * failure.
 */
import { expect, it } from 'vitest'
import { classifyHealthSyncFailure } from './health-sync-failure'
import { PluginTimeout } from './plugin-call'

// The first text fits both word lists; permission wins because its list is searched first.
it.each([
  [new Error('Permission denied, no data'), 'permission_required'],
  ['Телефон пока не отдал данные сна', 'no_data'],
  [new Error('Сервер не ответил вовремя.'), 'failed'],
  [new PluginTimeout('Нет ответа. Проверьте разрешения.'), 'failed'],
  [undefined, 'failed'],
])('classifies %s as %s', (error, failure) => {
  expect(classifyHealthSyncFailure(error)).toBe(failure)
})
