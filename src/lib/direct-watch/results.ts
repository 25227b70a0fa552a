/** What a reading of the watch has brought, in sentences for the athlete. */
import type { DirectWatchActivityFile } from '../../integrations/direct-watch/packet-record'
import type {
  DirectWatchActivityFileProbeRequest,
  DirectWatchProbeResult,
  DirectWatchServiceSyncResult,
} from '../../integrations/direct-watch/result-records'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import { formatDateTime } from '../dates'
import { formatWorkoutCount } from '../device-health/workouts/workout-history'
import { endSentence } from '../text'
import { getDirectWatchActivityEntryDate } from './file-dates'
import { formatDirectWatchWeatherSent } from './weather-place'

export const DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE =
  'Часы уже синхронизируются. Данные обновятся автоматически.'
/** Of a day that the phone has from the watch already. */
export const DIRECT_WATCH_NOTHING_NEW_MESSAGE = 'Дневные данные проверены, новых файлов нет.'

export interface DirectWatchActivitySyncDiagnostic {
  dailyFileCount: number
  fileCount: number
  message: string
  sportsFileCount: number
  /** "ok" is a day with workouts; a whole day without any asks for a look. */
  status: 'error' | 'ok' | 'warning'
  syncedAt: string
  workoutCount: number
}

type ActivityFile = Pick<DirectWatchActivityFile, 'timestamp' | 'timezone' | 'type'>
type Verdict = Pick<DirectWatchActivitySyncDiagnostic, 'message' | 'status'>

/** The kinds of the files that a watch keeps. */
const DAILY_FILE = 0
const SPORTS_FILE = 1

const ALREADY_RUNNING_SIGNS = [
  'уже синхронизирует',
  'уже выполняется',
  'текущий bluetooth',
  'bluetooth-обмен',
  'sync-in-progress',
]

/** Whether the watch has refused because it is being read already. */
export function isDirectWatchSyncAlreadyRunningMessage(value: unknown): boolean {
  const text = readMessage(value)?.toLowerCase() ?? ''
  return ALREADY_RUNNING_SIGNS.some(sign => text.includes(sign))
}

