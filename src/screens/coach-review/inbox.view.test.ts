// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { blockOf, diaryEntryOf, planOf, resultOf, sessionOf } from '../../../tests/records'
import { COACH, openSignedInApp } from '../../../tests/signed-in-app'
import { type CoachDiaryInboxSignal, getCoachDiaryInboxSignals } from '../../lib/coach-review/inbox'
import { serializeAthleteSessionDiary } from '../../lib/diary/athlete-session-diary'
import { serializeCoachDiaryResponse } from '../../lib/diary/coach-diary-response'
import { createEmptySnapshot } from '../../storage/snapshot'
import type { ReadinessEntry } from '../../types/readiness'
import { renderCoachInboxDecisionArea } from './inbox-decision.view'

const DAY = '2026-03-11'
const FORM = '[data-coach-inbox-response-form]'
/**
 * A missed session without a comment is enough for a report; tests that need other content replace
 * these notes.
 */
const NOTES = serializeAthleteSessionDiary({ completion: 'missed' })
/**
 * The hour goes into the timestamp without padding, so it must have two digits: 11 gives
 * `T11:00:00.000Z`, but 9 would give an invalid time.
 */
const reportOf = (blockId: string, hour: number) =>
  resultOf(blockId, { id: `report-${blockId}`, notes: NOTES, updatedAt: `${DAY}T${hour}:00:00.000Z` })

it('keeps an unsent response when the athlete reports another block of the session, and after a restart', () => {
  const { app } = openReport()
  const choice = app.root.querySelector<HTMLInputElement>(`${FORM} [value=stop_contact_work]`)
  // Choosing a decision first means that the draft has more than text when the new report arrives.
  choice?.click()
  const field = readField()
  field.value = 'Только руки'
  // Setting `value` from a script fires no event, so the input event is sent by hand. It bubbles,
  // so that listeners on the form or above it receive it too.
  field.dispatchEvent(new Event('input', { bubbles: true }))

  // This report is an hour later than the one for `run` and belongs to the same session, so it
  // joins the same signal and becomes its source report.
  app.changeData(data => ({ ...data, executionResults: [...data.executionResults, reportOf('squat', 12)] }))
  app.render()
  expect(readField().value).toBe('Только руки')
  // After a restart, the app state is empty and only the stored draft is left.
  app.update({ coachDiaryResponseDraft: null })
  expect(readField().value).toBe('Только руки')
  // The kept text must be sent with the newer report, even though it was begun for `report-run`.
  expect(new FormData(readField().form ?? undefined).get('sourceExecutionResultId')).toBe('report-squat')
})

it.each([
  ['', 'Новых ограничений не отмечено'],
  ['Болит шея, немеет рука', 'Болит шея, немеет рука'],
  [`Болит шея, немеет рука${' и ещё'.repeat(30)}`, 'Болит шея, немеет рука и ещё'],
])(
  'shows the beginning of the athlete’s comment in the list, or that there are no restrictions: %s',
  (comment, expectedText) => {
    const { app } = openReport()
    const notes = serializeAthleteSessionDiary({ completion: 'completed', comment })
    // Replaces the notes of the only report, so the list has a single row to check.
    app.changeData(data => ({ ...data, executionResults: [{ ...reportOf('run', 11), notes }] }))
    // Without an opened report, the screen shows the list.
    app.update({ coachDiaryInboxSignalId: null })
    const row = app.root.querySelector('[data-coach-inbox-signal]')?.textContent
    expect(row).toContain(expectedText)
    expect(row).toContain('Получен')
    // The long comment has 22 + 30 * 6 = 202 characters, so the row would exceed the limit if it
    // contained the whole comment.
    expect(row?.length).toBeLessThan(200)
  },
)

it('shows a dash beside a report for missing answers of the readiness entry', () => {
  // Score, sleep and pain are absent, not null, which the type doesn't allow; hence the cast
  // below. The general feeling is present to prove that a given answer is still shown.
  const entry = { athleteId: 'athlete', entryDate: DAY, explanation: [], generalFeeling: 3 }
  const { app } = openReport([entry as unknown as ReadinessEntry])
  // Runs of whitespace are collapsed first, so the pattern doesn't depend on the line breaks of
  // the template.
  expect(app.root.textContent?.replace(/\s+/g, ' ')).toMatch(
    /Индекс готовности - ?Сон - ?Самочувствие 3\/5 ?Боль -/,
  )
})

it('shows the responses of two coaches to one report', () => {
  const { app } = openReport()
  // Both answers name the same source report, so they must appear side by side and neither may
  // replace the other.
  const answer = (decision: string) =>
    serializeCoachDiaryResponse({ sourceExecutionResultId: 'report-run', decision, message: 'Так' })
  const coachDiaryEntries = [
    diaryEntryOf(answer('stop_contact_work'), ['run'], { id: 'first', coachName: 'Асель' }),
    diaryEntryOf(answer('no_change'), ['run'], { id: 'second', coachName: 'Мурад' }),
  ]
  app.changeData(data => ({ ...data, coachDiaryEntries }))
  app.render()
  // The pattern also fixes the order and ties each decision to its coach. The flag `s` lets the
  // dot match line breaks.
  expect(app.root.textContent).toMatch(/Остановить контактную работу.*Асель.*Без изменений.*Мурад/s)
  // An answered report without a draft needs no form.
  expect(app.root.querySelector(FORM)).toBeNull()

  // Without the optional list `answers`, the latest response is shown.
  const { answers: _, ...signal } = getCoachDiaryInboxSignals(app.state)[0] as CoachDiaryInboxSignal
  expect(renderCoachInboxDecisionArea(signal, false, null).toString()).toContain('Асель')
})

/**
 * Opens the inbox as a coach, with one report already open. The session has two blocks but only
 * `run` is reported, which leaves `squat` for a test to add. The signal id is built from the
 * session and not from the report, so it stays valid when further reports arrive.
 */
function openReport(readinessHistory: ReadinessEntry[] = []) {
  const session = sessionOf([blockOf('run'), blockOf('squat')])
  const data = {
    ...createEmptySnapshot(),
    assignedPlans: [planOf({ sessions: [session] })],
    executionResults: [reportOf('run', 11)],
    readinessHistory,
  }
  return openSignedInApp(COACH, {
    data,
    selectedScreen: 'inbox',
    selectedDayDate: DAY,
    coachDiaryInboxSignalId: `plan:${session.id}`,
  })
}

/**
 * Queries the document on each call, because a render may have replaced the field that an earlier
 * call returned.
 */
function readField(): HTMLTextAreaElement {
  return document.querySelector(`${FORM} [name=notes]`) as HTMLTextAreaElement
}
