/*
 * Sends the competition result form through the outbox. The form is read into a payload at once, a
 * payload without a competition ends in an error message, and anything else is submitted or
 * queued.
 */
import { readOptionalNumber, readString } from '../../../lib/forms'
import type { CompetitionResultPayload } from '../../../types/training'
import type { MobileApp } from '../../app/mobile-app'

export class CompetitionResultActions {
  constructor(private readonly app: MobileApp) {}

  async submitCompetitionResult(form: HTMLFormElement): Promise<void> {
    const { app } = this
    // The first tap has put an empty form in place of the filled one; a second must not send that.
    if (app.state.isBusy) return
    const payload = readCompetitionResult(form)
    if (!payload.competitionPlanId) {
      app.update({ error: 'Выберите старт' })
      return
    }
    // The API is taken before the submission starts, and the callback keeps using that one. It
    // passes on the idempotency key it receives, so that a repeated attempt can be recognized as
    // the same submission.
    const { api } = app.captureTrainingOwner()
    await app.outbox.submitOrQueue('competition-result', payload, async idempotencyKey => {
      await api.submitCompetitionResult(payload, idempotencyKey)
    })
  }
}

/**
 * The competition id is the one field checked before sending.
 */
function readCompetitionResult(form: HTMLFormElement): CompetitionResultPayload {
  return {
    competitionPlanId: readString(form, 'competitionPlanId'),
    finalPlace: readOptionalNumber(form, 'finalPlace'),
    matchesCount: readOptionalNumber(form, 'matchesCount'),
    weightAtWeighIn: readOptionalNumber(form, 'weightAtWeighIn'),
    weightAfter: readOptionalNumber(form, 'weightAfter'),
    performanceNotes: readString(form, 'performanceNotes'),
    coachNotes: readString(form, 'coachNotes'),
  }
}
