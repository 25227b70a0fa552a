// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, test } from 'vitest'
import { blockOf, planOf, resultOf, sessionOf, stateOf } from '../../../../tests/records'
import { ATHLETE } from '../../../../tests/signed-in-app'
import {
  type AthleteSessionDiaryInput,
  parseAthleteSessionDiary,
  serializeAthleteSessionDiary,
} from '../../../lib/diary/athlete-session-diary'
import { html, setMarkup } from '../../../lib/markup'
import { createReportPayloads } from '../../../lib/training/report/report-payloads'
import { loadFormDraft, saveFormDraft } from '../../../storage/form-drafts'
import type { ExecutionResult } from '../../../types/training'
import { getSessionDiaryDraftScope } from '../workflow-drafts'
import { bindAthleteSessionDiaryControls } from './diary-editor.hooks'
import { renderAthleteSessionDiaryEditor } from './diary-editor.view'
import { readAthleteSessionDiaryFromElement } from './diary-reading'
import { reportSessionValidity } from './report-validity'
import { readSessionCard } from './session-card-reading'

const session = sessionOf([blockOf('warm-up'), blockOf('squat')], { id: 'morning', statusRevision: 3 })
const plan = planOf({ sessions: [session] }, { athleteId: 'anna' })
const signedIn = { apiBaseUrl: 'https://server', sessionToken: null, user: ATHLETE }
const scope = getSessionDiaryDraftScope({ session: signedIn }, plan, session.id)
const olderKey = 'kaldrin.mobile.athleteSessionDiaryDraft.user-anna.plan.morning'

beforeEach(() => localStorage.clear())

/** Draws the session card as the page does after every change of the state. */
function draw(executionResults: ExecutionResult[] = [], isLocked = false): void {
  const state = { ...stateOf({ executionResults }), queue: [], session: signedIn }
  setMarkup(
    document.body,
    html`<div data-execution-session>
      <form data-execution-form>
        <input type="hidden" name="assignedPlanId" value="plan">
        <input type="hidden" name="assignedBlockId" value="squat">
        <input type="checkbox" name="exerciseCompleted:squat" checked>
        <input type="checkbox" name="completed">
        <details class="mobile-execution-row-details"></details>
      </form>
      ${renderAthleteSessionDiaryEditor(state, plan, session, isLocked)}
    </div>`,
  )
  bindAthleteSessionDiaryControls(document)
}

function drawReport(diary: AthleteSessionDiaryInput): void {
  draw([resultOf('squat', { notes: serializeAthleteSessionDiary(diary) })])
}

const find = <Found extends HTMLElement = HTMLElement>(selector: string) =>
  document.querySelector(selector) as Found
const press = (value: string) =>
  find(
    `button:is([data-diary-completion="${value}"], [data-diary-success="${value}"], [data-diary-blocker="${value}"])`,
  ).click()
const pressed = () =>
  [...document.querySelectorAll('[aria-pressed="true"]')].map(button => button.textContent)
const ticks = () =>
  [...document.querySelectorAll<HTMLInputElement>('form [type="checkbox"]')].map(({ checked }) => checked)
const read = () => readAthleteSessionDiaryFromElement(find('[data-execution-session]'))
const status = () => find('[data-diary-draft-status]').textContent

