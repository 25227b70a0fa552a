// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { linkOf, makeSummary, makeWorkout, readDay } from '../../../tests/records'
import { ATHLETE, openSignedInApp } from '../../../tests/signed-in-app'
import { todayValue } from '../../lib/dates'
import { createEmptySnapshot } from '../../storage/snapshot'
import type { DeviceHealthDailySummary } from '../../types/device-health'
import type { MobileDataSnapshot } from '../../types/snapshot'

/**
 * Opens the app on the watch screen as an athlete. `records` replaces whole fields of an empty
 * snapshot, so a test names only the data that it needs.
 */
function openWatch(records: Partial<MobileDataSnapshot> = {}) {
  const data = { ...createEmptySnapshot(), ...records }
  const { app } = openSignedInApp(ATHLETE, { data, selectedScreen: 'watches' })
  // Collapses whitespace, because the templates contain line breaks. The result has one entry per
  // match in document order, so comparing it also checks the number of elements.
  const read = (selector: string) =>
    [...app.root.querySelectorAll(selector)].map(element => element.textContent?.replace(/\s+/g, ' ').trim())
  // Does nothing if no element matches, so a wrong selector shows up only in the expectations that
  // follow.
  const press = (selector: string) => app.root.querySelector<HTMLElement>(selector)?.click()
  return { app, press, read }
}

it('opens and closes a detail view without rendering the tab bar again, and starts a sync only once per press', () => {
  const { app, press } = openWatch()
  // Replaces the sync, so the test counts the calls without running one.
  const sync = vi.spyOn(app.deviceHealth, 'syncDeviceHealth').mockResolvedValue(null)
  // Keeps the element itself. The last expectation compares identity, so it fails if the bar is
  // rebuilt, even with equal markup.
  const tabs = app.root.querySelector('.bottom-nav')
  press('[data-watch-workouts-open]')
  expect(app.root.querySelector('.is-watch-detail')).not.toBeNull()
  press('[data-watch-workouts-back]')
  press('[data-device-health-sync]')
  // The views were opened and closed before this press, so a handler bound twice on the way would
  // show up as a second call.
  expect(sync.mock.calls).toEqual([[todayValue()]])
  expect(app.root.querySelector('.is-watch-detail')).toBeNull()
  expect(app.root.querySelector('.bottom-nav')).toBe(tabs)
})

it('shows "-" on the tiles and empty rings if the day has no data', () => {
  const { app, read } = openWatch({ trainingCoverage: readDay(todayValue(), 'anna') })
  expect(read('.watch-source p')).toEqual([
    'нет данных Health Connect После синхронизации здесь появятся данные часов',
  ])
  expect(read('.watch-tiles strong')).toEqual(['-', '-', '-', '-'])
  expect(app.root.querySelectorAll('.watch-rings .is-value')).toHaveLength(0)
})

it('shows the same value on a tile and in its detail view if two sources have data of the day', () => {
  const entryDate = todayValue()
  const heartRate = { restingBpm: 52, averageBpm: 70 } as DeviceHealthDailySummary['heartRate']
  const watch = makeSummary({ entryDate, provider: 'direct-watch', heartRate, rawPayload: { stressAvg: 0 } })
  const phone = makeSummary({ entryDate, rawPayload: { steps: 900 } })
  const { press, read } = openWatch({ deviceHealthSummaries: [phone, watch] })
  // The tiles combine both records: 52 and the stress value 0 come from the watch, 900 steps from
  // the phone. A stress of 0 is a measured value and isn't shown as "-".
  expect(read('.watch-tiles strong')).toEqual(['52', '-', '-', '900', '0'])
  press('[data-watch-detail=steps]')
  expect(read('.watch-detail-trend-chart strong')).toEqual(['900'])
})

// Zero steps must appear as "0", because "-" stands for missing data.
it.each([
  ['steps', { steps: 0 }, '0'],
  ['stress', { stressAvg: 30 }, '30'],
])(
  'shows %s on its tile and in its detail view if the day has no other data',
  (metric, rawPayload, figure) => {
    const summary = makeSummary({ entryDate: todayValue(), rawPayload })
    const { press, read } = openWatch({ deviceHealthSummaries: [summary] })
    expect(read(`.watch-tiles .is-${metric} strong`)).toEqual([figure])
    press(`[data-watch-detail=${metric}]`)
    // Compares only the first figure of the grid, which is the main value of the metric.
    expect(read('.watch-detail-stat-grid strong')[0]).toBe(figure)
  },
)

it('visibly explains how a resting heart rate was calculated, in the overview and in the details', () => {
  const heartRate = { restingBpm: 49 } as DeviceHealthDailySummary['heartRate']
  const rawPayload = {
    restingHeartRateSource: 'calculated-from-sleep-heart-rate',
    sleepHeartRateSampleCount: 312,
  }
  const summary = makeSummary({ entryDate: todayValue(), heartRate, rawPayload })
  const { press, read } = openWatch({ deviceHealthSummaries: [summary] })
  // The selector leaves out hidden text, so the test fails if the explanation is there only for
  // screen readers. The number 312 comes from the sample count in the payload.
  expect(read('.watch-tiles .is-pulse small:not(.visually-hidden)')).toEqual(['средний за сон · 312 зам.'])
  press('[data-watch-detail=pulse]')
  expect(read('.watch-detail-subtitle:not(.visually-hidden)')).toEqual(['средний за сон · 312 зам.'])
})

it('shows the same totals in the overview and the history if a less complete record is linked to the plan', () => {
  const run = { athleteId: 'anna', entryDate: todayValue(), distanceMeters: 5000 }
  // Both records describe the same run of 5000 m, but only `full` is given calories. Counting both
  // would give 2 workouts and 10 km instead of 1 and 5 km, and keeping only the linked copy would
  // lose the 300 kcal set here.
  const full = makeWorkout({ ...run, id: 'full', activeCalories: 300 })
  const link = { ...linkOf('block'), athleteId: 'anna', workout: makeWorkout({ ...run, id: 'copy' }) }
  const { press, read } = openWatch({ deviceWorkouts: [full], deviceWorkoutLinks: [link] })
  expect(read('.tiles strong')).toEqual(['1 ч', '300 ккал', '5 км'])
  press('[data-watch-workouts-open]')
  expect(read('.figure-line strong')).toEqual(['1', '1 ч', '300 ккал'])
})
