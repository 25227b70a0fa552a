/*
 * Checks the weighted score, its limits and the texts that explain it. The score cases change a
 * set of best answers, so each lost point can be traced to the changed fields. The text cases call
 * the two functions that `policy` passes on, with codes alone and no calculated result.
 */
import { expect, it } from 'vitest'
import { calculateReadinessPolicy, getReadinessReasonLabel, getReadinessRecommendation } from './policy'

/**
 * Each of these answers gives 100 points, so the total is 100 whatever the weights are.
 */
const BEST = {
  sleepHours: 8,
  sleepQuality: 5,
  generalFeeling: 5,
  fatigueLevel: 1,
  muscleSoreness: 1,
  motivationLevel: 5,
  painLevel: 0,
  illnessFlag: false,
  feverFlag: false,
}
/**
 * Gives 50 points for each of the five answers, whose weights add up to 55. With full points for
 * sleep and pain, that is (2750 + 1700 + 1000) / 82 = 66.46.
 */
const AVERAGE = {
  sleepQuality: 3,
  generalFeeling: 3,
  fatigueLevel: 3,
  muscleSoreness: 3,
  motivationLevel: 3,
}
/**
 * The weighted points add up to 6519, and 6519 / 82 is exactly 79.5. Rounded up, this is just
 * enough for green.
 */
const HALF = { sleepHours: 7, sleepQuality: 3, fatigueLevel: 3, muscleSoreness: 2 }

// The columns after the answers are the score before the limit, the final score, the status and
// the reason codes. With 5 hours of sleep and a sleep quality of 2, 79.66 would round to 80 and be
// green, but the flags hold it at 79.
it.each<[string, Partial<typeof BEST> & { restingHr?: number }, number, number, string, string[]]>([
  ['the best answers', {}, 100, 100, 'green', []],
  ['a fever', { feverFlag: true }, 100, 59, 'red', ['fever']],
  ['average answers without flags', AVERAGE, 66.46, 66, 'yellow', ['low_score']],
  ['average answers after 6 hours of sleep', { ...AVERAGE, sleepHours: 6 }, 59, 59, 'red', ['low_score']],
  ['an exact half, rounded up', HALF, 79.5, 80, 'green', []],
  [
    'a good total with two flags',
    { sleepHours: 5, sleepQuality: 2 },
    79.66,
    79,
    'yellow',
    ['sleep_quality', 'sleep_hours'],
  ],
  [
    'flags that need a review, listed before other flags',
    { feverFlag: true, painLevel: 8, sleepHours: 5 },
    79.05,
    59,
    'red',
    ['fever', 'pain', 'sleep_hours'],
  ],
  ['little motivation', { motivationLevel: 2, sleepHours: 7 }, 88.95, 79, 'yellow', ['motivation']],
  ['a resting heart rate 10 above the baseline', { restingHr: 70 }, 100, 79, 'yellow', ['resting_hr']],
  ['a resting heart rate 9 above the baseline', { restingHr: 69 }, 100, 100, 'green', []],
])('scores %s', (_case, answers, baseScore, score, status, codes) => {
  const result = calculateReadinessPolicy({
    values: { ...BEST, ...answers },
    baseline: { baselineRestingHr: 60 },
  })
  expect(result).toMatchObject({ score, status })
  // Allows a difference of less than 0.05, since the expected values are rounded to two decimals.
  expect(result.baseScore).toBeCloseTo(baseScore, 1)
  expect(result.explanation.map(({ code }) => code)).toEqual(codes)
  expect(result.components.reduce((sum, { weight }) => sum + weight, 0)).toBeCloseTo(1)
})

it('throws if a required answer is missing', () => {
  // Takes `painLevel` out of the copy, so the field is absent rather than null.
  const { painLevel, ...values } = BEST
  expect(() => calculateReadinessPolicy({ values })).toThrow('complete, valid questionnaire answers')
})

// In the long red case, fever comes twice and two codes stand for pain, yet the sentence names
// each once. An unknown status gets the same text as the planned load.
it.each([
  ['yellow', ['sleep_quality', 'sleep_hours'], 'Снизить нагрузку. Плохое качество сна; Недостаточно сна.'],
  [
    'red',
    ['fever', 'fever', 'unknown', 'competition_taper', 'pain_reported', 'pain', 'sleep_hours'],
    'Отложить тренировку из-за текущих показателей. Отмечена повышенная температура; Отмечена боль.',
  ],
  ['red', [], 'Отложить тренировку из-за текущих показателей.'],
  ['misspelt', [], 'Плановая нагрузка по текущей анкете.'],
])('returns the recommendation for the status %s with the reasons %j', (status, codes, sentence) => {
  expect(getReadinessRecommendation({ status, explanation: codes.map(code => ({ code })) }, 'ru')).toBe(
    sentence,
  )
})

it('returns the label for the code of a flag or reason, and a general text for unknown codes', () => {
  // `toString` exists on ordinary objects, so a plain property lookup would find the inherited
  // function instead of reporting an unknown code.
  const labels = ['pain_reported', 'competition_taper', 'toString'].map(code =>
    getReadinessReasonLabel({ code }, 'en'),
  )
  expect(labels).toEqual([
    'Pain reported',
    'The historical calculation used pre-competition taper context',
    'Check-in indicators considered',
  ])
})
