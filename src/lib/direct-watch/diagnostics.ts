/** Whether the direct link to the watch works, told to the athlete in plain words. */
import type {
  DirectWatchSyncCoordinatorStatus,
  DirectWatchSyncServiceStatus,
} from '../../integrations/direct-watch/service-records'
import type { DirectWatchConfig } from '../../types/device-health'
import { formatDateTime } from '../dates'
import { formatDeviceWorkoutDuration } from '../device-health/device-health-values'
import { endSentence, formatCount } from '../text'
import { getLatestIsoTimestamp, isIsoTimestampStale } from '../timestamp-utils'
import {
  type DirectWatchPowerWarning,
  formatDirectWatchCoordinatorReason,
  formatDirectWatchCoordinatorState,
  getDirectWatchAndroidPowerWarning,
  NO_LIMITS,
} from './coordinator-texts'
import { getDirectWatchHistorySyncProgress } from './history'
import {
  formatDirectWatchUserError,
  getDirectWatchMissingStep,
  isDirectWatchLinked,
  isDirectWatchServiceRunning,
} from './status'
import { getLatestDirectWatchDataAt, getLatestDirectWatchSyncAt } from './sync-time'

type Tone = 'error' | 'muted' | 'ok' | 'warning'

export interface DirectWatchUpdateRow {
  label: string
  /** A short word beside it. */
  meta: string | null
  tone: Tone
  value: string
}

export interface DirectWatchUserDiagnostics {
  headline: string
  userError: string | null
  connectionLabel: string
  /** When the next automatic update comes. */
  autoLabel: string
  lastSyncLabel: string
  lastWeatherLabel: string
  lastActivityLabel: string
  updates: DirectWatchUpdateRow[]
}

type ServiceStatus = DirectWatchSyncServiceStatus | null
type CoordinatorStatus = DirectWatchSyncCoordinatorStatus | null

/** What all the texts go by. */
interface LinkFacts {
  config: DirectWatchConfig
  /** A watch and its key are there. */
  canSync: boolean
  isRunning: boolean
  userError: string | null
  power: DirectWatchPowerWarning | null
  coordinator: CoordinatorStatus
  stateLabel: string | null
  /** The service has more to tell than that it waits. */
  isActive: boolean
  hasBackgroundData: boolean
  lastSyncAt: string | null
  lastWeatherAt: string | null
  lastActivityAt: string | null
  isWeatherStale: boolean
  isActivityStale: boolean
}

const MINUTE_MS = 60_000
const INTERVAL_MINUTES = 10
const FRESH_MINUTES = 30
/** The service waits for its time, or for the one before it. */
const IDLE_STATES = ['waiting-next-sync', 'queued']
const TROUBLED_STATES = ['error', 'bluetooth-busy']

export function getDirectWatchUserDiagnostics(
  config: DirectWatchConfig,
  serviceStatus: ServiceStatus,
  coordinatorStatus: CoordinatorStatus,
): DirectWatchUserDiagnostics {
  const facts = gatherFacts(config, serviceStatus, coordinatorStatus)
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
      describeNow(facts),
      describeLastSync(facts),
      describeWeather(facts),
      describeActivity(facts),
      describeNext(facts),
      describeLink(facts),
    ],
  }
}

