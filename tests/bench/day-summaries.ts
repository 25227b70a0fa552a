import { todayValue } from '../../src/lib/dates'
import { getCoachDaySummary } from '../../src/lib/training/day/coach-day-summary'
import type { HasSnapshot } from '../../src/types/snapshot'
import { stateOf } from '../records'
import { buildSeason } from './season'
import { median, timeOf } from './timing'

const ATHLETE_COUNT = 60
const RUNS = 11

/**
 * Measures how long it takes to summarize today for a team of 60 athletes, in milliseconds. `cold` is the
 * time after all records were replaced, as a refresh does. `warm` is the time if the same data is summarized
 * again, with filled caches.
 */
export function timeDaySummaries(): { cold: number; warm: number } {
  const team = buildSeason(ATHLETE_COUNT)
  const cold: number[] = []
  const warm: number[] = []
  for (let run = 0; run < RUNS; run += 1) {
    const copiedTeam = copyRecords(team)
    cold.push(timeOf(() => summarizeToday(copiedTeam)))
    warm.push(timeOf(() => summarizeToday(copiedTeam)))
  }
  return { cold: median(cold), warm: median(warm) }
}

function summarizeToday(state: HasSnapshot): void {
  const today = todayValue()
  const plans = state.data.assignedPlans.filter(({ day }) => day.dayDate === today)
  for (const { athleteId } of plans) getCoachDaySummary(state, athleteId, today)
}

/** Copies all records, so that cached results of the old records are not used. */
function copyRecords({ data }: HasSnapshot): HasSnapshot {
  return stateOf({
    assignedPlans: data.assignedPlans.map(plan => ({ ...plan })),
    assignedPlanHistory: data.assignedPlanHistory.map(plan => ({ ...plan })),
    executionResults: data.executionResults.map(result => ({ ...result })),
  })
}
