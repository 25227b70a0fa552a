import { readString } from '../../lib/forms'
import { nutritionWeekKey } from '../../lib/nutrition/week'
import type { PlansUiState } from '../training/plans-ui-state'
import type { MobileApp } from './mobile-app'

/**
 * What is on the page, as one text for each part that a user can leave open or half filled. A part is put
 * back after a render only while its text is the same: what was open on one day is not open on the next.
 */
export interface RenderContexts {
  assignedEditor: string
  athleteDiary: string
  execution: string
  nutritionWeek: string
  /** Empty while somebody is signed in. */
  signIn: string
  utilityMenu: string
}

export const NOTHING_RENDERED: RenderContexts = {
  assignedEditor: '',
  athleteDiary: '',
  execution: '',
  nutritionWeek: '',
  signIn: '',
  utilityMenu: '',
}

export function readRenderContexts(app: MobileApp, plansUi: PlansUiState): RenderContexts {
  const { state, nutritionRecipeUi } = app
  const { apiBaseUrl, sessionToken, user } = state.session
  const owner = [apiBaseUrl, app.sessionGeneration, user?.id, user?.role]
  const choice = [state.selectedScreen, state.selectedAthleteId, state.selectedDayDate]
  const week = nutritionRecipeUi.week.workspace
  return {
    assignedEditor: JSON.stringify([...owner, ...choice, state.planDateFilter, plansUi.section]),
    athleteDiary: JSON.stringify([
      ...owner,
      sessionToken,
      ...choice,
      state.executionDateFilter,
      state.executionEditDate,
      state.executionOpenSessionKey,
      state.executionEditSessionKey,
    ]),
    execution: JSON.stringify([user?.id, ...choice, state.executionDateFilter, state.executionEditDate]),
    nutritionWeek: JSON.stringify([
      user?.id,
      nutritionRecipeUi.section,
      week && nutritionWeekKey(week),
      state.selectedDayDate,
    ]),
    signIn: user ? '' : JSON.stringify([app.sessionGeneration, app.busyGeneration, state.error]),
    utilityMenu: JSON.stringify([...owner, state.selectedScreen]),
  }
}

/** The expandable sections that stay as the user left them. */
interface PanelKind {
  selector: string
  context: keyof RenderContexts
  readKey: (panel: HTMLDetailsElement) => string | null
}

const PANEL_KINDS: readonly PanelKind[] = [
  {
    selector: 'details[data-exercise-editor]',
    context: 'assignedEditor',
    readKey: editor => editor.getAttribute('data-exercise-editor'),
  },
  {
    selector: 'details[data-mobile-assigned-plan-history-day]',
    context: 'assignedEditor',
    readKey: day => day.getAttribute('data-mobile-assigned-plan-history-day'),
  },
  {
    selector: 'details[data-nutrition-week-detail]',
    context: 'nutritionWeek',
    readKey: day => day.getAttribute('data-nutrition-week-detail'),
  },
  { selector: 'details.mobile-execution-row-details', context: 'execution', readKey: executionDetailsKey },
  {
    selector: 'form[data-coach-execution-correction-form]',
    context: 'execution',
    readKey: form => (form instanceof HTMLFormElement ? readString(form, 'executionResultId') : null),
  },
  {
    selector: 'details[data-session-status-action], details[data-cancelled-session]',
    context: 'execution',
    readKey: sessionStatusDetailsKey,
  },
  {
    selector: 'details[data-day-detail]',
    context: 'execution',
    readKey: detail => detail.getAttribute('data-day-detail'),
  },
  // A pass over the queue draws the page again while the user reads in the list of what waits.
  { selector: 'details.queue-panel', context: 'utilityMenu', readKey: () => 'queue' },
  {
    selector: 'details[data-queued-record]',
    context: 'utilityMenu',
    readKey: record => record.getAttribute('data-queued-record'),
  },
]

interface PanelMemory {
  isOpen: boolean
  /** The typed reason of a cancellation. */
  reason: string
}

export type PageMemory = Map<PanelKind, Map<string, PanelMemory>>

/** Looks at the page before it is drawn anew. */
export function rememberPanels(root: HTMLElement, shown: RenderContexts, next: RenderContexts): PageMemory {
  const memory: PageMemory = new Map()
  for (const kind of PANEL_KINDS) {
    if (shown[kind.context] !== next[kind.context]) continue
    const panels = new Map<string, PanelMemory>()
    for (const panel of root.querySelectorAll<HTMLDetailsElement>(kind.selector)) {
      const key = kind.readKey(panel)
      if (key !== null) panels.set(key, { isOpen: panel.open, reason: findReason(panel)?.value ?? '' })
    }
    if (panels.size > 0) memory.set(kind, panels)
  }
  return memory
}

export function restorePanels(root: HTMLElement, memory: PageMemory): void {
  for (const [kind, panels] of memory) {
    for (const panel of root.querySelectorAll<HTMLDetailsElement>(kind.selector)) {
      const known = panels.get(kind.readKey(panel) ?? '')
      if (!known) continue
      panel.open = known.isOpen
      const reason = findReason(panel)
      if (reason) reason.value = known.reason
    }
  }
}

function executionDetailsKey(details: HTMLElement): string | null {
  const form = details.closest<HTMLFormElement>(
    'form[data-execution-form], form[data-execution-session-form]',
  )
  if (!form) return null
  const exercise = details.closest<HTMLElement>('[data-execution-exercise]')
  return JSON.stringify([
    readString(form, 'assignedPlanId'),
    readString(form, 'assignedBlockId') || readString(form, 'assignedBlockIds'),
    exercise?.dataset['exerciseId'] ?? 'block',
  ])
}

/** A session id is unique within one plan day only, so the plan belongs to the key. */
function sessionStatusDetailsKey(details: HTMLElement): string {
  const { sessionStatusAction, cancelledSession, sessionStatusRevision } = details.dataset
  return JSON.stringify([
    readPlanId(details),
    sessionStatusAction ?? `cancelled:${cancelledSession}`,
    sessionStatusRevision ?? '0',
  ])
}

function readPlanId(details: HTMLElement): string {
  const card = details.closest<HTMLElement>('[data-assigned-plan-id]')
  const field = details.querySelector<HTMLInputElement>('input[type="hidden"][name="assignedPlanId"]')
  return card?.dataset['assignedPlanId'] ?? field?.value ?? ''
}

/** Only of the panel itself: a day of the history holds the panels of several sessions. */
function findReason(panel: HTMLDetailsElement): HTMLTextAreaElement | null {
  return panel.matches('[data-session-status-action]') ? panel.querySelector('textarea[name="reason"]') : null
}
