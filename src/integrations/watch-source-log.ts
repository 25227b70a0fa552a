/**
 * Logs to the console of the phone which source was used for the data of a watch. Logs no health data and no
 * keys.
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
  // biome-ignore lint/suspicious/noConsole: the decision depends on the phone and can only be checked there.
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
  // biome-ignore lint/suspicious/noConsole: the app skips a failed source without a message.
  console.warn('[watch-source] source failed', { error, source })
}

function toWatchSourceCandidateLog(candidate: WatchCandidate): Record<string, string | null> {
  const { confidenceReason: reason, connectionState, deviceName, manufacturerGuess } = candidate
  return { connectionState, deviceName, manufacturerGuess: manufacturerGuess ?? 'unknown', reason }
}
