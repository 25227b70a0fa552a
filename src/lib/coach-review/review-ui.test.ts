/*
 * Checks what the coach sees of a stored review: whether it is outdated, its table of blocks, the
 * method items, the confidence, the decision and the lines for tomorrow. Some payloads come from
 * the real builder, so that they have the current shape. Others are written by hand or stripped of
 * fields to stand for reviews that were stored with less data.
 */
import { expect, test } from 'vitest'
import { blockOf, makeSummary, planOf, resultOf, sessionOf, stateOf } from '../../../tests/records'
import type { CoachAiReview } from '../../types/coach-review'
import type { SleepSummary } from '../../types/device-health'
import type { MobileDataSnapshot } from '../../types/snapshot'
import { getCoachDayCleanSummary } from '../training/day/coach-day-data'
import { buildCoachDayAiPayload } from './day-payload'
import { buildCoachAiReviewConfidence, buildCoachAiReviewDecision } from './review-decision'
import { buildCoachAiReviewStaleReason, isCoachAiReviewStale } from './review-staleness'
import {
  buildCoachAiReviewBlockRows,
  buildCoachAiReviewMethodItems,
  buildCoachAiReviewTomorrowItems,
  buildCoachAiReviewUi,
} from './review-ui'

/**
 * The given fields are spread last and replace the defaults, so a test names only what matters to
 * it.
 */
const reviewOf = (dayPayload: object, fields: Partial<CoachAiReview> = {}): CoachAiReview => ({
  athleteId: 'athlete',
  entryDate: '2026-03-11',
  generatedAt: '2026-03-11T20:00:00.000Z',
  source: 'model',
  observation: 'Наблюдение',
  riskNotes: [],
  tomorrowActions: [],
  dayPayload,
  ...fields,
})

/**
 * The first block has a planned load of 30 × 8 = 240. The second relies on the defaults of the
 * helper, which the table below shows as 80.
 */
const plan = planOf([blockOf('Схватки', { targetDurationMinutes: 30, targetRpe: 8 }), blockOf('Кросс')])
const device = {
  athleteId: 'athlete',
  entryDate: '2026-03-11',
  sleep: { durationMinutes: 450 } as SleepSummary,
}
/**
 * The starting point for the comparisons: a plan and a night's sleep, but no results yet.
 */
const before: Partial<MobileDataSnapshot> = {
  assignedPlans: [plan],
  deviceHealthSummaries: [makeSummary(device)],
}
const buildPayload = (data: Partial<MobileDataSnapshot>) =>
  buildCoachDayAiPayload(getCoachDayCleanSummary(stateOf(data), 'athlete', '2026-03-11', 'ru'))

test('a review stays valid if only the order of keys or the sync time differs', () => {
  // Reverses the keys at each depth but leaves arrays in order, because the order of array items
  // does count as content.
  const reverse = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(reverse)
    if (typeof value !== 'object' || value === null) return value
    return Object.fromEntries(
      Object.entries(value)
        .reverse()
        .map(([key, part]) => [key, reverse(part)]),
    )
  }
  // The round trip through JSON makes a separate copy and drops undefined values, as storing the
  // review as text would.
  const returned = reverse(JSON.parse(JSON.stringify(buildPayload(before)))) as object
  expect(isCoachAiReviewStale(reviewOf(returned), buildPayload(before))).toBe(false)

  // The sync time is set to null on both sides before the comparison, so this later time must not
  // matter.
  const syncedAgain = [makeSummary({ ...device, syncedAt: '2026-03-11T23:00:00Z' })]
  const synced = buildPayload({ ...before, deviceHealthSummaries: syncedAgain })
  expect(isCoachAiReviewStale(reviewOf(returned), synced)).toBe(false)
})

