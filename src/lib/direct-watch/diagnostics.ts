/** Texts for the athlete about the connection to the watch and its last updates. */

import type { DirectWatchConfig } from '../../types/device-health'
import { formatDateTime } from '../dates'
import { formatDeviceWorkoutDuration } from '../device-health/device-health-values'
import { formatCount, withFullStop } from '../text'
import { getLatestIsoTimestamp, isIsoTimestampStale } from '../timestamp-utils'
import {
  type DirectWatchPowerWarning,
  formatDirectWatchCoordinatorReason,
  formatDirectWatchCoordinatorState,
  getDirectWatchAndroidPowerWarning,
  NO_LIMITS_MESSAGE,
} from './coordinator-texts'
import { getDirectWatchHistorySyncProgress } from './history'
import type { DirectWatchSyncCoordinatorStatus, DirectWatchSyncServiceStatus } from './service-records'
import {
  formatDirectWatchUserError,
  getDirectWatchMissingStep,
  isDirectWatchLinked,
  isDirectWatchServiceRunning,
} from './status'
import { getLatestDirectWatchDataAt, getLatestDirectWatchSyncAt } from './sync-time'

/**
 * `muted` marks a value that is not there yet or not set up, `warning` one that needs attention.
 * `error` appears in two rows only: the one for day data and the one for the connection.
 */
type RowTone = 'error' | 'muted' | 'ok' | 'warning'

export interface DirectWatchUpdateRow {
  label: string
  /** A short text next to the value, such as a time. */
  meta: string | null
  tone: RowTone
  value: string
}

export interface DirectWatchUserDiagnostics {
  headline: string
  userError: string | null
  connectionLabel: string
  /** The time of the next automatic update, or the reason why there is none. */
  autoLabel: string
  lastSyncLabel: string
  lastWeatherLabel: string
  lastActivityLabel: string
  updates: DirectWatchUpdateRow[]
}

type ServiceStatus = DirectWatchSyncServiceStatus | null
type CoordinatorStatus = DirectWatchSyncCoordinatorStatus | null

/** The values from which all texts are built. */
interface ConnectionFacts {
  config: DirectWatchConfig
  /** True if the setup of the watch is complete. */
  canSync: boolean
  isRunning: boolean
  userError: string | null
  power: DirectWatchPowerWarning | null
  coordinator: CoordinatorStatus
  stateLabel: string | null
  /** True if the background service is doing something else than waiting. */
  isActive: boolean
  /**
   * Enough on its own for `describeDayData` to report the day data as received, even without a
   * successful activity sync in the config.
   */
  hasBackgroundData: boolean
  lastSyncAt: string | null
  lastWeatherAt: string | null
  lastActivityAt: string | null
  /**
   * Both stale flags stay false until the setup is complete. After that they are true as long as
   * there is no timestamp at all, so a newly linked watch starts as stale.
   */
  isWeatherStale: boolean
  isActivityStale: boolean
}

const MINUTE_MS = 60_000
const DEFAULT_INTERVAL_MINUTES = 10
/**
 * Lower limit for the age at which data counts as stale. An interval of 5 minutes gives three
 * intervals of 15 minutes, but data is still accepted for 30.
 */
const MIN_STALE_MINUTES = 30
/** States in which the background service only waits. */
const IDLE_STATES = ['waiting-next-sync', 'queued']
/**
 * These states are not in `IDLE_STATES`, so they also set `isActive`. Code that must tell a
 * problem from a running sync has to check for them first.
 */
const PROBLEM_STATES = ['error', 'bluetooth-busy']

export function getDirectWatchUserDiagnostics(
  config: DirectWatchConfig,
  serviceStatus: ServiceStatus,
  coordinatorStatus: CoordinatorStatus,
): DirectWatchUserDiagnostics {
  // The headline, the labels and the rows are all built from this one object, so they can't
  // contradict each other about errors or stale data.
  const facts = collectFacts(config, serviceStatus, coordinatorStatus)
  const { lastActivityAt, lastSyncAt, lastWeatherAt, userError } = facts
  return {
    headline: getHeadline(facts),
    userError,
    connectionLabel: getConnectionLabel(facts),
    autoLabel: getAutoLabel(facts),
    lastSyncLabel: lastSyncAt ? formatDateTime(lastSyncAt) : 'ещё не было',
    lastWeatherLabel: lastWeatherAt ? formatDateTime(lastWeatherAt) : 'ещё не отправлялась',
    lastActivityLabel: lastActivityAt ? formatDateTime(lastActivityAt) : 'ещё не получались',
    updates: [
      buildStateRow(facts),
      buildLastSyncRow(facts),
      buildWeatherRow(facts),
      buildActivityRow(facts),
      buildNextSyncRow(facts),
      buildConnectionRow(facts),
    ],
  }
}

