import { expect, it } from 'vitest'
import type { DirectWatchActivityFileProbeRequest } from '../../integrations/direct-watch/result-records'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import {
  buildDirectWatchActivitySyncDiagnostic,
  formatDirectWatchDailySyncResultMessage,
  formatDirectWatchServiceSyncMessage,
  isDirectWatchSyncAlreadyRunningMessage,
} from './results'

type Request = DirectWatchActivityFileProbeRequest

const [DAILY, SPORTS]: Request[] = [0, 1].map(type => ({ activityFile: { type }, status: 'complete' }))
const LAST_EVENING: Request = { activityFile: { timestamp: '2025-03-04T17:30:00Z', type: 1 } }

function payloadOf(workoutCount: number, summary: object = {}): DirectWatchDailySyncPayload {
  const nothing = { heartRate: null, oxygenSaturation: null, sleep: null }
  return {
    ackFileIds: [],
    summary: { ...nothing, ...summary },
    workouts: { workouts: Array(workoutCount).fill({}) },
  } as unknown as DirectWatchDailySyncPayload
}

it.each<
  [
    said: string,
    status: string,
    payload: DirectWatchDailySyncPayload | null,
    requests: (Request | undefined)[],
    more?: { error?: unknown; held?: number },
  ]
>([
  ['Синхронизация не завершилась: Нет связи', 'error', null, [], { error: new Error('Нет связи') }],
  ['Часы отдали данные, но день не собрался: Нет сна', 'error', null, [DAILY], { error: 'Нет сна' }],
  ['Тренировки получены: 2.', 'ok', payloadOf(2), [DAILY, SPORTS], { error: 'Нет связи' }],
  ['часть данных не прочиталась', 'warning', payloadOf(2), [SPORTS, { ...SPORTS, crcValid: false }]],
  ['часть данных не прочиталась', 'warning', payloadOf(2), [{ type: 1, status: 'timeout' }]],
  ['её формат ещё не распознан', 'warning', payloadOf(0), [{ ...SPORTS, parsed: false }]],
  ['она не сохранилась', 'warning', payloadOf(0), [{ type: 1 }], { held: 1 }],
  [
    'тренировок за выбранный день нет',
    'warning',
    payloadOf(0, { entryDate: '2025-03-05' }),
    [LAST_EVENING, DAILY],
  ],
  ['Дневные данные проверены, новых файлов нет.', 'warning', null, [LAST_EVENING], { held: 0 }],
  ['тренировок за выбранный день нет', 'warning', payloadOf(0), [DAILY], { held: 0 }],
  ['тренировок за выбранный день нет', 'warning', payloadOf(0, { sleep: {} }), []],
  ['Тренировки получены: 1.', 'ok', payloadOf(0), [DAILY], { held: 1 }],
  ['данных за выбранный день не пришло', 'warning', null, []],
  ['Дневные данные проверены, новых файлов нет.', 'warning', null, [], { held: 0 }],
])('says "%s" with the verdict "%s"', (said, status, payload, requests, { error, held } = {}) => {
  const probe = { activityFileProbeRequests: requests as Request[], syncedAt: '2025-03-05T08:00:00Z' }
  expect(buildDirectWatchActivitySyncDiagnostic(payload, probe, error, held)).toMatchObject({
    message: expect.stringContaining(said),
    status,
    fileCount: requests.length,
    syncedAt: '2025-03-05T08:00:00Z',
  })
})

it('names what a day has brought', () => {
  const stress = [{ metric: 'stress' }]
  const day = payloadOf(1, { heartRate: {}, sleep: {}, samples: stress })
  expect(formatDirectWatchDailySyncResultMessage(day)).toBe(
    'Данные часов обновлены. Показатели: пульс, сон, стресс. 1 тренировка',
  )
  expect(formatDirectWatchDailySyncResultMessage(payloadOf(0), null, 2)).toBe(
    'Данные часов обновлены. Показатели сохранены. Тренировки получены: 2.',
  )
})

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
])('tells of the weather only what is true: %o, %s, %s', (result, source, error, said) => {
  expect(formatDirectWatchServiceSyncMessage(result, source, error)).toBe(`Часы синхронизированы. ${said}`)
})

it('knows a watch that is being read already by its words', () => {
  const busy = [
    'Текущий Bluetooth-обмен не закончен',
    new Error('SYNC-IN-PROGRESS'),
    'Чтение уже выполняется',
  ]
  const others = ['Нет связи', '', null, 5, { message: 'уже выполняется' }]
  expect(busy.map(isDirectWatchSyncAlreadyRunningMessage)).toEqual([true, true, true])
  expect(others.some(isDirectWatchSyncAlreadyRunningMessage)).toBe(false)
})
