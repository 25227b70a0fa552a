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

export interface HealthStoreDay {
  summary: DeviceHealthDailySummary
  /** Null if the workouts could not be read. */
  workouts: DeviceWorkoutsPayload | null
}

export interface HealthStoreSyncResult<Day> {
  day: Day
  outcomes: SubmitOutcome[]
  /** True if the server has received all data of an earlier day. */
  isEarlierDayUpdated: boolean
}

/**
 * Reads a day from the phone's health store and sends it to the server. Also updates earlier days, because a
 * watch often delivers the data of an evening only in the morning. Throws if the day itself can't be read.
 */
export async function syncHealthStoreDays<Day extends HealthStoreDay>(
  run: SyncRun,
  provider: DeviceHealthDailySummary['provider'],
  readDay: (date: string) => Promise<Day>,
): Promise<HealthStoreSyncResult<Day>> {
  const { entryDate, isSilent } = run
  try {
    const day = await readDay(entryDate)
    // Lets a waiting sync read the device, because the requested day has been read.
    run.resolveDeviceRead()
    const outcomes = await run.submit(day.summary, day.workouts)
    await run.refreshAfterWrites(outcomes)
    const earlierDays = isSilent
      ? listIncompleteDays(run, provider)
      : getAppleHealthReconciliationDates(entryDate).slice(1)
    const isEarlierDayUpdated =
      !isServerUnresponsive(outcomes) && (await syncEarlierDays(run, earlierDays, readDay))
    return { day, outcomes, isEarlierDayUpdated }
  } catch (error) {
    // Still syncs earlier days: in the morning there may be no data of today yet, but new data of yesterday
    // evening.
    if (isSilent && !isErrorForEveryDay(error)) await syncIncompleteDays(run, provider, readDay)
    throw error
  }
}

/** Adds to a message that the workouts of the day are still missing. */
export const withMissingWorkoutsNote = (message: string): string =>
  `${withFullStop(message)} Тренировки за этот день телефон пока не отдал.`

/**
 * Lets other syncs read the device, then syncs earlier days whose data was incomplete when they were last
 * read from the health store. Use this if today's data comes from another source or can't be read.
 */
export async function syncIncompleteDays(
  run: SyncRun,
  provider: DeviceHealthDailySummary['provider'],
  readDay: (date: string) => Promise<HealthStoreDay>,
): Promise<void> {
  run.resolveDeviceRead()
  await syncEarlierDays(run, listIncompleteDays(run, provider), readDay)
}

/**
 * Syncs the given days, and ignores errors, because the user has not requested these days. Skips days that
 * were recorded without consent. Returns true if the server has received all data of at least one day.
 */
async function syncEarlierDays(
  run: SyncRun,
  dates: readonly string[],
  readDay: (date: string) => Promise<HealthStoreDay>,
): Promise<boolean> {
  let isUpdated = false
  for (const date of dates) {
    if (!run.isCurrent()) break
    if (isExcludedDay(run.app.state.healthDataConsent, date)) continue
    try {
      const { summary, workouts } = await readDay(date)
      const outcomes = await run.submit(summary, workouts)
      if (workouts && outcomes.every(outcome => outcome === 'submitted')) isUpdated = true
      if (isServerUnresponsive(outcomes)) break
    } catch (error) {
      if (isErrorForEveryDay(error)) break
    }
  }
  return isUpdated
}

/**
 * True if a write was queued although the phone is online. The server is probably not responding, and each
 * further day would wait for the next timeout.
 */
function isServerUnresponsive(outcomes: readonly SubmitOutcome[]): boolean {
  return outcomes.includes('queued') && navigator.onLine
}

/**
 * True if reading any other day would fail too: the health store doesn't respond, or a permission is missing.
 */
function isErrorForEveryDay(error: unknown): boolean {
  return error instanceof PluginTimeout || classifyHealthSyncFailure(error) === 'permission_required'
}

function listIncompleteDays({ app }: SyncRun, provider: DeviceHealthDailySummary['provider']): string[] {
  const { data, session } = app.state
  const { athleteId, id } = session.user ?? {}
  const queued = loadQueue().filter(
    ({ body, ownerUserId }) => ownerUserId === id && body['provider'] === provider,
  )
  const listBodies = (actions: readonly PendingSyncAction[]) =>
    actions.map(({ body }) => body as unknown as DeviceHealthPayload)
  const isOwn = (record: { athleteId?: string; provider: string }) =>
    record.athleteId === athleteId && record.provider === provider
  const summaries = [
    ...data.deviceHealthSummaries.filter(isOwn),
    ...listBodies(queued.filter(({ kind }) => kind === 'device-health')),
  ]
  const incompleteRecords = [
    ...data.deviceWorkouts.filter(workout => isOwn(workout) && areWorkoutSamplesMissing(workout)),
    ...summaries.filter(areWorkoutsMissing),
    // Includes days with a refused write, because the server may have only a part of their data.
    ...listBodies(queued.filter(({ status }) => status === 'invalid')),
  ]
  return findDaysToReadAgain(summaries, new Set(incompleteRecords.map(({ entryDate }) => entryDate)))
}
