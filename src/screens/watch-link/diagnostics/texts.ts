/** Texts that describe the responses of a watch to engineers. */

import { formatDateTime } from '../../../lib/dates'
import type {
  DirectWatchInspection,
  DirectWatchSessionStatus,
} from '../../../lib/direct-watch/device-records'
import type { DirectWatchDecryptedPacket } from '../../../lib/direct-watch/packet-record'
import type { DirectWatchProbeResult } from '../../../lib/direct-watch/result-records'
import type { DirectWatchSyncServiceStatus } from '../../../lib/direct-watch/service-records'
import { isDefined } from '../../../lib/guards'

/**
 * Allows the falsy results of `value && text`, so that callers can write conditions inline. The 0
 * is there for counts, as `count && text` returns 0 for a zero count.
 */
type TextPart = string | false | null | undefined | 0
type StandardReading = NonNullable<DirectWatchInspection['standardReadings']>[number]

/**
 * Joins the parts that have text: 'a', false, 0 and 'b' give "a · b". If no part is left, the
 * result is an empty string, which callers can replace with `||`.
 */
function joinParts(facts: readonly TextPart[], separator = ' · '): string {
  return facts.filter(Boolean).join(separator)
}

/**
 * The keys also define which types `formatDirectWatchDeviceType` accepts, so a new device type
 * must be added here first.
 */
const DEVICE_TYPES = { le: 'BLE', dual: 'Bluetooth dual', classic: 'Bluetooth classic' }

export function formatDirectWatchDeviceType(type: keyof typeof DEVICE_TYPES | null | undefined): string {
  return type ? DEVICE_TYPES[type] : 'тип неизвестен'
}

export function formatDirectWatchConnectable(isConnectable: boolean | null | undefined): string {
  // Must come before the check below, which would otherwise report an unknown value as a device
  // that doesn't advertise connections.
  if (!isDefined(isConnectable)) return 'подключение неизвестно'
  return isConnectable ? 'можно подключаться' : 'не рекламирует подключение'
}

export function formatDirectWatchSyncServiceStatus(status: DirectWatchSyncServiceStatus | null): string {
  // A null status and a stopped service give the same text. The end time is looked at only while
  // the service runs, so a leftover time isn't shown.
  if (!status?.running) return 'не активен'
  return status.bridgeUntil ? `активен до ${formatDateTime(status.bridgeUntil)}` : 'активен'
}

/**
 * Missing counts become 0, while a missing start time drops its part entirely, which gives for
 * example "подписок: 3/5 · пакетов: 12".
 */
export function formatDirectWatchSessionSummary(session: DirectWatchSessionStatus): string {
  const { packetCount = 0, startedAt, subscribed, subscribedCount = 0 } = session
  return joinParts([
    startedAt && `с ${formatDateTime(startedAt)}`,
    `подписок: ${subscribedCount}/${subscribed.length}`,
    `пакетов: ${packetCount}`,
  ])
}

export function formatDirectWatchSubscriptionStatus(
  status: string | null | undefined,
  error: string | null | undefined,
): string {
  if (status === 'subscribed') return 'слушаем'
  if (status === 'no-cccd') return 'нет CCCD'
  // An unfamiliar status is shown as it is, and a missing or empty one means that the subscription
  // is still waiting. `||` also replaces an empty error text with the general one.
  return status === 'error' ? error || 'ошибка' : status || 'ожидает'
}

/** True if the watch returns any standard data without its authentication key. */
export function isAnyStandardDataReadable(inspection: DirectWatchInspection): boolean {
  const { canReadBatteryLevel, canReadDeviceInfo, canSubscribeHeartRate } = inspection
  return Boolean(canSubscribeHeartRate || canReadBatteryLevel || canReadDeviceInfo)
}

export function formatDirectWatchCapabilityTitle(inspection: DirectWatchInspection): string {
  // Heart rate is checked first, so the check below can only be true because of the battery or the
  // device information.
  if (inspection.canSubscribeHeartRate) return 'Прямой пульс доступен'
  return isAnyStandardDataReadable(inspection)
    ? 'Часы отвечают, но здоровье не открыто'
    : 'Стандартные данные не найдены'
}

export function formatDirectWatchInspectionSummary(inspection: DirectWatchInspection): string {
  const { canReadBatteryLevel, canReadDeviceInfo, canSubscribeHeartRate, proprietaryServiceCount } =
    inspection
  // Heart rate is mentioned either way, the other facts only if they apply. With a readable
  // battery and two proprietary services, the result is "живой пульс не открыт, батарея читается,
  // закрытых сервисов: 2".
  const facts = [
    canSubscribeHeartRate ? 'живой пульс открыт' : 'живой пульс не открыт',
    canReadBatteryLevel && 'батарея читается',
    canReadDeviceInfo && 'модель/прошивка читаются',
    proprietaryServiceCount && `закрытых сервисов: ${proprietaryServiceCount}`,
  ]
  return joinParts(facts, ', ')
}

/**
 * Checks the status before the values, so a reading that failed shows its error even if it also
 * carries a value.
 */
export function formatDirectWatchReadingValue(reading: StandardReading): string {
  const { error, kind, numericValue, rawHex, status, textValue } = reading
  if (status === 'error') return error || 'ошибка чтения'
  if (status === 'not-readable') return 'есть, но чтение закрыто'
  // Checks for a defined value and not a truthy one, so that 0 is shown. A battery value of 86.6
  // becomes "87%", while other kinds keep 86.6.
  if (isDefined(numericValue))
    return kind === 'battery' ? `${Math.round(numericValue)}%` : String(numericValue)
  // Readable text wins over the raw bytes, and empty strings are skipped. The last text covers a
  // reading that brought no value.
  return textValue || rawHex || 'прочитано'
}