function collectFacts(
  config: DirectWatchConfig,
  serviceStatus: ServiceStatus,
  coordinatorStatus: CoordinatorStatus,
): ConnectionFacts {
  const canSync = isDirectWatchLinked(config)
  // Ignores the status of the service if no watch is set up.
  const coordinator = canSync ? coordinatorStatus : null
  const { currentState, currentStateMessage, intervalMs } = coordinator ?? {}
  // Three intervals in whole minutes, rounded up: an interval of 1_500_000 ms (25 minutes) gives
  // 75, and the default of 10 minutes gives 30.
  const threeIntervals = Math.ceil((3 * (intervalMs ?? DEFAULT_INTERVAL_MINUTES * MINUTE_MS)) / MINUTE_MS)
  const isStale = (timestamp: string | null) =>
    canSync && (!timestamp || isIsoTimestampStale(timestamp, Math.max(MIN_STALE_MINUTES, threeIntervals)))

  const background = serviceStatus?.backgroundSync
  const lastWeatherAt = getLatestIsoTimestamp([background?.weatherUpdatedAt])
  const lastActivityAt = getLatestDirectWatchDataAt(config, serviceStatus)
  return {
    config,
    canSync,
    isRunning: isDirectWatchServiceRunning(config, serviceStatus),
    userError: getUserError(config),
    power: getDirectWatchAndroidPowerWarning(serviceStatus?.androidPower),
    coordinator,
    stateLabel: currentState ? formatDirectWatchCoordinatorState(currentState, currentStateMessage) : null,
    isActive: Boolean(currentState && !IDLE_STATES.includes(currentState)),
    hasBackgroundData: background?.available === true,
    lastSyncAt: getLatestDirectWatchSyncAt(config, serviceStatus, coordinator),
    lastWeatherAt,
    lastActivityAt,
    isWeatherStale: isStale(lastWeatherAt),
    isActivityStale: isStale(lastActivityAt),
  }
}

/**
 * Returns the last error as a text for the user. `lastServiceError` can be a reason code of the background
 * service.
 */
function getUserError(config: DirectWatchConfig): string | null {
  // `lastServiceError` wins over a failed activity sync. The diagnostic of the activity sync
  // counts only while its status is `error`, so a text left over from an earlier failure is not
  // shown after a success.
  const { lastActivitySyncDiagnostic, lastActivitySyncStatus, lastServiceError } = config
  if (lastServiceError) {
    // The reason code has to become readable text first, because the second function works on the
    // text for the user.
    return formatDirectWatchUserError(formatDirectWatchCoordinatorReason(lastServiceError))
  }
  return lastActivitySyncStatus === 'error' ? formatDirectWatchUserError(lastActivitySyncDiagnostic) : null
}

/**
 * The first match wins: an error, then what the service is doing now, then limits of Android,
 * unread days, and finally the general state of the connection. Moving a check changes which
 * message hides the others.
 */
function getHeadline(facts: ConnectionFacts): string {
  const { canSync, config, isActive, isActivityStale, isRunning } = facts
  const { isWeatherStale, power, stateLabel, userError } = facts
  if (userError) return userError
  // Includes the problem states, so their label becomes the headline even if the config contains
  // no error.
  if (isActive && stateLabel) return stateLabel
  // A battery warning alone is not enough. While weather and day data arrive in time, the limits
  // are mentioned only in the connection row.
  if (power?.tone === 'warning' && (isWeatherStale || isActivityStale)) {
    return 'Android может ограничивать фон часов. Проверьте режим батареи, автозапуск и Bluetooth.'
  }
  // Doesn't mention the button for the history while the history sync is running, because the button is
  // disabled.
  const isHistoryRunning = config.lastHistorySyncStatus === 'running'
  // A count of 0 is falsy and falls through to the general texts, like a missing count.
  if (canSync && config.unreadDays && !isHistoryRunning) return describeUnreadDays(config, config.unreadDays)
  // Stale weather is reported before stale day data. If both are stale, the athlete reads only
  // about the weather here, while the rows show both.
  if (isRunning) {
    if (isWeatherStale) {
      return 'Служба активна, но погода давно не обновлялась. Проверьте фон и энергосбережение Android.'
    }
    return isActivityStale
      ? 'Служба активна, но данные часов давно не обновлялись. Нужна проверка фоновой синхронизации.'
      : 'Часы подключены. Погода и данные обновляются без открытия приложения.'
  }
  if (canSync) return 'Часы готовы к синхронизации.'
  // The setup is incomplete here. If the key is saved and the question about the wearer was asked,
  // only the answer is requested, not the choice of a watch and a key again.
  return config.wearerAskedAt && config.authKeyHex
    ? 'Ответьте в настройке, чьи записи на часах: до этого часы не читаются.'
    : 'Для прямой синхронизации выберите часы и сохраните ключ.'
}

