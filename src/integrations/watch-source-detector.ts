/** Finds the watches and health apps of an Android phone. */
import { normalizeNullableString } from '../lib/device-health/health-records'
import { isRecord } from '../lib/guards'
import type { WatchSourceDetection } from '../types/watch-source'
import { readRecordOrEmpty } from './health-authorization'
import { callWithTimeout, PLUGIN_READ_TIMEOUT_MS } from './plugin-call'
import { shellPlugin } from './shell'

interface WatchSourceDetectorPlugin {
  /**
   * Optional, because shellPlugin checks that an object exists but not which methods it has. A
   * plugin without this method is treated like a missing one.
   */
  detect?: () => Promise<unknown>
}

/**
 * A missing plugin is not an error here: the fixed reason takes the place of the response and is
 * read by the same code, which leaves both lists empty and the three flags false. A rejected call
 * is not caught and reaches the caller.
 */
export async function detectWatchSources(): Promise<WatchSourceDetection> {
  const plugin = shellPlugin<WatchSourceDetectorPlugin>('WatchSourceDetector')
  const response = plugin?.detect
    ? await callWithTimeout(
        () => plugin.detect?.(),
        PLUGIN_READ_TIMEOUT_MS,
        'Поиск часов не ответил за 20 сек.',
      )
    : { reason: 'WatchSourceDetector ещё не подключён в Android-сборке.' }
  // The response is untyped, so its fields are checked one by one. A flag counts just when it is
  // exactly true: 'true' or 1 gives false.
  const fields = readRecordOrEmpty(response)
  return {
    reason: normalizeNullableString(fields['reason']),
    watchCandidates: filterRecords(fields['watchCandidates']).map(candidate => ({
      connectionState: normalizeNullableString(candidate['connectionState']),
      deviceName: normalizeNullableString(candidate['deviceName']),
      manufacturerGuess: normalizeNullableString(candidate['manufacturerGuess']),
      confidenceReason: normalizeNullableString(candidate['confidenceReason']),
    })),
    installedHealthApps: filterRecords(fields['installedHealthApps']).map(app => ({
      packageName: normalizeNullableString(app['packageName']),
      installed: app['installed'] === true,
    })),
    hasHuaweiHealth: fields['hasHuaweiHealth'] === true,
    hasHuaweiBridge: fields['hasHuaweiBridge'] === true,
    hasMiFitness: fields['hasMiFitness'] === true,
  }
}

/**
 * A value that is not an array becomes an empty list, and entries that are not records are
 * dropped.
 */
function filterRecords(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter(isRecord) : []
}
