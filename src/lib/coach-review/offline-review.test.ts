/*
 * Runs the offline review on small snapshots and compares the Russian texts that it returns. A
 * snapshot goes through getCoachDayCleanSummary first, so the tests cover the path from stored
 * records to the finished review. One fixture describes a complete day, and the later tests change
 * its sleep, pulse, readiness or device data to bring out other texts.
 */
import { expect, test } from 'vitest'
import { blockOf, diaryEntryOf, makeSummary, planOf, resultOf, stateOf } from '../../../tests/records'
import type { ReadinessEntry } from '../../types/readiness'
import type { MobileDataSnapshot } from '../../types/snapshot'
import type { CoachDayData } from '../../types/training-day'
import { getCoachDayCleanSummary } from '../training/day/coach-day-data'
import { buildOfflineCoachDayAiReview } from './offline-review'

const DAY = '2026-03-11'
const review = (data: Partial<MobileDataSnapshot>) =>
  buildOfflineCoachDayAiReview(getCoachDayCleanSummary(stateOf(data), 'athlete', DAY, 'ru'))

const UNAVAILABLE =
  'Серверный разбор недоступен, поэтому это только ограниченная подсказка по данным на устройстве.'
const ALWAYS = [
  'Повторите разбор после восстановления сети, чтобы получить серверную рекомендацию.',
  'План и дневник не менялись.',
]

test('lists the missing data of a day without data', () => {
  // Five labels are the most that one note names, and both notes about missing data repeat the
  // same list.
  const missing = 'готовность, план, комментарий тренера, синхронизация устройства, сон'
  // The clock value and the payload are left out of this comparison, but the arrays must match in
  // length and order. Two fixed actions plus readiness and plan fill the limit of four, so the
  // later advice to synchronize the watch is cut off.
  expect(review({})).toMatchObject({
    source: 'local-rules',
    observation:
      'Локальный разбор: на выбранный день нет назначенного плана. Для полной рекомендации нужен серверный разбор.',
    riskNotes: [
      UNAVAILABLE,
      'Нет плановой нагрузки: проверьте выбранную дату или назначение плана после восстановления сети.',
      `Вывод ограничен, потому что не хватает ${missing}.`,
      `Данных мало для анализа: не хватает ${missing}.`,
      'Нет данных устройства: сон, пульс покоя и внешние тренировки не учитываются в локальном разборе.',
    ],
    tomorrowActions: [
      ...ALWAYS,
      'Попросите спортсмена отправить готовность за выбранный день.',
      'Назначьте план или выберите день с планом.',
    ],
  })
})

/**
 * Plan and result both give 30 minutes × RPE 5 = 150, so the load matches exactly. The casts allow
 * device records with only the fields that the rules read.
 */
const fullDay = (restingBpm: number, sleep: object, status = 'green') => ({
  assignedPlans: [planOf([blockOf('run', { targetDurationMinutes: 30, targetRpe: 5 })])],
  executionResults: [resultOf('run', { completed: true, durationMinutes: 30, rpe: 5 })],
  coachDiaryEntries: [diaryEntryOf('Хорошо', ['run'])],
  readinessHistory: [
    { athleteId: 'athlete', entryDate: DAY, status, explanation: [] } as unknown as ReadinessEntry,
  ],
  deviceHealthSummaries: [
    makeSummary({
      athleteId: 'athlete',
      entryDate: DAY,
      sleep: sleep as never,
      heartRate: { restingBpm } as never,
      oxygenSaturation: { averagePercent: 97, sampleCount: 1 } as never,
      workout: { count: 2 } as never,
    }),
  ],
})

test('finds no risks in a complete day', () => {
  const { observation, riskNotes, tomorrowActions } = review(fullDay(52, { durationMinutes: 450, score: 80 }))
  expect(observation).toBe(
    'Локальный разбор: день отмечен как «выполнено», выполнено 1/1 блоков, нагрузка 150 из 150. По устройству: сон 7.5 ч, пульс покоя 52, тренировки устройства: 2.',
  )
  // The two device workouts raise no note because the plan is marked as completed.
  expect(riskNotes).toEqual([UNAVAILABLE])
  expect(tomorrowActions).toEqual(ALWAYS)
})

test('makes the same review from a day record without optional fields', () => {
  const day = getCoachDayCleanSummary(stateOf(fullDay(52, {})), 'athlete', DAY, 'ru')
  const { restrictions, ...plainDay } = day
  const { answeredBlockCount, completion, loadSource, ...summary } = day.summary
  const blocks = day.blocks.map(({ sessionId, ...block }) => block)
  const review = buildOfflineCoachDayAiReview({ ...plainDay, summary, blocks } as CoachDayData)
  // The two reviews are made at different moments, so the time is copied over before comparing.
  expect(review).toEqual({ ...buildOfflineCoachDayAiReview(day), generatedAt: review.generatedAt })
})

test('says that the device data is incomplete', () => {
  const { observation } = review({
    ...fullDay(52, {}),
    deviceHealthSummaries: [
      makeSummary({ athleteId: 'athlete', entryDate: DAY, rawPayload: { steps: 900 }, workout: {} as never }),
    ],
  })
  expect(observation).toMatch(/ из 150\. Данные устройства пришли неполностью\.$/)
})

test('warns of poor sleep, a high resting heart rate and a red readiness', () => {
  // This sleep is longer than the 450 minutes that pass without a note above; the score of 55 is
  // what got worse.
  const { riskNotes, tomorrowActions } = review(fullDay(80, { durationMinutes: 480, score: 55 }, 'red'))
  expect(riskNotes.slice(1)).toEqual([
    'Готовность в красной зоне: перед нагрузкой нужна ручная проверка самочувствия.',
    'По устройству сон выглядит низким: перед тяжёлой работой стоит уточнить восстановление спортсмена.',
    'Пульс покоя по устройству высокий: это повод проверить самочувствие и не повышать нагрузку автоматически.',
  ])
  // Low sleep and a high pulse share one action, which joins the two fixed ones.
  expect(tomorrowActions).toHaveLength(3)
})
