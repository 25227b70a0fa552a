// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { COACH, openSignedInApp, settle } from '../../../tests/signed-in-app'
import { parseCoachDiaryResponse } from '../../lib/coach-diary-response'
import { html, setMarkup } from '../../lib/markup'
import { loadQueue } from '../../storage/local-store'

/**
 * A complete answer, which the tests below vary. The extra spaces in `notes` are intentional: the
 * last test expects the message "Так держать" without them.
 */
const ANSWER = {
  athleteId: 'anna',
  assignedPlanId: 'plan',
  entryDate: '2026-03-11',
  scope: 'tasks',
  assignedBlockIds: 'strength',
  sourceExecutionResultId: 'report',
  decision: 'no_change',
  notes: '  Так  держать ',
}

// Each row blanks one field and leaves the others valid, so the error can come only from that
// field. The row for `notes` uses a space, because blank text must count as missing too.
it.each([
  ['a decision', { decision: '' }, 'Выберите решение тренера.'],
  ['the report that it answers', { sourceExecutionResultId: '' }, 'Не найден исходный отчёт спортсмена.'],
  ['an athlete', { athleteId: '' }, 'Выберите спортсмена и день плана.'],
  ['words', { notes: ' ' }, 'Добавьте текст записи тренера.'],
  ['tasks', { assignedBlockIds: '' }, 'Выберите задания или переключите запись на весь день.'],
])('sends no answer without %s', async (_missing, fields, error) => {
  const { app, server } = openSignedInApp(COACH)
  await app.coachDiary.submitCoachDiary(createForm({ ...ANSWER, ...fields }))
  expect(app.state.error).toBe(error)
  expect(server.seen('POST /coach/diary')).toEqual([])
})

it('keeps the answer that a coach has begun while the last one was on its way', async () => {
  const sent = { sourceExecutionResultId: 'report', decision: 'no_change', message: 'Так держать' }
  const { app, server } = openSignedInApp(COACH, { coachDiaryResponseDraft: sent })
  // Holds back the server's answer, so that the draft can change while the submission is still
  // waiting.
  const answer = server.hold('POST /coach/diary')
  const sending = app.coachDiary.submitCoachDiary(createForm(ANSWER))
  await settle(server)
  // Differs from the sent draft only in the report it answers, so equal text alone must not get it
  // cleared.
  const begun = { ...sent, sourceExecutionResultId: 'next' }
  app.setQuietly({ coachDiaryResponseDraft: begun })
  answer.release()
  await sending
  // `toBe` requires the same object, so a cleared or rebuilt draft would fail.
  expect(app.state.coachDiaryResponseDraft).toBe(begun)

  const [action] = loadQueue()
  // The form has one block id as plain text, "strength", but the queued body must contain a list.
  expect(action?.body).toMatchObject({
    scope: 'tasks',
    assignedBlockIds: ['strength'],
    assignedExerciseIds: [],
  })
  // The queued `notes` hold more than the message: the decision and the id of the answered report
  // are parsed back out of them.
  expect(parseCoachDiaryResponse(String(action?.body['notes']))).toMatchObject(sent)
})

function createForm(fields: Record<string, string>): HTMLFormElement {
  const form = document.createElement('form')
  form.toggleAttribute('data-coach-inbox-response-form', true)
  const inputs = Object.entries(fields).map(([name, value]) => html`<input name="${name}" value="${value}">`)
  setMarkup(form, html`${inputs}`)
  return form
}
