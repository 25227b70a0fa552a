import { type AppleHealthDay, readAppleHealthDay } from '../../integrations/apple-health-reader'
import { classifyHealthSyncFailure } from '../../integrations/health-sync-failure'
import { todayValue } from '../../lib/dates'
import {
  formatAppleHealthWatchBridgeName,
  isAppleHealthWatchBridgeDayPending,
} from '../../lib/device-health/day/apple-health-day'
import { explainOtherUsersPhone } from '../../privacy/health-data-consent'
import { noteMissingWorkouts, type StoreReading, syncStoreDays } from './store-days'
import type { SyncRun, SyncRunEnd } from './sync-run'

export async function runAppleHealthSync(run: SyncRun): Promise<SyncRunEnd> {
  run.provider = 'apple_health'
  const error = explainOtherUsersPhone(run.app.state.healthDataConsent)
  if (error) return { outcome: 'permission_required', provider: 'apple_health', said: { error } }
  const options = { requestAuthorization: !run.isSilent }
  try {
    const reading = await syncStoreDays(run, 'apple-health', date => readAppleHealthDay(date, options))
    return run.conclude(reading.outcomes, isQueued => describeSuccess(reading, isQueued))
  } catch (error) {
    const message = error instanceof Error ? error.message : ''
    return {
      outcome: classifyHealthSyncFailure(error),
      provider: 'apple_health',
      said: { error: message || 'Apple Health недоступен.' },
    }
  }
}

function describeSuccess(
  { day: { summary, workouts }, isEarlierDayUpdated }: StoreReading<AppleHealthDay>,
  isQueued: boolean,
): string {
  if (isAppleHealthWatchBridgeDayPending(summary)) {
    const bridge = formatAppleHealthWatchBridgeName(summary, 'recent')
    return isQueued
      ? `Данные Apple Health сохранены локально. ${bridge} подключён, но данные часов за выбранный день ещё ожидаются.`
      : `Apple Health синхронизирован. ${bridge} подключён, но данные часов за выбранный день ещё не выгружены. Откройте HUAWEI Health или Health Sync и повторите синхронизацию.`
  }
  const saved = isQueued
    ? 'Данные Apple Health сохранены локально. Отправим при появлении интернета.'
    : 'Сохранено на сервере'
  if (!workouts) return noteMissingWorkouts(saved)
  return !isQueued && isEarlierDayUpdated && summary.entryDate === todayValue()
    ? 'Сохранено на сервере. Обновлены сегодняшний и предыдущий день.'
    : saved
}
