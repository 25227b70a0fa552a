// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { blockOf, linkOf, makeWorkout, planOf, resultOf, sessionOf } from '../../../../tests/records'
import { plan, renderResults, setUpNoon, TODAY } from '../../../../tests/results-screen'
import { ATHLETE } from '../../../../tests/signed-in-app'
import { serializeAthleteSessionDiary } from '../../../lib/diary/athlete-session-diary'
import { athleteExecutionSessionKey } from '../../../lib/training/report/execution-session-key'
import type { HistoryCoverage, MobileDataSnapshot } from '../../../types/snapshot'
import type { PendingSyncAction } from '../../../types/sync'
import type { ExecutionResult } from '../../../types/training'
import type { AppState } from '../../common/state'
import type { PlansUiState } from '../plans-ui-state'

// The tests contain written-out dates, so the clock must stand between 2026-03-10 and 2026-03-12
// for the past and future rows to hold.
setUpNoon()

// The second row is an archive although its date is today: the plan is only in the history and not
// among the assigned plans, so no group of the day is current.
test.each<[string, Partial<MobileDataSnapshot>, string, boolean]>([
  ['today', { assignedPlans: [plan] }, TODAY, false],
  ['today of a plan from the history', { assignedPlanHistory: [plan] }, TODAY, true],
  [
    'a future day',
    { assignedPlans: [{ ...plan, day: { ...plan.day, dayDate: '2026-03-12' } }] },
    '2026-03-12',
    false,
  ],
  [
    'a past day',
    { assignedPlans: [{ ...plan, day: { ...plan.day, dayDate: '2026-03-10' } }] },
    '2026-03-10',
    true,
  ],
])(
  'an athlete who opens %s can change its report, unless it is archived',
  (_, data, executionDateFilter, isArchive) => {
    const { page, text } = renderResults(ATHLETE, data, { executionDateFilter })
    expect(text.includes('Архивный день доступен только для просмотра.')).toBe(isArchive)
    expect(page.querySelector('[data-execution-session]')?.textContent?.includes('Архив ·')).toBe(isArchive)
    // The button that leads back to today is missing exactly when today is already selected.
    expect(page.querySelector('[data-athlete-execution-today]') === null).toBe(executionDateFilter === TODAY)
  },
)

// Uses the second plan because the first one of a day is open in any case and would prove nothing.
test('opens the second plan of a day for an athlete if the coach has given a reason for a cancellation in it', () => {
  const isSecondPlanOpen = (cancellationReason: string) => {
    const cancelledSessions = [sessionOf([blockOf('sprint')], { cancellationReason })]
    const second = planOf({ cancelledSessions }, { athleteId: 'anna', id: 'plan 2' })
    const { page } = renderResults(ATHLETE, { assignedPlans: [plan, second] })
    return (
      page.querySelector('[data-cancelled-session]')?.closest('[data-execution-plan-group][open]') !== null
    )
  }
  expect(isSecondPlanOpen('')).toBe(false)
  expect(isSecondPlanOpen('Зал закрыт')).toBe(true)
})

// An 'invalid' report needs the athlete's attention, so its plan must not stay closed. A report
// that is merely waiting to be sent is no reason to open it.
test.each([
  ['invalid', true],
  ['pending', false],
])('a queued report with the status "%s" opens the second plan of a day: %s', (status, isOpen) => {
  const second = planOf([blockOf('sprint')], { athleteId: 'anna', id: 'plan 2' })
  const body = { assignedPlanId: second.id, assignedBlockId: 'sprint' }
  const report = { id: 'report', kind: 'execution', ownerUserId: ATHLETE.id, status, body }
  // The cast allows a record that has only the fields listed above.
  const queue = [report as unknown as PendingSyncAction]
  const { page } = renderResults(ATHLETE, { assignedPlans: [plan, second] }, { queue })
  expect(page.querySelectorAll<HTMLDetailsElement>('[data-execution-plan-group]')[1]?.open).toBe(isOpen)
})

test('marks a removed plan as archived in the first hour of the next day, when other plans can still be reported', () => {
  // At 00:20 on 12 March, TODAY has become yesterday but is still open for reports. The plan is
  // only in the history, so this first hour alone makes it current, and the status 'archived'
  // overrides that. The clock must be set before rendering, because the view reads the time while
  // it renders.
  vi.setSystemTime(new Date('2026-03-12T00:20'))
  const readStatus = (status: 'completed' | 'archived') => {
    const report = resultOf('strength', { notes: serializeAthleteSessionDiary({ completion: 'completed' }) })
    const data = { assignedPlanHistory: [{ ...plan, status }], executionResults: [report] }
    const { page } = renderResults(ATHLETE, data, { executionDateFilter: TODAY })
    return page.querySelector('[data-execution-session] .chip')?.textContent
  }
  expect(readStatus('completed')).toBe('Отчёт сохранён')
  expect(readStatus('archived')).toBe('Архив · Отчёт сохранён')
})

