// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { blockOf, planOf, sessionOf, stateOf } from '../../../../tests/records'
import { createMobileConnectionState } from '../../../lib/connection-status'
import { todayValue } from '../../../lib/dates'
import { type Markup, setMarkup } from '../../../lib/markup'
import { getCoverageKey } from '../../../lib/training/day-coverage'
import type { HistoryCoverage } from '../../../types/snapshot'
import type { AssignedPlan } from '../../../types/training'
import { createMobilePlansUiState } from '../plans-ui-state'
import { renderPlanSessions } from './plan-card.view'
import type { PlansScreenState } from './plan-history.view'
import { renderPlansScreen } from './plans.view'

// `shown` is the number of days the user has asked to see, and `says` lists the footer lines in
// order. With 40 of 45 shown, the button offers only the remaining 5. With `hasMore` it offers 20
// again although all 45 loaded days are visible, because the server has more. Offline the total is
// 46, as the day that exists only in local storage then counts too.
test.for([
  { shown: 20, says: ['Показано 20 из 45', 'Показать ещё 20'] },
  { shown: 40, says: ['Показано 40 из 45', 'Показать ещё 5'] },
  { shown: 60, says: ['Показано 45 из 45'] },
  { shown: 60, hasMore: true, says: ['Показано 45 из 45', 'Загружено 45 из 45 дней.', 'Показать ещё 20'] },
  { shown: 60, isOnline: false, hasMore: true, says: ['Показано 46 из 46', 'Доступны сохранённые'] },
  {
    shown: 60,
    historyError: 'Сервер недоступен.',
    says: ['Показано 45 из 45', 'Сервер недоступен. Сохранённые', 'Повторить загрузку'],
  },
])('the history footer shows $says', options => {
  const { shown, says, isOnline = true, hasMore = false, historyError = null } = options
  const plans = Array.from({ length: 46 }, (_, index) => pastPlan(index))
  // The last plan is only in local storage, not in the history of the server.
  const pages = [{ offset: 0, ids: plans.slice(0, 45).map(plan => plan.id) }]
  // The single loaded page ends at day 45, so the next one would start at offset 45. `complete` is
  // kept as the opposite of `hasMore`.
  const coverage = { loadedAt: '', totalCount: 45, nextOffset: 45, hasMore, complete: !hasMore, pages }
  const plansUi = { ...createMobilePlansUiState(), visibleHistoryCount: shown, historyError }
  plansUi.section = 'history'

  const page = renderElement(renderPlansScreen(coachState(plans, coverage, isOnline), 'athlete', plansUi))
  const foot = page.querySelector('[data-mobile-plan-history-footer]')
  const texts = [...(foot?.children ?? [])].map(line => line.textContent)
  // Compares the whole array, so a missing or additional line fails, while each line needs to
  // contain only the given part.
  expect(texts).toEqual(says.map(text => expect.stringContaining(text)))
})

test('a past day without tasks is shown neither as missed nor as not loaded', () => {
  const rest = pastPlan(0)
  const plansUi = { ...createMobilePlansUiState(), section: 'history' as const }
  plansUi.openedHistoryIds.add(rest.id)
  const page = renderElement(renderPlansScreen(coachState([rest]), 'athlete', plansUi))
  const read = (selector: string) => [...page.querySelectorAll(selector)].map(part => part.textContent)
  expect(read('.plan-history-status')).toEqual(['Прошедшее назначение'])
  expect(read('.plan-history-figures dd')).toEqual(['нет заданий', 'нет данных'])
})

// With pages of 20, the open day at index 20 is the 21st. It needs two pages, so 40 days are
// shown.
test('an open day stays visible if newer days move it to the second page', () => {
  const plans = Array.from({ length: 45 }, (_, index) => pastPlan(index))
  const plansUi = createMobilePlansUiState()
  plansUi.section = 'history'
  plansUi.openedHistoryIds.add(plans[20]?.id ?? '')

  const page = renderElement(renderPlansScreen(coachState(plans), 'athlete', plansUi))
  const days = [...page.querySelectorAll<HTMLDetailsElement>('[data-mobile-assigned-plan-history-day]')]
  expect([days.length, days.findIndex(day => day.open)]).toEqual([40, 20])
  // Index 20 is 31 December 2025, so the second page also brings in the heading of the earlier
  // month.
  expect([...page.querySelectorAll('h4')].map(({ textContent }) => textContent)).toContain('Декабрь 2025')
})

