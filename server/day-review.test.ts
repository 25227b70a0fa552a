/*
 * Each test starts from the same planned and completed throwing exercise and varies whether the
 * athlete's diary reports a neck pain. The day passes through the diary serializer and the day
 * summary into the payload, and from there to the server's rules, the offline review, the data for
 * the card or the rendered card. The tests pin down that a pain changes the advice and the
 * warnings, while the athlete's own words stay out of the payload.
 */
import { expect, test } from 'vitest'
import { buildCoachDayAiPayload } from '../src/lib/coach-review/day-payload'
import { buildOfflineCoachDayAiReview } from '../src/lib/coach-review/offline-review'
import { buildCoachAiReviewUi } from '../src/lib/coach-review/review-ui'
import { serializeAthleteSessionDiary } from '../src/lib/diary/athlete-session-diary'
import { getCoachDayCleanSummary } from '../src/lib/training/day/coach-day-data'
import { renderCoachAiReviewCard } from '../src/screens/coach-review/ai-review.view'
import type { CoachAiReview } from '../src/types/coach-review'
import { blockOf, planOf, resultOf, stateOf } from '../tests/records'
import { reviewDay } from './day-review'

const DAY = '2026-03-11'
const THROWS = 'Броски в клинче'
const NECK = 'Шея или голова · Обе стороны · Усилилось во время работы · Тренировка остановлена'

/**
 * Returns a day with a throwing exercise that was done as planned. The athlete may have reported a hurt neck.
 */
function buildDay(hasPain: boolean) {
  const pain = {
    blockers: ['pain_or_restriction'],
    restriction: { bodyArea: 'neck_or_head', side: 'both', change: 'worsened', impact: 'stopped_session' },
  }
  // Spreading `false` adds no properties, so without pain the diary holds only the completion and
  // the free comment. That comment is there in both cases because a later test checks that it
  // doesn't leak into the payload.
  const notes = serializeAthleteSessionDiary({
    completion: 'completed',
    comment: 'Немеет рука',
    ...(hasPain && pain),
  })
  // Duration and RPE equal the targets of the planned block below, so differences between the two
  // variants come from the pain alone.
  const figures = { completed: true, durationMinutes: 30, rpe: 8, notes }
  return getCoachDayCleanSummary(
    stateOf({
      assignedPlans: [planOf([blockOf(THROWS, { targetDurationMinutes: 30, targetRpe: 8 })])],
      executionResults: [resultOf(THROWS, figures)],
    }),
    'athlete',
    DAY,
    'ru',
  )
}

/**
 * The result of `reviewDay` has only the observation, the risks and the actions. The remaining
 * fields of a stored review, including the payload it was based on, are added here.
 */
function buildReview(hasPain: boolean): CoachAiReview {
  const dayPayload = buildCoachDayAiPayload(buildDay(hasPain))
  const metadata = { athleteId: 'athlete', entryDate: DAY, generatedAt: `${DAY}T20:00:00Z` }
  return { ...metadata, source: 'server-rules', ...reviewDay({ ...dayPayload }), dayPayload }
}

test('warns about a reported pain and advises no strain on it, without quoting the athlete', () => {
  // The control case: without pain the first action keeps the clinch in the plan, which is the
  // advice that a reported pain has to displace.
  expect(buildReview(false).tomorrowActions[0]).toBe('Оставить в плане: клинч и давление.')
  expect(buildOfflineCoachDayAiReview(buildDay(true)).riskNotes[0]).toMatch(/^Серверный разбор недоступен/)
  // Server rules and offline rules are separate code, so both must pass the same checks.
  for (const review of [buildReview(true), buildOfflineCoachDayAiReview(buildDay(true))]) {
    expect(JSON.stringify(review.dayPayload)).toContain(NECK)
    expect(JSON.stringify(review.dayPayload)).not.toContain('Немеет')
    expect(review.riskNotes.join(' ')).toContain(NECK)
    const { confidence, decision, tomorrowItems } = buildCoachAiReviewUi(
      review,
      buildCoachDayAiPayload(buildDay(true)),
      false,
    )
    expect([confidence.level === 'high', decision.tone]).toEqual([false, 'risk'])
    expect(tomorrowItems.map(({ text }) => text)).toEqual([
      'Оставить только работу, которая не нагружает это место.',
      'Проверить боль и подвижность до разминки.',
      'Не добавлять контакт, броски и объём.',
      'Вернуться к полной нагрузке после разговора со спортсменом.',
    ])
  }
})

test('adds a reported pain to the review payload as the last rule and changes nothing else', () => {
  const [withPain, withoutPain] = [true, false].map(
    hasPain => buildCoachDayAiPayload(buildDay(hasPain)).analysisContext,
  )
  // The question about readiness data must stay last, so the pain may not be appended to the
  // questions.
  expect(withPain?.keyQuestions.at(-1)).toMatch(/^Достаточно ли данных готовности, сна и пульса/)
  // The order and number of rules count here: one string with the pain follows the unchanged
  // rules, and a difference in another field fails the test.
  expect(withPain).toEqual({
    ...withoutPain,
    rules: [...(withoutPain?.rules ?? []), expect.stringContaining(NECK)],
  })
})

test.each([false, true])(
  'recommends only rest if the readiness is red (with a reported pain: %s)',
  hasPain => {
    const readiness = { score: 30, status: 'red', statusLabel: 'Красная зона', flags: 'Есть температура' }
    const review = buildReview(hasPain)
    // `readiness` comes after the spread, so it replaces the value from the built day.
    const dayPayload = { ...buildCoachDayAiPayload(buildDay(hasPain)), readiness }
    const { tomorrowActions } = reviewDay(dayPayload)
    // The actions in `review` were computed before the readiness was replaced, so both the payload
    // and the actions are overridden to keep them consistent.
    const { tomorrowItems } = buildCoachAiReviewUi(
      { ...review, dayPayload, tomorrowActions },
      dayPayload,
      false,
    )
    expect(tomorrowItems.map(({ text }) => text)).toEqual(tomorrowActions)
    expect(tomorrowActions[0]).toBe('Оставить только отдых, пока тренер не увидит спортсмена.')
    // These are fragments of the ordinary advice about the plan, the clinch and the return to
    // load. None may remain next to the advice to rest.
    expect(tomorrowActions.join(' ')).not.toMatch(/план|клинч|Вернуться к нагрузке/)
  },
)

test('shows the pain first, and hides the advice of a review that was created before the pain was reported', () => {
  // The day always contains the pain and only the review varies, so a review built without it is
  // outdated.
  const render = (review: CoachAiReview) => String(renderCoachAiReviewCard(buildDay(true), review, [], false))
  const outdated = render(buildReview(false))
  expect(outdated).toContain('Разбор устарел: он не знает о боли')
  expect(outdated).not.toMatch(/клинч и давление|Что сделать завтра/)
  const current = render(buildReview(true))
  expect(current.indexOf(NECK)).toBeLessThan(current.indexOf('Главное решение'))
  expect(current).not.toContain('Разбор устарел')
})