/** Whether anything has reached the watch. */
export function hasDirectWatchServiceSyncSignal(result: DirectWatchServiceSyncResult | null): boolean {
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

export function formatDirectWatchServiceSyncMessage(
  result: DirectWatchServiceSyncResult | null,
  weatherSource: string | null,
  weatherError: string | null,
): string {
  const hasSent = hasDirectWatchServiceSyncSignal(result)
  const bridgeEnd = result?.bridgeUntil ? formatDateTime(result.bridgeUntil) : 'окончания окна синхронизации'
  const sentences = [
    hasSent ? 'Часы синхронизированы.' : 'Часы подключились, но данные не обновились.',
    hasSent && weatherSource && !weatherError && formatDirectWatchWeatherSent(weatherSource),
    result?.keptBluetoothBridge && `Сервис активен до ${bridgeEnd}.`,
    weatherError && endSentence(`Погода не обновилась: ${weatherError}`),
  ]
  return sentences.filter(Boolean).join(' ')
}

/**
 * The verdict on one day read from the watch. A watch gives each file once, so what it has given of this day before
 * counts too: `heldWorkoutCount` says how many workouts the phone has from it, null while it has nothing of the day.
 */
export function buildDirectWatchActivitySyncDiagnostic(
  payload: DirectWatchDailySyncPayload | null,
  probe: DirectWatchProbeResult | DirectWatchServiceSyncResult | null,
  error: unknown = null,
  heldWorkoutCount: number | null = null,
): DirectWatchActivitySyncDiagnostic {
  const requests = probe?.activityFileProbeRequests ?? []
  const files = requests.map(getFile)
  const readCount = payload?.workouts.workouts.length ?? 0
  const counts = {
    dailyFileCount: files.filter(({ type }) => type === DAILY_FILE).length,
    fileCount: requests.length,
    sportsFileCount: files.filter(isDirectWatchSportsActivityFile).length,
    workoutCount: readCount,
  }
  const syncedAt = (probe && 'syncedAt' in probe && probe.syncedAt) || new Date().toISOString()

  const reason = readMessage(error)
  if (!payload && reason) return { ...counts, ...judgeFailure(reason, requests.length), syncedAt }
  if (requests.some(isDamaged)) return { ...counts, ...PARTLY_READ, syncedAt }
  if (readCount > 0) return { ...counts, ...judgeWorkouts(readCount), syncedAt }
  const lost = requests.filter(request => isLostWorkout(request, payload, heldWorkoutCount))
  if (lost.length > 0) return { ...counts, ...judgeLostWorkout(lost), syncedAt }
  if (heldWorkoutCount) {
    return { ...counts, ...judgeWorkouts(heldWorkoutCount), workoutCount: heldWorkoutCount, syncedAt }
  }
  const hasDayData = counts.dailyFileCount > 0 || getDirectWatchSyncedMetricLabels(payload).length > 0
  if (hasDayData) return { ...counts, ...NO_WORKOUTS, syncedAt }
  return { ...counts, ...(heldWorkoutCount === null ? NO_DATA : NOTHING_NEW), syncedAt }
}

const PARTLY_READ: Verdict = {
  status: 'warning',
  message: 'Часы ответили, но часть данных не прочиталась. Повторите синхронизацию рядом с часами.',
}
const NO_WORKOUTS: Verdict = {
  status: 'warning',
  message:
    'Дневные данные пришли, но тренировок за выбранный день нет. Если тренировка есть на часах, её могло уже считать другое приложение.',
}
const NO_DATA: Verdict = {
  status: 'warning',
  message:
    'Часы подключились, но данных за выбранный день не пришло. Проверьте дату, заряд часов и что другое приложение не забрало данные раньше.',
}
const NOTHING_NEW: Verdict = { status: 'warning', message: DIRECT_WATCH_NOTHING_NEW_MESSAGE }

function judgeFailure(reason: string, fileCount: number): Verdict {
  const start = fileCount > 0 ? 'Часы отдали данные, но день не собрался' : 'Синхронизация не завершилась'
  return { status: 'error', message: `${start}: ${reason}` }
}

function judgeWorkouts(count: number): Verdict {
  return { status: 'ok', message: `Тренировки получены: ${count}.` }
}

/** A reading holds files of other days too, whose trainings have a place of their own. */
function isLostWorkout(
  request: DirectWatchActivityFileProbeRequest,
  payload: DirectWatchDailySyncPayload | null,
  heldWorkoutCount: number | null,
): boolean {
  const file = getFile(request)
  if (!isDirectWatchSportsActivityFile(file)) return false
  const date = getDirectWatchActivityEntryDate(file)
  return payload ? !date || date === payload.summary.entryDate : heldWorkoutCount === null
}

function judgeLostWorkout(requests: readonly DirectWatchActivityFileProbeRequest[]): Verdict {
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

function isDamaged({ crcValid, status }: DirectWatchActivityFileProbeRequest): boolean {
  return crcValid === false || Boolean(status && status !== 'complete')
}

/** A request of which the file is not known names its kind itself. */
function getFile(request: DirectWatchActivityFileProbeRequest): ActivityFile {
  return request.activityFile ?? request
}

export function isDirectWatchSportsActivityFile(file: ActivityFile | null): boolean {
  return file?.type === SPORTS_FILE
}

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

export function formatDirectWatchDailySyncResultMessage(
  payload: DirectWatchDailySyncPayload,
  probe: DirectWatchProbeResult | DirectWatchServiceSyncResult | null = null,
  heldWorkoutCount: number | null = null,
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
      : buildDirectWatchActivitySyncDiagnostic(payload, probe, null, heldWorkoutCount).message,
  ].join(' ')
}

function readMessage(value: unknown): string | null {
  const message = value instanceof Error ? value.message : value
  return typeof message === 'string' && message ? message : null
}
