import { formatDirectWatchAuthFailure } from '../../integrations/direct-watch/day-payload'
import { readDirectWatchActivityInventory } from '../../integrations/direct-watch/inventory'
import { probeDirectWatchClassicSession } from '../../integrations/direct-watch/plugin'
import type { DirectWatchProbeResult } from '../../integrations/direct-watch/result-records'
import { addDays, formatDate, todayValue } from '../../lib/dates'
import { DIRECT_WATCH_HISTORY_SYNC_DAYS as TOTAL } from '../../lib/direct-watch/history'
import { DIRECT_WATCH_NOTHING_NEW_MESSAGE } from '../../lib/direct-watch/results'
import { getErrorMessage } from '../../lib/friendly-error'
import { withFullStop } from '../../lib/text'
import { isExcludedDay } from '../../privacy/health-data-consent'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import type { DirectWatchConfig } from '../../types/device-health'
import type { SubmitOutcome } from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import type { DeviceReading, ReadingEnd } from '../common/device-reading'
import { delay } from './coordinator-result'
import { buildDay, hasNothingOf, READ_BUT_NOT_SAVED } from './day-reading'
import type { LinkedWatch } from './linked-watch'

const DIRECT_WATCH_HISTORY_SYNC_DAY_DELAY_MS = 350
const REST_CHECK_MS = 1000

/** The watch does not accept the key: no other day would fare better. */
class KeyRefusal extends Error {}

/** One walk back over the last thirty days, the newest first. */
export class HistoryRun {
  /** Days that the phone has from the watch by now. */
  readDays = 0
  /** Something was read that the phone did not have. */
  hasNews = false
  private hasFailed = false
  private isQueued = false
  private lastError: string | null = null
  /** How many of the thirty days the watch has files of; null until it has said so. */
  private availableDays: number | null = null
  private fileCount: number | null = null

  /** What the athlete has kept back is read only when they ask for that very day. */
  private readonly days: readonly string[]
  private readonly before = loadDirectWatchConfig()

  constructor(
    private readonly app: MobileApp,
    private readonly watch: LinkedWatch,
    private readonly reading: DeviceReading,
  ) {
    const lastDays = Array.from({ length: TOTAL }, (_, back) => addDays(todayValue(), -back))
    this.days = lastDays.filter(day => !isExcludedDay(app.state.healthDataConsent, day))
  }

  async carryOut(): Promise<ReadingEnd> {
    try {
      this.note(0, { lastHistorySyncStartedAt: new Date().toISOString() })
      this.reading.begin(`Первая синхронизация истории: 0 из ${TOTAL}.`)
      await this.waitForOthers()
      await this.app.directWatch.service.syncDirectWatchServiceSettings({ silent: true })
      const days = await this.listDays()
      await this.readDaysOf(days)
      return this.finish()
    } catch (error) {
      return this.breakOff(getErrorMessage(error, 'Первая синхронизация истории остановилась.'))
    }
  }

  /** A silent reading may be under way; with the history begun no other starts. */
  private async waitForOthers(): Promise<void> {
    const { directWatch } = this.app
    while (this.watch.isCurrent() && directWatch.isExchanging) await delay(REST_CHECK_MS)
  }

  private async listDays(): Promise<readonly string[]> {
    const { authKeyHex, deviceId, isCurrent } = this.watch
    if (!isCurrent()) return []
    this.reading.tell('Проверяю, за какие дни часы готовы отдать историю...')
    try {
      const { entryDates, fileCount, probe } = await readDirectWatchActivityInventory(deviceId, authKeyHex)
      if (!isCurrent()) return []
      requireKey(probe)
      const available = this.days.filter(day => entryDates.includes(day))
      this.availableDays = available.length
      this.fileCount = fileCount
      this.note(0)
      this.app.updateDirectWatchDiagnostic({ classicProbe: probe })
      this.reading.tell(
        fileCount > 0
          ? `Часы нашли данные: ${available.length} из ${TOTAL} дней.`
          : 'Список истории пустой, пробуем проверить дни напрямую.',
      )
      if (fileCount === 0) return this.days
      if (available.length === 0) this.lastError = 'Часы нашли историю, но не за последние 30 дней.'
      return available
    } catch (error) {
      if (error instanceof KeyRefusal) throw error
      this.lastError = getErrorMessage(error, 'Не удалось получить список истории часов.')
      this.note(0)
      return this.days
    }
  }

