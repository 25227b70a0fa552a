import { readString } from '../../../lib/forms'
import { onEach, onSubmit } from '../../../lib/hooks'
import type { MobileApp } from '../../app/mobile-app'

/** What follows a report: the coach corrects it or answers, and the athlete reads the answer. */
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
      keepResponseDraft(app, form),
    )
  }
  onEach(root, 'data-ack-coach-response', 'click', button => {
    const entryId = button.dataset['ackCoachResponse']
    if (entryId) app.coachDiary.acknowledgeCoachDiaryResponse(entryId)
  })
}

/** The inbox draws an unsent answer from the state, so that it outlives the next render. */
function keepResponseDraft(app: MobileApp, form: HTMLFormElement): void {
  app.setQuietly({
    coachDiaryResponseDraft: {
      sourceExecutionResultId: readString(form, 'sourceExecutionResultId'),
      decision: readString(form, 'decision'),
      message: readString(form, 'notes'),
    },
  })
}
