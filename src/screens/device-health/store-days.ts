import { classifyHealthSyncFailure } from '../../integrations/health-sync-failure'
import { PluginTimeout } from '../../integrations/plugin-call'
import { findDaysToReadAgain } from '../../lib/device-health/day/days-to-read-again'
import { areWorkoutsMissing } from '../../lib/device-health/day/missing-workouts'
import { getAppleHealthReconciliationDates } from '../../lib/device-health/workouts/apple-health-workout-totals'
import { withFullStop } from '../../lib/text'
import { isExcludedDay } from '../../privacy/health-data-consent'
import { loadQueue } from '../../storage/local-store'
import { areWorkoutSamplesMissing } from '../../storage/queued-samples'
import type {
  DeviceHealthDailySummary,
  DeviceHealthPayload,
  DeviceWorkoutsPayload,
} from '../../types/device-health'
import type { PendingSyncAction, SubmitOutcome } from '../../types/sync'
import type { SyncRun } from './sync-run'

export interface StoreDay {
  summary: DeviceHealthDailySummary
  /** Null when the phone did not give them. */
  workouts: DeviceWorkoutsPayload | null
}

export interface StoreReading<Day> {
  day: Day
  outcomes: SubmitOutcome[]
  /** Another day has arrived whole. */
  isEarlierDayUpdated: boolean
}

/**
 * Takes the day from the phone's health store to the server, and what the store has completed since: a watch delivers
 * many an evening only in the morning. Fails when the day itself cannot be read.
 */
export async function syncStoreDays<Day extends StoreDay>(
  run: SyncRun,
  provider: DeviceHealthDailySummary['provider'],
  readDay: (date: string) => Promise<Day>,
): Promise<StoreReading<Day>> {
  const { entryDate, isSilent } = run
  try {
    const day = await readDay(entryDate)
    // The rest waits for the server alone.
    run.letNextRead()
    const outcomes = await run.submit(day.summary, day.workouts)
    await run.readAgain(outcomes)
    const earlierDays = isSilent
      ? listOpenDays(run, provider)
      : getAppleHealthReconciliationDates(entryDate).slice(1)
    const isEarlierDayUpdated =
      !isServerHanging(outcomes) && (await updateEarlierDays(run, earlierDays, readDay))
    return { day, outcomes, isEarlierDayUpdated }
  } catch (error) {
    // In the morning there may be nothing of today, and the whole evening before it.
    if (isSilent && !isOutOfReach(error)) await completeOpenDays(run, provider, readDay)
    throw error
  }
}

/** For whoever has asked for a day whose trainings the phone did not give. */
export const noteMissingWorkouts = (saved: string): string =>
  `${withFullStop(saved)} Тренировки за этот день телефон пока не отдал.`

/** What the store has got since it was last read, whoever tells of today. */
export async function completeOpenDays(
  run: SyncRun,
  provider: DeviceHealthDailySummary['provider'],
  readDay: (date: string) => Promise<StoreDay>,
): Promise<void> {
  run.letNextRead()
  await updateEarlierDays(run, listOpenDays(run, provider), readDay)
}

/**
 * A day that is over may well be empty, and nobody has asked for it: one that the athlete has kept back stays theirs. What
 * fails is tried again with the next reading.
 */
async function updateEarlierDays(
  run: SyncRun,
  dates: readonly string[],
  readDay: (date: string) => Promise<StoreDay>,
): Promise<boolean> {
  let isUpdated = false
  for (const date of dates) {
    if (!run.isCurrent()) break
    if (isExcludedDay(run.app.state.healthDataConsent, date)) continue
    try {
      const { summary, workouts } = await readDay(date)
      const outcomes = await run.submit(summary, workouts)
      if (workouts && outcomes.every(outcome => outcome === 'submitted')) isUpdated = true
      if (isServerHanging(outcomes)) break
    } catch (error) {
      if (isOutOfReach(error)) break
    }
  }
  return isUpdated
}

/** It would be waited for once more with every day. Without a network nobody waits. */
function isServerHanging(outcomes: readonly SubmitOutcome[]): boolean {
  return outcomes.includes('queued') && navigator.onLine
}

/** The phone does not answer or must not be read, whatever the day. */
function isOutOfReach(error: unknown): boolean {
  return error instanceof PluginTimeout || classifyHealthSyncFailure(error) === 'permission_required'
}

function listOpenDays({ app }: SyncRun, provider: DeviceHealthDailySummary['provider']): string[] {
  const { data, session } = app.state
  const { athleteId, id } = session.user ?? {}
  const queued = loadQueue().filter(
    ({ body, ownerUserId }) => ownerUserId === id && body['provider'] === provider,
  )
  const readDays = (actions: readonly PendingSyncAction[]) =>
    actions.map(({ body }) => body as unknown as DeviceHealthPayload)
  const isOwn = (record: { athleteId?: string; provider: string }) =>
    record.athleteId === athleteId && record.provider === provider
  const readings = [
    ...data.deviceHealthSummaries.filter(isOwn),
    ...readDays(queued.filter(({ kind }) => kind === 'device-health')),
  ]
  const poorDays = [
    ...data.deviceWorkouts.filter(workout => isOwn(workout) && areWorkoutSamplesMissing(workout)),
    ...readings.filter(areWorkoutsMissing),
    // The server may have the rest of the day.
    ...readDays(queued.filter(({ status }) => status === 'invalid')),
  ]
  return findDaysToReadAgain(readings, new Set(poorDays.map(({ entryDate }) => entryDate)))
}
