/*
 * Checks how `buildReadinessCurrentStateV2` judges a day's answers, by changing one complete set
 * of valid answers a little per case. The first cases cover missing and invalid answers, the
 * limits at which flags appear, and the conclusion drawn from them. The later ones cover
 * comparisons with baselines and personal references, and the times given with an entry.
 * Expectations are partial: `toMatchObject` ignores properties that a case doesn't name, but an
 * expected array must match in length and order.
 */
import { expect, it } from 'vitest'
import type { ReadinessAssessmentInput } from '../../types/readiness-state'
import { buildReadinessCurrentStateV2 } from './current-state'

/**
 * Scores 50 for each of the first four answers, 75 for motivation and 100 for no pain. That is 375
 * / 6 = 62.5, an exact half that must become 63. The order of the keys matters too, because a test
 * below compares it with the order of the missing fields.
 */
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

it('lists all missing answers and returns no score', () => {
  // An array has none of the named fields, so each answer counts as missing instead of causing an
  // error.
  const state = buildReadinessCurrentStateV2({ values: [1, 2] })
  expect(state).toMatchObject({
    score: null,
    status: 'insufficient_data',
    nextAction: 'complete_answers',
    components: [],
    flags: [],
  })
  expect(state.dataQuality.missingRequiredFields).toEqual(Object.keys(ANSWERS))
  // Measurements are listed apart from the required answers, because their absence alone doesn't
  // prevent a score.
  expect(state.dataQuality.missingContextFields).toEqual(['restingHr', 'bodyWeight'])
  expect(state.context.restingHr).toMatchObject({ value: null, profileBaselineSource: 'missing' })
})

// The sleep and pain cases sit on both sides of a limit: 3.99 and 4 hours get different codes, and
// so do pain levels 6 and 7. An invalid answer must raise no flag, even where its value would be
// high enough, as with the pain level 6.5.
it.each<[string, object, object]>([
  ['rounds a half up', {}, { score: 63, status: 'no_reported_concerns', nextAction: 'recorded' }],
  [
    'requires a review for a fever even if other answers are missing',
    { feverFlag: true, painLevel: null },
    { score: null, status: 'review_required', nextAction: 'review_reported_signals' },
  ],
  [
    'treats a fractional pain level as invalid',
    { painLevel: 6.5 },
    { score: null, flags: [], components: { length: 5 } },
  ],
  [
    'treats a text as invalid',
    { illnessFlag: 'true' },
    { score: null, flags: [], status: 'insufficient_data' },
  ],
  [
    'flags less than 4 hours of sleep as very short',
    { sleepHours: 3.99 },
    { flags: [{ code: 'very_short_sleep_legacy_threshold' }] },
  ],
  [
    'flags less than 6 hours of sleep as short',
    { sleepHours: 4 },
    { flags: [{ code: 'short_sleep' }], status: 'attention' },
  ],
  ['does not flag 6 hours of sleep', { sleepHours: 6 }, { flags: [] }],
  [
    'flags a pain level of 7 as high',
    { painLevel: 7 },
    { flags: [{ code: 'high_pain_legacy_threshold', value: 7 }] },
  ],
  ['flags a pain level of 6 as pain', { painLevel: 6 }, { flags: [{ code: 'pain_reported' }] }],
])('%s', (_case, answers, expected) => {
  // The changes are spread last so that they replace the valid answers.
  expect(buildReadinessCurrentStateV2({ values: { ...ANSWERS, ...answers } })).toMatchObject(expected)
})

it('compares measurements only with valid baselines and confirmed references', () => {
  // Each measurement has one usable and one unusable comparison value. The baseline 59.5 is
  // rejected because a resting heart rate must be a whole number, and the weight reference because
  // its `confirmed` is a text.
  const { context, dataQuality, flags } = buildReadinessCurrentStateV2({
    values: { ...ANSWERS, restingHr: 70, bodyWeight: 75 },
    baseline: { baselineRestingHr: 59.5, baselineWeightKg: 74 },
    personalReferences: {
      restingHr: { value: 58, confirmed: true, source: 'coach_confirmed' },
      bodyWeight: { value: 74, confirmed: 'true', source: 'coach_confirmed' },
    },
  })
  // The heart rate is 12 above the personal reference, yet raises no flag: only the profile
  // baseline is used for flags, and here it is invalid.
  expect(flags).toEqual([])
  expect(context.restingHr).toMatchObject({ profileBaseline: null, differenceFromPersonalReference: 12 })
  expect(context.bodyWeight).toMatchObject({ profileBaseline: 74, personalReference: null })
  expect(dataQuality.unusablePersonalReferences).toEqual(['bodyWeight'])
})

const MORNING = { observedAt: '2025-03-02T06:30:00+02:00', trainingRelation: 'before_training' }
/**
 * In Sofia, 06:00 UTC is 08:00 on this date, so the observation at 06:30 local time lies before
 * the calculation.
 */
const AT_EIGHT = {
  entryDate: '2025-03-02',
  calculatedAt: '2025-03-02T06:00:00Z',
  observationContext: MORNING,
}

// The two cases at 22:30 UTC differ only in the time zone. In UTC it is still 1 March, so an entry
// for 2 March lies in the future; in Sofia it is already 00:30 on 2 March. Both leave out the
// observation time, which would otherwise be later than the calculation and add another issue.
it.each<[string, ReadinessAssessmentInput, string, string[]]>([
  ['a valid observation', AT_EIGHT, 'reported', []],
  [
    'an entry without any times',
    {},
    'unknown',
    ['entry_date_missing', 'calculated_at_missing', 'observation_context_unknown'],
  ],
  [
    'a date that has not begun yet in the time zone',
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
    'the same timestamp in a time zone further east',
    {
      ...AT_EIGHT,
      calculatedAt: '2025-03-01T22:30:00Z',
      observationContext: { ...MORNING, observedAt: null },
    },
    'unknown',
    ['observation_time_unknown'],
  ],
  [
    'an observation from the next day',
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
  ['an unknown time zone', { ...AT_EIGHT, timeZone: 'Nowhere/City' }, 'invalid', ['invalid_time_zone']],
  ['a date that does not exist', { ...AT_EIGHT, entryDate: '2024-02-30' }, 'invalid', ['invalid_entry_date']],
])('checks the times of %s', (_case, input, observationContext, temporalIssues) => {
  const state = buildReadinessCurrentStateV2({ values: ANSWERS, ...input })
  expect(state.dataQuality).toMatchObject({ observationContext, temporalIssues })
  // Problems with times never change the score here, and an unknown time zone is returned as given
  // instead of being replaced by the default.
  expect(state).toMatchObject({ score: 63, context: { timeZone: input.timeZone ?? 'Europe/Sofia' } })
})
