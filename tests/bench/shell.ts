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

/** The whole application on the page of the benchmark; each call draws its page in full. */
export function drawShell(
  selectedScreen: ScreenId,
  prepare?: (app: MobileApp) => void,
): (root: HTMLElement) => void {
  let app: MobileApp | null = null
  return root => {
    if (!app) {
      app = openShell(root, selectedScreen)
      prepare?.(app)
    }
    app.render()
  }
}

function openShell(root: HTMLElement, selectedScreen: ScreenId): MobileApp {
  const session = { apiBaseUrl: 'https://api.kaldrin.example/api/v1', sessionToken: null, user: COACH }
  // A page whose user is not the phone's starts anew.
  localStorage.setItem(SESSION_KEY, JSON.stringify(session))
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
