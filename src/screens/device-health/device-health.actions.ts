import { isAppleHealthRuntime } from '../../integrations/apple-health'
import { isAutomaticTrigger } from '../../integrations/health-sync-reliability'
import { todayValue } from '../../lib/dates'
import { getHealthSyncProviderLabel } from '../../lib/device-health/sync-report/sync-report-texts'
import { DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE } from '../../lib/direct-watch/results'
import type { HealthSyncProvider, HealthSyncTrigger } from '../../types/device-health'
import type { MobileApp } from '../app/mobile-app'
import { runAndroidSync } from './android-run'
import { runAppleHealthSync } from './apple-health-run'
import { type DeviceHealthSyncResult, SyncRun, type SyncRunResult } from './sync-run'
import { getHealthSyncDecision, saveAttemptStart, saveRefusedAttempt } from './sync-status'
import { WatchSourceActions } from './watch-source.actions'

const HEALTH_SYNC_RELIABILITY_START_DELAY_MS = 2000
const HEALTH_SYNC_RELIABILITY_TICK_MS = 60_000

/**
 * Syncs the health data of a day from the preferred source, which is the linked watch or the phone's health
 * store.
 */
export class DeviceHealthActions {
  /** The sync that was started last, or null after its end. */
  private currentRun: SyncRun | null = null
  private readonly watchSource: WatchSourceActions

  constructor(private readonly app: MobileApp) {
    this.watchSource = new WatchSourceActions(app)
  }

  /**
   * Determines the preferred source of a day, and updates the screens that show it. Uses the selected day if
   * `entryDate` is missing.
   */
  refreshWatchSourceResolution(entryDate?: string): Promise<void> {
    return this.watchSource.refreshWatchSourceResolution(entryDate)
  }

  /**
   * Starts the automatic syncs. They run when the app starts, when it becomes visible, and every minute,
   * after a flush of the queued health data. Don't call this again when another user signs in, because the
   * timers keep running.
   */
  startHealthSyncReliabilityLifecycle(): void {
    const syncToday = (trigger: HealthSyncTrigger) => this.syncDeviceHealth(todayValue(), { trigger })
    setTimeout(() => syncToday('app_start'), HEALTH_SYNC_RELIABILITY_START_DELAY_MS)
    setInterval(() => {
      const flush = this.app.queue.tryFlushQueue({ silent: true, healthDataOnly: true })
      flush.finally(() => syncToday('retry_timer'))
    }, HEALTH_SYNC_RELIABILITY_TICK_MS)
    document.addEventListener('visibilitychange', () => {
      if (!document.hidden) syncToday('app_visible')
    })
  }

  /**
   * Reads the health data of one day and sends it to the server. Returns null if the sync was not allowed to
   * start, or if another user has signed in before its end.
   */
  async syncDeviceHealth(
    entryDate: string,
    { trigger = 'manual' }: { trigger?: HealthSyncTrigger } = {},
  ): Promise<DeviceHealthSyncResult | null> {
    const { app } = this
    const isSilent = isAutomaticTrigger(trigger)
    const run = new SyncRun(app, entryDate, isSilent, app.consent.captureHealthDataConsent())
    // Ignores a running sync if another user has started it, or if the consent for it has ended.
    const previousRun = this.currentRun?.isCurrent() ? this.currentRun : null
    const decision = getHealthSyncDecision(app, entryDate, trigger, this.isBlocked(run, previousRun))
    if (decision.shouldRun) return this.startRun(run, trigger, previousRun)

    saveRefusedAttempt(app, decision, trigger)
    if (run.isSilent) return null
    if (decision.reasonCode === 'permission_missing') app.consent.requireHealthDataConsent()
    if (decision.reasonCode === 'sync_in_flight') {
      app.update({ error: null, message: describeRunningSync(previousRun?.provider) })
    }
    return null
  }

  /**
   * True if a running operation prevents this sync. An automatic sync doesn't prevent a manual one: the
   * manual sync waits until the automatic one has read the device.
   */
  private isBlocked(run: SyncRun, previousRun: SyncRun | null): boolean {
    const { directWatch, syncQueueFlushInFlight } = this.app
    if (run.isSilent) return previousRun !== null || directWatch.isBusy || syncQueueFlushInFlight
    return previousRun ? !previousRun.isSilent : directWatch.isBusy
  }

  private async startRun(
    run: SyncRun,
    trigger: HealthSyncTrigger,
    previousRun: SyncRun | null,
  ): Promise<DeviceHealthSyncResult | null> {
    this.currentRun = run
    try {
      if (!run.isSilent) {
        run.begin('Синхронизирую данные часов...')
        await previousRun?.deviceRead
      }
      return run.isCurrent() ? await this.syncDay(run, trigger) : null
    } finally {
      this.endRun(run)
    }
  }

  private async syncDay(run: SyncRun, trigger: HealthSyncTrigger): Promise<DeviceHealthSyncResult | null> {
    const { app } = this
    const saveAttemptEnd = saveAttemptStart(app, run.entryDate, trigger)
    const { outcome, provider, status } = await this.readSource(run)
    if (!run.isCurrent()) return null
    // Doesn't overwrite the status of a sync that was started later.
    if (this.currentRun === run) saveAttemptEnd({ outcome, provider })
    run.end(status)
    return { outcome, provider }
  }

  private async readSource(run: SyncRun): Promise<SyncRunResult> {
    try {
      return await (isAppleHealthRuntime() ? runAppleHealthSync(run) : runAndroidSync(run))
    } catch (error) {
      // `runAppleHealthSync` and `runAndroidSync` handle all errors of the sources. Any other error is a bug
      // in the app, so it is reported.
      this.app.errorReports.reportClientError('unhandled-rejection', error)
      return { outcome: 'failed', provider: run.provider, status: run.describeFailure() }
    }
  }

  private endRun(run: SyncRun): void {
    if (this.currentRun === run) this.currentRun = null
    run.releaseLock()
  }
}

function describeRunningSync(provider: HealthSyncProvider = 'unknown'): string {
  const isStore = provider === 'apple_health' || provider === 'health_connect'
  return isStore
    ? `${getHealthSyncProviderLabel(provider, 'ru')} уже синхронизируется. Данные обновятся автоматически.`
    : DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE
}
