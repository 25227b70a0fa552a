import { getActiveAthleteId } from '../../lib/selection'
import type { MobileApp } from '../app/mobile-app'

export const MOBILE_PLAN_HISTORY_PAGE_SIZE = 20

export type PlansSection = 'current' | 'history'

/**
 * The state of the panel in which a coach cancels or restores a session. Stored while the panel is open or
 * contains a reason.
 */
export interface SessionActionState {
  /** The revision of the session's status when the coach opened the panel. */
  revision: string
  open: boolean
  reason: string
}

/**
 * The state of the plans screen for one athlete. Kept outside the DOM, because every full render replaces the
 * elements.
 */
export interface PlansUiState {
  section: PlansSection
  /** The number of past days to show. Never decreases. */
  visibleHistoryCount: number
  historyLoading: boolean
  historyError: string | null
  /** The offset of the history page that could not be loaded. The next request starts there. */
  historyRetryOffset: number | null
  openedHistoryIds: Set<string>
  /**
   * The ids of the past plans whose reports were requested. The reports show how far each day was completed.
   */
  requestedReportIds: Set<string>
  /**
   * The open session of each plan, by plan id. Null if the coach has closed it. If a plan is missing here,
   * its session with unsaved changes is opened.
   */
  openedSessionByPlan: Map<string, string | null>
  /**
   * The exercises whose editor was closed when the state was last captured. The editor of any other exercise
   * is rendered open if it has a draft.
   */
  closedExerciseIds: Set<string>
  /** By `JSON.stringify([planId, sessionId])`. */
  sessionActions: Map<string, SessionActionState>
  scrollTop: Record<PlansSection, number>
}

export function createMobilePlansUiState(): PlansUiState {
  return {
    section: 'current',
    visibleHistoryCount: MOBILE_PLAN_HISTORY_PAGE_SIZE,
    historyLoading: false,
    historyError: null,
    historyRetryOffset: null,
    openedHistoryIds: new Set(),
    requestedReportIds: new Set(),
    openedSessionByPlan: new Map(),
    closedExerciseIds: new Set(),
    sessionActions: new Map(),
    scrollTop: { current: 0, history: 0 },
  }
}

/** Stores a `PlansUiState` for each athlete. Deletes all of them when another user signs in. */
export class PlansUiStates {
  private owner = ''
  private readonly byAthlete = new Map<string, PlansUiState>()

  constructor(private readonly app: MobileApp) {}

  /** Returns the state for the active athlete. Creates it at the first call. */
  getPlansUi(): PlansUiState {
    this.resetForNewUser()
    const athleteId = getActiveAthleteId(this.app.state) ?? ''
    const existing = this.byAthlete.get(athleteId)
    if (existing) return existing
    const created = createMobilePlansUiState()
    this.byAthlete.set(athleteId, created)
    return created
  }

  /** True if the coach has entered a reason for cancelling a session, for any athlete, and not sent it. */
  hasUnsentReason(): boolean {
    this.resetForNewUser()
    const actions = [...this.byAthlete.values()].flatMap(({ sessionActions }) => [...sessionActions.values()])
    return actions.some(({ reason }) => reason.trim() !== '')
  }

  private resetForNewUser(): void {
    const { apiBaseUrl, user } = this.app.state.session
    const owner = [apiBaseUrl, user?.id, user?.role, this.app.sessionGeneration].join()
    if (owner === this.owner) return
    this.owner = owner
    this.byAthlete.clear()
    // Prevents the next render from storing the state of the visible elements, which belong to the previous
    // user.
    this.app.renderedPlansUi = null
  }
}
