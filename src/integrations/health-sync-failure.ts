import type { HealthSyncOutcome } from './health-sync-reliability'
import { PluginTimeout } from './plugin-call'

type HealthSyncFailure = Extract<HealthSyncOutcome, 'permission_required' | 'no_data' | 'failed'>

/** Health plugins tell their failures in words only, in Russian or in English. */
const SIGNS: readonly [HealthSyncFailure, readonly string[]][] = [
  ['permission_required', ['разреш', 'permission', 'authorization']],
  ['no_data', ['нет данных', 'no data', 'не отдал', 'не выгруж', 'пока нет']],
]

export function classifyHealthSyncFailure(error: unknown): HealthSyncFailure {
  // Its text advises to look at the permissions, which may well be there.
  if (error instanceof PluginTimeout) return 'failed'
  const text = (error instanceof Error ? error.message : String(error ?? '')).toLowerCase()
  const found = SIGNS.find(([, words]) => words.some(word => text.includes(word)))
  return found?.[0] ?? 'failed'
}
