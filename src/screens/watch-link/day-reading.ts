import { mayBelongToPreviousOwner } from '../../integrations/direct-watch/current-owner-files'
import { isDirectWatchPacketOfDay } from '../../integrations/direct-watch/entry-dates'
import { collectDirectWatchProbeEntryDates } from '../../integrations/direct-watch/inventory'
import { collectDirectWatchActivityFiles } from '../../integrations/direct-watch/named-files'
import { getDirectWatchFileKey } from '../../integrations/direct-watch/packets'
import {
  buildDirectWatchDailySyncPayloadFromProbe,
  isDirectWatchRawCacheDelivered,
  loadDirectWatchRawCacheEntries,
} from '../../integrations/direct-watch/raw-cache'
import type { DirectWatchProbeResult } from '../../integrations/direct-watch/result-records'
import { getDirectWatchPackets } from '../../integrations/direct-watch/workout-times'
import { addDays, todayValue } from '../../lib/dates'
import { getDirectWatchSummaryForDate } from '../../lib/device-health/day/device-health-day'
import { getDirectWatchActivityEntryDate } from '../../lib/direct-watch/file-dates'
import type { DirectWatchActivitySyncDiagnostic } from '../../lib/direct-watch/results'
import { isExcludedDay } from '../../privacy/health-data-consent'
import type { DirectWatchConfig } from '../../types/device-health'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import type { MobileApp } from '../app/mobile-app'

/** Said when the watch was read and the phone could neither send nor keep what it gave. */
export const READ_BUT_NOT_SAVED = 'Данные часов считаны, но не сохранены.'

/**
 * The day out of a reading. Null when there is nothing new: a watch gives each file until the server has it and then
 * no more, so a day that is up to date comes back empty. Fails when the watch has not given what it should.
 */
export function buildDay(
  app: MobileApp,
  entryDate: string,
  deviceId: string,
  reading: DirectWatchProbeResult,
): DirectWatchDailySyncPayload | null {
  try {
    return buildDirectWatchDailySyncPayloadFromProbe(entryDate, deviceId, reading)
  } catch (error) {
    const athleteId = app.state.session.user?.athleteId
    const isDone = (date: string) =>
      getDirectWatchSummaryForDate(app.state, athleteId, date) !== null || mayBelongToPreviousOwner(date)
    // The watch closes the first files of a day in the morning.
    const mayBeEmpty = isDone(entryDate) || (entryDate === todayValue() && isDone(addDays(entryDate, -1)))
    if (mayBeEmpty && hasNothingOf(entryDate, reading)) return null
    throw error
  }
}

const DAYS_BACK = 29

/**
 * What the reading holds of other days and the server does not have yet, the newest first: yesterday evening's workout
 * comes with the first reading of today.
 */
export function* buildOtherDays(
  app: MobileApp,
  entryDate: string,
  deviceId: string,
  reading: DirectWatchProbeResult,
): Generator<DirectWatchDailySyncPayload> {
  const today = todayValue()
  const oldest = addDays(today, -DAYS_BACK)
  for (const date of collectDirectWatchProbeEntryDates(reading)) {
    if (date === entryDate || date < oldest || date > today) continue
    if (isExcludedDay(app.state.healthDataConsent, date)) continue
    const payload = buildIfPossible(date, deviceId, reading)
    if (payload && !isDirectWatchRawCacheDelivered(payload.rawCacheId)) yield payload
  }
}

/**
 * How many days the watch names that no daily reading asks for: those on which the application was not opened. What
 * was read before waits on the watch on purpose.
 */
export function countUnreadDays({ state }: MobileApp, reading: DirectWatchProbeResult): number {
  const today = todayValue()
  const [oldest, yesterday] = [addDays(today, -DAYS_BACK), addDays(today, -1)]
  const read = new Set(
    [
      ...loadDirectWatchRawCacheEntries().flatMap(({ files }) => files),
      ...(reading.activityFileProbeRequests ?? []),
    ].map(({ idHex }) => getDirectWatchFileKey(idHex)),
  )
  const dates = collectDirectWatchActivityFiles(reading)
    .filter(({ idHex }) => !read.has(getDirectWatchFileKey(idHex)))
    .map(getDirectWatchActivityEntryDate)
  const isMissed = (date: string) =>
    date >= oldest && date < yesterday && !isExcludedDay(state.healthDataConsent, date)
  return new Set(dates.filter(date => date && isMissed(date))).size
}

/** The reading may hold too little of a day to make one of it. */
function buildIfPossible(
  entryDate: string,
  deviceId: string,
  reading: DirectWatchProbeResult,
): DirectWatchDailySyncPayload | null {
  try {
    return buildDirectWatchDailySyncPayloadFromProbe(entryDate, deviceId, reading)
  } catch {
    return null
  }
}

/** The watch was asked for the day and has given everything it has: nothing of that day. */
export function hasNothingOf(entryDate: string, reading: DirectWatchProbeResult): boolean {
  const { activityFileProbeRequests = [] } = reading
  const isAsked = reading.authKeyStatus === 'valid' && reading.sentActivityFileProbe === true
  const isWhole = activityFileProbeRequests.every(
    ({ crcValid, status }) => crcValid !== false && (!status || status === 'complete'),
  )
  return (
    isAsked &&
    isWhole &&
    !getDirectWatchPackets(reading).some(packet => isDirectWatchPacketOfDay(packet, entryDate))
  )
}

/** The verdict on a reading, as the phone remembers it for the panel. */
export function describeActivity({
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
