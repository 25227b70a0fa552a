/*
 * Checks the text for the distance to a competition, the choice of the next one, and the lookup of
 * an athlete's plans and competitions. The clock stands still at a late hour on March 20, 2025, so
 * "today" is the same in every test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Competition, CompetitionPlan } from '../../../types/training'
import {
  formatCompetitionDistance,
  getCompetitionPlansForAthlete,
  getNextCompetitionPlan,
  getPlannedCompetitions,
} from './competitions'

beforeEach(() => {
  // Months count from 0, so 2 is March. The late local time shows that calendar days are counted,
  // not elapsed ones: April 1 begins only about 11 days later but must give 12.
  vi.useFakeTimers({ now: new Date(2025, 2, 20, 23, 30) })
  // Vitest runs a function returned from `beforeEach` after each test, which restores the real
  // clock.
  return () => vi.useRealTimers()
})

/**
 * The id also serves as the title and, unless a third argument is given, as the competition id.
 */
const makePlan = (
  id: string,
  competitionStartDate: string | null,
  competitionId: string | null = id,
): CompetitionPlan => ({
  id,
  athleteId: 'anna',
  competitionId,
  competitionTitle: id,
  competitionStartDate,
})

test.each([
  ['2025-03-20', 'сегодня'],
  ['2025-04-01', 'через 12 дн.'],
  ['2025-03-15', 'прошло 5 дн.'],
  ['весной', 'дата не определена'],
  [null, 'дата не определена'],
])('on March 20, describes a competition on %s as "%s"', (date, distance) => {
  expect(formatCompetitionDistance(date)).toBe(distance)
})

test('the next competition is the earliest one that starts today or later', () => {
  const plans = [
    makePlan('past', '2025-03-19'),
    makePlan('far', '2025-05-01'),
    makePlan('today', '2025-03-20'),
    makePlan('also today', '2025-03-20'),
    makePlan('open', null),
  ]
  // Two plans start today; the one that comes first in the list wins. The plan without a date is
  // passed over.
  expect(getNextCompetitionPlan(plans)?.id).toBe('today')
  expect(getNextCompetitionPlan(plans.slice(0, 1))).toBeNull()
})

test("finds an athlete's competition plans, and their competitions sorted by date", () => {
  const makeCompetition = (id: string, startDate: string): Competition => ({
    id,
    startDate,
    title: id,
    location: '',
    ageGroup: '',
  })
  // Two plans point to "cup", which must still be returned once.
  const plans = [
    makePlan('cup', '2025-05-01'),
    makePlan('again', '2025-05-01', 'cup'),
    makePlan('friendly', '2025-03-01'),
    makePlan('own', '2025-04-01', ''),
  ]
  const state = {
    data: {
      competitionPlans: [...plans, { ...makePlan('his', '2025-03-25'), athleteId: 'boris' }],
      competitions: [
        makeCompetition('cup', '2025-05-01'),
        makeCompetition('his', '2025-03-25'),
        makeCompetition('friendly', '2025-03-01'),
      ],
    },
  }
  expect(getCompetitionPlansForAthlete(state, 'anna')).toEqual(plans)
  expect(getCompetitionPlansForAthlete(state, null)).toEqual([])
  // "friendly" is already over but stays in the list, and comes first although its plan follows
  // that of "cup". The competition "his" is left out because only Boris plans it.
  expect(getPlannedCompetitions(state, plans).map(competition => competition.id)).toEqual(['friendly', 'cup'])
})
