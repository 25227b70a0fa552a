import { readDirectWatchActivityInventory } from '../../integrations/direct-watch/inventory'
import { probeDirectWatchClassicSession } from '../../integrations/direct-watch/plugin'
import { addDays, formatDate, todayValue } from '../../lib/dates'
import { formatDirectWatchAuthFailure } from '../../lib/direct-watch/day-payload'
import { DIRECT_WATCH_HISTORY_SYNC_DAYS as TOTAL } from '../../lib/direct-watch/history'
import type { DirectWatchProbeResult } from '../../lib/direct-watch/result-records'
import { DIRECT_WATCH_NOTHING_NEW_MESSAGE } from '../../lib/direct-watch/results'
import { getErrorMessage } from '../../lib/friendly-error'
import { withFullStop } from '../../lib/text'
import { isExcludedDay } from '../../privacy/health-data-consent'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import type { DirectWatchConfig } from '../../types/device-health'
import type { SubmitOutcome } from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import type { DeviceReadOperation, DeviceReadOutcome } from '../common/device-read'
import { delay } from './background-result'
import { buildDayPayload, isDayConfirmedEmpty, READ_BUT_NOT_SAVED_MESSAGE } from './day-payloads'
import type { LinkedWatch } from './linked-watch'

const DIRECT_WATCH_HISTORY_SYNC_DAY_DELAY_MS = 350
const IDLE_CHECK_MS = 1000

/**
 * Thrown if the watch rejects the authentication key. This ends the history sync, because every other day
 * would fail too.
 */
class InvalidKeyError extends Error {}

/** One history sync: reads the last 30 days from the watch, newest first, and sends them to the server. */
export class HistoryRun {
  /** Number of days that were read without an error, including those without new data. */
  syncedDayCount = 0
  hasNewData = false
  private hasFailed = false
  private isQueued = false
  private lastError: string | null = null
  /** How many of the 30 days have files on the watch, or null if this is unknown. */
  private availableDays: number | null = null
  private fileCount: number | null = null

  /**
   * The days to read. Days that were recorded without consent are excluded: they are read only if the athlete
   * opens such a day and syncs it.
   */
  private readonly days: readonly string[]
  private readonly configBefore = loadDirectWatchConfig()

  constructor(
    private readonly app: MobileApp,
    private readonly watch: LinkedWatch,
    private readonly reading: DeviceReadOperation,
  ) {
    const lastDays = Array.from({ length: TOTAL }, (_, back) => addDays(todayValue(), -back))
    this.days = lastDays.filter(day => !isExcludedDay(app.state.healthDataConsent, day))
  }

  async run(): Promise<DeviceReadOutcome> {
    try {
      this.saveProgress(0, { lastHistorySyncStartedAt: new Date().toISOString() })
      this.reading.begin(`Первая синхронизация истории: 0 из ${TOTAL}.`)
      await this.waitUntilWatchIsIdle()
      await this.app.directWatch.service.syncDirectWatchServiceSettings({ silent: true })
      const days = await this.listAvailableDays()
      await this.syncDays(days)
      return this.finish()
    } catch (error) {
      return this.fail(getErrorMessage(error, 'Первая синхронизация истории остановилась.'))
    }
  }

  /** Waits until no other operation uses the watch. */
  private async waitUntilWatchIsIdle(): Promise<void> {
    const { directWatch } = this.app
    while (this.watch.isCurrent() && directWatch.isExchanging) await delay(IDLE_CHECK_MS)
  }

  /**
   * Reads from the watch which days have files. Returns all days if the watch lists no files, or if the list
   * can't be read.
   */
  private async listAvailableDays(): Promise<readonly string[]> {
    const { authKeyHex, deviceId, isCurrent } = this.watch
    if (!isCurrent()) return []
    this.reading.showProgress('Проверяю, за какие дни часы готовы отдать историю...')
    try {
      const { entryDates, fileCount, probe } = await readDirectWatchActivityInventory(deviceId, authKeyHex)
      if (!isCurrent()) return []
      requireValidKey(probe)
      const available = this.days.filter(day => entryDates.includes(day))
      this.availableDays = available.length
      this.fileCount = fileCount
      this.saveProgress(0)
      this.app.updateDirectWatchDiagnostic({ classicProbe: probe })
      this.reading.showProgress(
        fileCount > 0
          ? `Часы нашли данные: ${available.length} из ${TOTAL} дней.`
          : 'Список истории пустой, пробуем проверить дни напрямую.',
      )
      if (fileCount === 0) return this.days
      if (available.length === 0) this.lastError = 'Часы нашли историю, но не за последние 30 дней.'
      return available
    } catch (error) {
      if (error instanceof InvalidKeyError) throw error
      this.lastError = getErrorMessage(error, 'Не удалось получить список истории часов.')
      this.saveProgress(0)
      return this.days
    }
  }

