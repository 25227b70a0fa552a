import { blurActiveControl } from '../../../lib/forms'
import { onEach } from '../../../lib/hooks'
import { clearAthleteSessionDiaryDraft } from '../../../storage/session-diary-drafts'
import type { MobileApp } from '../../app/mobile-app'
import {
  hasPendingAssignedExerciseSave,
  updateAssignedExercisePendingControls,
} from '../assigned-exercise-edit'
import { keepInPlace } from '../keep-in-place'
import { bindDailyWorkflowFormDrafts, getDiaryElementDraftScope } from '../workflow-drafts'
import { undoCompletionOfCheckboxes } from './completion-checkboxes'
import { bindAthleteSessionDiaryControls } from './diary-editor.hooks'

/**
 * Restores the drafts of the forms on the training screens, and binds the event handlers that store these
 * drafts and send an athlete's report.
 */
export function bindReportHooks(app: MobileApp, root: HTMLElement): void {
  // Restores drafts before controls are disabled, because the values of disabled controls are not restored.
  bindDailyWorkflowFormDrafts(root, app.state)
  if (hasPendingAssignedExerciseSave(app)) updateAssignedExercisePendingControls(app, root)
  bindAthleteSessionDiaryControls(root)
  onEach(root, 'data-diary-completion', 'click', button => clearError(app, button))
  onEach(root, 'data-discard-session-diary-draft', 'click', button => discardDiaryDraft(app, button))
  onEach(root, 'data-execution-save-session', 'click', button =>
    app.executionReports.submitExecutionDay(button),
  )
}

/** Removes the error message as soon as the athlete answers the first question of the diary. */
function clearError(app: MobileApp, button: HTMLElement): void {
  if (!app.state.error) return
  // Focuses the button, so that `updateInBackground` changes only the status lines and doesn't render the
  // screen. Some browsers don't focus a button after a tap.
  button.focus({ preventScroll: true })
  keepInPlace(button, () => app.updateInBackground({ error: null }))
}

function discardDiaryDraft(app: MobileApp, button: HTMLElement): void {
  const diary = button.closest<HTMLElement>('[data-athlete-session-diary]')
  const session = button.closest<HTMLElement>('[data-execution-session]')
  blurActiveControl()
  if (!diary || !session || !clearAthleteSessionDiaryDraft(getDiaryElementDraftScope(diary))) return
  undoCompletionOfCheckboxes(diary, session)
  app.render()
}
