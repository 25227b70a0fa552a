/*
 * Renders the results screen to a detached element, without starting the whole application.
 * `setUpNoon` fixes the clock and language around each test, and `renderResults` then builds the
 * state from stored values, an empty snapshot and the test's own data.
 */
import { afterEach, beforeEach, vi } from 'vitest'
import { loadStoredState } from '../src/screens/app/stored-state'
import { type AppState, createAppState } from '../src/screens/common/state'
import { createMobilePlansUiState, type PlansUiState } from '../src/screens/training/plans-ui-state'
import { renderResultsScreen } from '../src/screens/training/results/results.view'
import { createEmptySnapshot } from '../src/storage/snapshot'
import type { MobileUser } from '../src/types/session'
import type { MobileDataSnapshot } from '../src/types/snapshot'
import { blockOf, exerciseOf, planOf, readDay } from './records'

/**
 * Equals the default `dayDate` of `planOf`, which puts `plan` on this day.
 */
export const TODAY = '2026-03-11'

/** A plan of today with one exercise. */
export const plan = planOf([blockOf('strength', { exercises: [exerciseOf('squat')] })], { athleteId: 'anna' })

/** Starts each test at noon of `TODAY`, in Russian. */
export function setUpNoon(): void {
  // Registers hooks, so it is called while tests are being collected, not inside a test.
  beforeEach(() => {
    // Without a zone the time is local, so the date is `TODAY` in any time zone.
    vi.useFakeTimers({ now: new Date(`${TODAY}T12:00`) })
    vi.spyOn(navigator, 'language', 'get').mockReturnValue('ru')
  })
  afterEach(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  })
}

/** Renders the results screen for this user. The training data of today counts as loaded. */
export function renderResults(
  user: MobileUser,
  data: Partial<MobileDataSnapshot>,
  state: Partial<AppState> = {},
  plansUi: Partial<PlansUiState> = {},
): { page: HTMLElement; text: string } {
  const session = { apiBaseUrl: '', sessionToken: null, user }
  const appState = createAppState({
    ...loadStoredState(),
    data: { ...createEmptySnapshot(), trainingCoverage: readDay(TODAY, 'anna'), ...data },
    session,
  })
  // Applied last, so a `data` or `session` in `state` replaces the one built above.
  Object.assign(appState, { isOnline: true, ...state })
  const page = document.createElement('div')
  page.innerHTML = String(
    renderResultsScreen(appState, 'anna', { ...createMobilePlansUiState(), ...plansUi }),
  )
  // Collapses line breaks and indentation of the markup into single spaces, so tests can compare
  // whole phrases.
  return { page, text: (page.textContent ?? '').replace(/\s+/g, ' ') }
}
