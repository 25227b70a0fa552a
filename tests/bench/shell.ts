/*
 * Provides the app that the screen benchmarks render, with a signed-in coach and an empty snapshot
 * as the starting point. The returned function creates the app when it is first called, lets the
 * caller change the state, and from then on only renders. The app is therefore reused between
 * measurements, and its state is not reset.
 */
import { createDefaultHealthSyncReliabilityState } from '../../src/integrations/health-sync-reliability-store'
import { createMobileConnectionState } from '../../src/lib/connection-status'
import { MobileApp } from '../../src/screens/app/mobile-app'
import { createAppState, type ScreenId } from '../../src/screens/common/state'
import { SESSION_KEY } from '../../src/storage/signed-in-user'
import { createEmptySnapshot } from '../../src/storage/snapshot'
import { createPendingAction } from '../../src/sync/pending-action'
import type { MobileUser } from '../../src/types/session'

const COACH: MobileUser = {
  id: 'coach',
  fullName: 'Асель Нурланова',
  email: 'asel@kaldrin.example',
  role: 'coach',
  athleteId: null,
}

/**
 * Returns a function that renders the complete app. The first call also starts the app, signs in a coach and
 * calls `prepare`, which can change the state.
 */
export function createAppRenderer(
  selectedScreen: ScreenId,
  prepare?: (app: MobileApp) => void,
): (root: HTMLElement) => void {
  // Belongs to one renderer, so two screens in the benchmark never share an app or its state.
  let app: MobileApp | null = null
  return root => {
    if (!app) {
      app = startApp(root, selectedScreen)
      prepare?.(app)
    }
    // Also runs right after `prepare`, so the first render already shows the prepared state.
    app.render()
  }
}

function startApp(root: HTMLElement, selectedScreen: ScreenId): MobileApp {
  // The same session goes into local storage and into the state, which keeps the two users equal.
  const session = { apiBaseUrl: 'https://api.kaldrin.example/api/v1', sessionToken: null, user: COACH }
  // The app reloads the page if local storage contains another user than the state.
  localStorage.setItem(SESSION_KEY, JSON.stringify(session))
  // The values are fixed or empty, apart from three pending actions of the coach in the queue.
  // Benchmarks that need more data replace parts of this state in `prepare`.
  const state = createAppState({
    aiReviewByDay: {},
    coachReadinessChartMetrics: ['readiness'],
    coachReadinessChartPeriod: 30,
    connection: createMobileConnectionState(true),
    data: { ...createEmptySnapshot(), savedAt: '2026-03-11T08:00:00Z' },
    healthDataConsent: {
      version: '1',
      status: 'not_requested',
      grantedAt: null,
      declinedAt: null,
      revokedAt: null,
      rawExternalAiAllowed: false,
      purposes: [],
    },
    healthSyncReliability: createDefaultHealthSyncReliabilityState(),
    nutritionDrafts: {},
    nutritionInvitationAcceptanceDraft: null,
    queue: Array.from({ length: 3 }, () =>
      createPendingAction('coach-diary', { notes: 'Больше работы в стойке' }, COACH.id, COACH.role),
    ),
    selectedAthleteId: null,
    selectedScreen,
    session,
  })
  state.message = 'Сохранено на сервере'
  return new MobileApp(root, state)
}