function gatherFacts(
  config: DirectWatchConfig,
  serviceStatus: ServiceStatus,
  coordinatorStatus: CoordinatorStatus,
): LinkFacts {
  const canSync = isDirectWatchLinked(config)
  // Without a watch the service waits for nothing, whatever it says.
  const coordinator = canSync ? coordinatorStatus : null
  const { currentState, currentStateMessage, intervalMs } = coordinator ?? {}
  const threeIntervals = Math.ceil((3 * (intervalMs ?? INTERVAL_MINUTES * MINUTE_MS)) / MINUTE_MS)
  const isStale = (moment: string | null) =>
    canSync && (!moment || isIsoTimestampStale(moment, Math.max(FRESH_MINUTES, threeIntervals)))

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

/** The service may have answered with a code of its own. */
function getUserError(config: DirectWatchConfig): string | null {
  const { lastActivitySyncDiagnostic, lastActivitySyncStatus, lastServiceError } = config
  if (lastServiceError) {
    return formatDirectWatchUserError(formatDirectWatchCoordinatorReason(lastServiceError))
  }
  return lastActivitySyncStatus === 'error' ? formatDirectWatchUserError(lastActivitySyncDiagnostic) : null
}

function getHeadline(facts: LinkFacts): string {
  const { canSync, config, isActive, isActivityStale, isRunning } = facts
  const { isWeatherStale, power, stateLabel, userError } = facts
  if (userError) return userError
  if (isActive && stateLabel) return stateLabel
  if (power?.tone === 'warning' && (isWeatherStale || isActivityStale)) {
    return 'Android может ограничивать фон часов. Проверьте режим батареи, автозапуск и Bluetooth.'
  }
  // The button that it names is locked while the history is read.
  const isBeingRead = config.lastHistorySyncStatus === 'running'
  if (canSync && config.unreadDays && !isBeingRead) return describeUnreadDays(config, config.unreadDays)
  if (isRunning) {
    if (isWeatherStale) {
      return 'Служба активна, но погода давно не обновлялась. Проверьте фон и энергосбережение Android.'
    }
    return isActivityStale
      ? 'Служба активна, но данные часов давно не обновлялись. Нужна проверка фоновой синхронизации.'
      : 'Часы подключены. Погода и данные обновляются без открытия приложения.'
  }
  if (canSync) return 'Часы готовы к синхронизации.'
  return config.wearerAskedAt && config.authKeyHex
    ? 'Ответьте в настройке, чьи записи на часах: до этого часы не читаются.'
    : 'Для прямой синхронизации выберите часы и сохраните ключ.'
}

function describeUnreadDays(config: DirectWatchConfig, count: number): string {
  const days = formatCount(count, 'день', 'дня', 'дней')
  const { buttonLabel } = getDirectWatchHistorySyncProgress(config)
  return `На часах остались записи ещё за ${days}. Чтобы забрать их, нажмите в настройке «${buttonLabel}».`
}

function getConnectionLabel({ config, coordinator, isActive, isRunning, userError }: LinkFacts): string {
  const missing = getDirectWatchMissingStep(config)
  if (missing) return missing
  if (userError) return userError.includes('Bluetooth занят') ? 'Bluetooth занят' : 'ошибка'
  if (coordinator?.currentState === 'bluetooth-busy') return 'Bluetooth занят'
  if (coordinator?.currentState === 'error') return 'ошибка'
  if (isActive) return 'синхронизация идёт'
  return isRunning ? 'подключено' : 'не подключено'
}

function getAutoLabel({ coordinator, isRunning }: LinkFacts): string {
  const { lastBlockedReason, nextAllowedAt, pendingRequestId, retryAfterMs } = coordinator ?? {}
  if (pendingRequestId) return 'синхронизация в очереди'
  if (retryAfterMs && retryAfterMs > 0)
    return `через ${formatDeviceWorkoutDuration(retryAfterMs / MINUTE_MS)}`
  // The service may have told it an hour ago.
  if (nextAllowedAt && Date.parse(nextAllowedAt) > Date.now()) return formatDateTime(nextAllowedAt)
  if (lastBlockedReason) return formatDirectWatchCoordinatorReason(lastBlockedReason)
  return isRunning ? 'автоматически каждые 10 минут и при подключении часов' : 'после запуска синхронизации'
}

function describeNow({ coordinator, stateLabel }: LinkFacts): DirectWatchUpdateRow {
  const state = coordinator?.currentState
  return {
    label: 'Сейчас',
    meta: null,
    tone: state ? (TROUBLED_STATES.includes(state) ? 'warning' : 'ok') : 'muted',
    value: stateLabel ?? 'Ждём следующую синхронизацию',
  }
}

function describeLastSync({ canSync, lastSyncAt }: LinkFacts): DirectWatchUpdateRow {
  return {
    label: 'Последнее обновление',
    meta: null,
    tone: lastSyncAt ? 'ok' : canSync ? 'warning' : 'muted',
    value: lastSyncAt ? formatDateTime(lastSyncAt) : 'ещё не было',
  }
}

function describeWeather({ canSync, isWeatherStale, lastWeatherAt }: LinkFacts): DirectWatchUpdateRow {
  const row = { label: 'Погода отправлена', meta: lastWeatherAt && formatDateTime(lastWeatherAt) }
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

function describeActivity(facts: LinkFacts): DirectWatchUpdateRow {
  const { config, isActivityStale, lastActivityAt } = facts
  const row = { label: 'Данные получены', meta: lastActivityAt && formatDateTime(lastActivityAt) }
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
}: LinkFacts): string {
  if (!lastActivityAt) return 'Ожидает первой синхронизации'
  if (hasBackgroundData || lastActivitySyncStatus === 'ok' || lastActivitySyncFileCount) {
    return isActivityStale
      ? 'Данные есть, но давно не обновлялись'
      : 'Шаги, активность, сон и файлы часов получены'
  }
  return 'Дневные данные проверены, новых файлов нет'
}

function describeNext(facts: LinkFacts): DirectWatchUpdateRow {
  return {
    label: 'Следующее обновление',
    meta: facts.coordinator?.pendingRequestId ? 'очередь' : null,
    tone: facts.canSync ? 'ok' : 'muted',
    value: getAutoLabel(facts),
  }
}

function describeLink(facts: LinkFacts): DirectWatchUpdateRow {
  const { canSync, isRunning, power, userError } = facts
  const row = { label: 'Bluetooth / фон', meta: power?.meta ?? getConnectionLabel(facts) }
  if (userError) return { ...row, tone: 'error', value: userError }
  const link = canSync
    ? 'Подключение настроено, часы отвечают при обновлении'
    : 'Нужно выбрать часы и сохранить ключ'
  return {
    ...row,
    tone: canSync && isRunning && power?.tone !== 'warning' ? 'ok' : 'warning',
    value: endSentence(`${link}. ${describeBackground(facts)}`),
  }
}

function describeBackground({ canSync, isRunning, power }: LinkFacts): string {
  if (isRunning) return `Автообновление активно. ${power?.value ?? NO_LIMITS}`
  if (canSync) return power?.value ?? 'Служба готова к запуску'
  return 'Настройка ещё не завершена'
}
