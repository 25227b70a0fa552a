import { isAppleHealthRuntime } from '../../integrations/apple-health'
import { isAutomaticTrigger } from '../../integrations/health-sync-reliability'
import { todayValue } from '../../lib/dates'
import { getHealthSyncProviderLabel } from '../../lib/device-health/sync-report/sync-report-texts'
import { DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE } from '../../lib/direct-watch/results'
import type { HealthSyncProvider, HealthSyncTrigger } from '../../types/device-health'
import type { MobileApp } from '../app/mobile-app'
import { runAndroidSync } from './android-run'
import { runAppleHealthSync } from './apple-health-run'
import { beginHealthSyncRecord, decideHealthSync, recordRefusal } from './sync-record'
import { type DeviceHealthSyncResult, SyncRun, type SyncRunEnd } from './sync-run'
import { WatchSourceActions } from './watch-source.actions'

const HEALTH_SYNC_RELIABILITY_START_DELAY_MS = 2000
const HEALTH_SYNC_RELIABILITY_TICK_MS = 60_000

/** Every reading of the athlete's watch and of the phone's health store begins here. */
export class DeviceHealthActions {
  /** The latest run, while it is under way. */
  private run: SyncRun | null = null
  private readonly watchSource: WatchSourceActions

  constructor(private readonly app: MobileApp) {
    this.watchSource = new WatchSourceActions(app)
  }

  /** For the selected day, unless another is named. */
  refreshWatchSourceResolution(entryDate?: string): Promise<void> {
    return this.watchSource.refreshWatchSourceResolution(entryDate)
  }

  /** Called once: the timers live as long as the page, whoever is signed in. */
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

  /** Null when nothing was read, or when the athlete has left before the end. */
  async syncDeviceHealth(
    entryDate: string,
    { trigger = 'manual' }: { trigger?: HealthSyncTrigger } = {},
  ): Promise<DeviceHealthSyncResult | null> {
    const { app } = this
    const isSilent = isAutomaticTrigger(trigger)
    const run = new SyncRun(app, entryDate, isSilent, app.consent.captureHealthDataConsent())
    // A run of whoever was signed in before, or under a consent that has ended, may take its time.
    const former = this.run?.isCurrent() ? this.run : null
    const decision = decideHealthSync(app, entryDate, trigger, this.isInTheWay(run, former))
    if (decision.shouldRun) return this.carryOut(run, trigger, former)

    recordRefusal(app, decision, trigger)
    if (run.isSilent) return null
    if (decision.reasonCode === 'permission_missing') app.consent.requireHealthDataConsent()
    if (decision.reasonCode === 'sync_in_flight') {
      app.update({ error: null, message: describeRunning(former?.provider) })
    }
    return null
  }

  /** Whoever asks for a day gets it, after a silent reading that may end without any data. */
  private isInTheWay(run: SyncRun, former: SyncRun | null): boolean {
    const { directWatch, syncQueueFlushInFlight } = this.app
    if (run.isSilent) return former !== null || directWatch.isBusy || syncQueueFlushInFlight
    return former ? !former.isSilent : directWatch.isBusy
  }

  private async carryOut(
    run: SyncRun,
    trigger: HealthSyncTrigger,
    former: SyncRun | null,
  ): Promise<DeviceHealthSyncResult | null> {
    this.run = run
    try {
      if (!run.isSilent) {
        run.begin('Синхронизирую данные часов...')
        await former?.hasRead
      }
      return run.isCurrent() ? await this.read(run, trigger) : null
    } finally {
      this.leave(run)
    }
  }

  private async read(run: SyncRun, trigger: HealthSyncTrigger): Promise<DeviceHealthSyncResult | null> {
    const { app } = this
    const recordEnd = beginHealthSyncRecord(app, run.entryDate, trigger)
    const { outcome, provider, said } = await this.readSource(run)
    if (!run.isCurrent()) return null
    // A later run has the last word on how it went.
    if (this.run === run) recordEnd({ outcome, provider })
    run.end(said)
    return { outcome, provider }
  }

  private async readSource(run: SyncRun): Promise<SyncRunEnd> {
    try {
      return await (isAppleHealthRuntime() ? runAppleHealthSync(run) : runAndroidSync(run))
    } catch (error) {
      // Both roads know what a source can do; this is a fault of their own.
      this.app.errorReports.reportClientError('unhandled-rejection', error)
      return { outcome: 'failed', provider: run.provider, said: run.describeFailure() }
    }
  }

  private leave(run: SyncRun): void {
    if (this.run === run) this.run = null
    run.leave()
  }
}

function describeRunning(provider: HealthSyncProvider = 'unknown'): string {
  const isStore = provider === 'apple_health' || provider === 'health_connect'
  return isStore
    ? `${getHealthSyncProviderLabel(provider, 'ru')} уже синхронизируется. Данные обновятся автоматически.`
    : DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE
}
