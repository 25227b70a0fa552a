import type { HealthSyncOutcome } from '../../integrations/health-sync-reliability'
import { markWorkoutsMissing } from '../../lib/device-health/day/missing-workouts'
import { excludeWorkoutsOfOtherDates } from '../../lib/device-health/workouts/stored-workout-date'
import type {
  DeviceHealthPayload,
  DeviceWorkoutsPayload,
  HealthSyncProvider,
} from '../../types/device-health'
import type { SubmitOutcome } from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import { DeviceReadOperation, type DeviceReadOutcome } from '../common/device-read'
import { createWorkoutDateFinder } from './pending-health-writes'

export interface DeviceHealthSyncResult {
  outcome: HealthSyncOutcome
  provider: HealthSyncProvider
}

/** The outcome of a sync, with the status message for the user. */
export interface SyncRunResult extends DeviceHealthSyncResult {
  status: DeviceReadOutcome
}

const NOT_SYNCED_MESSAGE = 'Не удалось синхронизировать'

/** One sync of the health data of a day, from the start of the device read to the message for the user. */
export class SyncRun extends DeviceReadOperation {
  /** The source that is currently being read. */
  provider: HealthSyncProvider = 'unknown'
  /** Resolves `deviceRead`. Another sync can then read the device, while this one still sends its data. */
  resolveDeviceRead: () => void = () => {}
  readonly deviceRead = new Promise<void>(resolve => {
    this.resolveDeviceRead = resolve
  })

  constructor(
    app: MobileApp,
    readonly entryDate: string,
    isSilent: boolean,
    isCurrent: () => boolean,
  ) {
    super(app, isSilent, isCurrent)
  }

  /**
   * Sends the workouts, then the day summary. If workouts are missing or could not be saved, marks the
   * summary as incomplete, so that the day is read again later.
   */
  async submit(day: DeviceHealthPayload, workouts: DeviceWorkoutsPayload | null): Promise<SubmitOutcome[]> {
    const { healthWrites } = this.app
    const options = { silent: true, isCurrent: this.isCurrent }
    const outcomes = workouts ? await healthWrites.submitWorkoutsByDate(workouts, options) : []
    // Removes workouts of other dates from the totals. This must happen after the workouts were sent or
    // queued, because only then is it known under which date each of them is stored.
    const summary = excludeWorkoutsOfOtherDates(
      day,
      workouts?.workouts ?? [],
      createWorkoutDateFinder(this.app.state),
    )
    const areWorkoutsSaved = workouts && !outcomes.includes('skipped')
    const payload = areWorkoutsSaved ? summary : markWorkoutsMissing(summary)
    outcomes.push(await healthWrites.submitDeviceHealthPayload(payload, options))
    return outcomes
  }

  /**
   * Refreshes the data from the server. Skips this if a write was queued, because the server could not be
   * reached then.
   */
  override async refreshAfterWrites(outcomes: readonly SubmitOutcome[] = []): Promise<void> {
    if (!outcomes.includes('queued')) await super.refreshAfterWrites()
  }

  override releaseLock(): void {
    this.resolveDeviceRead()
    super.releaseLock()
  }

  /**
   * Derives the result of the sync from the outcomes of its writes. `describe` returns the message for the
   * user if no data was lost.
   */
  createResult(outcomes: readonly SubmitOutcome[], describe: (isQueued: boolean) => string): SyncRunResult {
    const outcome = getSyncOutcome(outcomes)
    const status = outcome === 'failed' ? this.describeFailure() : { message: describe(outcome === 'queued') }
    return { outcome, provider: this.provider, status }
  }

  /**
   * Returns the error message for a failed sync. Keeps an error that is already shown, because it is more
   * specific, for example that the storage is full.
   */
  describeFailure(): DeviceReadOutcome {
    return { error: this.app.state.error ?? NOT_SYNCED_MESSAGE }
  }
}

/** Returns `failed` if any data could be neither sent nor queued. */
function getSyncOutcome(outcomes: readonly SubmitOutcome[]): HealthSyncOutcome {
  if (outcomes.includes('skipped')) return 'failed'
  return outcomes.includes('queued') ? 'queued' : 'succeeded'
}
