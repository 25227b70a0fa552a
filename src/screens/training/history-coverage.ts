import { getActiveAthleteId } from '../../lib/selection'
import { getHistoryCoverage } from '../../storage/plan-history'
import type { HistoryCoverage } from '../../types/snapshot'
import type { AppState } from '../common/state'

/** How much of the active athlete's past plans the phone has read. */
export function getActiveHistoryCoverage(
  state: Pick<AppState, 'data' | 'selectedAthleteId' | 'session'>,
): HistoryCoverage | undefined {
  const athleteId = getActiveAthleteId(state)
  return athleteId ? getHistoryCoverage(state.data, athleteId) : undefined
}
