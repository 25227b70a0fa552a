/*
 * Renders the device picker and two notes of the watch setup, and compares the resulting text with
 * fixed Russian strings. The two tables feed partial records into the views: `readText` flattens
 * the markup, so a case checks wording and order but not tags or classes. The picker test instead
 * searches the raw markup, because it also needs the `disabled` attribute.
 */
import { expect, it } from 'vitest'
import type { DirectWatchDevice } from '../../lib/direct-watch/device-records'
import { DIRECT_WATCH_NOTHING_NEW_MESSAGE } from '../../lib/direct-watch/results'
import type { DirectWatchSyncCoordinatorStatus } from '../../lib/direct-watch/service-records'
import type { Markup } from '../../lib/markup'
import type { DirectWatchConfig } from '../../types/device-health'
import type { AppState } from '../common/state'
import { renderWatchSyncDevicePicker } from './device-picker.view'
import { renderWatchActivitySyncDiagnostic, renderWatchCoordinatorStatus } from './watch-setup.view'

/**
 * A run of tags and spaces shrinks to one bar, so `<p>a</p> <p>b</p>` becomes `|a|b|`. A view that
 * returns null gives an empty string.
 */
const readText = (markup: Markup | null) =>
  String(markup ?? '')
    .replace(/<[^>]*>/g, '|')
    .replace(/[\s|]*\|[\s|]*/g, '|')

it('lists watches first, then devices by signal strength, and disables the button of the linked watch', () => {
  const nearby = [-80, undefined, -50, -70, -60, -90].map((rssi, index) => ({
    id: `other-${index}`,
    name: `${rssi}`,
    rssi,
  }))
  // The watches come last in the input and have the weakest or no signal, so only the
  // `isLikelyWatch` flag can bring them to the top.
  const watches = [undefined, -88].map((rssi, index) => ({
    id: `watch-${index}`,
    name: `Часы ${rssi}`,
    rssi,
    isLikelyWatch: true,
  }))
  const devices = [...nearby, ...watches] as DirectWatchDevice[]
  const state = { directWatchDiagnostic: { devices }, isBusy: false } as unknown as AppState
  // The linked id is in capitals, but the device is `watch-1`: the match must ignore case.
  const markup = String(renderWatchSyncDevicePicker(state, { deviceId: 'WATCH-1' } as DirectWatchConfig))
  expect([...markup.matchAll(/<strong>(.*?)<\/strong>/g)].map(([, name]) => name)).toEqual([
    'Часы -88',
    'Часы undefined',
    '-50',
    '-60',
    '-70',
  ])
  // Five devices are listed, and one is linked, which leaves four buttons that can be pressed.
  expect(markup.match(/watch-1" disabled>Выбрано/)).not.toBeNull()
  expect(markup.match(/>Выбрать</g)).toHaveLength(4)
})

it.each<[Partial<DirectWatchSyncCoordinatorStatus> | null, string]>([
  [null, ''],
  [{ lastSuccessfulAt: '2026-03-11T08:00:00' }, ''],
  [
    { nextAllowedReason: 'interval' },
    '|Автосинхронизация|Следующее автообновление|Ждём следующий запуск по расписанию.|',
  ],
  [
    { lastBlockedReason: 'interval', pendingRequestId: '1' },
    '|Автосинхронизация|Запрос в очереди|обновление уже в очереди · следующий запуск по расписанию|',
  ],
  [
    { currentState: 'error', retryAfterMs: 90_000, lastSuccessfulAt: '2026-03-11T08:00:00' },
    '|Автосинхронизация|Ошибка синхронизации|через 2 мин · последний успех 11 мар., 08:00|',
  ],
])('shows the state of the background sync: %o', (status, text) => {
  // The spread would turn null into an object, so the `&&` passes null on unchanged.
  expect(
    readText(renderWatchCoordinatorStatus(status && { configured: true, enabled: true, ...status })),
  ).toBe(text)
})

it.each<[Partial<DirectWatchConfig>, string]>([
  [{ lastActivitySyncDiagnostic: null }, ''],
  [{ lastActivitySyncWorkoutCount: 0 }, '|Нужна проверка тренировки|Нет тренировок|тренировок 0|'],
  [
    { lastActivitySyncStatus: 'error', lastActivitySyncDiagnostic: 'Auth' },
    '|Ошибка чтения данных|Часы не прошли авторизацию.',
  ],
  [
    { lastActivitySyncStatus: 'warning', lastActivitySyncDiagnostic: DIRECT_WATCH_NOTHING_NEW_MESSAGE },
    '|Данные считаны|',
  ],
])('shows the outcome of the last device read: %o', (fields, text) => {
  // The defaults contain no `lastActivitySyncStatus`, so the case with zero workouts also checks
  // the fallback to the warning title.
  const config = {
    lastActivitySyncAt: null,
    lastActivitySyncDiagnostic: 'Нет тренировок',
    lastActivitySyncWorkoutCount: null,
    ...fields,
  }
  expect(readText(renderWatchActivitySyncDiagnostic(config as DirectWatchConfig))).toContain(text)
})
