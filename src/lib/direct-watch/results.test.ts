/*
 * Checks which text and status the athlete gets for each outcome of a device read. The main table
 * passes a payload, a list of file requests and optional earlier knowledge to the diagnostic,
 * whose checks run in a fixed order, so several rows exist to show which check wins. The remaining
 * tests cover the summary of a day, the message about time and weather, and the recognition of a
 * read that is already running.
 */
import { expect, it } from 'vitest'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import type { DirectWatchActivityFileProbeRequest } from './result-records'
import {
  buildDirectWatchActivitySyncDiagnostic,
  formatDirectWatchDailySyncResultMessage,
  formatDirectWatchServiceSyncMessage,
  isDirectWatchSyncAlreadyRunningMessage,
} from './results'

type Request = DirectWatchActivityFileProbeRequest

/**
 * Index 0 becomes the daily file and index 1 the workout file, matching the `type` values that the
 * diagnostic compares.
 */
const [DAILY, WORKOUT]: Request[] = [0, 1].map(type => ({ activityFile: { type }, status: 'complete' }))
/**
 * Has no `status`, which doesn't count as damage, so the rows that use it reach the comparison of
 * dates.
 */
const LAST_EVENING: Request = { activityFile: { timestamp: '2025-03-04T17:30:00Z', type: 1 } }

/**
 * The metrics must be null and not just absent, because a metric counts as present if it is `!==
 * null`. A row adds one by passing an object, such as `{ sleep: {} }`.
 */
function makePayload(workoutCount: number, summary: object = {}): DirectWatchDailySyncPayload {
  const nothing = { heartRate: null, oxygenSaturation: null, sleep: null }
  return {
    ackFileIds: [],
    summary: { ...nothing, ...summary },
    workouts: { workouts: Array(workoutCount).fill({}) },
  } as unknown as DirectWatchDailySyncPayload
}

// The order of the checks explains the less obvious rows. Two workouts together with the error
// "Нет связи" give "ok", because an error decides only without a payload. Two workouts together
// with a wrong checksum give "warning", because damage is checked before workouts. A known count
// of 0 means that the day was read before, while a missing count means that nothing is known about
// it.
it.each<
  [
    condition: string,
    status: string,
    message: string,
    payload: DirectWatchDailySyncPayload | null,
    requests: (Request | undefined)[],
    more?: { error?: unknown; knownWorkoutCount?: number },
  ]
