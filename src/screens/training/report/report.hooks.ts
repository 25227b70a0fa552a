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
import { bindAthleteSessionDiaryControls } from './diary-editor.hooks'
import { takeBackTicks } from './session-ticks'

/** Everything that people write on the training screens: kept from the first key on, sent when they say so. */
export function bindReportHooks(app: MobileApp, root: HTMLElement): void {
  // Drafts come first: a control that is locked for a save would not get its own back.
  bindDailyWorkflowFormDrafts(root, app.state)
  if (hasPendingAssignedExerciseSave(app)) updateAssignedExercisePendingControls(app, root)
  bindAthleteSessionDiaryControls(root)
  onEach(root, 'data-diary-completion', 'click', button => takeBackError(app, button))
  onEach(root, 'data-discard-session-diary-draft', 'click', button => discardDiary(app, button))
  onEach(root, 'data-execution-save-session', 'click', button =>
    app.executionReports.submitExecutionDay(button),
  )
}

/** The athlete gives the answer that a refused report was missing. */
function takeBackError(app: MobileApp, button: HTMLElement): void {
  if (!app.state.error) return
  // Not every engine does it at a tap; with the focus on it the button is not drawn anew.
  button.focus({ preventScroll: true })
  keepInPlace(button, () => app.updateInBackground({ error: null }))
}

function discardDiary(app: MobileApp, button: HTMLElement): void {
  const diary = button.closest<HTMLElement>('[data-athlete-session-diary]')
  const session = button.closest<HTMLElement>('[data-execution-session]')
  blurActiveControl()
  if (!diary || !session || !clearAthleteSessionDiaryDraft(getDiaryElementDraftScope(diary))) return
  takeBackTicks(diary, session)
  app.render()
}
