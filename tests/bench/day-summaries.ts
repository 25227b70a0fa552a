import { getCoachDaySummary } from '../../src/lib/training/coach-day-summary'
import type { HasSnapshot } from '../../src/types/snapshot'
import { stateOf } from '../records'
import { buildSeason } from './season'
import { median, timeOf } from './timing'

const ATHLETES = 30
const RUNS = 11

/**
 * How long the day summaries of a whole team over a season take, in milliseconds: `cold` right after a read
 * replaced every record, `warm` when the same data is asked again.
 */
export function timeDaySummaries(): { cold: number; warm: number } {
  const team = buildSeason(ATHLETES)
  const cold: number[] = []
  const warm: number[] = []
  for (let run = 0; run < RUNS; run += 1) {
    const fresh = copyRecords(team)
    cold.push(timeOf(() => summarizeSeason(fresh)))
    warm.push(timeOf(() => summarizeSeason(fresh)))
  }
  return { cold: median(cold), warm: median(warm) }
}

function summarizeSeason(state: HasSnapshot): void {
  const { assignedPlans, assignedPlanHistory } = state.data
  for (const { athleteId, day } of [...assignedPlans, ...assignedPlanHistory]) {
    getCoachDaySummary(state, athleteId, day.dayDate)
  }
}

/** Nothing that was worked out of a record applies to its copy. */
function copyRecords({ data }: HasSnapshot): HasSnapshot {
  return stateOf({
    assignedPlans: data.assignedPlans.map(plan => ({ ...plan })),
    assignedPlanHistory: data.assignedPlanHistory.map(plan => ({ ...plan })),
    executionResults: data.executionResults.map(result => ({ ...result })),
  })
}
