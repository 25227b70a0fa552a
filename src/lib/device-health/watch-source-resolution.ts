/**
 * Decides which sources an Android phone reads for a day, and in which order. The strongest evidence is
 * checked first: a watch that is connected now, then the apps that wrote the day's records, then a recent
 * sync, then installed apps.
 */
import type { WatchSourceResolution } from '../../types/device-health'
import type {
  HealthConnectDataOrigins,
  WatchCandidate,
  WatchSourceDetection,
  WatchSourceResolutionInput,
} from '../../types/watch-source'
import { getDirectWatchFreshEvidence } from '../direct-watch/evidence'

const HUAWEI_HEALTH_PACKAGE = 'com.huawei.health'
/** Bridge apps, which copy the data of a Huawei watch into Health Connect, with their names. */
const HUAWEI_BRIDGE_PACKAGES = new Map([
  ['nl.appyhapps.healthsync', 'Health Sync'],
  ['nodomain.freeyourgadget.gadgetbridge', 'Gadgetbridge'],
])
/**
 * One installed package of these is enough to count as a Xiaomi app.
 */
const XIAOMI_HEALTH_PACKAGES = [
  'com.xiaomi.wearable',
  'com.mi.health',
  'com.mi.healthglobal',
  'com.xiaomi.hm.health',
]

type Confidence = WatchSourceResolution['confidence']

/**
 * The first check that matches returns, so the order of the blocks is the rule itself. Moving one
 * changes which evidence wins, for example records of a Huawei watch over a recent direct sync.
 */
export function resolvePreferredWatchSource(
  input: WatchSourceResolutionInput,
  now = Date.now(),
): WatchSourceResolution {
  const { detection, directWatchAvailable, directWatchConfig, healthConnectOrigins } = input
  const isHealthConnectUsable = input.healthConnectAvailability.available
  const connected = detection.watchCandidates.filter(isConnected)
  const connectedHuawei = connected.find(isHuawei)
  const connectedXiaomi = connected.find(isXiaomi)
  // Looks at all candidates, including connected ones. Pairing alone never selects a source; it
  // only raises the confidence and supplies the name once the Huawei apps have decided.
  const pairedHuawei = detection.watchCandidates.find(isHuawei)
  // The flag of the detection or the package in the list of apps is enough, so either may be
  // missing.
  const hasHuaweiApp = detection.hasHuaweiHealth || isInstalled(detection, [HUAWEI_HEALTH_PACKAGE])
  const hasHuaweiBridge =
    detection.hasHuaweiBridge || isInstalled(detection, [...HUAWEI_BRIDGE_PACKAGES.keys()])
  const hasMiApp = detection.hasMiFitness || isInstalled(detection, XIAOMI_HEALTH_PACKAGES)

  // The attempts can be empty although a provider is preferred: if Health Connect is not available
  // there is nothing to read, and the result only explains the situation. Callers must not take
  // preferredProvider as proof that a source can be read.
  const preferHealthConnect = (
    confidence: Confidence,
    displayLabel: string,
    reason: string,
  ): WatchSourceResolution => ({
    attempts: isHealthConnectUsable ? ['health-connect'] : [],
    confidence,
    displayLabel,
    preferredProvider: 'health-connect',
    reason,
  })
  // Puts the direct sync first without checking it, so each call must stand behind
  // directWatchAvailable. Health Connect follows as a second attempt where it is usable.
  const preferDirectWatch = (
    confidence: Confidence,
    name: string,
    reason: string,
  ): WatchSourceResolution => ({
    attempts: isHealthConnectUsable ? ['direct-watch', 'health-connect'] : ['direct-watch'],
    confidence,
    displayLabel: `Источник: ${name} через прямую синхронизацию`,
    preferredProvider: 'direct-watch',
    reason,
  })

  // The watch, the Huawei app and Health Connect are all needed for high confidence. If one is
  // missing, the connected watch is passed over and weaker evidence decides. With Health Connect
  // off and no direct sync, it can end as low confidence with no attempts.
  if (connectedHuawei && hasHuaweiApp && isHealthConnectUsable) {
    const explanation =
      connectedHuawei.confidenceReason ?? 'Bluetooth показывает подключённые Huawei/Honor часы.'
    return preferHealthConnect(
      'high',
      `Источник: ${connectedHuawei.deviceName ?? 'Huawei watch'} через Health Connect`,
      `${explanation} Прямой Huawei SDK отключён для production; читаем Huawei через Health Connect bridge.`,
    )
  }
  // Comes after Huawei, so if watches of both makers are connected, Huawei wins as long as it can
  // be read.
  if (connectedXiaomi && directWatchAvailable) {
    return preferDirectWatch(
      'high',
      connectedXiaomi.deviceName ?? 'Xiaomi watch',
      connectedXiaomi.confidenceReason ??
        'Bluetooth показывает подключённые Xiaomi/Redmi/Zepp часы, прямой bridge настроен.',
    )
  }
  // Records that cannot be read are no help, so without Health Connect the search goes on to the
  // next evidence.
  const huaweiRecords = isHealthConnectUsable ? findHuaweiRecords(healthConnectOrigins) : null
  if (huaweiRecords) return preferHealthConnect('medium', huaweiRecords.displayLabel, huaweiRecords.reason)

  // Unlike the Huawei records, this applies even if Health Connect is unavailable. Without a
  // direct sync the result then has low confidence and no attempts.
  if (healthConnectOrigins.hasMiFitnessOrigin) {
    const reason = 'Health Connect уже содержит данные из Xiaomi/Mi/Zepp источника.'
    return directWatchAvailable
      ? preferDirectWatch('medium', directWatchConfig.deviceName ?? 'Xiaomi/Zepp часы', reason)
      : preferHealthConnect('low', 'Источник: Xiaomi/Zepp через Health Connect', reason)
  }
  // False without a direct sync; otherwise the evidence doubles as the name of the watch in the
  // label.
  const recentlySyncedWatch =
    directWatchAvailable && getDirectWatchFreshEvidence(input.directWatchSummary, directWatchConfig, now)
  if (recentlySyncedWatch) {
    return preferDirectWatch(
      'medium',
      recentlySyncedWatch,
      'Последняя прямая синхронизация уже вернула данные с выбранных часов. Android может не показывать BLE-часы как подключённые, поэтому paired-only Huawei не перебивает рабочий direct-watch источник.',
    )
  }
  const pairedName = pairedHuawei?.deviceName ?? 'Huawei watch'
  // Reached only if no recent direct sync vouches for the linked watch. An installed app together
  // with a bridge then outranks a direct sync that is merely set up, and a paired Huawei watch
  // lifts the confidence from low to medium.
  if (hasHuaweiApp && hasHuaweiBridge && isHealthConnectUsable) {
    const explanation =
      'Свежей прямой Xiaomi/Redmi синхронизации нет, поэтому Huawei Health Connect bridge идёт первым.'
    return pairedHuawei
      ? preferHealthConnect(
          'medium',
          `Источник: ${pairedName} через Health Connect`,
          `${pairedName} есть в списке Bluetooth-устройств, Huawei Health и bridge-приложение установлены. ${explanation}`,
        )
      : preferHealthConnect(
          'low',
          HUAWEI_LABEL,
          `Huawei Health и bridge-приложение установлены. ${explanation}`,
        )
  }
  // The direct sync is set up but nothing confirms the watch, hence the low confidence. From here
  // on, the code deals only with phones without a direct sync.
  if (directWatchAvailable) {
    return preferDirectWatch(
      'low',
      directWatchConfig.deviceName ?? 'часы',
      'Прямой bridge настроен. Bluetooth/Health Connect не подтвердили активные часы, поэтому история Huawei не перебивает прямую синхронизацию.',
    )
  }
  // Apps of both makers would leave open which watch is worn, so the Huawei app decides only if no
  // Xiaomi app is installed.
  if (hasHuaweiApp && !hasMiApp) {
    return preferHealthConnect(
      'low',
      HUAWEI_LABEL,
      pairedHuawei
        ? `${pairedName} есть в списке сопряжённых Bluetooth-устройств, но активное подключение не подтверждено. KALDRIN QEV попробует Health Connect bridge вместо прямого Huawei SDK.`
        : 'Huawei Health установлен, но Bluetooth/Health Connect не подтвердили активные часы. KALDRIN QEV будет читать Huawei-данные только через Health Connect bridge.',
    )
  }
  // Health Connect is also the default when nothing is known, and it is attempted if available.
  return preferHealthConnect(
    'low',
    'Источник будет выбран автоматически',
    detection.reason ?? 'Надёжный Bluetooth/Health Connect источник пока не определён.',
  )
}

