/*
 * These tests cover how plans are selected, ordered and flattened into block items. Order depends
 * on today's date, so the clock is faked where it matters. The athlete selectors combine current
 * plans with the history, and the expected id strings show both the order and the removal of
 * duplicates.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { blockOf, planOf, sessionOf, stateOf } from '../../../../tests/records'
import {
  getAllAssignedPlansForAthlete,
  getAssignedPlanHistoryForAthlete,
  getAthleteExecutionPlans,
  getExecutionBlockItems,
  getExecutionPlanGroups,
} from './plan-selectors'

// Restores the real clock even after a failed test, so that the fixed date does not leak into the
// next one.
afterEach(() => vi.useRealTimers())

test("sorts today's plans first, then future plans, then past plans", () => {
  // Without a zone suffix this is local time, and noon keeps the date clear of midnight.
  vi.useFakeTimers({ now: new Date('2026-03-11T12:00:00') })
  const days = ['2026-03-04', '2026-03-14', '2026-03-10', '2026-03-11', '2026-03-12', '2026-03-11']
  const plans = days.map((dayDate, id) =>
    planOf({ dayDate, sessions: [sessionOf([blockOf('block')])] }, { id: `${id}` }),
  )
  // Has neither blocks nor cancelled sessions, so its group is left out although its day is today.
  const empty = planOf({ dayDate: '2026-03-11', sessions: [sessionOf([])] })
  const groups = getExecutionPlanGroups([empty, ...plans])
  // Plans "3" and "5" share today's date and keep their input order, because sorting is stable.
  expect(groups.map(group => group.plan.id)).toEqual(['3', '5', '4', '1', '2', '0'])
})

test('lists the blocks of cancelled sessions only on request', () => {
  const active = sessionOf([blockOf('active')], { name: 'Вечер', deviceLinkMode: 'block' })
  const cancelled = sessionOf([blockOf('cancelled')], { status: 'cancelled' })
  const plan = planOf({ sessions: [active], cancelledSessions: [cancelled] })
  expect(getExecutionBlockItems([plan])).toEqual([
    {
      block: active.blocks[0],
      plan,
      sessionId: active.id,
      sessionName: 'Вечер',
      sessionDeviceLinkMode: 'block',
    },
  ])
  expect(getExecutionBlockItems([plan], true).map(item => item.block.id)).toEqual(['active', 'cancelled'])
})

test('lists each plan of an athlete once, and prefers the copy from the history', () => {
  const at = (id: string, dayDate: string, athleteId = 'athlete') => planOf({ dayDate }, { id, athleteId })
  const moved = { ...at('b', '2026-03-09'), status: 'completed' as const }
  const state = stateOf({
    assignedPlans: [at('a', '2026-03-12'), at('b', '2026-03-11'), at('x', '2026-03-11', 'other')],
    assignedPlanHistory: [at('c', '2026-03-01'), moved, at('d', '2026-03-08')],
  })
  const idsOf = (plans: { id: string }[]) => plans.map(plan => plan.id).join('')
  expect(idsOf(getAssignedPlanHistoryForAthlete(state, 'athlete'))).toBe('bdc')
  // The shared plan "b" stays at its place among the current plans, and the history adds "d" and
  // "c".
  expect(idsOf(getAthleteExecutionPlans(state, 'athlete'))).toBe('abdc')
  expect(idsOf(getAllAssignedPlansForAthlete(state, 'athlete'))).toBe('abcd')
  // Identity shows that the history copy took over the second place, not merely an equal plan.
  expect(getAllAssignedPlansForAthlete(state, 'athlete')[1]).toBe(moved)
  expect(getAllAssignedPlansForAthlete(state, null)).toEqual([])
})