  private async readDaysOf(days: readonly string[]): Promise<void> {
    for (const day of days) {
      if (!this.watch.isCurrent()) return
      const position = this.days.indexOf(day) + 1
      this.note(position - 1, { lastHistorySyncCurrentDate: day })
      this.reading.tell(
        withFullStop(`Первая синхронизация истории: ${position} из ${TOTAL} · ${formatDate(day)}`),
      )
      await this.readDay(day)
      this.note(position, { lastHistorySyncCurrentDate: day })
      // A day that waits for the network weighs much, and typed reports need the room.
      if (this.isQueued) return
      await delay(DIRECT_WATCH_HISTORY_SYNC_DAY_DELAY_MS)
    }
  }

  private async readDay(day: string): Promise<void> {
    const { authKeyHex, deviceId, isCurrent } = this.watch
    let probe: DirectWatchProbeResult | null = null
    try {
      probe = await probeDirectWatchClassicSession(deviceId, true, authKeyHex, true, day)
      if (!isCurrent()) return
      requireKey(probe)
      const outcome = await this.send(day, probe)
      if (outcome === 'skipped') throw new Error(READ_BUT_NOT_SAVED)
      this.readDays += 1
      this.isQueued = outcome === 'queued'
    } catch (error) {
      if (error instanceof KeyRefusal) throw error
      this.lastError = getErrorMessage(error, withFullStop(`Часы не отдали данные за ${formatDate(day)}`))
      this.hasFailed ||= !probe || !hasNothingOf(day, probe)
    }
  }

  /** A day of which the watch has nothing new was sent before. */
  private async send(day: string, probe: DirectWatchProbeResult): Promise<SubmitOutcome> {
    const payload = buildDay(this.app, day, this.watch.deviceId, probe)
    if (!payload) return 'submitted'
    this.hasNews = true
    const options = { reading: probe, isCurrent: this.watch.isCurrent, skipWeather: true }
    return this.app.directWatch.delivery.submitDirectWatchSyncPayload(payload, options)
  }

  private finish(): ReadingEnd {
    const { availableDays, hasFailed, hasNews, readDays } = this
    const isUpToDate = !hasNews && !hasFailed && readDays > 0
    if (isUpToDate && this.hasFormerOutcome()) {
      this.watch.note({ ...getHistoryFields(this.before), unreadDays: 0 })
      return { message: DIRECT_WATCH_NOTHING_NEW_MESSAGE }
    }
    const isWhole = readDays === this.days.length && !this.isQueued
    const hasAll = availableDays !== null && availableDays > 0 && readDays >= availableDays
    this.note(TOTAL, {
      lastHistorySyncCurrentDate: this.days.at(-1) ?? null,
      lastHistorySyncError: isWhole ? null : this.lastError,
      unreadDays: 0,
      lastHistorySyncStatus: isWhole ? 'completed' : readDays > 0 ? 'partial' : 'error',
      ...(readDays > 0 && { lastHistorySyncedAt: new Date().toISOString() }),
    })
    if (isUpToDate) return { message: DIRECT_WATCH_NOTHING_NEW_MESSAGE }
    if (readDays === 0) return { error: this.lastError ?? 'Часы не отдали данные за последние 30 дней.' }
    if (isWhole) return { message: `История часов загружена: ${readDays} из ${TOTAL} дней.` }
    return hasAll
      ? { message: `История часов загружена: все доступные дни ${readDays} из ${availableDays}.` }
      : { message: this.describePart() }
  }

  private breakOff(error: string): ReadingEnd {
    const hasRead = this.readDays > 0
    this.watch.note({ lastHistorySyncError: error, lastHistorySyncStatus: hasRead ? 'partial' : 'error' })
    return { error, ...(hasRead && { message: this.describePart() }) }
  }

  private describePart(): string {
    return `История часов частично загружена: ${this.readDays} из ${TOTAL} дней.`
  }

  private hasFormerOutcome(): boolean {
    const { lastHistorySyncStatus: status } = this.before
    return status === 'completed' || status === 'partial'
  }

  /** The panel tells from it how far the run has come. */
  private note(completedDays: number, patch: Partial<DirectWatchConfig> = {}): void {
    this.watch.note({
      lastHistorySyncStatus: 'running',
      lastHistorySyncCurrentDate: this.days[0] ?? null,
      lastHistorySyncCompletedDays: completedDays,
      lastHistorySyncSuccessDays: this.readDays,
      lastHistorySyncTotalDays: TOTAL,
      lastHistorySyncAvailableDays: this.availableDays,
      lastHistorySyncFileCount: this.fileCount,
      lastHistorySyncError: this.lastError,
      ...patch,
    })
  }
}

function requireKey(probe: DirectWatchProbeResult): void {
  if (probe.authKeyStatus !== 'valid') throw new KeyRefusal(formatDirectWatchAuthFailure(probe))
}

function getHistoryFields(config: DirectWatchConfig): Partial<DirectWatchConfig> {
  return Object.fromEntries(Object.entries(config).filter(([name]) => name.startsWith('lastHistorySync')))
}
