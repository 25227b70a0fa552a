/** Texts for the athlete about the result of a device read. */

import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import { formatDateTime } from '../dates'
import { formatWorkoutCount } from '../device-health/workouts/workout-history'
import { withFullStop } from '../text'
import { getDirectWatchActivityEntryDate } from './file-dates'
import type { DirectWatchActivityFile } from './packet-record'
import type {
  DirectWatchActivityFileProbeRequest,
  DirectWatchProbeResult,
  DirectWatchServiceSyncResult,
} from './result-records'
import { formatDirectWatchWeatherSent } from './weather-place'

export const DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE =
  'Часы уже синхронизируются. Данные обновятся автоматически.'
/** Shown if the data of this day was read before and the watch has no new files. */
export const DIRECT_WATCH_NOTHING_NEW_MESSAGE = 'Дневные данные проверены, новых файлов нет.'

/**
 * What one device read brought for one day, as counts and a text. `dailyFileCount` and
 * `sportsFileCount` can add up to less than `fileCount`, because files of other types are counted
 * only there.
 */
export interface DirectWatchActivitySyncDiagnostic {
  dailyFileCount: number
  /**
   * Counts the requested files, including those whose download failed.
   */
  fileCount: number
  message: string
  sportsFileCount: number
  /**
   * "ok" only if there are workouts. A day without workouts gets a "warning", so that the athlete checks it.
   */
  status: 'error' | 'ok' | 'warning'
  /**
   * The time from the probe if it has one, otherwise the time at which the diagnostic was built.
   */
  syncedAt: string
  /**
   * Workouts in the payload. The earlier count replaces it only if the outcome is based on that
   * count, so a warning about damaged files can show 0 although workouts are known.
   */
  workoutCount: number
}

/**
 * The fields that are needed to classify and date a file. Both an `activityFile` and a request
 * without one fit this type.
 */
type ActivityFile = Pick<DirectWatchActivityFile, 'timestamp' | 'timezone' | 'type'>
type DiagnosticOutcome = Pick<DirectWatchActivitySyncDiagnostic, 'message' | 'status'>

/** Values of the field `type` of an activity file. */
const DAILY_FILE_TYPE = 0
const WORKOUT_FILE_TYPE = 1

/**
 * Parts of messages, searched for anywhere in the text. They must be lower case, because the text
 * is converted to lower case before the comparison.
 */
const ALREADY_RUNNING_TEXTS = [
  'уже синхронизирует',
  'уже выполняется',
  'текущий bluetooth',
  'bluetooth-обмен',
  'sync-in-progress',
]

/** True if this error means that another device read is already running. */
export function isDirectWatchSyncAlreadyRunningMessage(value: unknown): boolean {
  // A value without a text becomes an empty string, which contains none of the signs, so the
  // result is false.
  const text = getErrorText(value)?.toLowerCase() ?? ''
  return ALREADY_RUNNING_TEXTS.some(sign => text.includes(sign))
}

/** True if the phone has sent anything to the watch. */
export function hasDirectWatchServiceSyncSignal(result: DirectWatchServiceSyncResult | null): boolean {
  // Only `true` itself counts. With a null result each item is undefined, so the answer is false.
  return [
    result?.sentServiceSync,
    result?.sentTime,
    result?.sentPhoneLocation,
    result?.sentWeatherPrefs,
    result?.sentWeatherLocation,
    result?.sentWeatherCurrent,
    result?.sentWeatherDaily,
    result?.sentWeatherHourly,
    result?.sentActivityFileProbe,
  ].includes(true)
}

/**
 * Builds up to four sentences in a fixed order. A weather error is reported even if nothing was
 * sent, but a weather success only if something was sent and there is no error.
 */
export function formatDirectWatchServiceSyncMessage(
  result: DirectWatchServiceSyncResult | null,
  weatherSource: string | null,
  weatherError: string | null,
): string {
  const hasSent = hasDirectWatchServiceSyncSignal(result)
  // The fallback is in the genitive, because it follows "до" in the sentence below just as the
  // time does.
  const bridgeEnd = result?.bridgeUntil ? formatDateTime(result.bridgeUntil) : 'окончания окна синхронизации'
  const sentences = [
    hasSent ? 'Часы синхронизированы.' : 'Часы подключились, но данные не обновились.',
    hasSent && weatherSource && !weatherError && formatDirectWatchWeatherSent(weatherSource),
    result?.keptBluetoothBridge && `Сервис активен до ${bridgeEnd}.`,
    weatherError && withFullStop(`Погода не обновилась: ${weatherError}`),
  ]
  // Conditions that don't apply leave false, null, undefined or an empty string in the list.
  // Without the filter, `false` would appear in the text.
  return sentences.filter(Boolean).join(' ')
}

