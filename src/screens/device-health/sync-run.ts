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
import { DeviceReading, type ReadingEnd } from '../common/device-reading'
import { createDayFinder } from './waiting-writes'

export interface DeviceHealthSyncResult {
  outcome: HealthSyncOutcome
  provider: HealthSyncProvider
}

/** How a run has ended, with the line for whoever has asked for it. */
export interface SyncRunEnd extends DeviceHealthSyncResult {
  said: ReadingEnd
}

const NOT_SYNCED = 'Не удалось синхронизировать'

/** One reading of a day for one athlete, from the press or the tick to its end. */
export class SyncRun extends DeviceReading {
  /** What is being read at the moment. */
  provider: HealthSyncProvider = 'unknown'
  /** Lets the next run read the phone: this one has done so, and waits for nothing but the server. */
  letNextRead: () => void = () => {}
  readonly hasRead = new Promise<void>(resolve => {
    this.letNextRead = resolve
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
   * The workouts first, if there are any: a day whose own record has arrived counts as read whole, unless it says that
   * they are missing.
   */
  async submit(day: DeviceHealthPayload, workouts: DeviceWorkoutsPayload | null): Promise<SubmitOutcome[]> {
    const { healthWrites } = this.app
    const options = { silent: true, isCurrent: this.isCurrent }
    const outcomes = workouts ? await healthWrites.submitTrainings(workouts, options) : []
    // Once the workouts are sent, the phone knows on which day the server has each of them, or will have it.
    const ownDay = excludeWorkoutsOfOtherDates(day, workouts?.workouts ?? [], createDayFinder(this.app.state))
    const isWhole = workouts && !outcomes.includes('skipped')
    const sent = isWhole ? ownDay : markWorkoutsMissing(ownDay)
    outcomes.push(await healthWrites.submitDeviceHealthPayload(sent, options))
    return outcomes
  }

  /** A server that has just not answered would be waited for once more. */
  override async readAgain(outcomes: readonly SubmitOutcome[] = []): Promise<void> {
    if (!outcomes.includes('queued')) await super.readAgain()
  }

  override leave(): void {
    this.letNextRead()
    super.leave()
  }

  /** What has become of a day that was read; `describe` has the words for one of which nothing was lost. */
  conclude(outcomes: readonly SubmitOutcome[], describe: (isQueued: boolean) => string): SyncRunEnd {
    const outcome = getSyncOutcome(outcomes)
    const said = outcome === 'failed' ? this.describeFailure() : { message: describe(outcome === 'queued') }
    return { outcome, provider: this.provider, said }
  }

  /** A reason that stands there already says more: the phone may have had no room for the write. */
  describeFailure(): ReadingEnd {
    return { error: this.app.state.error ?? NOT_SYNCED }
  }
}

/** A part that was refused is lost, so the whole has failed, whatever became of the rest. */
function getSyncOutcome(outcomes: readonly SubmitOutcome[]): HealthSyncOutcome {
  if (outcomes.includes('skipped')) return 'failed'
  return outcomes.includes('queued') ? 'queued' : 'succeeded'
}
