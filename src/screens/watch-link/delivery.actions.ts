import { ackDirectWatchActivityFiles } from '../../integrations/direct-watch/plugin'
import {
  listDirectWatchFilesToAcknowledge,
  markDirectWatchRawCacheAckError,
  markDirectWatchRawCacheAcked,
  markDirectWatchRawCacheQueued,
  markDirectWatchRawCacheSubmitted,
} from '../../integrations/direct-watch/raw-cache'
import type {
  DirectWatchBackgroundSyncResult,
  DirectWatchProbeResult,
} from '../../lib/direct-watch/result-records'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import type { SubmitOutcome } from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import { deleteBackgroundResult } from './background-result'
import { buildOtherDayPayloads } from './day-payloads'
import { captureLinkedWatch, type LinkedWatch } from './linked-watch'
import { mergeWithStoredDay } from './merge-stored-day'
import { WEATHER_ONLY } from './service-exchange'

interface WatchSubmitOptions {
  /** The result of the device read from which the payload was built. Its data of other days is sent too. */
  probe?: DirectWatchBackgroundSyncResult | DirectWatchProbeResult | null
  /** Returns false when the caller no longer needs the delivery, which then stops. */
  isCurrent?: () => boolean
  /** True to skip the weather update that follows a delivery. */
  skipWeather?: boolean
}

/**
 * Sends the data of a watch to the server. Then acknowledges the files whose data has arrived, so that the
 * watch deletes them.
 */
export class WatchDeliveryActions {
  /**
   * The end of the last acknowledgement. The next one waits for it, so that no file is acknowledged twice.
   */
  private lastAcknowledgement: Promise<unknown> = Promise.resolve()

  constructor(private readonly app: MobileApp) {}

  /**
   * Sends or queues the day. Returns `skipped` if any part of it could neither be sent nor queued: the watch
   * keeps its files then. If everything was sent, also sends the other days of the same device read and
   * acknowledges the files.
   */
  async submitDirectWatchSyncPayload(
    payload: DirectWatchDailySyncPayload,
    options: WatchSubmitOptions = {},
  ): Promise<SubmitOutcome> {
    const { directWatch } = this.app
    const linkedWatch = captureLinkedWatch(this.app)
    if (!linkedWatch) return 'skipped'
    const isCurrent = () => linkedWatch.isCurrent() && options.isCurrent?.() !== false
    const watch = { ...linkedWatch, isCurrent }

    directWatch.directWatchDeliveriesInFlight += 1
    try {
      const outcome = await this.send(payload, isCurrent)
      // Deletes the stored result of a background read, so that it is not processed again.
      const { probe } = options
      if (outcome !== 'skipped' && probe && 'backgroundSavedAt' in probe) await deleteBackgroundResult(probe)
      if (outcome !== 'submitted') return outcome
      if (probe) await this.sendOtherDays(payload.summary.entryDate, probe, watch)
      const hasAcknowledged = await this.acknowledgeDeliveredFiles(watch)
      if (hasAcknowledged && !options.skipWeather && isCurrent())
        await directWatch.service.syncDirectWatchServiceSettings(WEATHER_ONLY)
      return outcome
    } finally {
      directWatch.directWatchDeliveriesInFlight -= 1
    }
  }

  private async send(payload: DirectWatchDailySyncPayload, isCurrent: () => boolean): Promise<SubmitOutcome> {
    const { healthWrites, state } = this.app
    const options = { silent: true, isCurrent }
    const { summary, workouts } = mergeWithStoredDay(state, payload)
    const outcomes = [
      await healthWrites.submitDeviceHealthPayload(summary, options),
      ...(await healthWrites.submitWorkoutsByDate(workouts, options)),
    ]
    if (outcomes.includes('skipped')) return 'skipped'
    if (!outcomes.includes('queued')) return 'submitted'
    markDirectWatchRawCacheQueued(payload.rawCacheId)
    return 'queued'
  }

  private async sendOtherDays(
    entryDate: string,
    probe: DirectWatchProbeResult,
    { deviceId, isCurrent }: LinkedWatch,
  ): Promise<void> {
    for (const payload of buildOtherDayPayloads(this.app, entryDate, deviceId, probe)) {
      if ((await this.send(payload, isCurrent)) !== 'submitted' || !isCurrent()) return
    }
  }

  /**
   * Acknowledges the files whose data was sent from the queue. Call this after every flush. Does nothing
   * while another operation uses the watch.
   */
  async ackDirectWatchRawCachesAfterQueueFlush(isSessionCurrent: () => boolean): Promise<void> {
    const { directWatch } = this.app
    const watch = captureLinkedWatch(this.app)
    // The next delivery also acknowledges the files that are skipped here.
    if (!watch || directWatch.isBusy) return
    directWatch.directWatchDeliveriesInFlight += 1
    try {
      await this.acknowledgeDeliveredFiles({
        ...watch,
        isCurrent: () => watch.isCurrent() && isSessionCurrent(),
      })
    } finally {
      directWatch.directWatchDeliveriesInFlight -= 1
    }
  }

  /** Acknowledges all files whose data has arrived at the server. Returns false if there were none. */
  private acknowledgeDeliveredFiles(watch: LinkedWatch): Promise<boolean> {
    const acknowledgement = this.lastAcknowledgement.then(() => this.acknowledgeFiles(watch))
    this.lastAcknowledgement = acknowledgement.catch(() => undefined)
    return acknowledgement
  }

  private async acknowledgeFiles({ authKeyHex, deviceId, isCurrent }: LinkedWatch): Promise<boolean> {
    const triedCacheIds = new Set<string>()
    while (isCurrent()) {
      // Loads the list again before each acknowledgement, because a device read may have changed it: a file
      // can turn out to be damaged, or have grown.
      const next = listDirectWatchFilesToAcknowledge(deviceId).find(
        ({ cacheId }) => !triedCacheIds.has(cacheId),
      )
      if (!next) break
      const { cacheId, fileIds } = next
      triedCacheIds.add(cacheId)
      markDirectWatchRawCacheSubmitted(cacheId)
      try {
        const { activityFileAckIds = [], error } = await ackDirectWatchActivityFiles(
          deviceId,
          authKeyHex,
          fileIds,
        )
        if (!isCurrent()) break
        if (activityFileAckIds.length === 0) throw new Error(error ?? '')
        markDirectWatchRawCacheAcked(cacheId, activityFileAckIds)
      } catch (error) {
        if (isCurrent()) markDirectWatchRawCacheAckError(cacheId, error)
      }
    }
    return triedCacheIds.size > 0
  }
}