/**
 * Returns the outcome of reading one day from the watch. `knownWorkoutCount` is the number of workouts from
 * earlier device reads, or null if there is no earlier data of this day. They count too, because the watch
 * does not send delivered files again.
 */
export function buildDirectWatchActivitySyncDiagnostic(
  payload: DirectWatchDailySyncPayload | null,
  probe: DirectWatchProbeResult | DirectWatchServiceSyncResult | null,
  error: unknown = null,
  knownWorkoutCount: number | null = null,
): DirectWatchActivitySyncDiagnostic {
  const requests = probe?.activityFileProbeRequests ?? []
  const files = requests.map(getFile)
  const readWorkoutCount = payload?.workouts.workouts.length ?? 0
  // Spread first into each result, so that a later field can replace a count, as `workoutCount`
  // does for known workouts.
  const counts = {
    dailyFileCount: files.filter(({ type }) => type === DAILY_FILE_TYPE).length,
    fileCount: requests.length,
    sportsFileCount: files.filter(isDirectWatchSportsActivityFile).length,
    workoutCount: readWorkoutCount,
  }
  // Only the result of a service sync declares `syncedAt`, so the `in` check is needed to narrow
  // the type. A null or empty time also leads to the current time.
  const syncedAt = (probe && 'syncedAt' in probe && probe.syncedAt) || new Date().toISOString()

  const reason = getErrorText(error)
  // From here on the first matching check decides. An error counts only without a payload: if the
  // day could be built, its data is reported instead.
  if (!payload && reason) return { ...counts, ...buildFailureOutcome(reason, requests.length), syncedAt }
  // Must precede the check for workouts. Otherwise a read with two good workouts and one damaged
  // file would be reported as "ok", and the athlete wouldn't learn that data is missing.
  if (requests.some(isDamaged)) return { ...counts, ...PARTLY_READ_OUTCOME, syncedAt }
  if (readWorkoutCount > 0) return { ...counts, ...buildWorkoutsOutcome(readWorkoutCount), syncedAt }
  // Checked before the known workouts, so that an earlier workout doesn't hide a new file from
  // which none was built.
  const missingWorkouts = requests.filter(request => isMissingWorkout(request, payload, knownWorkoutCount))
  if (missingWorkouts.length > 0)
    return { ...counts, ...buildMissingWorkoutOutcome(missingWorkouts), syncedAt }
  // Both 0 and null go on to the checks below. The last one tells them apart: null means an
  // unknown day, 0 a day that was read before without workouts.
  if (knownWorkoutCount) {
    return {
      ...counts,
      ...buildWorkoutsOutcome(knownWorkoutCount),
      workoutCount: knownWorkoutCount,
      syncedAt,
    }
  }
  // Metrics count as well as files, because a payload can contain sleep, for example, although
  // this read requested no daily file.
  const hasDayData = counts.dailyFileCount > 0 || getDirectWatchSyncedMetricLabels(payload).length > 0
  if (hasDayData) return { ...counts, ...NO_WORKOUTS_OUTCOME, syncedAt }
  return { ...counts, ...(knownWorkoutCount === null ? NO_DATA_OUTCOME : NOTHING_NEW_OUTCOME), syncedAt }
}

const PARTLY_READ_OUTCOME: DiagnosticOutcome = {
  status: 'warning',
  message: 'Часы ответили, но часть данных не прочиталась. Повторите синхронизацию рядом с часами.',
}
const NO_WORKOUTS_OUTCOME: DiagnosticOutcome = {
  status: 'warning',
  message:
    'Дневные данные пришли, но тренировок за выбранный день нет. Если тренировка есть на часах, её могло уже считать другое приложение.',
}
const NO_DATA_OUTCOME: DiagnosticOutcome = {
  status: 'warning',
  message:
    'Часы подключились, но данных за выбранный день не пришло. Проверьте дату, заряд часов и что другое приложение не забрало данные раньше.',
}
const NOTHING_NEW_OUTCOME: DiagnosticOutcome = {
  status: 'warning',
  message: DIRECT_WATCH_NOTHING_NEW_MESSAGE,
}

/**
 * With at least one requested file the text blames the building of the day, otherwise the sync
 * itself.
 */
