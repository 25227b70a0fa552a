/*
 * Reads one day from the linked watch and delivers it, or only reads it for a caller that handles
 * the result itself. The full path runs from syncDirectWatch through readAndSend, which gets the
 * day from readDirectWatchDailyWithServiceSession and hands its payload to the delivery. The
 * reading half reports a failure in its result, while readAndSend throws it, so that
 * syncDirectWatch turns it into the shown error. The watch is captured before the service call and
 * checked after it, because the link can change during the wait.
 */
import { countStoredDirectWatchWorkouts } from '../../lib/device-health/day/device-health-day'
import { formatDirectWatchCoordinatorReason } from '../../lib/direct-watch/coordinator-texts'
import type { DirectWatchDayReadResult } from '../../lib/direct-watch/result-records'
import {
  buildDirectWatchActivitySyncDiagnostic,
  DIRECT_WATCH_NOTHING_NEW_MESSAGE,
  DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE,
  formatDirectWatchDailySyncResultMessage,
} from '../../lib/direct-watch/results'
import { getErrorMessage } from '../../lib/friendly-error'
import type { MobileApp } from '../app/mobile-app'
import { DeviceReadOperation, type DeviceReadOutcome } from '../common/device-read'
import {
  buildActivityPatch,
  buildDayPayload,
  countMissedDays,
  READ_BUT_NOT_SAVED_MESSAGE,
} from './day-payloads'
import { captureLinkedWatch, type LinkedWatch, requireLinkedWatch } from './linked-watch'
import { BUSY_SYNC, type ServiceSyncOutcome } from './service-exchange'

const NOT_CONNECTED_MESSAGE = 'Не удалось открыть прямое подключение часов.'
const DAY_NOT_READ_MESSAGE = 'Не удалось считать день с часов.'

export class WatchDayActions {
  constructor(private readonly app: MobileApp) {}

  /** Reads one day from the watch, sends it to the server and shows the outcome. */
  async syncDirectWatch(entryDate: string): Promise<void> {
    const { app } = this
    const notAthleteMessage = 'Прямая синхронизация часов выполняется в Android-приложении спортсмена.'
    const watch = requireLinkedWatch(app, { notAthleteMessage })
    if (!watch) return
    app.directWatch.service.clearStopped()
    const reading = new DeviceReadOperation(app, false, watch.isCurrent)
    try {
      // Begins inside the try, so that the finally block also releases the lock if this call
      // throws.
      reading.begin('Читаю день напрямую с часов...')
      reading.end(await this.readAndSend(entryDate, reading))
    } catch (error) {
      reading.end({ error: getErrorMessage(error, DAY_NOT_READ_MESSAGE) })
    } finally {
      reading.releaseLock()
    }
  }

  private async readAndSend(entryDate: string, reading: DeviceReadOperation): Promise<DeviceReadOutcome> {
    const { directWatch, state } = this.app
    const { isCurrent } = reading
    const read = await this.readDirectWatchDailyWithServiceSession(entryDate)
    const { isUpToDate, payload, payloadError, serviceBusy, serviceResult } = read
    // A busy read also carries a payloadError. This test must stay before the throw, or a sync
    // that is already running would be shown as an error instead of a message.
    if (serviceBusy) return { message: DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE }
    if (isUpToDate) return { message: DIRECT_WATCH_NOTHING_NEW_MESSAGE }
    // A payloadError is set whenever this line is reached without a payload: an unlinked watch
    // sets its own, and buildPayload falls back to the outcome message.
    if (!payload) throw payloadError

    const options = { probe: serviceResult, isCurrent }
    const outcome = await directWatch.delivery.submitDirectWatchSyncPayload(payload, options)
    if (outcome === 'skipped') return { error: READ_BUT_NOT_SAVED_MESSAGE }
    // Awaited before the workouts are counted, so that the count in the message is taken after the
    // refresh.
    await reading.refreshAfterWrites()
    const workoutCount = countStoredDirectWatchWorkouts(state, state.session.user?.athleteId, entryDate)
    return {
      message: formatDirectWatchDailySyncResultMessage(
        payload,
        serviceResult,
        workoutCount,
        outcome === 'queued',
      ),
    }
  }

  /**
   * Reads one day from the watch, but doesn't send it to the server. Never throws: the result contains the
   * error.
   */
  async readDirectWatchDailyWithServiceSession(entryDate: string): Promise<DirectWatchDayReadResult> {
    const { directWatch } = this.app
    const watch = captureLinkedWatch(this.app)
    const sync = directWatch.isBusy
      ? BUSY_SYNC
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
    // Tested before the link, so that a busy watch gives the busy text even if it is no longer the
    // linked one. The spread comes first, because the new payloadError has to replace the null in
    // it.
    if (sync.isBusy) return { ...read, payloadError: new Error(DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE) }
    if (!watch?.isCurrent()) return { ...read, payloadError: new Error(NOT_CONNECTED_MESSAGE) }
    return { ...read, ...this.buildPayload(entryDate, watch, sync) }
  }

  private buildPayload(
    entryDate: string,
    watch: LinkedWatch,
    { error, isOk, result }: ServiceSyncOutcome,
  ): Pick<DirectWatchDayReadResult, 'isUpToDate' | 'payload' | 'payloadError'> {
    const { state } = this.app
    let payload: DirectWatchDayReadResult['payload'] = null
    let payloadError: Error | null = null
    try {
      // A result takes precedence over the status: if there is one, the day is built from it even
      // when isOk is false. Only a failed sync without a result throws here.
      if (result) payload = buildDayPayload(this.app, entryDate, watch.deviceId, result)
      else if (!isOk) throw new Error(formatDirectWatchCoordinatorReason(error ?? NOT_CONNECTED_MESSAGE))
    } catch (failure) {
      payloadError = new Error(getErrorMessage(failure, DAY_NOT_READ_MESSAGE))
    }
    // Up to date means that a result arrived but gave no payload and no error. If buildDayPayload
    // returns null this is true; if it throws, or if result is null, it is false.
    const isUpToDate = result !== null && !payload && !payloadError
    const storedCount = countStoredDirectWatchWorkouts(state, state.session.user?.athleteId, entryDate)
    // An up-to-date day without a stored count is passed on as 0 workouts. In the other cases a
    // missing count stays missing, so that it is not mistaken for a known zero.
    const knownWorkoutCount = isUpToDate ? (storedCount ?? 0) : storedCount
    const outcome = buildDirectWatchActivitySyncDiagnostic(payload, result, payloadError, knownWorkoutCount)
    // Saves the diagnostic for failed reads too. Without a result the patch has no unreadDays key,
    // since no missed days could be counted.
    watch.updateConfig({
      ...buildActivityPatch(outcome),
      ...(result && { unreadDays: countMissedDays(this.app, result) }),
    })
    // If the sync service has not finished in time, there is neither a payload nor an error. Returns the
    // message of the outcome as the error.
    if (!payload && !isUpToDate) payloadError ??= new Error(outcome.message)
    return { isUpToDate, payload, payloadError }
  }
}
