import type { DeviceHealthDailySummary, DirectWatchConfig } from './device-health'

/** What an Android phone knows about where an athlete's data may come from. */

/** A Bluetooth device that the phone knows. */
export interface WatchCandidate {
  /** "connected"; anything else is paired only. */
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

/** An application that has written records of a day. */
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
  /** The plugin is there, and a watch with its key is set up. */
  directWatchAvailable: boolean
  directWatchConfig: DirectWatchConfig
  /** What the watch itself has said of the day. */
  directWatchSummary: DeviceHealthDailySummary | null
  healthConnectAvailability: HealthConnectAvailability
  healthConnectOrigins: HealthConnectDataOrigins
}
