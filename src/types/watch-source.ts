import type { DeviceHealthDailySummary, DirectWatchConfig } from './device-health'

/**
 * Data from which the app decides where an Android phone reads the athlete's health data: from a linked watch
 * or from Health Connect.
 */

/** A Bluetooth device that is connected to the phone or paired with it. */
export interface WatchCandidate {
  /** "connected". Any other value means that the device is only paired. */
  connectionState: string | null
  deviceName: string | null
  /** "huawei", "xiaomi", "zepp" or another guess. */
  manufacturerGuess: string | null
  /** A sentence that explains the guess to the athlete. */
  confidenceReason: string | null
}

export interface InstalledHealthApp {
  packageName: string | null
  installed: boolean
}

export interface WatchSourceDetection {
  reason: string | null
  watchCandidates: WatchCandidate[]
  installedHealthApps?: InstalledHealthApp[]
  hasHuaweiHealth?: boolean
  hasHuaweiBridge?: boolean
  hasMiFitness?: boolean
}

export interface HealthConnectAvailability {
  available: boolean
  reason: string | null
}

/** An application that has written health records of the day to Health Connect. */
export interface HealthConnectDataOrigin {
  label: string | null
  packageName: string | null
  recordCount: number | null
  recordTypes: string[]
  sourceKind: string | null
}

export interface HealthConnectDataOrigins extends HealthConnectAvailability {
  entryDate: string
  origins: HealthConnectDataOrigin[]
  hasHuaweiHealthOrigin?: boolean
  hasHuaweiBridgeOrigin?: boolean
  hasMiFitnessOrigin?: boolean
}

export interface WatchSourceResolutionInput {
  detection: WatchSourceDetection
  /** True if the plugin is available and a watch is linked with its authentication key. */
  directWatchAvailable: boolean
  directWatchConfig: DirectWatchConfig
  /** The summary of the day that was read directly from the watch. */
  directWatchSummary: DeviceHealthDailySummary | null
  healthConnectAvailability: HealthConnectAvailability
  healthConnectOrigins: HealthConnectDataOrigins
}
