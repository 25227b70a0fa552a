import type { HealthSyncOutcome } from '../../integrations/health-sync-reliability'
import { endInTime } from '../../sync/send-action'
import type {
  DeviceHealthPayload,
  DeviceWorkoutsPayload,
  HealthSyncProvider,
} from '../../types/device-health'
import type { SubmitOutcome } from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import type { AppState } from '../common/state'

export interface DeviceHealthSyncResult {
  outcome: HealthSyncOutcome
  provider: HealthSyncProvider
}

/** How a run has ended, with the line for whoever has asked for it. */
export interface SyncRunEnd extends DeviceHealthSyncResult {
  said: Partial<Pick<AppState, 'error' | 'message'>>
}

const NOT_SYNCED = 'Не удалось синхронизировать'

/**
 * One reading of a day for one athlete, from the press or the tick to its end. Reading a watch takes minutes in which
 * somebody else may sign in: `isCurrent` is asked after every wait, and goes along with every write.
 */
export class SyncRun {
  /** What is being read at the moment. */
  provider: HealthSyncProvider = 'unknown'
  /** What the status line says of it, until another operation says something else. */
  message = 'Синхронизирую данные часов...'
  /** Where its end is waited for. */
  readonly screen: AppState['selectedScreen']
  /** Settles with its end. */
  settled: Promise<unknown> = Promise.resolve()

  constructor(
    readonly app: MobileApp,
    readonly entryDate: string,
    /** Nobody has asked for it: it brings up no permission screen, reads no other day and says nothing. */
    readonly isSilent: boolean,
    /** False for good once the athlete has left, or has taken back the consent under which the run began. */
    readonly isCurrent: () => boolean,
  ) {
    this.screen = app.state.selectedScreen
  }

  /** Says what happens now. */
  tell(message: string): void {
    if (this.isSilent || !this.isCurrent()) return
    this.message = message
    this.app.updateInBackground({ message })
  }

  /** The day first, then its workouts if there are any. */
  async submit(day: DeviceHealthPayload, workouts: DeviceWorkoutsPayload | null): Promise<SubmitOutcome[]> {
    const { healthWrites } = this.app
    const options = { silent: true, isCurrent: this.isCurrent }
    const outcomes = [await healthWrites.submitDeviceHealthPayload(day, options)]
    if (workouts?.workouts.length) {
      outcomes.push(await healthWrites.submitDeviceWorkoutsPayload(workouts, options))
    }
    return outcomes
  }

  /**
   * What the server has made of the writes. A read that stalls must not keep the next run waiting, and one that fails
   * must not look like a failure of the writes.
   */
  async readAgain(): Promise<void> {
    if (!this.isCurrent() || !navigator.onLine) return
    const { refresh, state } = this.app
    const { error } = state
    await endInTime(refresh.refreshData(true)).catch(() => {})
    const isOfRead = state.error !== error && refresh.isFailureShown()
    if (isOfRead && !this.isSilent && this.isCurrent()) this.app.setQuietly({ error })
  }

  /** A reason that stands there already says more: the phone may have had no room for the write. */
  describeFailure(): SyncRunEnd['said'] {
    return { error: this.app.state.error ?? NOT_SYNCED }
  }
}

/** A part that was refused is lost, so the whole has failed, whatever became of the rest. */
export function getSyncOutcome(outcomes: readonly SubmitOutcome[]): HealthSyncOutcome {
  if (outcomes.includes('skipped')) return 'failed'
  return outcomes.includes('queued') ? 'queued' : 'succeeded'
}
