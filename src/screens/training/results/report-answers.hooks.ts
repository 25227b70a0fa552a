import { readString } from '../../../lib/forms'
import { onEach, onSubmit } from '../../../lib/hooks'
import type { MobileApp } from '../../app/mobile-app'

/**
 * Binds the forms with which a coach corrects a report or responds to it, and the button with which an
 * athlete acknowledges a response.
 */
export function bindReportAnswerHooks(app: MobileApp, root: HTMLElement): void {
  onSubmit(root, 'data-coach-execution-correction-form', form =>
    app.corrections.submitCoachExecutionCorrection(form),
  )
  onSubmit(root, 'data-coach-diary-form', form => app.coachDiary.submitCoachDiary(form))
  onEach(root, 'data-coach-diary-form', 'kaldrin-draft-discarded', () => {
    app.setQuietly({ coachDiaryResponseDraft: null })
    app.render()
  })
  for (const event of ['input', 'change']) {
    onEach<HTMLFormElement>(root, 'data-coach-inbox-response-form', event, form =>
      updateResponseDraft(app, form),
    )
  }
  onEach(root, 'data-ack-coach-response', 'click', button => {
    const entryId = button.dataset['ackCoachResponse']
    if (entryId) app.coachDiary.acknowledgeCoachDiaryResponse(entryId)
  })
}

/** Copies an unsent response to the state, from which the inbox renders it. */
function updateResponseDraft(app: MobileApp, form: HTMLFormElement): void {
  app.setQuietly({
    coachDiaryResponseDraft: {
      sourceExecutionResultId: readString(form, 'sourceExecutionResultId'),
      decision: readString(form, 'decision'),
      message: readString(form, 'notes'),
    },
  })
}
