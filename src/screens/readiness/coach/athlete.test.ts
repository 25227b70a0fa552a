// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { readDay, stateOf } from '../../../../tests/records'
import { COACH, openSignedInApp, type SignedInApp } from '../../../../tests/signed-in-app'
import { setMarkup } from '../../../lib/markup'
import type { ReadinessEntry } from '../../../types/readiness'
import { renderCoachDayControl } from '../../common/day-control.view'
import { bindCoachAthleteHooks } from './athlete.hooks'

/**
 * Serves both as the date of the fake clock and as the default date of the entries.
 */
const TODAY = '2026-03-11'

beforeEach(() => {
  // Only `Date` is faked, so timers and promises run as usual. The time has no zone and is
  // therefore local, which keeps the local date at TODAY wherever the tests run.
  vi.useFakeTimers({ now: new Date(`${TODAY}T08:00`), toFake: ['Date'] })
  // Vitest runs the returned function after each test.
  return () => vi.useRealTimers()
})

/**
 * Opens the athlete screen for a coach with Timur selected. Anna comes first in the team, so the
 * screen would show her if the selection were ignored. Without arguments the history is empty.
 */
function openAthlete(...readinessHistory: Partial<ReadinessEntry>[]): SignedInApp['app'] {
  const athletes = [
    { athleteId: 'anna', fullName: 'Анна Ким' },
    { athleteId: 'timur', fullName: 'Тимур Алиханов', baselineRestingHr: 55 },
  ]
  // Each entry overrides the defaults, so a test names only the fields that it is about. Fields
  // without a default, such as `restingHr`, stay undefined.
  const entries = readinessHistory.map(entry => ({
    athleteId: 'timur',
    entryDate: TODAY,
    score: 74,
    status: 'yellow',
    explanation: [],
    ...entry,
  }))
  const { data } = stateOf({ athletes, readinessHistory: entries as unknown as ReadinessEntry[] })
  return openSignedInApp(COACH, { data, selectedAthleteId: 'timur', selectedScreen: 'athletes' }).app
}

/**
 * Collapses the line breaks and indentation of the templates, so that the expected texts can be
 * written on one line.
 */
const readTexts = (selector: string) =>
  [...document.querySelectorAll(selector)].map(element => element.textContent?.replace(/\s+/g, ' ').trim())

/**
 * A click flips the checkbox and then fires `change`, which runs the hook. It has no effect on a
 * disabled checkbox.
 */
function toggleMetric(metric: string): void {
  document.querySelector<HTMLInputElement>(`[data-coach-readiness-chart-metric][value=${metric}]`)?.click()
}

it('shows the latest readiness entry, and a warning if it is not today’s', () => {
  // Both entries are older than today, and the scores are equal.
  const app = openAthlete(
    { entryDate: '2026-03-09', restingHr: 52, bodyWeight: 72.45, sleepHours: 8, painLevel: 0 },
    { entryDate: '2026-03-10', restingHr: 58, bodyWeight: 72.46, sleepHours: 7.5, painLevel: 2 },
  )
  expect(readTexts('.readiness-card.is-stale .readiness-conclusion')).toHaveLength(1)
  // Today's entry is not loaded yet.
  const readContext = () => readTexts('.readiness-summary .muted')
  expect(readContext()).toEqual(['10 мар. 2026 г. · Загружаю…'])
  // Marks today as read for this athlete without adding an entry, so the text changes from loading
  // to a missing check-in.
  app.update({ data: { ...app.state.data, trainingCoverage: readDay(TODAY, 'timur') } })
  expect(readContext()).toEqual([expect.stringContaining('No check-in for today')])
  // The weight rises from 72.45 to 72.46. The difference of 0.01 is rounded to one decimal, which
  // gives 0 and so no change.
  expect(readTexts('.metric-chart .chip')).toEqual(['без изменений', '+6 уд/мин', 'без изменений'])
  // Only `baselineRestingHr` is set for Timur. His usual 55 lies within the pulse axis of 45 to
  // 65, and the weight chart has no usual value to draw.
  expect(document.querySelectorAll('.chart-reference')).toHaveLength(1)
  expect(readTexts('.readiness-card .tile')).toEqual([
    'Пульс покоя 58 уд/мин',
    'Вес 72.5 кг последний',
    'Сон 7.5 ч за ночь',
    'Боль 2/10 самооценка',
  ])
})