/**
 * Takes the name of the button from the history progress instead of repeating it, so that the text
 * quotes the label of the current state. The three word forms are the Russian ones for counts such
 * as 1, 2 and 5.
 */
function describeUnreadDays(config: DirectWatchConfig, count: number): string {
  const days = formatCount(count, 'день', 'дня', 'дней')
  const { buttonLabel } = getDirectWatchHistorySyncProgress(config)
  return `На часах остались записи ещё за ${days}. Чтобы забрать их, нажмите в настройке «${buttonLabel}».`
}

function getConnectionLabel({
  config,
  coordinator,
  isActive,
  isRunning,
  userError,
}: ConnectionFacts): string {
  // A missing setup step comes before any error, because the athlete has to complete it first.
  const missing = getDirectWatchMissingStep(config)
  if (missing) return missing
  // Recognizes the cause by a part of the finished text. If the wording of that error changes in
  // `formatDirectWatchUserError`, this label falls back to the general «ошибка».
  if (userError) return userError.includes('Bluetooth занят') ? 'Bluetooth занят' : 'ошибка'
  // Both problem states must be checked before `isActive`, which is true for them too. Otherwise a
  // failed connection would be shown as a running sync.
  if (coordinator?.currentState === 'bluetooth-busy') return 'Bluetooth занят'
  if (coordinator?.currentState === 'error') return 'ошибка'
  if (isActive) return 'синхронизация идёт'
  return isRunning ? 'подключено' : 'не подключено'
}

/**
 * Used for `autoLabel` and for the row of the next update. A request in the queue comes first,
 * then a known waiting time, then the reason for a block.
 */
function getAutoLabel({ coordinator, isRunning }: ConnectionFacts): string {
  const { lastBlockedReason, nextAllowedAt, pendingRequestId, retryAfterMs } = coordinator ?? {}
  if (pendingRequestId) return 'синхронизация в очереди'
  // The delay is in milliseconds, but the formatter gets minutes: 300_000 becomes 5. A delay of 0
  // means no waiting time and falls through.
  if (retryAfterMs && retryAfterMs > 0)
    return `через ${formatDeviceWorkoutDuration(retryAfterMs / MINUTE_MS)}`
  // Ignores a time in the past, because the status can be old.
  if (nextAllowedAt && Date.parse(nextAllowedAt) > Date.now()) return formatDateTime(nextAllowedAt)
  // Reached only without a usable time. An unreadable `nextAllowedAt` also ends up here, because a
  // comparison with NaN is false.
  if (lastBlockedReason) return formatDirectWatchCoordinatorReason(lastBlockedReason)
  return isRunning ? 'автоматически каждые 10 минут и при подключении часов' : 'после запуска синхронизации'
}

function buildStateRow({ coordinator, stateLabel }: ConnectionFacts): DirectWatchUpdateRow {
  // The tone depends on the state itself, not on its label. Even the state `error` gives only a
  // `warning` here; the connection row turns red when there is a `userError`.
  const state = coordinator?.currentState
  return {
    label: 'Сейчас',
    meta: null,
    tone: state ? (PROBLEM_STATES.includes(state) ? 'warning' : 'ok') : 'muted',
    value: stateLabel ?? 'Ждём следующую синхронизацию',
  }
}