/**
 * Can stand below its first use because the functions read it only when called, after the module
 * has loaded.
 */
const HUAWEI_LABEL = 'Источник: Huawei через Health Connect'

/**
 * Returns the label and the reason for the user if some of the day's records come from a Huawei watch,
 * otherwise null.
 */
function findHuaweiRecords(
  origins: HealthConnectDataOrigins,
): Pick<WatchSourceResolution, 'displayLabel' | 'reason'> | null {
  // The flag may be set although no listed package is found; the label then names no bridge.
  // Bridges are checked before Huawei Health, so if both wrote records, the text speaks of the
  // bridge.
  const bridge = getHuaweiBridgeOriginLabel(origins)
  if (origins.hasHuaweiBridgeOrigin || bridge) {
    return {
      displayLabel: bridge ? `Источник: Huawei через ${bridge}` : HUAWEI_LABEL,
      reason: `Health Connect содержит Huawei-записи от ${bridge ?? 'bridge-приложения'}. Google Fit не используется для этих данных.`,
    }
  }
  return origins.hasHuaweiHealthOrigin
    ? {
        displayLabel: HUAWEI_LABEL,
        reason: 'Health Connect содержит записи от Huawei Health. Прямой Huawei SDK отключён для production.',
      }
    : null
}

function getHuaweiBridgeOriginLabel({ origins }: HealthConnectDataOrigins): string | null {
  const writers = origins.map(origin => origin.packageName)
  // Searches the known bridges and not the writers, so the order of the Map decides when several
  // wrote records: Health Sync comes before Gadgetbridge. Each entry is a pair of package and
  // name, and [1] takes the name.
  return [...HUAWEI_BRIDGE_PACKAGES].find(([packageName]) => writers.includes(packageName))?.[1] ?? null
}

function isInstalled({ installedHealthApps = [] }: WatchSourceDetection, packageNames: string[]): boolean {
  // An app can be listed with installed set to false and must not count then. A missing list means
  // that no app is known.
  return installedHealthApps.some(app => app.installed && packageNames.includes(app.packageName ?? ''))
}

function isConnected({ connectionState }: WatchCandidate): boolean {
  return connectionState === 'connected'
}

function isHuawei({ manufacturerGuess }: WatchCandidate): boolean {
  return manufacturerGuess === 'huawei'
}

function isXiaomi({ manufacturerGuess }: WatchCandidate): boolean {
  // Both guesses lead to the same direct sync, so they are treated as one maker.
  return manufacturerGuess === 'xiaomi' || manufacturerGuess === 'zepp'
}