>([
  [
    'the device read failed',
    'error',
    'Синхронизация не завершилась: Нет связи',
    null,
    [],
    { error: new Error('Нет связи') },
  ],
  [
    'files were read but the day could not be built',
    'error',
    'Часы отдали данные, но день не собрался: Нет сна',
    null,
    [DAILY],
    { error: 'Нет сна' },
  ],
  [
    'there are workouts in spite of an error',
    'ok',
    'Тренировки получены: 2.',
    makePayload(2),
    [DAILY, WORKOUT],
    { error: 'Нет связи' },
  ],
  [
    'a file has a wrong checksum',
    'warning',
    'часть данных не прочиталась',
    makePayload(2),
    [WORKOUT, { ...WORKOUT, crcValid: false }],
  ],
  [
    'a file was not downloaded completely',
    'warning',
    'часть данных не прочиталась',
    makePayload(2),
    [{ type: 1, status: 'timeout' }],
  ],
  [
    'a workout file could not be parsed',
    'warning',
    'её формат ещё не распознан',
    makePayload(0),
    [{ ...WORKOUT, parsed: false }],
  ],
  [
    'no workout was built from a workout file',
    'warning',
    'она не сохранилась',
    makePayload(0),
    [{ type: 1 }],
    { knownWorkoutCount: 1 },
  ],
  [
    'the only workout file is from the day before',
    'warning',
    'тренировок за выбранный день нет',
    makePayload(0, { entryDate: '2025-03-05' }),
    [LAST_EVENING, DAILY],
  ],
  [
    'the day is known and the only file is from the day before',
    'warning',
    'Дневные данные проверены, новых файлов нет.',
    null,
    [LAST_EVENING],
    { knownWorkoutCount: 0 },
  ],
  [
    'there are day files but no workouts',
    'warning',
    'тренировок за выбранный день нет',
    makePayload(0),
    [DAILY],
    { knownWorkoutCount: 0 },
  ],
  [
    'there is sleep data but no workouts',
    'warning',
    'тренировок за выбранный день нет',
    makePayload(0, { sleep: {} }),
    [],
  ],
  [
    'the only workout was read before',
    'ok',
    'Тренировки получены: 1.',
    makePayload(0),
    [DAILY],
    { knownWorkoutCount: 1 },
  ],
  ['the watch has no data of an unknown day', 'warning', 'данных за выбранный день не пришло', null, []],
  [
    'the watch has no new data of a known day',
    'warning',
    'Дневные данные проверены, новых файлов нет.',
    null,
    [],
    { knownWorkoutCount: 0 },
  ],
])('if %s, returns the status "%s" with the message "%s"', (...row) => {
  // The first element only names the test. Without a sixth element, `knownWorkoutCount` is
  // undefined, so the default null of the tested function applies.
  const [, status, message, payload, requests, { error, knownWorkoutCount } = {}] = row
  // The fixed `syncedAt` keeps the diagnostic from using the current time, which the test couldn't
  // predict.
  const probe = { activityFileProbeRequests: requests as Request[], syncedAt: '2025-03-05T08:00:00Z' }
  expect(buildDirectWatchActivitySyncDiagnostic(payload, probe, error, knownWorkoutCount)).toMatchObject({
    message: expect.stringContaining(message),
    status,
    fileCount: requests.length,
    syncedAt: '2025-03-05T08:00:00Z',
  })
})

it('lists the metrics and workouts of a day', () => {
  const stress = [{ metric: 'stress' }]
  // SpO2 stays null and must be missing from the text. Stress has no field of its own and is found
  // through the samples.
  const day = makePayload(1, { heartRate: {}, sleep: {}, samples: stress })
  expect(formatDirectWatchDailySyncResultMessage(day)).toBe(
    'Данные часов обновлены. Показатели: пульс, сон, стресс. 1 тренировка',
  )
  // The payload has no workouts, so the last sentence comes from the diagnostic, which uses the
  // known count of 2.
  expect(formatDirectWatchDailySyncResultMessage(makePayload(0), null, 2)).toBe(
    'Данные часов обновлены. Показатели сохранены. Тренировки получены: 2.',
  )
})

// The third row has an error that already ends with a full stop, which must not be doubled. The
// last row has no `bridgeUntil`, so words replace the time.
it.each([
  [{ sentTime: true }, 'Геолокация телефона', null, 'Погода обновлена по геолокации телефона.'],
  [{ sentTime: true }, 'Минск', null, 'Погода обновлена для Минск.'],
  [{ sentTime: true }, 'Минск', 'нет ответа.', 'Погода не обновилась: нет ответа.'],
  [
    { sentTime: true, keptBluetoothBridge: true },
    null,
    null,
    'Сервис активен до окончания окна синхронизации.',
  ],
])(
  'builds the message for the result %o, the weather source %s and the weather error %s',
  (result, source, error, expected) => {
    expect(formatDirectWatchServiceSyncMessage(result, source, error)).toBe(
      `Часы синхронизированы. ${expected}`,
    )
  },
)

it('recognizes errors which say that a device read is already running', () => {
  // Covers a match inside a longer text, a match in other letter case and the message of an
  // `Error`.
  const busy = [
    'Текущий Bluetooth-обмен не закончен',
    new Error('SYNC-IN-PROGRESS'),
    'Чтение уже выполняется',
  ]
  // The object contains a matching text but is not an `Error`, so its `message` is not read.
  const others = ['Нет связи', '', null, 5, { message: 'уже выполняется' }]
  expect(busy.map(isDirectWatchSyncAlreadyRunningMessage)).toEqual([true, true, true])
  expect(others.some(isDirectWatchSyncAlreadyRunningMessage)).toBe(false)
})
