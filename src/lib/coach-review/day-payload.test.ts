/*
 * Checks the description of a training day that is prepared for the AI review, and the sentences
 * that explain its load. `buildPayload` takes the same path for each test: stored records become a
 * day summary in Russian, and the summary becomes the payload. The load sentences are tested
 * directly with plain numbers. Most texts are compared word for word, so a change of wording has
 * to be repeated here.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { blockOf, linkOf, makeSummary, planOf, resultOf, sessionOf, stateOf } from '../../../tests/records'
import type { ReadinessEntry } from '../../types/readiness'
import type { MobileDataSnapshot } from '../../types/snapshot'
import { getCoachDayCleanSummary } from '../training/day/coach-day-data'
import { buildCoachDayAiLoadExplanation, buildCoachDayAiPayload } from './day-payload'

const DAY = '2026-03-11'
const buildPayload = (data: Partial<MobileDataSnapshot> = {}) =>
  buildCoachDayAiPayload(getCoachDayCleanSummary(stateOf(data), 'athlete', DAY, 'ru'))

// Restores the real `navigator` even if a test fails halfway, so that its language can't affect
// the next test.
afterEach(() => {
  vi.unstubAllGlobals()
})

test('a day without data has only the general questions and rules', () => {
  const payload = buildPayload()
  expect(payload).toMatchObject({
    coachComment: null,
    deviceHealth: null,
    execution: { status: 'no-plan' },
    plan: { blocks: [], count: 0 },
    readiness: null,
  })
  // Unlike `toMatchObject` above, this compares the whole context: the lists without content must
  // be there as empty arrays, and an additional rule or question fails the test.
  expect(payload.analysisContext).toEqual({
    blocks: [],
    contactFocus: [],
    energySystems: [],
    frameworkVersion: 'KALDRIN wrestling analysis v1',
    keyQuestions: [
      'Совпал ли фактический стимул с intent плана?',
      'Не потерялось ли качество техники под утомлением?',
      'Достаточно ли данных готовности, сна и пульса для уверенного решения?',
    ],
    localLoadZones: [],
    phase: 'не указана',
    primaryIntents: [],
    recoverySignals: [],
    rules: [
      'Не оценивать день только по общей load-цифре: отдельно учитывать intent, контакт, локальные зоны и восстановление.',
    ],
    technicalFocus: [],
    weightCutSignals: [],
  })
})

test('a hard day before a competition has questions and rules about contact, freshness and weight', () => {
  const competitionContextSnapshot = { phase: 'Подводка', weightCutState: 'active', daysToCompetition: 5 }
  // The recovery row is part of the plan but not of the analysis, so only the bouts may appear in
  // the context's `blocks` below.
  const blocks = [
    blockOf('Тяжёлые схватки', { targetDurationMinutes: 30, targetRpe: 9 }),
    blockOf('Сон', { rowKind: 'recovery' }),
  ]
  const summary = makeSummary({
    athleteId: 'athlete',
    entryDate: DAY,
    sleep: { durationMinutes: 450 } as never,
    heartRate: { restingBpm: 52 } as never,
  })
  const { analysisContext } = buildPayload({
    assignedPlans: [planOf({ sessions: [sessionOf(blocks)] }, { competitionContextSnapshot })],
    deviceHealthSummaries: [summary],
  })
  // The phase joins three facts of the competition snapshot: its name, the weight cut and the days
  // left. The sleep is converted to hours: 450 / 60 = 7.5.
  expect(analysisContext).toMatchObject({
    contactFocus: ['Тяжёлые схватки: высокий'],
    phase: 'Подводка · weight_cut · 5 дней до старта',
    recoverySignals: ['сон 7.5 ч', 'пульс покоя 52', 'нагрузка -350'],
    weightCutSignals: [
      'есть контекст веса/сгонки: нагрузку оценивать вместе со сном, пульсом и свежестью',
      'соревновательный план отмечен как weight-cut sensitive',
    ],
  })
  expect(analysisContext.blocks.map(({ blockName }) => blockName)).toEqual(['Тяжёлые схватки'])
  // Skips the first two questions. The remaining four must match completely and in this order.
  expect(analysisContext.keyQuestions.slice(2)).toEqual([
    'Какие локальные зоны требуют восстановления: предплечья, кисть, плечевой пояс?',
    'Не слишком ли высокая контактная плотность для текущей готовности?',
    'Сохраняет ли день свежесть, резкость и качество перед стартом?',
    'Не конфликтуют ли весогонка, сон и контактная/гликолитическая нагрузка?',
  ])
  // The day without data has a single rule, so four more must come from the content of this day.
  expect(analysisContext.rules).toHaveLength(5)
  for (const record of [analysisContext, ...analysisContext.blocks]) {
    // `Object.keys` returns these names in the order in which they were added, so this checks that
    // each record is built with its fields in alphabetical order. It looks only at the top level
    // of the context and of each block.
    expect(Object.keys(record)).toEqual(Object.keys(record).sort())
  }
})

test('contains a linked workout without its samples, even if the day has no device summary', () => {
  const link = linkOf('run')
  const sample = { heartRateBpm: 140, oxygenSaturationPercent: 98, distanceMeters: 10 }
  // Copies the link and its workout, so that `link` stays as it was for the comparison at the end.
  const withSamples = { ...link, workout: { ...link.workout, samples: [sample, sample] as never } }
  const read = (deviceWorkoutLinks: (typeof link)[]) =>
    buildPayload({ assignedPlans: [planOf([blockOf('run')])], deviceWorkoutLinks }).deviceHealth
  expect(read([link])).toMatchObject({
    linkedWorkouts: [{ planBlockName: 'run', hasDistance: false, hasGraph: false, hasSpO2: false }],
    missing: [],
    sleep: null,
    sourceDevice: 'Watch',
    statusLabel: 'Тренировка устройства связана',
    syncedAt: null,
  })
  // Equality shows two things: the samples aren't passed on, and they don't change the flags.
  // `hasDistance` and `hasSpO2` stay false although the samples contain 10 metres and 98 percent.
  expect(read([withSamples])).toEqual(read([link]))
})

// Each row has the values that differ from an empty day, then the sentences about marks, device,
// final load and difference. The difference is the actual load minus the planned 10: 9 gives 1
// below the plan, 10 gives 0, and 12.5 gives 2.5 above it. In the second row all load comes from
// the device, though only one of two targets is linked.
test.each([
  [
    { actualLoad: 9, manualActualLoad: 9, hasExecutionMarks: true },
    'Факт по отметкам: 9 из сохранённых фактических значений.',
    'Подтверждено устройством: 0 · в плане нет цели для привязки тренировки.',
    'Итоговый факт: 9 без повторного суммирования ручных и device-данных.',
    'Расхождение: 1 ниже плана; часть задач не выполнена или не отмечена.',
  ],
  [
    { actualLoad: 10, deviceConfirmedLoad: 10, linkableDeviceTargets: 2, fullyLinkedDeviceTargets: 1 },
    'Факт по отметкам: 0 ручные отметки выполнения не сохранены.',
    'Подтверждено устройством: 10 · 1/2 плановых целей связано.',
    'Итоговый факт: 10 по связанной тренировке устройства.',
    'Расхождение: 0 единиц нагрузки.',
  ],
  [
    { actualLoad: 12.5, manualActualLoad: 12.5, hasExecutionMarks: true, actualLoadIsEstimated: true },
    'Факт по отметкам: 12.5 расчётный: точные фактические значения заполнены не полностью.',
    'Подтверждено устройством: 0 · в плане нет цели для привязки тренировки.',
    'Итоговый факт: 12.5 без повторного суммирования ручных и device-данных.',
    'Расхождение: 2.5 выше плана; проверьте длительность/RPE или дополнительную работу.',
  ],
])('explains the load of %j', (input, ...texts) => {
  // No row overrides `plannedLoad`, which is why the first sentence is the same for all of them.
  const nothing = {
    actualLoadIsEstimated: false,
    deviceConfirmedLoad: 0,
    fullyLinkedDeviceTargets: 0,
    hasExecutionMarks: false,
    linkableDeviceTargets: 0,
    manualActualLoad: 0,
    plannedLoad: 10,
  }
  expect(buildCoachDayAiLoadExplanation({ ...nothing, ...input })).toEqual([
    'Плановая: 10 из назначенных блоков плана.',
    ...texts,
  ])
})

test('does not depend on the language of the phone', () => {
  const entry = { athleteId: 'athlete', entryDate: DAY, score: 40, status: 'red' }
  // The stored label is English, so the comparisons below also cover a reason that was saved in
  // another language than the payload's.
  const reason = { code: 'short_sleep', label: 'Short sleep', impact: -5 }
  const plan = planOf({ cancelledSessions: [sessionOf([blockOf('run')], { status: 'cancelled' })] })
  // The stub must be set before the payload is built, and it stays until the next call replaces
  // it.
  const readOn = (language: string) => {
    vi.stubGlobal('navigator', { language })
    return buildPayload({
      assignedPlans: [plan],
      executionResults: [resultOf('run', { completed: true })],
      readinessHistory: [{ ...entry, explanation: [reason] } as unknown as ReadinessEntry],
    })
  }
  const russian = readOn('ru-RU')
  // The comparisons below would also pass if all three payloads were in the same wrong language,
  // so one text is checked literally. The session counts as cancelled although its block has a
  // completed result.
  expect(russian.execution.statusLabel).toBe('Тренировка отменена')
  expect(readOn('bg-BG')).toEqual(russian)
  expect(readOn('en-GB')).toEqual(russian)
})
