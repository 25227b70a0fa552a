import type { HealthSyncOutcome } from './health-sync-reliability'
import { PluginTimeout } from './plugin-call'

type HealthSyncFailure = Extract<HealthSyncOutcome, 'permission_required' | 'no_data' | 'failed'>

/** Words in the error messages of health plugins, which have no error codes. */
const FAILURE_WORDS: readonly [HealthSyncFailure, readonly string[]][] = [
  ['permission_required', ['разреш', 'permission', 'authorization']],
  ['no_data', ['нет данных', 'no data', 'не отдал', 'не выгруж', 'пока нет']],
]

export function classifyHealthSyncFailure(error: unknown): HealthSyncFailure {
  // Doesn't search the message of a timeout, because it mentions permissions even if they are granted.
  if (error instanceof PluginTimeout) return 'failed'
  const text = (error instanceof Error ? error.message : String(error ?? '')).toLowerCase()
  const found = FAILURE_WORDS.find(([, words]) => words.some(word => text.includes(word)))
  return found?.[0] ?? 'failed'
}
