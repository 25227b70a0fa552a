import { expect, it } from 'vitest'
import { classifyHealthSyncFailure } from './health-sync-failure'

it.each([
  [new Error('Permission denied, no data'), 'permission_required'],
  ['Телефон пока не отдал данные сна', 'no_data'],
  [new Error('Сервер не ответил вовремя.'), 'failed'],
  [undefined, 'failed'],
])('%s means %s', (error, failure) => {
  expect(classifyHealthSyncFailure(error)).toBe(failure)
})
