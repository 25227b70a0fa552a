import type { DeviceHealthPayload, DeviceWorkoutsPayload } from './device-health'

/** The data of one day, read from the watch. */
export interface DirectWatchDailySyncPayload {
  /**
   * Files that were read completely. The watch may delete them when the server has stored every day that uses
   * their data.
   */
  ackFileIds: string[]
  summary: DeviceHealthPayload
  workouts: DeviceWorkoutsPayload
  /** The record in the phone's cache that keeps the files until the server has stored the day. */
  rawCacheId?: string | null
}