// Each row changes one part of the day. The reasons are tested in a fixed order, load before
// missing data and the general text last, so a change that touches several parts gets the first
// reason that fits.
test.each<[string, Partial<MobileDataSnapshot>, string]>([
  [
    'another actual load',
    { executionResults: [resultOf('Схватки', { durationMinutes: 30, rpe: 9 })] },
    'изменилась нагрузка план/факт.',
  ],
  ['missing device data', { deviceHealthSummaries: [] }, 'изменился набор доступных данных.'],
  [
    'another plan name',
    { assignedPlans: [{ ...plan, templateName: 'Сбор' }] },
    'выбранный день обновился после последнего разбора.',
  ],
])('%s makes a review outdated', (_, change, reason) => {
  const review = reviewOf(buildPayload(before))
  // The change is spread last and replaces the whole list of that name.
  const payload = buildPayload({ ...before, ...change })
  expect(isCoachAiReviewStale(review, payload)).toBe(true)
  expect(buildCoachAiReviewStaleReason(review, payload)).toBe(`Разбор устарел: ${reason}`)
})

test('an old review without an analysis shows texts for missing values', () => {
  // An empty payload has no analysis context, which leads to the reason about the method before
  // loads are compared.
  const ui = buildCoachAiReviewUi(reviewOf({}), buildPayload(before), true)
  expect(ui.staleReason).toBe('Разбор устарел: обновилась методика KALDRIN QEV для анализа борьбы.')
  expect(ui.blockRows).toEqual([])
  expect(ui.methodItems.map(({ value, detail }) => [value, detail])).toEqual([
    ['нет данных', 'не определён'],
    ['не видно', 'Проверить эти зоны перед похожим блоком.'],
    ['нет/низкий', 'нет сигнала тяжёлого контакта'],
    ['не определена', 'Главный маркер качества для тренера.'],
  ])
})

test('shows the purpose, the result and the risk of each block', () => {
  // The result passes just the completed mark, without minutes or RPE, and the row still expects
  // the full 240 of 240.
  const review = reviewOf(
    buildPayload({ ...before, executionResults: [resultOf('Схватки', { completed: true })] }),
  )
  // The current payload has no results, yet the first row is shown as completed. This proves that
  // the rows describe the day as it was reviewed, not as it is now.
  expect(buildCoachAiReviewUi(review, buildPayload(before), false).blockRows).toEqual([
    {
      blockName: 'Схватки',
      stimulus: 'борцовские раунды · смешанная',
      fact: 'выполнено · 240 / 240',
      local: 'предплечья, кисть, плечевой пояс',
      risk: 'проверить локальную свежесть',
    },
    {
      blockName: 'Кросс',
      stimulus: 'аэробная база · аэробная',
      fact: 'не выполнено · 0 / 80',
      local: 'не выделена',
      risk: 'отдельного риска нет',
    },
  ])
  // Picked by position, so the contact item has to stay third.
  expect(buildCoachAiReviewMethodItems(review)[2]).toEqual({
    label: 'Контакт',
    value: 'средний',
    detail: 'Схватки · средний',
  })
})

test('distinguishes blocks with the same name by their session, if the review contains it', () => {
  // Both sessions contain a block with the name "Разминка", so the name alone can't tell the two
  // rows apart.
  const sessions = ['Утро', 'Вечер'].map(name =>
    sessionOf([blockOf(name, { name: 'Разминка' })], { id: name, name }),
  )
  const payload = buildPayload({
    assignedPlans: [planOf({ sessions })],
    executionResults: [resultOf('Утро', { completed: true })],
  })
  // Keeps the part of the fact before the separator, which is the status without the load.
  const readFacts = (dayPayload: object) =>
    buildCoachAiReviewBlockRows({ dayPayload }).map(({ fact }) => fact.split(' · ')[0])
  expect(readFacts(payload)).toEqual(['выполнено', 'не выполнено'])
  // Returning undefined from the replacer removes the key, which gives a payload that doesn't name
  // its sessions.
  const withoutSessions = JSON.stringify(payload, (key, value) => (key === 'sessionName' ? undefined : value))
  // Without the session both rows find the same completed block by its name, so the evening is
  // shown as completed too.
  expect(readFacts(JSON.parse(withoutSessions))).toEqual(['выполнено', 'выполнено'])
})

/**
 * A completed day with a load difference of 0 and the wanted number of made-up missing labels. The
 * extra fields replace whole parts: a new dataQuality discards the generated labels.
 */
