/*
 * Checks the messages an athlete sees when a source is empty or has failed, against literal
 * Russian text. The first two tests build a summary with `makeSummary`, pass it on with `null`
 * workouts and expect an error; the last one calls the formatter directly. `toThrow` with a string
 * accepts any message that contains it, while `toBe` needs the whole text to match.
 */
import { expect, it } from 'vitest'
import { makeSummary } from '../../../../tests/records'
import type { RawHealthPayload } from '../../../types/device-health'
import { assertAutoDeviceHealthPayloadHasData, formatAutoDeviceHealthSyncError } from './health-sync-errors'

const nothing = 'не передал сон, пульс, тренировки или шаги за выбранный день.'

// The second row stores its flag as the text 'TRUE', which must count as set. The third has the
// bridge flag as well, but a Huawei origin rules out the Huawei message.
it.each<[RawHealthPayload | null, string]>([
  [null, `Health Connect ${nothing} Сейчас видны источники: нет записей.`],
  [
    { hasHuaweiBridge: 'TRUE', allDataOrigins: 'Часы' },
    'Health Connect доступен, но Health Sync ещё не записал Huawei-данные за выбранный день. Сейчас видны источники: Часы. Запустите Huawei Health и Health Sync, затем повторите синхронизацию KALDRIN QEV.',
  ],
  [
    { hasHuaweiBridge: true, hasHuaweiHealthOrigin: true, knownHealthSourceOrigins: 'Часы' },
    'Health Connect доступен, но поддержанные источники (Часы) не передали сон, пульс, тренировки или шаги за выбранный день.',
  ],
])('explains why Health Connect with %j has no data', (rawPayload, message) => {
  // Wrapped in a function because `toThrow` has to make the call itself to catch the error.
  const check = () =>
    assertAutoDeviceHealthPayloadHasData('health-connect', makeSummary({ rawPayload }), null)
  expect(check).toThrow(message)
})

it('names the watch that has no data', () => {
  const check = (sourceDevice: string) => () =>
    assertAutoDeviceHealthPayloadHasData('direct-watch', makeSummary({ sourceDevice }), null)
  // Spaces around the name are trimmed. A name of spaces only counts as missing and gives the
  // general wording.
  expect(check(' Band ')).toThrow(`Band подключились, но ${nothing}`)
  expect(check(' ')).toThrow(`Прямой канал часов подключился, но ${nothing}`)
})

it('names every source that failed', () => {
  expect(formatAutoDeviceHealthSyncError([])).toBe('Данные часов недоступны.')
  // The empty error message in the second failure must be replaced by the fallback text.
  expect(
    formatAutoDeviceHealthSyncError([
      { error: new Error('часы заняты'), source: 'direct-watch' },
      { error: new Error(''), source: 'health-connect' },
    ]),
  ).toBe(
    'Не удалось автоматически синхронизировать часы. прямые часы: часы заняты · Health Connect: источник недоступен',
  )
})