test('gives an exercise a pale check mark if only a device workout has completed it, until it is reported', () => {
  const deviceWorkoutLinks = [{ ...linkOf('strength'), athleteId: 'anna' }]
  const data = { assignedPlans: [plan], deviceWorkoutLinks }
  const session = { apiBaseUrl: '', sessionToken: null, user: ATHLETE }
  // Uses the same key function as the view, so that the state names exactly the card of the first
  // session. The first element can be undefined for the type checker, hence the `?? null` below.
  const openCard = plan.day.sessions.map(planned => athleteExecutionSessionKey({ session }, plan, planned))[0]
  const read = (executionResults: ExecutionResult[]) => {
    const { page, text } = renderResults(
      ATHLETE,
      { ...data, executionResults },
      { executionOpenSessionKey: openCard ?? null },
    )
    const checkbox = page.querySelector<HTMLInputElement>('[name="exerciseCompleted:squat"]')
    // The optional group in the pattern catches the suffix about the watch. A device workout
    // raises the count to 1/1 but leaves the box unticked with the class 'is-counted'. After a
    // report the count stays 1/1, while the suffix and the class disappear and the box is ticked.
    return [/\d\/\d отмечено( с учётом часов)?/.exec(text)?.[0], checkbox?.className, checkbox?.checked]
  }
  expect(read([])).toEqual(['1/1 отмечено с учётом часов', 'is-counted', false])
  expect(read([resultOf('strength', { completed: true })])).toEqual(['1/1 отмечено', '', true])
})

// The day is an archive in both rows. The hint about the coach depends on whether the report
// belongs to a block of this plan, and 'other' does not.
test.each([
  ['a block of the plan', 'strength', true],
  ['another block only', 'other', false],
])('says whether the coach can correct a past day with a report of %s', (_, blockId, isCorrectable) => {
  const past = { ...plan, day: { ...plan.day, dayDate: '2026-03-10' } }
  const data = { assignedPlanHistory: [past], executionResults: [resultOf(blockId)] }
  const { text } = renderResults(ATHLETE, data, { executionDateFilter: '2026-03-10' })
  expect(text.includes('Исправить факт может тренер.')).toBe(isCorrectable)
})

test.each([
  [0, 'тренировки с часов ещё не загружены.', 'Синхронизировать тренировку'],
  [1, 'загружена 1 тренировка.', 'Обновить тренировку'],
  [3, 'загружено 3 тренировок.', 'Обновить тренировку'],
])('shows how many workouts of the watch are loaded: %i', (count, status, label) => {
  // Each workout gets its own id and start hour. For a count of 3 they start at 00:00, 01:00 and
  // 02:00 and last 0, 1 and 2 minutes, so they don't overlap.
  const deviceWorkouts = Array.from({ length: count }, (_, hour) =>
    makeWorkout({
      id: `${hour}`,
      entryDate: TODAY,
      startTime: `${TODAY}T0${hour}:00:00Z`,
      durationMinutes: hour,
    }),
  )
  const { page, text } = renderResults(ATHLETE, { deviceWorkouts })
  expect(text).toContain(status)
  expect(page.querySelector('[data-device-health-sync]')?.textContent).toBe(label)
})

/**
 * Two ids in one page and a total of five give the "2 из 5" in the rows below.
 */
const pages = [{ offset: 0, ids: ['a', 'b'] }]
const coverage: HistoryCoverage = {
  loadedAt: '',
  totalCount: 5,
  nextOffset: 2,
  hasMore: true,
  complete: false,
  pages,
}

// The offline row expects 1 day although the coverage lists two ids, because offline the footer
// counts the plans saved in the data. The last row shows that an error brings the button back even
// if `hasMore` is false.
test.each<[string, Partial<AppState>, HistoryCoverage | null, Partial<PlansUiState>, string | undefined]>([
  ['На телефоне: 1 архивный день.', { isOnline: false }, coverage, {}, undefined],
  ['История загружается по 20 дней.', {}, null, {}, 'Загрузить историю'],
  ['История: загружено 2 из 5 дней.', {}, coverage, {}, 'Загрузить ещё 20 дней'],
  ['История: загружено 2 из 5 дней.', {}, coverage, { historyLoading: true }, 'Загрузка…'],
  ['История: загружено 2 из 5 дней.', {}, { ...coverage, hasMore: false }, {}, undefined],
  [
    'Нет связи. Сохранённые дни доступны; повторите загрузку.',
    {},
    { ...coverage, hasMore: false },
    { historyError: 'Нет связи.' },
    'Повторить загрузку истории',
  ],
])('the history footer shows "%s" and the matching button', (status, state, anna, plansUi, label) => {
  // Coverage is stored by athlete id. A null in the table becomes an empty record, which stands
  // for a history that was never requested.
  const data = { assignedPlanHistory: [plan], historyCoverage: anna ? { anna } : {} }
  const footer = renderResults(ATHLETE, data, state, plansUi).page.querySelector(
    '[data-athlete-history-footer]',
  )
  expect(footer?.textContent).toContain(status)
  // Without a button the optional chain gives undefined, so an undefined label in the table means
  // that there must be no button.
  expect(footer?.querySelector('button')?.textContent).toBe(label)
})
