/*
 * Tests the selection of reviews for a day, the fingerprint of a payload, the texts about source
 * and missing data, and the detection of weight cutting in a text. The functions get plain objects
 * from `reviewOf`, so no server or storage is involved.
 */
import { expect, test } from 'vitest'
import type { CoachAiReview } from '../../types/coach-review'
import { hasCoachAiExplicitWeightCutSignal } from './analysis-texts'
import { getCoachDayAiPayloadFingerprint } from './review-staleness'
import {
  buildCoachAiReviewByDay,
  buildCoachAiReviewMissingItems,
  formatCoachDayAiReviewSourceWithFramework,
  getCoachAiReviewsForDay,
} from './reviews'

/**
 * Makes a valid review with an empty payload. `fields` is spread last and therefore overrides the
 * defaults.
 */
const reviewOf = (id: string, generatedAt: string, fields: Partial<CoachAiReview> = {}): CoachAiReview => ({
  id,
  athleteId: 'anna',
  entryDate: '2026-03-11',
  generatedAt,
  source: 'model',
  observation: '',
  riskNotes: [],
  tomorrowActions: [],
  dayPayload: {},
  ...fields,
})

test('returns the server reviews of a day, newest first', () => {
  // The last two reviews are later than "newest". If the filter by source or by athlete were
  // dropped, one of them would come first in the list.
  const reviews = [
    reviewOf('older', '2026-03-11T08:00:00.000Z'),
    reviewOf('newest', '2026-03-11T12:00:00.000Z', { source: 'server-rules' }),
    reviewOf('draft', '2026-03-11T13:00:00.000Z', { source: 'local-rules' }),
    reviewOf('his', '2026-03-11T14:00:00.000Z', { athleteId: 'boris' }),
  ]
  const ofDay = getCoachAiReviewsForDay(reviews, 'anna', '2026-03-11')
  expect(ofDay.map(review => review.id)).toEqual(['newest', 'older'])
  // The result keeps one review for each key, so "older" must be the one that gives way.
  expect(buildCoachAiReviewByDay(reviews)['anna::2026-03-11']?.id).toBe('newest')
})

test('the fingerprint ignores the order of keys and undefined values', () => {
  // Keys are sorted at each level, but the array keeps its order and null is kept, unlike
  // undefined.
  const fingerprint = getCoachDayAiPayloadFingerprint({ b: [{ d: 1, c: undefined }, 2], a: null })
  expect(fingerprint).toBe('{"a":null,"b":[{"d":1},2]}')
})

test('shows the source of a review and the missing data', () => {
  const dayPayload = { analysisContext: { frameworkVersion: 'v1' }, dataQuality: { missing: ['Нет сна'] } }
  const review = reviewOf('review', '', { dayPayload })
  expect(formatCoachDayAiReviewSourceWithFramework(review)).toBe('Серверный разбор · v1')
  expect(buildCoachAiReviewMissingItems(review)).toEqual(['Нет сна'])
  // An empty payload lists no missing data, which gives the fallback sentence and not an empty
  // list.
  expect(buildCoachAiReviewMissingItems(reviewOf('bare', ''))).toEqual([
    'Для текущего разбора данных достаточно.',
  ])
})

// The matches differ in case, separator and number of spaces. The last row shows that mentioning a
// weight category is not enough.
test.each([
  ['Сгонка перед стартом', true],
  ['WEIGHT_CUT', true],
  ['weight-cut', true],
  ['стартовая  масса', true],
  ['Ограничение воды', true],
  ['весовая категория 65', false],
])('"%s" is about weight cutting: %s', (text, expected) => {
  expect(hasCoachAiExplicitWeightCutSignal(text)).toBe(expected)
})