/**
 * True only if the probe recognised one of the two SPP protocol versions. The title relies on this
 * to tell a watch that answered from a channel that merely opened.
 */
export function isSppResponse({ detectedProtocol }: DirectWatchProbeResult): boolean {
  return detectedProtocol === 'spp-v1' || detectedProtocol === 'spp-v2'
}

/**
 * Goes from the worst result to the best evidence: an error hides everything else, even a
 * connection that was made. The auth stage matters only after an SPP response, and a stage other
 * than the two named ones counts as a plain response.
 */
export function formatDirectWatchClassicProbeTitle(probe: DirectWatchProbeResult): string {
  if (probe.error) return 'Прямой канал не прошёл'
  if (isSppResponse(probe)) {
    if (probe.authStage === 'authenticated') return 'Xiaomi Auth пройден'
    return probe.authStage === 'watch-nonce' ? 'Авторизация отвечает' : 'Прямой канал отвечает'
  }
  return probe.connected ? 'Прямой канал подключился' : 'Прямой канал не подключился'
}

export function formatDirectWatchClassicProbeSummary(probe: DirectWatchProbeResult): string {
  const {
    authKeyStatus,
    error,
    probedAt,
    rawHex,
    sentAuthStep2,
    sentPostAuthProbe,
    versionHex,
    watchNonceHex,
  } = probe
  if (error) return error
  // The raw response appears only if no version was found, so that the summary doesn't show both.
  const facts = [
    probedAt && formatDateTime(probedAt),
    versionHex && `версия: ${versionHex}`,
    authKeyStatus && `ключ: ${authKeyStatus}`,
    sentAuthStep2 && 'auth step 2 отправлен',
    sentPostAuthProbe && 'проба данных отправлена',
    watchNonceHex && `watch nonce: ${watchNonceHex}`,
    !versionHex && rawHex && `ответ: ${rawHex}`,
  ]
  // With no facts at all, the joined text is empty and the fallback says that there is no response
  // yet.
  return joinParts(facts) || 'ответа от часов пока нет'
}

type Packet = DirectWatchDecryptedPacket

const yesNo = (value: unknown) => (value ? 'да' : 'нет')

/** The text for each field of a packet. The summary of a packet lists them in this order. */
const PACKET_FIELD_TEXTS: readonly [
  field: keyof Packet,
  describe: (value: unknown, packet: Packet) => string,
][] = [
  ['batteryLevel', value => `батарея ${value}%`],
  ['isWorn', value => `на руке: ${yesNo(value)}`],
  ['isCharging', value => `зарядка: ${yesNo(value)}`],
  ['deviceModel', value => `модель ${value}`],
  ['firmware', value => `прошивка ${value}`],
  ['heartRateInterval', value => `пульс: интервал ${value}`],
  ['heartRateDisabled', value => `пульс выкл: ${yesNo(value)}`],
  ['steps', value => `шаги ${value}`],
  ['heartRate', value => `пульс ${value}`],
  ['activityFileCount', value => `файлов активности ${value}`],
  [
    'activityChunkNumber',
    (value, { activityChunkTotal: total }) => (isDefined(total) ? `часть файла ${value}/${total}` : ''),
  ],
  ['activityFileKind', value => String(value)],
  [
    'activityFile',
    (_value, { activityFile, activityFileKind }) => (activityFileKind ? '' : (activityFile?.kind ?? '')),
  ],
  ['activitySampleCount', value => `точек ${value}`],
  ['activitySteps', value => `шаги ${value}`],
  ['activityCalories', value => `ккал ${value}`],
  ['activityHeartRateResting', value => `пульс покоя ${value}`],
  ['activityHeartRateAvg', value => `пульс ср. ${value}`],
  ['activitySpo2Avg', value => `SpO2 ср. ${value}`],
  ['activityStressAvg', value => `стресс ср. ${value}`],
  ['activityTrainingLoadDay', value => `нагрузка ${value}`],
  ['activityVitality', value => `Vitality ${value}`],
  ['activityFileCrcValid', value => `CRC ${value ? 'ок' : 'ошибка'}`],
  ['activityChunkPayloadBytes', value => `данных ${value} байт`],
]

/**
 * Describes a packet by its defined fields and ends with its command. A battery level of 80,
 * `isCharging` false and command 2:1 give "батарея 80% · зарядка: нет · command 2:1".
 */
export function formatDirectWatchDecryptedPacketSummary(packet: Packet): string {
  // Tests for defined values, so that 0 steps or a false flag still appear. A description can also
  // return an empty string, for example for a chunk number without a total, and `joinParts` then
  // drops it.
  const facts = PACKET_FIELD_TEXTS.map(([field, describe]) =>
    isDefined(packet[field]) ? describe(packet[field], packet) : '',
  )
  // A packet without any described field is summarised by its size.
  const description = joinParts(facts) || `${packet.byteLength ?? 0} байт`
  return `${description} · command ${formatCommand(packet)}`
}

export function formatCommand({ commandSubtype, commandType }: Packet): string {
  // `??` keeps a type or subtype of 0, so "0:-" means type 0 with no subtype.
  return `${commandType ?? '-'}:${commandSubtype ?? '-'}`
}
