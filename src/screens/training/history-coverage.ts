import { getActiveAthleteId } from '../../lib/selection'
import { getHistoryCoverage } from '../../storage/plan-history'
import type { HistoryCoverage } from '../../types/snapshot'
import type { AppState } from '../common/state'

/**
 * Returns which part of the active athlete's plan history has been loaded. Undefined if nothing was loaded
 * yet.
 */
export function getActiveHistoryCoverage(
  state: Pick<AppState, 'data' | 'selectedAthleteId' | 'session'>,
): HistoryCoverage | undefined {
  const athleteId = getActiveAthleteId(state)
  return athleteId ? getHistoryCoverage(state.data, athleteId) : undefined
}
