import { mayBelongToPreviousOwner } from '../../integrations/direct-watch/current-owner-files'
import { collectDirectWatchProbeEntryDates } from '../../integrations/direct-watch/inventory'
import {
  buildDirectWatchDailySyncPayloadFromProbe,
  isDirectWatchRawCacheDelivered,
  loadDirectWatchRawCacheEntries,
} from '../../integrations/direct-watch/raw-cache'
import { addDays, todayValue } from '../../lib/dates'
import { getDirectWatchSummaryForDate } from '../../lib/device-health/day/device-health-day'
import { isDirectWatchPacketOfDay } from '../../lib/direct-watch/entry-dates'
import { getDirectWatchActivityEntryDate } from '../../lib/direct-watch/file-dates'
import { collectDirectWatchActivityFiles } from '../../lib/direct-watch/named-files'
import { getDirectWatchFileKey } from '../../lib/direct-watch/packets'
import type { DirectWatchProbeResult } from '../../lib/direct-watch/result-records'
import type { DirectWatchActivitySyncDiagnostic } from '../../lib/direct-watch/results'
import { getDirectWatchPackets } from '../../lib/direct-watch/workout-times'
import { isExcludedDay } from '../../privacy/health-data-consent'
import type { DirectWatchConfig } from '../../types/device-health'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import type { MobileApp } from '../app/mobile-app'

/** Shown if the watch was read, but its data could neither be sent nor queued. */
export const READ_BUT_NOT_SAVED_MESSAGE = 'Данные часов считаны, но не сохранены.'

/**
 * Builds the payload of one date from the result of a device read. Returns null if the watch has no new data
 * for this date, which is normal after an earlier sync. Throws if the watch should have data for this date,
 * but the result doesn't contain it.
 */
export function buildDayPayload(
  app: MobileApp,
  entryDate: string,
  deviceId: string,
  probe: DirectWatchProbeResult,
): DirectWatchDailySyncPayload | null {
  try {
    return buildDirectWatchDailySyncPayloadFromProbe(entryDate, deviceId, probe)
  } catch (error) {
    const athleteId = app.state.session.user?.athleteId
    const mayHaveNoNewData = (date: string) =>
      getDirectWatchSummaryForDate(app.state, athleteId, date) !== null || mayBelongToPreviousOwner(date)
    // Today may have no data yet if yesterday was already synced, because the watch completes the first files
    // of a day only in the morning.
    const isEmptyDayExpected =
      mayHaveNoNewData(entryDate) || (entryDate === todayValue() && mayHaveNoNewData(addDays(entryDate, -1)))
    if (isEmptyDayExpected && isDayConfirmedEmpty(entryDate, probe)) return null
    throw error
  }
}

const MAX_DAYS_BACK = 29

/**
 * Builds payloads for the other dates in the result of a device read, newest first. Skips dates whose data is
 * already on the server. For example, the first read of today can contain the workout of yesterday evening.
 */
export function* buildOtherDayPayloads(
  app: MobileApp,
  entryDate: string,
  deviceId: string,
  probe: DirectWatchProbeResult,
): Generator<DirectWatchDailySyncPayload> {
  const today = todayValue()
  const oldest = addDays(today, -MAX_DAYS_BACK)
  for (const date of collectDirectWatchProbeEntryDates(probe)) {
    if (date === entryDate || date < oldest || date > today) continue
    if (isExcludedDay(app.state.healthDataConsent, date)) continue
    const payload = buildPayloadOrNull(date, deviceId, probe)
    if (payload && !isDirectWatchRawCacheDelivered(payload.rawCacheId)) yield payload
  }
}

/**
 * Counts the dates before yesterday with files that the app has never downloaded, for example because it was
 * not opened. Ignores downloaded files that are still on the watch: they stay there until the server has all
 * their data.
 */
export function countMissedDays({ state }: MobileApp, probe: DirectWatchProbeResult): number {
  const today = todayValue()
  const [oldest, yesterday] = [addDays(today, -MAX_DAYS_BACK), addDays(today, -1)]
  const knownFileKeys = new Set(
    [
      ...loadDirectWatchRawCacheEntries().flatMap(({ files }) => files),
      ...(probe.activityFileProbeRequests ?? []),
    ].map(({ idHex }) => getDirectWatchFileKey(idHex)),
  )
  const dates = collectDirectWatchActivityFiles(probe)
    .filter(({ idHex }) => !knownFileKeys.has(getDirectWatchFileKey(idHex)))
    .map(getDirectWatchActivityEntryDate)
  const isMissed = (date: string) =>
    date >= oldest && date < yesterday && !isExcludedDay(state.healthDataConsent, date)
  return new Set(dates.filter(date => date && isMissed(date))).size
}

/**
 * Builds the payload of one date. Returns null instead of throwing if the result doesn't contain enough data.
 */
function buildPayloadOrNull(
  entryDate: string,
  deviceId: string,
  probe: DirectWatchProbeResult,
): DirectWatchDailySyncPayload | null {
  try {
    return buildDirectWatchDailySyncPayloadFromProbe(entryDate, deviceId, probe)
  } catch {
    return null
  }
}

/** True if all requested files were downloaded completely, and none of them contains data of this date. */
export function isDayConfirmedEmpty(entryDate: string, probe: DirectWatchProbeResult): boolean {
  const { activityFileProbeRequests = [] } = probe
  const wereFilesRequested = probe.authKeyStatus === 'valid' && probe.sentActivityFileProbe === true
  const areFilesComplete = activityFileProbeRequests.every(
    ({ crcValid, status }) => crcValid !== false && (!status || status === 'complete'),
  )
  return (
    wereFilesRequested &&
    areFilesComplete &&
    !getDirectWatchPackets(probe).some(packet => isDirectWatchPacketOfDay(packet, entryDate))
  )
}

/** Returns the config fields that store the outcome of a device read. The watch panel shows them. */
export function buildActivityPatch({
  fileCount,
  message,
  sportsFileCount,
  status,
  syncedAt,
  workoutCount,
}: DirectWatchActivitySyncDiagnostic): Partial<DirectWatchConfig> {
  return {
    lastActivitySyncAt: syncedAt,
    lastActivitySyncDiagnostic: message,
    lastActivitySyncFileCount: fileCount,
    lastActivitySyncSportsFileCount: sportsFileCount,
    lastActivitySyncStatus: status,
    lastActivitySyncWorkoutCount: workoutCount,
  }
}
