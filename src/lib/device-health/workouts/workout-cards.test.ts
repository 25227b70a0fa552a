/*
 * Compares the cards as short texts, so one list checks their order, their presence and their
 * formatted values together. The first test varies the workout type to see which cards remain. The
 * other two cover samples with zero stress, and a walk that is read through the same corrected
 * values by two different builders.
 */
import { expect, it } from 'vitest'
import { makeWorkout, makeWorkoutSamples } from '../../../../tests/records'
import type { DeviceWorkout } from '../../../types/device-health'
import {
  buildDeviceWorkoutCompactCards,
  buildWatchWorkoutCards,
  buildWatchWorkoutExtendedMetricCards,
  type WorkoutValueCard,
} from './workout-cards'

const EMPTY_DAY = { heartRateSamples: [], oxygenSamples: [], stressSamples: [], summary: null }
/**
 * A missing value is written as "null", so a card that is shown without a value can be told apart
 * from a card that is left out.
 */
const describeCards = (cards: WorkoutValueCard[]) => cards.map(({ label, value }) => `${label} ${value}`)

/** Contains all values, including those that don't fit the type of the workout. */
const FULL = {
  averageHeartRateBpm: 140,
  distanceMeters: 5000,
  rawPayload: {
    steps: 6000,
    spo2Average: 97,
    workoutSummary: {
      cadenceAvg: 80.4,
      laps: 20,
      swolfAvg: 35.4,
      workoutLoad: 0,
      trainingEffectAnaerobic: 1.5,
    },
  },
}

it.each<[workoutType: string, fields: Partial<DeviceWorkout>, cards: string[]]>([
  [
    'strength',
    FULL,
    ['Длительность 1 ч', 'Калории null', 'Пульс 140 ср.', 'SpO2 97%', 'Каденс 80 spm', 'Эффект 1.5'],
  ],
  [
    'pool-swim',
    FULL,
    [
      'Длительность 1 ч',
      'Калории null',
      'Дистанция 5 км',
      'Пульс 140 ср.',
      'SpO2 97%',
      'Дорожки 20',
      'SWOLF 35',
      'Эффект 1.5',
    ],
  ],
  ['static', {}, ['Длительность 1 ч']],
])('shows the cards that fit a workout of the type %s', (workoutType, fields, cards) => {
  const startTime = new Date('2026-03-11T10:00:00').toISOString()
  const workout = makeWorkout({ workoutType, startTime, ...fields })
  expect(describeCards(buildWatchWorkoutCards(workout, EMPTY_DAY, []))).toEqual(['Старт 10:00', ...cards])
})

it('hides the stress card if the watch sends only zeros', () => {
  // A zero is still a reading and gets collected, so the highest stress is 0 and the card is left
  // out because of that maximum.
  const samples = makeWorkoutSamples(3).map((sample, index) => ({
    ...sample,
    rawPayload: { stress: 0, index },
  }))
  const labels = buildWatchWorkoutCards(makeWorkout({ samples }), EMPTY_DAY, []).map(({ label }) => label)
  expect(labels).not.toContain('Стресс')
})

it('shows only the trusted values of a walk that has its values in the wrong fields', () => {
  // 30 minutes are 1800 seconds. 1830 is only 30 away from that, within the limit of 144, and the
  // steps equal the calories, so 2400 is taken as the distance. That gives 1800 / 2.4 = 750
  // seconds per kilometre, or 12:30.
  const walk = makeWorkout({
    provider: 'direct-watch',
    workoutType: 'walking',
    durationMinutes: 30,
    distanceMeters: 1830,
    activeCalories: 2400,
    rawPayload: { steps: 2400, workoutSummary: { type: 'walking', distanceMeters: 1830 } },
  })
  expect(describeCards(buildWatchWorkoutExtendedMetricCards(walk))).toEqual([
    'Темп 12:30 /км',
    'Скорость 4.8 км/ч',
  ])
  expect(describeCards(buildDeviceWorkoutCompactCards(walk))).toEqual([
    'Длительность 30 мин',
    'Дистанция 2.4 км',
    'Шаги null',
    'Калории null',
    'Средний пульс null',
    'Макс. пульс null',
  ])
})