const dayOf = (missingCount: number, fields: object = {}) => ({
  dataQuality: { missing: Array.from({ length: missingCount }, (_, index) => `сигнал ${index}`) },
  execution: { status: 'completed' },
  load: { delta: 0 },
  ...fields,
})

// The first three columns fill the test title, then come the payload, the review fields and a
// pattern for the text. Four missing signals stay within the limit of five and give medium
// confidence with caution, while six exceed it and give low confidence with risk. Pain in the
// stored payload replaces the text, whereas pain mentioned only in the risk notes changes just the
// tone.
test.each<[confidence: string, decision: string, string, object, Partial<CoachAiReview>, text: RegExp]>([
  [
    'Высокая',
    'Норма',
    'complete data',
    dayOf(0),
    { tomorrowActions: ['Идти по плану'] },
    /^Факт совпал с планом; /,
  ],
  [
    'Высокая',
    'Осторожно',
    'advice to check something',
    dayOf(0),
    { tomorrowActions: ['Проверить сон'] },
    /совпал/,
  ],
  [
    'Высокая',
    'Риск',
    'a red readiness',
    dayOf(0, { readiness: { status: 'red' } }),
    { riskNotes: ['Готовность в красной зоне.'] },
    /следующую нагрузку решайте, когда увидите спортсмена/,
  ],
  ['Высокая', 'Риск', 'pain in the risk notes', dayOf(0), { riskNotes: ['Боль в плече'] }, /совпал/],
  [
    'Средняя',
    'Риск',
    'pain in the recovery signals, where old app versions stored it',
    dayOf(0, { analysisContext: { recoverySignals: ['боль или ограничение: шея'] } }),
    {},
    /сообщил о боли/,
  ],
  [
    'Средняя',
    'Риск',
    'pain in a rule with another wording',
    dayOf(0, { analysisContext: { rules: ['Сначала разговор со спортсменом. Сообщено: шея'] } }),
    {},
    /сообщил о боли/,
  ],
  ['Средняя', 'Осторожно', 'four missing signals', dayOf(4), {}, /без данных восстановления/],
  ['Низкая', 'Риск', 'six missing signals', dayOf(6), {}, /без данных восстановления/],
  ['Высокая', 'Осторожно', 'another load than planned', dayOf(0, { load: { delta: 3 } }), {}, /^Наблюдение$/],
  [
    'Средняя',
    'Осторожно',
    'missing load values',
    dayOf(0, { dataQuality: { missing: ['фактические значения нагрузки'] } }),
    {},
    /не подтверждено/,
  ],
])(
  'the confidence is "%s" and the decision is "%s" for a review with %s',
  (confidence, decision, _, dayPayload, fields, text) => {
    const review = reviewOf(dayPayload, fields)
    // The level is passed on to the decision, so both results come from the same review.
    const { label, level } = buildCoachAiReviewConfidence(review)
    expect(label).toBe(confidence)
    expect(buildCoachAiReviewDecision(review, level)).toMatchObject({
      label: decision,
      text: expect.stringMatching(text),
    })
  },
)

test('each line for tomorrow shows an action that contains its words, or else the action at its position', () => {
  const readTexts = (...tomorrowActions: string[]) =>
    buildCoachAiReviewTomorrowItems({ observation: 'Наблюдение', tomorrowActions }).map(({ text }) => text)
  // The first line skips "Пить воду" and takes the third action by its words. The third line finds
  // the second action in the same way, and its double space is shown unchanged. The fourth has
  // neither a match nor an action at its position, so it shows the observation.
  expect(readTexts('Пить воду', 'Не  добавлять вес', 'Сохранить темп')).toEqual([
    'Сохранить темп',
    'Не  добавлять вес',
    'Не  добавлять вес',
    'Наблюдение',
  ])
  // No words match here, so the two actions fill the first two lines by position and the
  // observation fills the rest.
  expect(readTexts('Раз', 'Два')).toEqual(['Раз', 'Два', 'Наблюдение', 'Наблюдение'])
})