function fill(selector: string, value: string): void {
  const field = find<HTMLInputElement>(selector)
  field.value = value
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

it('begins with no answer but "nothing got in the way"', () => {
  draw()
  expect(pressed()).toEqual(['Ничего'])
  expect(status()).toBe('не заполнено')
  expect(find('[data-diary-restriction-panel]').hidden).toBe(true)
  expect(read()).toMatchObject({ completion: 'partial', actualRpe: null, scheduleChanged: null })
})

test.each([
  ['completed', [true, true], false],
  ['modified', [true, true], true],
  ['partial', [true, false], false],
  ['missed', [false, false], false],
])('%s is said of the blocks as well', (completion, boxes, isOpen) => {
  draw()
  press(completion)
  expect(ticks()).toEqual(boxes)
  expect(find<HTMLDetailsElement>('form details').open).toBe(isOpen)
  expect(read()?.completion).toBe(completion)
})

test.each<[string, string[], boolean[]]>([
  ['what was ticked by hand, after a slip', ['completed'], [true, false]],
  ['what was ticked by hand, after two', ['completed', 'missed'], [true, false]],
  ['the rest of what the athlete has unticked since', ['completed', 'untick'], [false, true]],
])('a session done in part keeps %s', (_, actions, boxes) => {
  draw()
  for (const action of actions) {
    if (action === 'untick') find('[name="exerciseCompleted:squat"]').click()
    else press(action)
  }
  press('partial')
  expect(ticks()).toEqual(boxes)
})

test.each([
  ['completed', ['exerciseCompleted:squat'], 'partial'],
  ['completed', ['exerciseCompleted:squat', 'exerciseCompleted:squat'], 'completed'],
  ['missed', ['completed'], 'partial'],
  ['modified', ['completed'], 'modified'],
])('%s is said, then %j pressed by hand: the session was %s', (answer, boxes, completion) => {
  draw()
  press(answer)
  for (const name of boxes) find(`[name="${name}"]`).click()
  expect(read()?.completion).toBe(completion)
  expect(loadFormDraft(scope)?.['completionChosen']).toBe(answer === 'modified')
})

it('lets "nothing" stand alone among what got in the way', () => {
  draw()
  press('fatigue')
  press('pain_or_restriction')
  expect(pressed()).toEqual(['Усталость', 'Боль или ограничение'])
  expect(find('[data-diary-restriction-panel]').hidden).toBe(false)
  press('none')
  expect(pressed()).toEqual(['Ничего'])
  press('fatigue')
  press('fatigue')
  expect(pressed()).toEqual(['Ничего'])
  expect(read()?.restriction).toBeNull()
})

it('answers nothing about a pain that the athlete has not said', () => {
  const choose = (field: string, value: string) => fill(`[data-diary-select=${field}]`, value)
  const isReady = () => reportSessionValidity(find('[data-execution-session]'))
  const focused = () => (document.activeElement as HTMLElement).dataset['diarySelect']
  draw()
  expect(isReady()).toBe(true)
  press('pain_or_restriction')
  expect([isReady(), focused()]).toEqual([false, 'body-area'])
  choose('body-area', 'other')
  draw()
  expect([isReady(), focused()]).toEqual([false, 'change'])
  choose('change', 'unchanged')
  choose('impact', 'stopped_session')
  draw()
  expect(isReady()).toBe(true)
  expect(read()?.restriction).toMatchObject({
    bodyArea: 'other',
    change: 'unchanged',
    impact: 'stopped_session',
  })
})

it('leaves what an older draft says of a pain', () => {
  const diary = serializeAthleteSessionDiary({ blockers: ['pain_or_restriction'] })
  saveFormDraft(scope, { diary, completionChosen: true })
  draw()
  expect(reportSessionValidity(find('[data-execution-session]'))).toBe(true)
  expect(find<HTMLSelectElement>('[data-diary-select=body-area]').value).toBe('other')
})

it('counts an effort only while the athlete says so', () => {
  drawReport({ actualRpe: 1 })
  expect(find('[data-diary-rpe-description]').textContent).toBe('Легко, ниже плановой нагрузки.')
  find('[data-diary-rpe-enabled]').click()
  expect([find('[data-diary-rpe-value]').textContent, read()?.actualRpe]).toEqual(['—', null])
  find('[data-diary-rpe-enabled]').click()
  expect([find('[data-diary-rpe-value]').textContent, read()?.actualRpe]).toEqual(['1 / 10', 1])
})

it('keeps a reported start as it was written until it is changed', () => {
  const actualStartedAt = '2026-03-11T10:05:00.250+05:00'
  drawReport({ actualStartedAt })
  expect(read()?.actualStartedAt).toBe(actualStartedAt)
  fill('[data-diary-start]', '2026-03-11T06:00')
  expect(read()?.actualStartedAt).toBe(new Date('2026-03-11T06:00').toISOString())
})

describe('an unsent diary', () => {
  it('comes back as it was left, with the state of the session that it was begun for', () => {
    draw()
    press('coach_task')
    fill('[data-execution-session-notes]', 'Тяжело,\n но сделал')
    expect(status()).toBe('Черновик на телефоне')

    session.statusRevision = 4
    draw()
    session.statusRevision = 3
    expect(pressed()).toEqual(['Задание тренера', 'Ничего'])
    expect(read()?.comment).toBe('Тяжело, но сделал')
    expect(find('[data-athlete-session-diary]').dataset['diarySessionStatusRevision']).toBe('3')
  })

  it('does not take back what the athlete has acknowledged since', () => {
    draw()
    press('missed')
    const report = resultOf('squat', {
      notes: serializeAthleteSessionDiary({ acknowledgedCoachResponseIds: ['answer'] }),
    })
    const [payload] = createReportPayloads(
      stateOf({ executionResults: [report] }),
      readSessionCard(find('[data-execution-session]')),
    )
    const sent = parseAthleteSessionDiary(payload?.notes)
    expect(sent).toMatchObject({ completion: 'missed', acknowledgedCoachResponseIds: ['answer'] })
  })

  it('is not shown in a locked diary, which saves nothing either', () => {
    draw()
    press('missed')
    draw([], true)
    expect(pressed()).toEqual(['Ничего'])
    press('completed')
    expect(loadFormDraft(scope)?.['diary']).toContain('"missed"')
  })

  it('moves in from its older place', () => {
    localStorage.setItem(olderKey, serializeAthleteSessionDiary({ completion: 'modified' }))
    draw()
    expect(pressed()).toEqual(['С изменениями', 'Ничего'])
    expect(find('[data-athlete-session-diary]').dataset['diarySessionStatusRevision']).toBe('')
    expect(localStorage.getItem(olderKey)).toBeNull()
    expect(loadFormDraft(scope)).not.toBeNull()
  })
})
