import { getActiveAthleteId } from '../../lib/selection'
import type { MobileApp } from '../app/mobile-app'

export const MOBILE_PLAN_HISTORY_PAGE_SIZE = 20

export type PlansSection = 'current' | 'history'

/** A cancel or restore panel that stood open or held a typed reason. */
export interface SessionActionMemory {
  revision: string
  open: boolean
  reason: string
}

/** How a user left the plans of one athlete: every full render draws the page anew. */
export interface PlansUiState {
  section: PlansSection
  /** Grows with each page and never shrinks. */
  visibleHistoryCount: number
  historyLoading: boolean
  historyError: string | null
  /** The offset of the page whose read failed; the next read asks for it again. */
  historyRetryOffset: number | null
  openedHistoryIds: Set<string>
  /** The past plans whose reports were asked for to tell how their days went. */
  askedReportIds: Set<string>
  /** Plan id to session id: one open session a plan, or null once the coach has left all of them closed. */
  openedSessionByPlan: Map<string, string | null>
  /** The exercises whose editor was last seen closed. */
  closedExerciseIds: Set<string>
  /** By the JSON text of [plan id, session id]. */
  sessionActions: Map<string, SessionActionMemory>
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
    askedReportIds: new Set(),
    openedSessionByPlan: new Map(),
    closedExerciseIds: new Set(),
    sessionActions: new Map(),
    scrollTop: { current: 0, history: 0 },
  }
}

/** One view state for each athlete, for as long as the same person is signed in. */
export class PlansUiMemory {
  private owner = ''
  private readonly byAthlete = new Map<string, PlansUiState>()

  constructor(private readonly app: MobileApp) {}

  getPlansUi(): PlansUiState {
    this.forgetFormerOwner()
    const athleteId = getActiveAthleteId(this.app.state) ?? ''
    const known = this.byAthlete.get(athleteId)
    if (known) return known
    const fresh = createMobilePlansUiState()
    this.byAthlete.set(athleteId, fresh)
    return fresh
  }

  hasTypedReason(): boolean {
    this.forgetFormerOwner()
    const actions = [...this.byAthlete.values()].flatMap(({ sessionActions }) => [...sessionActions.values()])
    return actions.some(({ reason }) => reason.trim() !== '')
  }

  private forgetFormerOwner(): void {
    const { apiBaseUrl, user } = this.app.state.session
    const owner = [apiBaseUrl, user?.id, user?.role, this.app.sessionGeneration].join()
    if (owner === this.owner) return
    this.owner = owner
    this.byAthlete.clear()
    // What is still on the page belongs to the former owner and must not be taken into a new view.
    this.app.renderedPlansUi = null
  }
}