test('shows a warning with both names if a day has two plans', () => {
  const plans = ['Сбор', 'Неделя'].map(templateName => planOf({}, { id: templateName, templateName }))
  // `stateOf` is spread last so that its plans replace those of `coachState`. The notice covers
  // only the selected day, so the default day of `planOf` must equal `selectedDayDate`.
  const state = { ...coachState([]), ...stateOf({ assignedPlans: plans, athletes: ATHLETES }) }

  const page = renderElement(renderPlansScreen(state, 'athlete', createMobilePlansUiState()))
  expect(page.querySelector('[data-mobile-assigned-plan-conflict]')?.textContent).toContain(
    '2 назначения: Сбор / Неделя',
  )
  // Both plans keep their own remove button, since the coach decides which one goes.
  expect(page.querySelectorAll('[data-remove-assigned-plan]')).toHaveLength(2)
})

test('says that further days are not loaded if only the next days are in local storage', () => {
  const renderWithCoverage = (slice: string) => {
    // The slice is either one date or 'active'. Coverage of today alone leaves the day a week
    // ahead unloaded, which triggers the message.
    const trainingCoverage = { [getCoverageKey('athlete', 'plans', slice)]: new Date().toISOString() }
    const data = stateOf({ assignedPlans: [planOf({})], athletes: ATHLETES, trainingCoverage })
    const state = { ...coachState([], undefined, false), ...data }
    return renderElement(renderPlansScreen(state, 'athlete', createMobilePlansUiState())).textContent
  }
  expect(renderWithCoverage(todayValue())).toContain('Следующие дни: Не загружено на телефон')
  expect(renderWithCoverage('active')).not.toContain('Не загружено')
})

test('lists each session of a day once and in order, and removes the stored open session if it no longer exists', () => {
  const session = (id: string, orderIndex: number, statusRevision: number) =>
    sessionOf([blockOf(id)], { id, name: id, orderIndex, statusRevision })
  // 'обед' is in both lists and must appear once, as cancelled. It shares order 1 with 'день' and
  // comes before it here, so the expected order cannot come from the input order.
  const plan = planOf({
    sessions: [session('вечер', 2, 0), session('обед', 1, 1), session('день', 1, 0)],
    cancelledSessions: [{ ...session('обед', 1, 1), status: 'cancelled' }],
  })
  const plansUi = createMobilePlansUiState()
  // No session of the plan has this id, so rendering must drop the entry.
  plansUi.openedSessionByPlan.set(plan.id, 'утро')

  const page = renderElement(renderPlanSessions(coachState([]), plan, plansUi))
  const names = [...page.querySelectorAll('summary')].map(line =>
    line.textContent?.replace(/\s+/g, ' ').trim(),
  )
  // The leading numbers are positions in the list, not `orderIndex`: 'вечер' has order 2 but is
  // shown as 3.
  expect(names).toEqual(['1 день 1 блок', '2 обед Отменена · 1 блок', '3 вечер 1 блок'])
  expect(plansUi.openedSessionByPlan.size).toBe(0)
})

/**
 * Can be declared below the tests because their callbacks run only after the module has been
 * evaluated.
 */
const ATHLETES = [{ athleteId: 'athlete', fullName: 'Анна Ким' }]

function pastPlan(index: number): AssignedPlan {
  // A day below 1 rolls back into the previous month: index 0 gives 2026-01-20 and index 20 gives
  // 2025-12-31. UTC keeps the local time zone from shifting the date.
  const dayDate = new Date(Date.UTC(2026, 0, 20 - index)).toISOString().slice(0, 10)
  return planOf({ dayDate }, { id: `plan ${index}`, status: 'completed' })
}

/**
 * Without `coverage`, the `historyCoverage` override is left out entirely instead of being passed
 * as undefined.
 */
function coachState(
  assignedPlanHistory: AssignedPlan[],
  coverage?: HistoryCoverage,
  isOnline = true,
): PlansScreenState {
  const user = { id: 'coach', fullName: '', email: '', role: 'coach', athleteId: null } as const
  return {
    ...stateOf({
      assignedPlanHistory,
      athletes: ATHLETES,
      ...(coverage && { historyCoverage: { athlete: coverage } }),
    }),
    connection: createMobileConnectionState(true),
    isOnline,
    selectedAthleteId: 'athlete',
    selectedDayDate: '2026-03-11',
    session: { apiBaseUrl: '', sessionToken: null, user },
  }
}

function renderElement(markup: Markup): HTMLElement {
  const page = document.createElement('main')
  setMarkup(page, markup)
  return page
}
