import { type AppleHealthDay, readAppleHealthDay } from '../../integrations/apple-health-reader'
import { classifyHealthSyncFailure } from '../../integrations/health-sync-failure'
import {
  formatAppleHealthWatchBridgeName,
  isAppleHealthWatchBridgeDayPending,
} from '../../lib/device-health/apple-health-day'
import { getAppleHealthReconciliationDates } from '../../lib/device-health/apple-health-workout-totals'
import type { DeviceHealthDailySummary } from '../../types/device-health'
import type { SubmitOutcome } from '../../types/sync'
import { getSyncOutcome, type SyncRun, type SyncRunEnd } from './sync-run'

/** Reads the day, and for whoever has asked for it also the day before, which a watch may complete in the morning. */
export async function runAppleHealthSync(run: SyncRun): Promise<SyncRunEnd> {
  const { entryDate, isCurrent, isSilent } = run
  run.provider = 'apple_health'
  let day: AppleHealthDay
  try {
    day = await readDay(run, entryDate)
  } catch (error) {
    const message = error instanceof Error ? error.message : ''
    return {
      outcome: classifyHealthSyncFailure(error),
      provider: 'apple_health',
      said: { error: message || 'Apple Health недоступен.' },
    }
  }
  const outcomes = await run.submit(day.summary, day.workouts)
  const earlierDates = isSilent ? [] : getAppleHealthReconciliationDates(entryDate).slice(1)
  let isDayBeforeUpdated = false
  for (const date of earlierDates) {
    if (isCurrent()) isDayBeforeUpdated = await updateEarlierDay(run, date)
  }
  await run.readAgain()

  const outcome = getSyncOutcome(outcomes)
  const said =
    outcome === 'failed'
      ? run.describeFailure()
      : { message: describeSuccess(day.summary, outcomes[0], isDayBeforeUpdated) }
  return { outcome, provider: 'apple_health', said }
}

function readDay({ isSilent }: SyncRun, date: string): Promise<AppleHealthDay> {
  return readAppleHealthDay(date, { requestAuthorization: !isSilent })
}

/** A day that is over may well be empty; nobody has asked for it. */
async function updateEarlierDay(run: SyncRun, date: string): Promise<boolean> {
  try {
    const { summary, workouts } = await readDay(run, date)
    const [outcome] = await run.submit(summary, workouts)
    return outcome !== 'skipped'
  } catch {
    return false
  }
}

function describeSuccess(
  summary: DeviceHealthDailySummary,
  outcome: SubmitOutcome | undefined,
  isDayBeforeUpdated: boolean,
): string {
  const isQueued = outcome === 'queued'
  if (isAppleHealthWatchBridgeDayPending(summary)) {
    const bridge = formatAppleHealthWatchBridgeName(summary, 'recent')
    return isQueued
      ? `Данные Apple Health сохранены локально. ${bridge} подключён, но данные часов за выбранный день ещё ожидаются.`
      : `Apple Health синхронизирован. ${bridge} подключён, но данные часов за выбранный день ещё не выгружены. Откройте HUAWEI Health или Health Sync и повторите синхронизацию.`
  }
  if (isQueued) return 'Данные Apple Health сохранены локально. Отправим при появлении интернета.'
  return isDayBeforeUpdated
    ? 'Сохранено на сервере. Обновлены сегодняшний и предыдущий день.'
    : 'Сохранено на сервере'
}
