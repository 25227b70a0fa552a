/*
 * Checks when a readiness adaptation may stand in for the assigned plan, and what it then
 * contains. The shared adaptation and readiness entry agree in athlete, day, score and status, and
 * tests change copies of them to break or alter that match. Since the code compares dates with
 * today, the clock is fixed to the day of these records. The last tests cover the lookup by
 * athlete and date and the merge into a plan.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { blockOf, planOf, sessionOf, stateOf } from '../../../../tests/records'
import type { ReadinessEntry } from '../../../types/readiness'
import type { AdaptedPlan } from '../../../types/training'
import {
  applyMatchingAdaptedPlan,
  getCurrentMobileAdaptation,
  getMatchingAdaptedPlan,
} from './plan-adaptation'

// The time has no offset, so it is local noon. Without the fixed clock, the records would not be
// from today and no adaptation would be returned.
beforeEach(() => vi.useFakeTimers({ now: new Date('2026-03-11T12:00:00') }))
afterEach(() => vi.useRealTimers())

const keptBlock = { ...blockOf('Техника'), action: 'kept', appliedReductionPercent: null }

/**
 * "Техника" is both a block of the session and a reduced block, which lets the red-day test show
 * that its name is listed once.
 */
const adapted: AdaptedPlan = {
  assignedPlanId: 'plan',
  athleteId: 'athlete',
  dayDate: '2026-03-11',
  readinessStatus: 'yellow',
  readinessScore: 61,
  explanation: ['Меньше объёма'],
  sessions: [{ ...sessionOf([]), blocks: [keptBlock] }],
  removedBlocks: ['Спринт'],
  reducedBlocks: ['Техника', 'Сила'],
  replacedBlocks: ['Бег'],
}

const entry: ReadinessEntry = {
  athleteId: 'athlete',
  entryDate: '2026-03-11',
  score: 61,
  status: 'yellow',
  explanation: [],
  sleepHours: 7,
  sleepQuality: 3,
  generalFeeling: 3,
  fatigueLevel: 3,
  muscleSoreness: 3,
  motivationLevel: 3,
  restingHr: 60,
  bodyWeight: 70,
  painLevel: 0,
  illnessFlag: false,
  feverFlag: false,
}

test.each<[string, Partial<AdaptedPlan>, Partial<ReadinessEntry>]>([
  ['of yesterday', { dayDate: '2026-03-10' }, {}],
  ['to another readiness score', {}, { score: 60 }],
  ['to a readiness entry of yesterday', {}, { entryDate: '2026-03-10' }],
  ['of another athlete', { athleteId: 'other' }, {}],
])('ignores an adaptation %s', (_, planFields, entryFields) => {
  const adaptedPlan = { ...adapted, ...planFields }
  const state = stateOf({ adaptedPlan, readinessHistory: [{ ...entry, ...entryFields }] })
  expect(getCurrentMobileAdaptation(state)).toBeNull()
})

test("returns today's adaptation, without any blocks on a red day", () => {
  const state = stateOf({ adaptedPlan: adapted, readinessHistory: [entry] })
  expect(getCurrentMobileAdaptation(state)).toBe(adapted)

  // Both records must turn red together, because an adaptation whose status differs from that of
  // the entry is ignored.
  const red = { status: 'red', readinessStatus: 'red' } as const
  const redState = stateOf({
    adaptedPlan: { ...adapted, ...red },
    readinessHistory: [{ ...entry, ...red }],
  })
  const plan = getCurrentMobileAdaptation(redState)
  // The removed names come first, then the names of the cleared blocks, then the reduced and
  // replaced ones that aren't listed yet.
  expect(plan).toMatchObject({
    sessions: [{ blocks: [] }],
    removedBlocks: ['Спринт', 'Техника', 'Сила', 'Бег'],
    reducedBlocks: [],
    replacedBlocks: [],
  })
  expect(plan?.explanation).toHaveLength(1)
})

test('finds an adaptation only for its athlete and its date', () => {
  expect(getMatchingAdaptedPlan(adapted, 'athlete', '2026-03-11')).toBe(adapted)
  expect(getMatchingAdaptedPlan(adapted, 'athlete', '2026-03-12')).toBeNull()
  expect(getMatchingAdaptedPlan(adapted, null, '2026-03-11')).toBeNull()
})

test('replaces the assigned sessions by the adapted ones, which get the current status', () => {
  const [morning, evening, added] = ['morning', 'evening', 'added'].map(id =>
    sessionOf([blockOf(id)], { id }),
  )
  if (!morning || !evening || !added) throw new Error('No sessions')
  const plan = planOf({ sessions: [morning, { ...evening, statusRevision: 2 }] })
  // The adaptation holds an older revision, 0 against 2 in the plan. The merge must take the
  // blocks from here but the status fields from the plan.
  const lighter = { ...evening, statusRevision: 0, blocks: [{ ...keptBlock, id: 'lighter' }] }
  const sessions = [{ ...added, blocks: [keptBlock] }, lighter]

  const { day, ...rest } = applyMatchingAdaptedPlan(plan, { ...adapted, sessions })
  // `toEqual` ignores undefined properties, so this compares everything except the day.
  expect(rest).toEqual({ ...plan, day: undefined })
  // "morning" is missing from the adaptation and "added" from the plan, so only "evening" remains.
  expect(day.sessions).toMatchObject([{ id: 'evening', statusRevision: 2, blocks: [{ id: 'lighter' }] }])

  for (const other of [
    { readinessStatus: 'red' },
    { assignedPlanId: 'other' },
    { dayDate: '2026-03-12' },
  ] as const) {
    // `toBe` requires the same plan object, not an equal copy.
    expect(applyMatchingAdaptedPlan(plan, { ...adapted, sessions, ...other })).toBe(plan)
  }
})
