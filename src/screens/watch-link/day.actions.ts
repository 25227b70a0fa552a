import { countStoredDirectWatchWorkouts } from '../../lib/device-health/day/device-health-day'
import { formatDirectWatchCoordinatorReason } from '../../lib/direct-watch/coordinator-texts'
import {
  buildDirectWatchActivitySyncDiagnostic,
  DIRECT_WATCH_NOTHING_NEW_MESSAGE,
  DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE,
  formatDirectWatchDailySyncResultMessage,
} from '../../lib/direct-watch/results'
import { getErrorMessage } from '../../lib/friendly-error'
import type { DirectWatchDayReadResult } from '../../types/direct-watch'
import type { MobileApp } from '../app/mobile-app'
import { DeviceReading, type ReadingEnd } from '../common/device-reading'
import { buildDay, countUnreadDays, describeActivity, READ_BUT_NOT_SAVED } from './day-reading'
import { captureLinkedWatch, type LinkedWatch, requireLinkedWatch } from './linked-watch'
import { BUSY, type ServiceSync } from './service-exchange'

const NOT_OPENED = 'Не удалось открыть прямое подключение часов.'
const NOT_READ = 'Не удалось считать день с часов.'

/** Reads one day from the watch, for whoever asks for it. */
export class WatchDayActions {
  constructor(private readonly app: MobileApp) {}

  /** For the panel's own button. */
  async syncDirectWatch(entryDate: string): Promise<void> {
    const { app } = this
    const notAthlete = 'Прямая синхронизация часов выполняется в Android-приложении спортсмена.'
    const watch = requireLinkedWatch(app, { notAthlete })
    if (!watch) return
    app.directWatch.service.resume()
    const reading = new DeviceReading(app, false, watch.isCurrent)
    try {
      reading.begin('Читаю день напрямую с часов...')
      reading.end(await this.readAndSend(entryDate, reading))
    } catch (error) {
      reading.end({ error: getErrorMessage(error, NOT_READ) })
    } finally {
      reading.leave()
    }
  }

  private async readAndSend(entryDate: string, reading: DeviceReading): Promise<ReadingEnd> {
    const { directWatch, state } = this.app
    const { isCurrent } = reading
    const read = await this.readDirectWatchDailyWithServiceSession(entryDate)
    const { isUpToDate, payload, payloadError, serviceBusy, serviceResult } = read
    if (serviceBusy) return { message: DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE }
    if (isUpToDate) return { message: DIRECT_WATCH_NOTHING_NEW_MESSAGE }
    if (!payload) throw payloadError

    const options = { reading: serviceResult, isCurrent }
    const outcome = await directWatch.delivery.submitDirectWatchSyncPayload(payload, options)
    if (outcome === 'skipped') return { error: READ_BUT_NOT_SAVED }
    await reading.readAgain()
    const held = countStoredDirectWatchWorkouts(state, state.session.user?.athleteId, entryDate)
    return {
      message: formatDirectWatchDailySyncResultMessage(payload, serviceResult, held, outcome === 'queued'),
    }
  }

  /** Never fails: what went wrong is in the result. */
  async readDirectWatchDailyWithServiceSession(entryDate: string): Promise<DirectWatchDayReadResult> {
    const { directWatch } = this.app
    const watch = captureLinkedWatch(this.app)
    const sync = directWatch.isBusy
      ? BUSY
      : await directWatch.service.syncDirectWatchServiceSettings({
          entryDate,
          fetchActivity: true,
          silent: true,
        })
    const read = {
      payload: null,
      payloadError: null,
      isUpToDate: false,
      serviceBusy: sync.isBusy,
      serviceOk: sync.isOk,
      serviceResult: sync.result,
    }
    if (sync.isBusy) return { ...read, payloadError: new Error(DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE) }
    if (!watch?.isCurrent()) return { ...read, payloadError: new Error(NOT_OPENED) }
    return { ...read, ...this.build(entryDate, watch, sync) }
  }

  private build(
    entryDate: string,
    watch: LinkedWatch,
    { error, isOk, result }: ServiceSync,
  ): Pick<DirectWatchDayReadResult, 'isUpToDate' | 'payload' | 'payloadError'> {
    const { state } = this.app
    let payload: DirectWatchDayReadResult['payload'] = null
    let payloadError: Error | null = null
    try {
      if (result) payload = buildDay(this.app, entryDate, watch.deviceId, result)
      else if (!isOk) throw new Error(formatDirectWatchCoordinatorReason(error ?? NOT_OPENED))
    } catch (failure) {
      payloadError = new Error(getErrorMessage(failure, NOT_READ))
    }
    const isUpToDate = result !== null && !payload && !payloadError
    const known = countStoredDirectWatchWorkouts(state, state.session.user?.athleteId, entryDate)
    const held = isUpToDate ? (known ?? 0) : known
    const verdict = buildDirectWatchActivitySyncDiagnostic(payload, result, payloadError, held)
    watch.note({
      ...describeActivity(verdict),
      ...(result && { unreadDays: countUnreadDays(this.app, result) }),
    })
    // The service may take longer than anybody waits.
    if (!payload && !isUpToDate) payloadError ??= new Error(verdict.message)
    return { isUpToDate, payload, payloadError }
  }
}
