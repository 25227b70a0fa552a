/*
 * Takes the coach's competition result from the form to the server or the queue. The input is read
 * and checked first, then merged with the parts of results that are still queued, and the outbox
 * gets the merged payload together with the function that sends it. Messages to the coach go
 * through the app's state.
 */
import { readOptionalNumber, readString } from '../../../lib/forms'
import { getFilledFields } from '../../../lib/training/competitions/result-parts'
import { createDraftCleanup } from '../../../storage/form-draft-binding'
import { loadQueue } from '../../../storage/local-store'
import { withPendingResultParts } from '../../../sync/pending-result-parts'
import type { CompetitionResultPayload } from '../../../types/training'
import type { MobileApp } from '../../app/mobile-app'

export class CompetitionResultActions {
  constructor(private readonly app: MobileApp) {}

  async submitCompetitionResult(form: HTMLFormElement): Promise<void> {
    const { app } = this
    // Ignores a press while another action is running, before the form is read.
    if (app.state.isBusy) return
    const entered = readCompetitionResult(form)
    if (!entered.competitionPlanId) {
      app.update({ error: 'Выберите старт' })
      return
    }
    if (isEmptyResult(entered)) {
      app.update({ error: 'Укажите место, схватки, вес или заметку.', message: null })
      return
    }
    const clearDraft = createDraftCleanup(form)
    const { api, ownerId = null } = app.captureSignedInUser()
    // The merged payload is used both for sending and for the outbox, so the two can't differ.
    const payload = withPendingResultParts(loadQueue(), entered, ownerId)
    const submit = async (idempotencyKey: string) => {
      await api.submitCompetitionResult(payload, idempotencyKey)
    }
    await app.outbox.submitOrQueue('competition-result', payload, submit, { clearDraft })
  }
}

/**
 * True if the coach has entered nothing. The form is emptied after each save, and a second press of the
 * button must not save it again.
 */
function isEmptyResult({ competitionPlanId, ...result }: CompetitionResultPayload): boolean {
  // The plan id is left out of the check, because the select fills it even if the coach has typed
  // nothing.
  return Object.keys(getFilledFields(result)).length === 0
}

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