  private async syncDays(days: readonly string[]): Promise<void> {
    for (const day of days) {
      if (!this.watch.isCurrent()) return
      const position = this.days.indexOf(day) + 1
      this.saveProgress(position - 1, { lastHistorySyncCurrentDate: day })
      this.reading.showProgress(
        withFullStop(`Первая синхронизация истории: ${position} из ${TOTAL} · ${formatDate(day)}`),
      )
      await this.syncDay(day)
      this.saveProgress(position, { lastHistorySyncCurrentDate: day })
      // Stops after the first day that had to be queued. Queued days need much storage, which could then be
      // too full for the athlete's reports.
      if (this.isQueued) return
      await delay(DIRECT_WATCH_HISTORY_SYNC_DAY_DELAY_MS)
    }
  }

  private async syncDay(day: string): Promise<void> {
    const { authKeyHex, deviceId, isCurrent } = this.watch
    let probe: DirectWatchProbeResult | null = null
    try {
      probe = await probeDirectWatchClassicSession(deviceId, true, authKeyHex, true, day)
      if (!isCurrent()) return
      requireValidKey(probe)
      const outcome = await this.sendDay(day, probe)
      if (outcome === 'skipped') throw new Error(READ_BUT_NOT_SAVED_MESSAGE)
      this.syncedDayCount += 1
      this.isQueued = outcome === 'queued'
    } catch (error) {
      if (error instanceof InvalidKeyError) throw error
      this.lastError = getErrorMessage(error, withFullStop(`Часы не отдали данные за ${formatDate(day)}`))
      this.hasFailed ||= !probe || !isDayConfirmedEmpty(day, probe)
    }
  }

  /**
   * Sends the data of one day. Also returns `submitted` if there is nothing to send, because the server
   * already has the day.
   */
  private async sendDay(day: string, probe: DirectWatchProbeResult): Promise<SubmitOutcome> {
    const payload = buildDayPayload(this.app, day, this.watch.deviceId, probe)
    if (!payload) return 'submitted'
    this.hasNewData = true
    const options = { probe: probe, isCurrent: this.watch.isCurrent, skipWeather: true }
    return this.app.directWatch.delivery.submitDirectWatchSyncPayload(payload, options)
  }

  private finish(): DeviceReadOutcome {
    const { availableDays, hasFailed, hasNewData, syncedDayCount } = this
    const isUpToDate = !hasNewData && !hasFailed && syncedDayCount > 0
    if (isUpToDate && this.wasSyncedBefore()) {
      this.watch.updateConfig({ ...getHistoryFields(this.configBefore), unreadDays: 0 })
      return { message: DIRECT_WATCH_NOTHING_NEW_MESSAGE }
    }
    const isComplete = syncedDayCount === this.days.length && !this.isQueued
    const hasAllAvailableDays = availableDays !== null && availableDays > 0 && syncedDayCount >= availableDays
    this.saveProgress(TOTAL, {
      lastHistorySyncCurrentDate: this.days.at(-1) ?? null,
      lastHistorySyncError: isComplete ? null : this.lastError,
      unreadDays: 0,
      lastHistorySyncStatus: isComplete ? 'completed' : syncedDayCount > 0 ? 'partial' : 'error',
      ...(syncedDayCount > 0 && { lastHistorySyncedAt: new Date().toISOString() }),
    })
    if (isUpToDate) return { message: DIRECT_WATCH_NOTHING_NEW_MESSAGE }
    if (syncedDayCount === 0)
      return { error: this.lastError ?? 'Часы не отдали данные за последние 30 дней.' }
    if (isComplete) return { message: `История часов загружена: ${syncedDayCount} из ${TOTAL} дней.` }
    return hasAllAvailableDays
      ? { message: `История часов загружена: все доступные дни ${syncedDayCount} из ${availableDays}.` }
      : { message: this.describePartialHistory() }
  }

  private fail(error: string): DeviceReadOutcome {
    const isPartial = this.syncedDayCount > 0
    this.watch.updateConfig({
      lastHistorySyncError: error,
      lastHistorySyncStatus: isPartial ? 'partial' : 'error',
    })
    return { error, ...(isPartial && { message: this.describePartialHistory() }) }
  }

  private describePartialHistory(): string {
    return `История часов частично загружена: ${this.syncedDayCount} из ${TOTAL} дней.`
  }

  private wasSyncedBefore(): boolean {
    const { lastHistorySyncStatus: status } = this.configBefore
    return status === 'completed' || status === 'partial'
  }

  /** Stores the progress in the config, from which the watch panel shows it. */
  private saveProgress(completedDays: number, patch: Partial<DirectWatchConfig> = {}): void {
    this.watch.updateConfig({
      lastHistorySyncStatus: 'running',
      lastHistorySyncCurrentDate: this.days[0] ?? null,
      lastHistorySyncCompletedDays: completedDays,
      lastHistorySyncSuccessDays: this.syncedDayCount,
      lastHistorySyncTotalDays: TOTAL,
      lastHistorySyncAvailableDays: this.availableDays,
      lastHistorySyncFileCount: this.fileCount,
      lastHistorySyncError: this.lastError,
      ...patch,
    })
  }
}

function requireValidKey(probe: DirectWatchProbeResult): void {
  if (probe.authKeyStatus !== 'valid') throw new InvalidKeyError(formatDirectWatchAuthFailure(probe))
}

function getHistoryFields(config: DirectWatchConfig): Partial<DirectWatchConfig> {
  return Object.fromEntries(Object.entries(config).filter(([name]) => name.startsWith('lastHistorySync')))
}
