/*
 * Works out which source of watch data a day should use and stores the answer in the app state.
 * The linked watch's config and summary are read locally, while the detector and Health Connect
 * are asked in parallel, and a failure of either becomes a plain "unavailable" value. The
 * collected evidence then goes to the resolver, which makes the choice. Refreshes can overlap, so
 * a counter shared by them lets only the latest one write its result.
 */
import { isAppleHealthRuntime } from '../../integrations/apple-health'
import { isDirectWatchRuntime } from '../../integrations/direct-watch/plugin'
import { getHealthConnectAvailability, getHealthConnectDataOrigins } from '../../integrations/health-connect'
import { detectWatchSources } from '../../integrations/watch-source-detector'
import { logWatchSourceResolutionDecision } from '../../integrations/watch-source-log'
import { getDirectWatchSummaryForDate } from '../../lib/device-health/day/device-health-day'
import { getAutoDeviceHealthSyncErrorMessage } from '../../lib/device-health/sync-report/health-sync-errors'
import { resolvePreferredWatchSource } from '../../lib/device-health/watch-source-resolution'
import { isDirectWatchLinked } from '../../lib/direct-watch/status'
import { explainOtherUsersPhone } from '../../privacy/health-data-consent'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import type { WatchSourceResolutionInput } from '../../types/watch-source'
import type { MobileApp } from '../app/mobile-app'

export interface WatchSourceEvidence extends WatchSourceResolutionInput {
  /** Why Health Connect can't be read. Null if it can be read, or if it returned no reason. */
  healthConnectFailure: Error | null
}

/**
 * Collects the data from which the preferred source of a day is determined. A source that doesn't respond
 * counts as unavailable.
 */
export async function gatherWatchSourceEvidence(
  app: MobileApp,
  entryDate: string,
): Promise<WatchSourceEvidence> {
  const { state } = app
  const directWatchConfig = loadDirectWatchConfig()
  const directWatchSummary = getDirectWatchSummaryForDate(state, state.session.user?.athleteId, entryDate)
  // Checks before each call whether the phone's health data belongs to another user. Because the
  // function is async, the refusal arrives as a rejected promise, which the handlers below turn
  // into an unavailable result like any other failure.
  const callHealthStore = async <Response>(call: () => Promise<Response>): Promise<Response> => {
    const refusal = explainOtherUsersPhone(state.healthDataConsent)
    if (refusal) throw new Error(refusal)
    return call()
  }
  // Each of the three promises handles its own rejection. Without that, one silent source would
  // make `Promise.all` reject and lose the answers of the other two.
  const [detection, healthConnect, healthConnectOrigins] = await Promise.all([
    detectWatchSources().catch(error => ({
      reason: getAutoDeviceHealthSyncErrorMessage(error),
      watchCandidates: [],
    })),
    checkHealthConnect(() => callHealthStore(getHealthConnectAvailability)),
    callHealthStore(() => getHealthConnectDataOrigins(entryDate)).catch(error => ({
      available: false,
      entryDate,
      origins: [],
      reason: getAutoDeviceHealthSyncErrorMessage(error),
    })),
  ])
  return {
    ...healthConnect,
    detection,
    directWatchAvailable: isDirectWatchRuntime() && isDirectWatchLinked(directWatchConfig),
    directWatchConfig,
    directWatchSummary,
    healthConnectOrigins,
  }
}

async function checkHealthConnect(
  call: typeof getHealthConnectAvailability,
): Promise<Pick<WatchSourceEvidence, 'healthConnectAvailability' | 'healthConnectFailure'>> {
  try {
    const healthConnectAvailability = await call()
    const { available, reason } = healthConnectAvailability
    // An unavailable store with the reason "x" gives an `Error` with the message "x". Without a
    // reason, or if the store is available, the failure is null.
    return {
      healthConnectAvailability,
      healthConnectFailure: available || !reason ? null : new Error(reason),
    }
  } catch (error) {
    const reason = getAutoDeviceHealthSyncErrorMessage(error)
    // Keeps the original error object if there is one, so that it can still be classified by more
    // than its text.
    return {
      healthConnectAvailability: { available: false, reason },
      healthConnectFailure: error instanceof Error ? error : new Error(reason),
    }
  }
}

/**
 * Determines from which source the app prefers to read watch data: the linked watch or Health Connect. The
 * watch screens show the name of this source.
 */
export class WatchSourceActions {
  #sequence = 0

  constructor(private readonly app: MobileApp) {}

  async refreshWatchSourceResolution(entryDate = this.app.state.selectedDayDate): Promise<void> {
    if (!this.app.consent.hasHealthDataConsent() || isAppleHealthRuntime()) return
    this.#sequence += 1
    const sequence = this.#sequence
    const evidence = await gatherWatchSourceEvidence(this.app, entryDate)
    // A newer refresh has started during the wait. For example, call 1 is still waiting when call
    // 2 raises the counter to 2, so call 1 finds 1 !== 2 and drops its evidence.
    if (sequence !== this.#sequence) return
    const watchSourceResolution = resolvePreferredWatchSource(evidence)
    const { detection: watchSourceDetection } = evidence
    logWatchSourceResolutionDecision('refresh', watchSourceResolution, { ...evidence, watchSourceDetection })
    this.app.updateInBackground({ watchSourceResolution })
  }
}
