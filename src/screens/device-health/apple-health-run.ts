/*
 * Reads Apple Health for a run and turns the reading, or its error, into a result for the caller.
 * The ownership of the phone is checked first, so a refused phone is never read. The success text
 * is chosen only after the writes, because it depends on whether the data reached the server or
 * was queued.
 */
import { type AppleHealthDay, readAppleHealthDay } from '../../integrations/apple-health-reader'
import { classifyHealthSyncFailure } from '../../integrations/health-sync-failure'
import { todayValue } from '../../lib/dates'
import {
  formatAppleHealthWatchBridgeName,
  isAppleHealthWatchBridgeDayPending,
} from '../../lib/device-health/day/apple-health-day'
import { explainOtherUsersPhone } from '../../privacy/health-data-consent'
import { type HealthStoreSyncResult, syncHealthStoreDays, withMissingWorkoutsNote } from './health-store-days'
import type { SyncRun, SyncRunResult } from './sync-run'

/**
 * Syncs one day from Apple Health, and earlier days whose data may have changed. Returns errors of Apple
 * Health instead of throwing them.
 */
export async function runAppleHealthSync(run: SyncRun): Promise<SyncRunResult> {
  run.provider = 'apple_health'
  const error = explainOtherUsersPhone(run.app.state.healthDataConsent)
  if (error) return { outcome: 'permission_required', provider: 'apple_health', status: { error } }
  const options = { requestAuthorization: !run.isSilent }
  try {
    const reading = await syncHealthStoreDays(run, 'apple-health', date => readAppleHealthDay(date, options))
    return run.createResult(reading.outcomes, isQueued => getSuccessMessage(reading, isQueued))
  } catch (error) {
    // An error can have an empty message, so the fallback below uses `||` and not `??`.
    const message = error instanceof Error ? error.message : ''
    return {
      outcome: classifyHealthSyncFailure(error),
      provider: 'apple_health',
      status: { error: message || 'Apple Health недоступен.' },
    }
  }
}

/**
 * The first matching case wins: a watch bridge whose data is still pending, then missing workouts,
 * then the plain text. The text about two days names today, so it is used only if the selected day
 * is today, an earlier day was updated and nothing is queued. A sync of yesterday gets the plain
 * text.
 */
function getSuccessMessage(
  { day: { summary, workouts }, isEarlierDayUpdated }: HealthStoreSyncResult<AppleHealthDay>,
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
  if (!workouts) return withMissingWorkoutsNote(saved)
  return !isQueued && isEarlierDayUpdated && summary.entryDate === todayValue()
    ? 'Сохранено на сервере. Обновлены сегодняшний и предыдущий день.'
    : saved
}