it('shows a dash for each answer that is missing in the entry', () => {
  // Covers both kinds of missing answer: the score and pulse are null, the other fields are
  // undefined.
  openAthlete({ score: null as unknown as number, restingHr: null as unknown as number })
  expect(readTexts('.readiness-card .ring')).toEqual(['-'])
  expect(readTexts('.metric-chart .chip')).toEqual(['нет данных', 'нет данных', 'нет данных'])
  expect(readTexts('.readiness-card .tile')).toEqual([
    'Пульс покоя -',
    'Вес - последний',
    'Сон - за ночь',
    'Боль - самооценка',
  ])
})

it('says that there are no entries only after the day has been loaded', () => {
  const app = openAthlete()
  expect(readTexts('.readiness-card h3')).toEqual(['Загружаю…'])
  app.update({ data: { ...app.state.data, trainingCoverage: readDay(TODAY, 'timur') } })
  expect(readTexts('.readiness-card h3')).toEqual(['Пока нет записей'])
})

it('shows up to four charts in the order in which the coach has selected them', () => {
  const app = openAthlete({})
  toggleMetric('painLevel')
  expect(readTexts('.metric-chart p:first-child')).toEqual(['Готовность', 'Пульс покоя', 'Вес', 'Боль'])
  // Of the eight options, the four that are not selected are disabled. The selected ones stay
  // enabled.
  expect(document.querySelectorAll('[data-coach-readiness-chart-metric]:disabled')).toHaveLength(4)

  // `click()` would do nothing on a disabled checkbox, so the test sets `checked` itself and
  // dispatches `change` to reach the limit check in the hook.
  const fifth = document.querySelector<HTMLInputElement>('[data-coach-readiness-chart-metric]:disabled')
  if (fifth) fifth.checked = true
  fifth?.dispatchEvent(new Event('change'))
  expect(readTexts('.status-message')).toEqual(['Можно выбрать до 4 графиков.'])
  expect(app.state.coachReadinessChartMetrics).toHaveLength(4)
})

it('shows the default charts again if the coach deselects the last one', () => {
  const app = openAthlete({})
  // Pain is not one of the default charts, so a selection with pain alone can be told apart from
  // the defaults.
  toggleMetric('painLevel')
  for (const metric of ['readiness', 'restingHr', 'bodyWeight']) toggleMetric(metric)
  expect(app.state.coachReadinessChartMetrics).toEqual(['painLevel'])
  toggleMetric('painLevel')
  expect(app.state.coachReadinessChartMetrics).toEqual(['readiness', 'restingHr', 'bodyWeight'])
})

it('shows the selected period beside the number of charts', () => {
  openAthlete({})
  document.querySelector<HTMLElement>('[data-coach-readiness-chart-period="15"]')?.click()
  expect(readTexts('.readiness-card summary')).toEqual(['Настроить графики 3/4 · 15 дней'])
})

it('changes the selected day with the buttons for the previous day, the next day and today', () => {
  const app = openAthlete()
  const panel = document.createElement('div')
  // The hooks are bound after the markup is set, because they look for the buttons inside the
  // panel.
  const render = () => {
    setMarkup(panel, renderCoachDayControl(app.state, 'timur'))
    bindCoachAthleteHooks(app, panel)
  }
  const pressDayButton = (dayShift: string) => {
    render()
    panel.querySelector<HTMLElement>(`[data-coach-day-shift="${dayShift}"]`)?.click()
    return app.state.selectedDayDate
  }
  // The calls run from left to right, and each one starts from the day that the previous one has
  // left.
  expect([pressDayButton('-1'), pressDayButton('-1'), pressDayButton('1')]).toEqual([
    '2026-03-10',
    '2026-03-09',
    '2026-03-10',
  ])
  // The last press changed the state after the panel was rendered, so the options must be rendered
  // again.
  render()
  expect([...panel.querySelectorAll('option')].map(option => option.textContent)).toEqual([
    '10 мар. 2026 г. · выбранный день',
    '11 мар. 2026 г. · Сегодня',
  ])
  expect(pressDayButton('today')).toBe(TODAY)
})
