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

/** A day of throws, reported as planned, with or without a hurt neck. */
function readDay(hasPain: boolean) {
  const pain = {
    blockers: ['pain_or_restriction'],
    restriction: { bodyArea: 'neck_or_head', side: 'both', change: 'worsened', impact: 'stopped_session' },
  }
  const notes = serializeAthleteSessionDiary({
    completion: 'completed',
    comment: 'Немеет рука',
    ...(hasPain && pain),
  })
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

function reviewByRules(hasPain: boolean): CoachAiReview {
  const dayPayload = buildCoachDayAiPayload(readDay(hasPain))
  const made = { athleteId: 'athlete', entryDate: DAY, generatedAt: `${DAY}T20:00:00Z` }
  return { ...made, source: 'server-rules', ...reviewDay({ ...dayPayload }), dayPayload }
}

test('a review knows of a hurt neck, in no words of the athlete, and advises nothing against it', () => {
  expect(reviewByRules(false).tomorrowActions[0]).toBe('Оставить в плане: клинч и давление.')
  expect(buildOfflineCoachDayAiReview(readDay(true)).riskNotes[0]).toMatch(/^Серверный разбор недоступен/)
  for (const review of [reviewByRules(true), buildOfflineCoachDayAiReview(readDay(true))]) {
    expect(JSON.stringify(review.dayPayload)).toContain(NECK)
    expect(JSON.stringify(review.dayPayload)).not.toContain('Немеет')
    expect(review.riskNotes.join(' ')).toContain(NECK)
    const { confidence, decision, tomorrowItems } = buildCoachAiReviewUi(
      review,
      buildCoachDayAiPayload(readDay(true)),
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

test('a pain says nothing of sleep and pulse, and comes behind the first rule of every day', () => {
  const [hurt, well] = [true, false].map(hasPain => buildCoachDayAiPayload(readDay(hasPain)).analysisContext)
  expect(hurt?.keyQuestions.at(-1)).toMatch(/^Достаточно ли данных готовности, сна и пульса/)
  expect(hurt).toEqual({ ...well, rules: [...(well?.rules ?? []), expect.stringContaining(NECK)] })
})

test.each([false, true])(
  'after a red morning the rules recommend nothing but rest, with a pain: %s',
  hasPain => {
    const readiness = { score: 30, status: 'red', statusLabel: 'Красная зона', flags: 'Есть температура' }
    const review = reviewByRules(hasPain)
    const dayPayload = { ...buildCoachDayAiPayload(readDay(hasPain)), readiness }
    const { tomorrowActions } = reviewDay(dayPayload)
    const { tomorrowItems } = buildCoachAiReviewUi(
      { ...review, dayPayload, tomorrowActions },
      dayPayload,
      false,
    )
    expect(tomorrowItems.map(({ text }) => text)).toEqual(tomorrowActions)
    expect(tomorrowActions[0]).toBe('Оставить только отдых, пока тренер не увидит спортсмена.')
    expect(tomorrowActions.join(' ')).not.toMatch(/план|клинч|Вернуться к нагрузке/)
  },
)

test('the card begins with the pain, and leaves out the advice of a review that did not know of it', () => {
  const draw = (review: CoachAiReview) => String(renderCoachAiReviewCard(readDay(true), review, [], false))
  const outdated = draw(reviewByRules(false))
  expect(outdated).toContain('Разбор устарел: он не знает о боли')
  expect(outdated).not.toMatch(/клинч и давление|Что сделать завтра/)
  const present = draw(reviewByRules(true))
  expect(present.indexOf(NECK)).toBeLessThan(present.indexOf('Главное решение'))
  expect(present).not.toContain('Разбор устарел')
})