function buildLastSyncRow({ canSync, lastSyncAt }: ConnectionFacts): DirectWatchUpdateRow {
  return {
    label: 'Последнее обновление',
    meta: null,
    tone: lastSyncAt ? 'ok' : canSync ? 'warning' : 'muted',
    value: lastSyncAt ? formatDateTime(lastSyncAt) : 'ещё не было',
  }
}

function buildWeatherRow({ canSync, isWeatherStale, lastWeatherAt }: ConnectionFacts): DirectWatchUpdateRow {
  const row = { label: 'Погода отправлена', meta: lastWeatherAt && formatDateTime(lastWeatherAt) }
  // Must come before the check for stale weather. For a linked watch, a missing timestamp also
  // counts as stale, and the row would call weather outdated that was never sent.
  if (!lastWeatherAt) {
    return canSync
      ? { ...row, tone: 'warning', value: 'ждёт первой синхронизации' }
      : { ...row, tone: 'muted', value: 'не настроена' }
  }
  return isWeatherStale
    ? {
        ...row,
        tone: 'warning',
        value: 'Погода устарела. Проверьте фон, Bluetooth и ограничения батареи.',
      }
    : { ...row, tone: 'ok', value: 'Температура, ветер, влажность и прогноз отправлены' }
}

function buildActivityRow(facts: ConnectionFacts): DirectWatchUpdateRow {
  const { config, isActivityStale, lastActivityAt } = facts
  const row = { label: 'Данные получены', meta: lastActivityAt && formatDateTime(lastActivityAt) }
  // A failed read wins over data that is still fresh. `meta` keeps the time of the last data, so
  // the athlete sees how old it is.
  if (config.lastActivitySyncStatus === 'error') {
    return { ...row, tone: 'error', value: 'Ошибка чтения дневных данных' }
  }
  return {
    ...row,
    tone: isActivityStale ? 'warning' : lastActivityAt ? 'ok' : 'muted',
    value: describeDayData(facts),
  }
}

function describeDayData({
  config: { lastActivitySyncFileCount, lastActivitySyncStatus },
  hasBackgroundData,
  isActivityStale,
  lastActivityAt,
}: ConnectionFacts): string {
  if (!lastActivityAt) return 'Ожидает первой синхронизации'
  // One of the three signs is enough. A file count of 0 is not a sign, so a sync without files
  // leads to the text that nothing new was found.
  if (hasBackgroundData || lastActivitySyncStatus === 'ok' || lastActivitySyncFileCount) {
    return isActivityStale
      ? 'Данные есть, но давно не обновлялись'
      : 'Шаги, активность, сон и файлы часов получены'
  }
  return 'Дневные данные проверены, новых файлов нет'
}

function buildNextSyncRow(facts: ConnectionFacts): DirectWatchUpdateRow {
  // The queue is named twice on purpose of the layout: briefly in `meta`, and as a full phrase in
  // the value, because `getAutoLabel` checks the same request first.
  return {
    label: 'Следующее обновление',
    meta: facts.coordinator?.pendingRequestId ? 'очередь' : null,
    tone: facts.canSync ? 'ok' : 'muted',
    value: getAutoLabel(facts),
  }
}

function buildConnectionRow(facts: ConnectionFacts): DirectWatchUpdateRow {
  const { canSync, isRunning, power, userError } = facts
  // A note about the power settings takes the place of the connection label. The label is used
  // only if there is no note.
  const row = { label: 'Bluetooth / фон', meta: power?.meta ?? getConnectionLabel(facts) }
  if (userError) return { ...row, tone: 'error', value: userError }
  const link = canSync
    ? 'Подключение настроено, часы отвечают при обновлении'
    : 'Нужно выбрать часы и сохранить ключ'
  // `ok` needs a complete setup, a running service and no power warning. A power note with another
  // tone does not spoil it, but its text still appears in the value.
  return {
    ...row,
    tone: canSync && isRunning && power?.tone !== 'warning' ? 'ok' : 'warning',
    value: withFullStop(`${link}. ${describeBackgroundSync(facts)}`),
  }
}

/**
 * While the service runs, the power text is added to the message. If it is only ready to start,
 * the power text replaces the message.
 */
function describeBackgroundSync({ canSync, isRunning, power }: ConnectionFacts): string {
  if (isRunning) return `Автообновление активно. ${power?.value ?? NO_LIMITS_MESSAGE}`
  if (canSync) return power?.value ?? 'Служба готова к запуску'
  return 'Настройка ещё не завершена'
}
