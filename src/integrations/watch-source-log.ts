/**
 * The two lines that tell in the phone's console where the data of a watch was looked for. They carry no
 * reading and no key.
 */
import { getAutoDeviceHealthSyncErrorMessage } from '../lib/device-health/sync-report/health-sync-errors'
import { getLatestDirectWatchConfigSyncAt } from '../lib/direct-watch/sync-time'
import type { WatchSourceResolution } from '../types/device-health'
import type { WatchCandidate, WatchSourceDetection, WatchSourceResolutionInput } from '../types/watch-source'

export function logWatchSourceResolutionDecision(
  context: 'refresh' | 'sync',
  resolution: WatchSourceResolution,
  input: Omit<WatchSourceResolutionInput, 'detection'> & { watchSourceDetection: WatchSourceDetection },
): void {
  const { directWatchConfig, directWatchSummary, healthConnectOrigins } = input
  const { watchCandidates } = input.watchSourceDetection
  const isConnected = (candidate: WatchCandidate): boolean => candidate.connectionState === 'connected'
  // biome-ignore lint/suspicious/noConsole: the choice depends on the phone, and only there can it be looked up.
  console.info('[watch-source] resolver decision', {
    context,
    ...resolution,
    connectedCandidates: watchCandidates.filter(isConnected).map(toWatchSourceCandidateLog),
    pairedOnlyCandidates: watchCandidates
      .filter(candidate => !isConnected(candidate))
      .map(toWatchSourceCandidateLog),
    directWatch: {
      configured: Boolean(directWatchConfig.deviceId && directWatchConfig.authKeyHex),
      deviceName: directWatchConfig.deviceName,
      lastSyncAt: getLatestDirectWatchConfigSyncAt(directWatchConfig),
      summaryProvider: directWatchSummary?.provider ?? null,
      summarySourceDevice: directWatchSummary?.sourceDevice ?? null,
      summarySyncedAt: directWatchSummary?.syncedAt ?? null,
    },
    healthConnectOrigins: healthConnectOrigins.origins,
  })
}

export function logWatchSourceFailure(source: 'direct-watch' | 'health-connect', failure: unknown): void {
  const error = getAutoDeviceHealthSyncErrorMessage(failure)
  // biome-ignore lint/suspicious/noConsole: a source that fails is skipped without a word on the page.
  console.warn('[watch-source] source failed', { error, source })
}

function toWatchSourceCandidateLog(candidate: WatchCandidate): Record<string, string | null> {
  const { confidenceReason: reason, connectionState, deviceName, manufacturerGuess } = candidate
  return { connectionState, deviceName, manufacturerGuess: manufacturerGuess ?? 'unknown', reason }
}
