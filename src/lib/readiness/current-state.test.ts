import { expect, it } from 'vitest'
import type { ReadinessAssessmentInput } from '../../types/readiness-state'
import { buildReadinessCurrentStateV2 } from './current-state'

const ANSWERS = {
  sleepQuality: 3,
  generalFeeling: 3,
  fatigueLevel: 3,
  muscleSoreness: 3,
  motivationLevel: 4,
  painLevel: 0,
  sleepHours: 8,
  illnessFlag: false,
  feverFlag: false,
}

it('names every missing answer and scores nothing', () => {
  const state = buildReadinessCurrentStateV2({ values: [1, 2] })
  expect(state).toMatchObject({
    score: null,
    status: 'insufficient_data',
    nextAction: 'complete_answers',
    components: [],
    flags: [],
  })
  expect(state.dataQuality.missingRequiredFields).toEqual(Object.keys(ANSWERS))
  expect(state.dataQuality.missingContextFields).toEqual(['restingHr', 'bodyWeight'])
  expect(state.context.restingHr).toMatchObject({ value: null, profileBaselineSource: 'missing' })
})

it.each<[string, object, object]>([
  ['a half is rounded up', {}, { score: 63, status: 'no_reported_concerns', nextAction: 'recorded' }],
  [
    'a fever counts without the other answers',
    { feverFlag: true, painLevel: null },
    { score: null, status: 'review_required', nextAction: 'review_reported_signals' },
  ],
  [
    'half a point of pain is no answer',
    { painLevel: 6.5 },
    { score: null, flags: [], components: { length: 5 } },
  ],
  ['a text is no answer', { illnessFlag: 'true' }, { score: null, flags: [], status: 'insufficient_data' }],
  ['very little sleep', { sleepHours: 3.99 }, { flags: [{ code: 'very_short_sleep_legacy_threshold' }] }],
  ['little sleep', { sleepHours: 4 }, { flags: [{ code: 'short_sleep' }], status: 'attention' }],
  ['enough sleep', { sleepHours: 6 }, { flags: [] }],
  ['much pain', { painLevel: 7 }, { flags: [{ code: 'high_pain_legacy_threshold', value: 7 }] }],
  ['some pain', { painLevel: 6 }, { flags: [{ code: 'pain_reported' }] }],
])('%s', (_case, answers, expected) => {
  expect(buildReadinessCurrentStateV2({ values: { ...ANSWERS, ...answers } })).toMatchObject(expected)
})

it('compares a measurement with what is known of the athlete, and believes only what was confirmed', () => {
  const { context, dataQuality, flags } = buildReadinessCurrentStateV2({
    values: { ...ANSWERS, restingHr: 70, bodyWeight: 75 },
    baseline: { baselineRestingHr: 59.5, baselineWeightKg: 74 },
    personalReferences: {
      restingHr: { value: 58, confirmed: true, source: 'coach_confirmed' },
      bodyWeight: { value: 74, confirmed: 'true', source: 'coach_confirmed' },
    },
  })
  expect(flags).toEqual([])
  expect(context.restingHr).toMatchObject({ profileBaseline: null, differenceFromPersonalReference: 12 })
  expect(context.bodyWeight).toMatchObject({ profileBaseline: 74, personalReference: null })
  expect(dataQuality.unusablePersonalReferences).toEqual(['bodyWeight'])
})

const MORNING = { observedAt: '2025-03-02T06:30:00+02:00', trainingRelation: 'before_training' }
const AT_EIGHT = {
  entryDate: '2025-03-02',
  calculatedAt: '2025-03-02T06:00:00Z',
  observationContext: MORNING,
}

it.each<[string, ReadinessAssessmentInput, string, string[]]>([
  ['a morning that fits', AT_EIGHT, 'reported', []],
  [
    'nothing at all',
    {},
    'unknown',
    ['entry_date_missing', 'calculated_at_missing', 'observation_context_unknown'],
  ],
  [
    'a day that has not begun in that zone',
    {
      ...AT_EIGHT,
      calculatedAt: '2025-03-01T22:30:00Z',
      observationContext: { ...MORNING, observedAt: null },
      timeZone: 'UTC',
    },
    'invalid',
    ['entry_date_after_calculation', 'observation_time_unknown'],
  ],
  [
    'the same moment further east',
    {
      ...AT_EIGHT,
      calculatedAt: '2025-03-01T22:30:00Z',
      observationContext: { ...MORNING, observedAt: null },
    },
    'unknown',
    ['observation_time_unknown'],
  ],
  [
    'an observation of tomorrow',
    { ...AT_EIGHT, observationContext: { ...MORNING, observedAt: '2025-03-03T06:30:00+02:00' } },
    'invalid',
    ['observation_after_calculation', 'observation_date_mismatch'],
  ],
  [
    'a time without an offset',
    { ...AT_EIGHT, observationContext: { ...MORNING, observedAt: '2025-03-02T06:30:00' } },
    'invalid',
    ['invalid_observation_context'],
  ],
  ['a zone that no map has', { ...AT_EIGHT, timeZone: 'Nowhere/City' }, 'invalid', ['invalid_time_zone']],
  ['a day that no calendar has', { ...AT_EIGHT, entryDate: '2024-02-30' }, 'invalid', ['invalid_entry_date']],
])('judges the times of %s', (_case, input, observationContext, temporalIssues) => {
  const state = buildReadinessCurrentStateV2({ values: ANSWERS, ...input })
  expect(state.dataQuality).toMatchObject({ observationContext, temporalIssues })
  expect(state).toMatchObject({ score: 63, context: { timeZone: input.timeZone ?? 'Europe/Sofia' } })
})
