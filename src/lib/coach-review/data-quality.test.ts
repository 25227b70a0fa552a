/*
 * Checks which data a coach's day is said to lack, the texts built from those gaps, and the limits
 * for low sleep and high resting heart rate. `readDay` derives the day from stored records, so the
 * tests also depend on how `getCoachDayCleanSummary` summarizes them.
 */
import { expect, test } from 'vitest'
import { blockOf, linkOf, planOf, resultOf, stateOf } from '../../../tests/records'
import type { HeartRateSummary, SleepSummary } from '../../types/device-health'
import type { MobileDataSnapshot } from '../../types/snapshot'
import { getCoachDayCleanSummary } from '../training/day/coach-day-data'
import {
  addOfflineCoachAiDataQualityActions,
  buildCoachDayAiLimitations,
  buildCoachDayDataQuality,
  isDeviceRestingHrHigh,
  isDeviceSleepLow,
} from './data-quality'

const DAY = '2026-03-11'
const readDay = (data: Partial<MobileDataSnapshot> = {}) =>
  getCoachDayCleanSummary(stateOf(data), 'athlete', DAY)

test('lists the missing signals of a day without data, and what to do about them', () => {
  const quality = buildCoachDayDataQuality(readDay())
  expect(quality).toMatchObject({
    available: ['выполнение', 'фактические значения нагрузки'],
    statusLabel: 'Данных мало для анализа',
  })
  // Execution and actual load count as available because a day without a plan has nothing to carry
  // out. Of the eight gaps, the limitation text names the first six.
  expect(quality.missing).toHaveLength(8)
  expect(buildCoachDayAiLimitations(quality)).toEqual([
    'Вывод ограничен, потому что не хватает готовность, план, комментарий тренера, синхронизация устройства, сон, пульс покоя.',
  ])
  expect(buildCoachDayAiLimitations({ missing: [] })).toEqual([])

  // The function appends to the caller's array, so the two existing entries must stay in front of
  // the new ones.
  const actions = ['Первый', 'Второй']
  addOfflineCoachAiDataQualityActions(actions, readDay())
  expect(actions.slice(2)).toEqual([
    'Попросите спортсмена отправить готовность за выбранный день.',
    'Назначьте план или выберите день с планом.',
  ])
})

// The result has a completion mark but no actual values. One linked device workout is enough to
// close that gap.
test('a block that was only marked as done lacks the actual load, unless a device workout is linked', () => {
  const data = {
    assignedPlans: [planOf([blockOf('a', { targetSets: 4 })])],
    executionResults: [resultOf('a', { completed: true })],
  }
  expect(buildCoachDayDataQuality(readDay(data)).missing).toContain('фактические значения нагрузки')
  const linked = buildCoachDayDataQuality(readDay({ ...data, deviceWorkoutLinks: [linkOf('a')] }))
  expect(linked.missing).not.toContain('фактические значения нагрузки')
})

// Each value alone can make sleep low: 359 minutes despite a score of 90, or a score of 59 despite
// 480 minutes. Exactly 360 minutes and a score of 60 are not low, nor is unknown sleep.
test.each<[Partial<SleepSummary> | null, boolean]>([
  [{ durationMinutes: 359, score: 90 }, true],
  [{ durationMinutes: 360, score: 60 }, false],
  [{ durationMinutes: 480, score: 59 }, true],
  [{}, false],
  [null, false],
])('the sleep %j is low: %s', (sleep, isLow) => {
  expect(isDeviceSleepLow({ sleep: sleep as SleepSummary | null })).toBe(isLow)
})

// The limit of 80 is itself high, and an unknown rate is not.
test.each([
  [79, false],
  [80, true],
  [null, false],
])('a resting heart rate of %s is high: %s', (restingBpm, isHigh) => {
  expect(isDeviceRestingHrHigh({ heartRate: { restingBpm } as HeartRateSummary })).toBe(isHigh)
})
