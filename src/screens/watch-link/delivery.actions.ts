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
} from '../../integrations/direct-watch/result-records'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import type { SubmitOutcome } from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import { clearResult } from './coordinator-result'
import { buildOtherDays } from './day-reading'
import { joinDeliveredDay } from './delivered-day'
import { captureLinkedWatch, type LinkedWatch } from './linked-watch'
import { WEATHER_ONLY } from './service-exchange'

interface WatchSubmitOptions {
  /** What the day was built from. It may hold whole files of other days, which nothing else would ask for. */
  reading?: DirectWatchBackgroundSyncResult | DirectWatchProbeResult | null
  /** One more condition under which the caller still wants the result. */
  isCurrent?: () => boolean
  /** The watch is given no weather afterwards. */
  skipWeather?: boolean
}

/** Takes what a watch has recorded to the server, and only then lets the watch forget it. */
export class WatchDeliveryActions {
  /** The passes go one after another: each asks anew what is left to forget. */
  private lastPass: Promise<unknown> = Promise.resolve()

  constructor(private readonly app: MobileApp) {}

  /** A part that was refused or dropped makes the whole "skipped": the watch keeps its files. */
  async submitDirectWatchSyncPayload(
    payload: DirectWatchDailySyncPayload,
    options: WatchSubmitOptions = {},
  ): Promise<SubmitOutcome> {
    const { directWatch } = this.app
    const linked = captureLinkedWatch(this.app)
    if (!linked) return 'skipped'
    const isCurrent = () => linked.isCurrent() && options.isCurrent?.() !== false
    const watch = { ...linked, isCurrent }

    directWatch.directWatchDeliveriesInFlight += 1
    try {
      const outcome = await this.send(payload, isCurrent)
      // The phone's service offers its reading until somebody has taken it over.
      const { reading } = options
      if (outcome !== 'skipped' && reading && 'backgroundSavedAt' in reading) await clearResult(reading)
      if (outcome !== 'submitted') return outcome
      if (reading) await this.sendOtherDays(payload.summary.entryDate, reading, watch)
      const hasAsked = await this.forgetDeliveredFiles(watch)
      if (hasAsked && !options.skipWeather && isCurrent())
        await directWatch.service.syncDirectWatchServiceSettings(WEATHER_ONLY)
      return outcome
    } finally {
      directWatch.directWatchDeliveriesInFlight -= 1
    }
  }

  private async send(payload: DirectWatchDailySyncPayload, isCurrent: () => boolean): Promise<SubmitOutcome> {
    const { healthWrites, state } = this.app
    const options = { silent: true, isCurrent }
    const { summary, workouts } = joinDeliveredDay(state, payload)
    const outcomes = [
      await healthWrites.submitDeviceHealthPayload(summary, options),
      ...(await healthWrites.submitTrainings(workouts, options)),
    ]
    if (outcomes.includes('skipped')) return 'skipped'
    if (!outcomes.includes('queued')) return 'submitted'
    markDirectWatchRawCacheQueued(payload.rawCacheId)
    return 'queued'
  }

  private async sendOtherDays(
    entryDate: string,
    reading: DirectWatchProbeResult,
    { deviceId, isCurrent }: LinkedWatch,
  ): Promise<void> {
    for (const payload of buildOtherDays(this.app, entryDate, deviceId, reading)) {
      if ((await this.send(payload, isCurrent)) !== 'submitted' || !isCurrent()) return
    }
  }

  /** After a pass over the queue, which may have delivered days of the watch. */
  async ackDirectWatchRawCachesAfterQueueFlush(isSessionCurrent: () => boolean): Promise<void> {
    const { directWatch } = this.app
    const watch = captureLinkedWatch(this.app)
    // Whatever speaks to the watch at the moment lets it forget these files as well.
    if (!watch || directWatch.isBusy) return
    directWatch.directWatchDeliveriesInFlight += 1
    try {
      await this.forgetDeliveredFiles({ ...watch, isCurrent: () => watch.isCurrent() && isSessionCurrent() })
    } finally {
      directWatch.directWatchDeliveriesInFlight -= 1
    }
  }

  /** True when the watch was asked to forget anything. */
  private forgetDeliveredFiles(watch: LinkedWatch): Promise<boolean> {
    const pass = this.lastPass.then(() => this.forgetInTurn(watch))
    this.lastPass = pass.catch(() => undefined)
    return pass
  }

  private async forgetInTurn({ authKeyHex, deviceId, isCurrent }: LinkedWatch): Promise<boolean> {
    const asked = new Set<string>()
    while (isCurrent()) {
      // Read anew each time: a reading that ended meanwhile may have found a file damaged or grown.
      const next = listDirectWatchFilesToAcknowledge(deviceId).find(({ cacheId }) => !asked.has(cacheId))
      if (!next) break
      const { cacheId, fileIds } = next
      asked.add(cacheId)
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
    return asked.size > 0
  }
}