function buildFailureOutcome(reason: string, fileCount: number): DiagnosticOutcome {
  const start = fileCount > 0 ? 'Часы отдали данные, но день не собрался' : 'Синхронизация не завершилась'
  return { status: 'error', message: `${start}: ${reason}` }
}

function buildWorkoutsOutcome(count: number): DiagnosticOutcome {
  return { status: 'ok', message: `Тренировки получены: ${count}.` }
}

/**
 * True if this is a workout file from which a workout should have been built. Files of other days don't
 * count: a device read contains them too.
 */
function isMissingWorkout(
  request: DirectWatchActivityFileProbeRequest,
  payload: DirectWatchDailySyncPayload | null,
  knownWorkoutCount: number | null,
): boolean {
  const file = getFile(request)
  if (!isDirectWatchSportsActivityFile(file)) return false
  const date = getDirectWatchActivityEntryDate(file)
  // With a payload, a file without a date counts as one of this day. For the day 2025-03-05, a
  // file dated 2025-03-04 is ignored. Without a payload there is no day to compare with, so the
  // file counts only if nothing is known about the day yet.
  return payload ? !date || date === payload.summary.entryDate : knownWorkoutCount === null
}

function buildMissingWorkoutOutcome(
  requests: readonly DirectWatchActivityFileProbeRequest[],
): DiagnosticOutcome {
  // One completely downloaded file with `parsed` equal to false is enough for the text about an
  // unknown format. A null or absent `parsed` leads to the other text.
  const isUnknown = requests.some(
    request =>
      request.status === 'complete' &&
      request.parsed === false &&
      isDirectWatchSportsActivityFile(getFile(request)),
  )
  return {
    status: 'warning',
    message: isUnknown
      ? 'Часы отдали тренировку, но её формат ещё не распознан.'
      : 'Часы отдали тренировку, но она не сохранилась. Нужна повторная проверка.',
  }
}

/**
 * Missing information is not damage: a null `crcValid` or an absent `status` passes. Any other
 * status than "complete" counts, such as "timeout".
 */
function isDamaged({ crcValid, status }: DirectWatchActivityFileProbeRequest): boolean {
  return crcValid === false || Boolean(status && status !== 'complete')
}

/** Returns the request itself if it has no `activityFile`, because it contains the same fields. */
function getFile(request: DirectWatchActivityFileProbeRequest): ActivityFile {
  return request.activityFile ?? request
}

export function isDirectWatchSportsActivityFile(file: ActivityFile | null): boolean {
  return file?.type === WORKOUT_FILE_TYPE
}

/**
 * Returns the labels in a fixed order, or an empty list without a payload. An empty object counts
 * as a present metric, since only null means absent.
 */
export function getDirectWatchSyncedMetricLabels(payload: DirectWatchDailySyncPayload | null): string[] {
  if (!payload) return []
  const { heartRate, oxygenSaturation, samples, sleep } = payload.summary
  const metrics: [label: string, isPresent: boolean][] = [
    ['пульс', heartRate !== null],
    ['сон', sleep !== null],
    ['SpO2', oxygenSaturation !== null],
    ['стресс', samples?.some(({ metric }) => metric === 'stress') ?? false],
  ]
  return metrics.filter(([, isPresent]) => isPresent).map(([label]) => label)
}

/**
 * Joins three parts: where the data was saved, the metrics and the workouts. If the payload has no
 * workouts, the diagnostic supplies the last part, which can then be a warning. `isQueued` changes
 * only the first part.
 */
export function formatDirectWatchDailySyncResultMessage(
  payload: DirectWatchDailySyncPayload,
  probe: DirectWatchProbeResult | DirectWatchServiceSyncResult | null = null,
  knownWorkoutCount: number | null = null,
  isQueued = false,
): string {
  const labels = getDirectWatchSyncedMetricLabels(payload)
  const { length } = payload.workouts.workouts
  return [
    isQueued
      ? 'Данные часов сохранены локально. Отправим при появлении интернета.'
      : 'Данные часов обновлены.',
    labels.length > 0 ? `Показатели: ${labels.join(', ')}.` : 'Показатели сохранены.',
    length > 0
      ? formatWorkoutCount(length)
      : buildDirectWatchActivitySyncDiagnostic(payload, probe, null, knownWorkoutCount).message,
  ].join(' ')
}

/**
 * Accepts an `Error` or a plain string. An empty message gives null, so callers treat such an
 * error as if there were none.
 */
function getErrorText(value: unknown): string | null {
  const message = value instanceof Error ? value.message : value
  return typeof message === 'string' && message ? message : null
}
