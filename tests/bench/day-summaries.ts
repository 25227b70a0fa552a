import { todayValue } from '../../src/lib/dates'
import { getCoachDaySummary } from '../../src/lib/training/day/coach-day-summary'
import type { HasSnapshot } from '../../src/types/snapshot'
import { stateOf } from '../records'
import { buildSeason } from './season'
import { median, timeOf } from './timing'

const ATHLETES = 60
const RUNS = 11

/**
 * How long today's summaries of a whole team with a season behind it take, in milliseconds: `cold` right after a
 * read replaced every record, `warm` when the same data is asked again.
 */
export function timeDaySummaries(): { cold: number; warm: number } {
  const team = buildSeason(ATHLETES)
  const cold: number[] = []
  const warm: number[] = []
  for (let run = 0; run < RUNS; run += 1) {
    const fresh = copyRecords(team)
    cold.push(timeOf(() => summarizeToday(fresh)))
    warm.push(timeOf(() => summarizeToday(fresh)))
  }
  return { cold: median(cold), warm: median(warm) }
}

function summarizeToday(state: HasSnapshot): void {
  const today = todayValue()
  const plans = state.data.assignedPlans.filter(({ day }) => day.dayDate === today)
  for (const { athleteId } of plans) getCoachDaySummary(state, athleteId, today)
}

/** Nothing that was worked out of a record applies to its copy. */
function copyRecords({ data }: HasSnapshot): HasSnapshot {
  return stateOf({
    assignedPlans: data.assignedPlans.map(plan => ({ ...plan })),
    assignedPlanHistory: data.assignedPlanHistory.map(plan => ({ ...plan })),
    executionResults: data.executionResults.map(result => ({ ...result })),
  })
}
