// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { blockOf, diaryEntryOf, resultOf, sessionOf, stateOf } from '../../../../tests/records'
import { ATHLETE, COACH, openSignedInApp, settle } from '../../../../tests/signed-in-app'
import {
  parseAthleteSessionDiary,
  serializeAthleteSessionDiary,
} from '../../../lib/diary/athlete-session-diary'
import { parseCoachDiaryResponse, serializeCoachDiaryResponse } from '../../../lib/diary/coach-diary-response'
import { html, setMarkup } from '../../../lib/markup'
import { getExecutionSessionStoredNote } from '../../../lib/training/report/session-notes'
import { loadQueue } from '../../../storage/local-store'

/**
 * A complete set of form fields, from which each test takes all or all but one. The block ids are
 * one string here, while a queued request holds them as an array. The stray spaces in `notes` are
 * deliberate: the tests below expect the message `Так держать`, trimmed and with single spaces.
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

// Each row blanks one field of the valid answer, so the expected error can come only from that
// field. The text is a space rather than an empty string, because a note of mere whitespace must
// be refused too.
it.each([
  ['a decision', { decision: '' }, 'Выберите решение тренера.'],
  ['the report that it answers', { sourceExecutionResultId: '' }, 'Не найден исходный отчёт спортсмена.'],
  ['an athlete', { athleteId: '' }, 'Выберите спортсмена и день плана.'],
  ['a text', { notes: ' ' }, 'Добавьте текст записи тренера.'],
  ['tasks', { assignedBlockIds: '' }, 'Выберите задания или переключите запись на весь день.'],
])('sends no response without %s', async (_missing, fields, error) => {
  const { app, server } = openSignedInApp(COACH)
  await app.coachDiary.submitCoachDiary(createForm({ ...ANSWER, ...fields }))
  expect(app.state.error).toBe(error)
  // The error alone would not prove that the submission had stopped, so this also checks that no
  // request went out.
  expect(server.seen('POST /coach/diary')).toEqual([])
})

it('keeps a response that the coach has begun while the last one was being sent', async () => {
  const sent = { sourceExecutionResultId: 'report', decision: 'no_change', message: 'Так держать' }
  const { app, server } = openSignedInApp(COACH, { coachDiaryResponseDraft: sent })
  const answer = server.hold('POST /coach/diary')
  // Not awaited yet, because the held answer keeps the submission pending while the draft is
  // replaced below.
  const sending = app.coachDiary.submitCoachDiary(createForm(ANSWER))
  await settle(server)
  const begun = { ...sent, sourceExecutionResultId: 'next' }
  app.setQuietly({ coachDiaryResponseDraft: begun })
  answer.release()
  await sending
  // `toBe` compares identity, so the test fails if the finished submission clears the new draft or
  // puts back the one for `report`.
  expect(app.state.coachDiaryResponseDraft).toBe(begun)
})

it('queues a response with its decision and its blocks if the server does not confirm it', async () => {
  const { app } = openSignedInApp(COACH)
  await app.coachDiary.submitCoachDiary(createForm(ANSWER))

  const [action] = loadQueue()
  // The single value `strength` must arrive as a one-element array, and the exercise list must be
  // present though the form has no such field.
  expect(action?.body).toMatchObject({
    scope: 'tasks',
    assignedBlockIds: ['strength'],
    assignedExerciseIds: [],
  })
  expect(parseCoachDiaryResponse(String(action?.body['notes']))).toMatchObject({
    sourceExecutionResultId: 'report',
    decision: 'no_change',
    message: 'Так держать',
  })
})

it('stores an acknowledgement in the answered report and still shows the newest diary of the session', async () => {
  const report = (blockId: string, comment: string, hour: number) =>
    resultOf(blockId, {
      notes: serializeAthleteSessionDiary({ comment }),
      updatedAt: `2026-03-11T${hour}:00:00.000Z`,
    })
  const response = { sourceExecutionResultId: 'result_of_run', decision: 'no_change', message: 'Так держать' }
  const entry = diaryEntryOf(serializeCoachDiaryResponse(response), ['run'], { id: 'answer' })
  // The response answers the 17:00 report, while the 18:00 report has the newest comment. The id
  // is set after the spread so that it matches `sourceExecutionResultId`.
  const reports = [{ ...report('run', 'Старое', 17), id: 'result_of_run' }, report('squat', 'Новое', 18)]
  const { data } = stateOf({ coachDiaryEntries: [entry], executionResults: reports })
  const { app } = openSignedInApp(ATHLETE, { data })
  await app.coachDiary.acknowledgeCoachDiaryResponse('answer')

  const session = sessionOf([blockOf('run'), blockOf('squat')])
  const diary = parseAthleteSessionDiary(getExecutionSessionStoredNote(app.state, 'plan', session))
  // The comment comes from `squat` and the acknowledgement from `run`, so the session's note has
  // to combine both reports.
  expect(diary).toMatchObject({ comment: 'Новое', acknowledgedCoachResponseIds: ['answer'] })
})

function createForm(fields: Record<string, string>): HTMLFormElement {
  const form = document.createElement('form')
  form.toggleAttribute('data-coach-inbox-response-form', true)
  const inputs = Object.entries(fields).map(([name, value]) => html`<input name="${name}" value="${value}">`)
  setMarkup(form, html`${inputs}`)
  return form
}
