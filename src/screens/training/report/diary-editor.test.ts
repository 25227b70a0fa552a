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
import { validateSessionCard } from './report-validity'
import { readSessionCard } from './session-card-reading'

/**
 * All tests share this object. A test that changes the revision has to set it back to 3.
 */
const session = sessionOf([blockOf('warm-up'), blockOf('squat')], { id: 'morning', statusRevision: 3 })
const plan = planOf({ sessions: [session] }, { athleteId: 'anna' })
const signedIn = { apiBaseUrl: 'https://server', sessionToken: null, user: ATHLETE }
const scope = getSessionDiaryDraftScope({ session: signedIn }, plan, session.id)
/**
 * The key ends with the ids of the plan and the session, so it has to match the objects above.
 */
const olderKey = 'kaldrin.mobile.athleteSessionDiaryDraft.user-anna.plan.morning'

// Drafts survive a new render, and several tests rely on that. Without this line they would also
// survive into the next test.
beforeEach(() => localStorage.clear())

/** Renders the diary and the form of one block, like the session card after every change of the state. */
function render(executionResults: ExecutionResult[] = [], isLocked = false): void {
  const state = { ...stateOf({ executionResults }), queue: [], session: signedIn }
  // The form is a small stand-alone copy with one checked and one unchecked checkbox, so that the
  // athlete's own checks, [true, false], differ from what "completed" and "missed" set. Each
  // render returns the checkboxes to this state, while the diary is restored from its draft. The
  // hidden block id is needed because it identifies the checkbox named "completed".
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
  // The listeners are attached to the elements themselves, so they have to be bound again after
  // each render.
  bindAthleteSessionDiaryControls(document)
}

function renderReport(diary: AthleteSessionDiaryInput): void {
  render([resultOf('squat', { notes: serializeAthleteSessionDiary(diary) })])
}

/**
 * The cast hides a possible null: if nothing matches, the test fails as soon as it uses the
 * element.
 */
const find = <Found extends HTMLElement = HTMLElement>(selector: string) =>
  document.querySelector(selector) as Found
/**
 * Looks for the value in all three questions, so a value must not occur in more than one of them.
 */
const press = (value: string) =>
  find(
    `button:is([data-diary-completion="${value}"], [data-diary-success="${value}"], [data-diary-blocker="${value}"])`,
  ).click()
const getPressedTexts = () =>
  [...document.querySelectorAll('[aria-pressed="true"]')].map(button => button.textContent)
/**
 * Selects only checkboxes inside a form, which leaves out the one that enables the RPE.
 */
const getCheckboxValues = () =>
  [...document.querySelectorAll<HTMLInputElement>('form [type="checkbox"]')].map(({ checked }) => checked)
const read = () => readAthleteSessionDiaryFromElement(find('[data-execution-session]'))
const status = () => find('[data-diary-draft-status]').textContent

/**
 * Setting a value in code fires no event. The event has to bubble, because the diary listens on
 * its root element and not on each field.
 */
function fill(selector: string, value: string): void {
  const field = find<HTMLInputElement>(selector)
  field.value = value
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

it('shows a new diary without answers, except "Ничего" (nothing) for what got in the way', () => {
  render()
  expect(getPressedTexts()).toEqual(['Ничего'])
  expect(status()).toBe('не заполнено')
  expect(find('[data-diary-restriction-panel]').hidden).toBe(true)
  // No completion is pressed yet. "partial" follows from the checkboxes, of which one of two is
  // checked.
  expect(read()).toMatchObject({ completion: 'partial', actualRpe: null, scheduleChanged: null })
})

// Every case starts with the checkboxes [true, false]. "partial" therefore leaves them as they
// are, and only "modified" opens the section.
test.each([
  ['completed', [true, true], false],
  ['modified', [true, true], true],
  ['partial', [true, false], false],
  ['missed', [false, false], false],
])(
  'the answer "%s" sets the checkboxes to %j, and opens the actual values: %s',
  (completion, checkboxes, isOpen) => {
    render()
    press(completion)
    expect(getCheckboxValues()).toEqual(checkboxes)
    expect(find<HTMLDetailsElement>('form details').open).toBe(isOpen)
    expect(read()?.completion).toBe(completion)
  },
)

// In the second case, "missed" is pressed while both checkboxes still match "completed", so the
// stored checks are not overwritten. In the third case, unchecking "squat" contradicts "completed"
// and clears the answer. The next press then stores the current checks, [false, true], as the
// athlete's own.
test.each<[string, string[], boolean[]]>([
  ['the own checks of the athlete after another answer', ['completed'], [true, false]],
  ['the own checks of the athlete after two other answers', ['completed', 'missed'], [true, false]],
  [
    'the changed checks if the athlete has unchecked an exercise after another answer',
    ['completed', 'uncheck'],
    [false, true],
  ],
])('the answer "partial" restores %s', (_, actions, checkboxes) => {
  render()
  for (const action of actions) {
    if (action === 'uncheck') find('[name="exerciseCompleted:squat"]').click()
    else press(action)
  }
  press('partial')
  expect(getCheckboxValues()).toEqual(checkboxes)
})

// A click that contradicts the answer clears it, and the completion then follows from the
// checkboxes. After "completed", a second click checks everything again, which gives "completed"
// without a pressed button. After "modified", the second click has to press the button again,
// because the checkboxes alone would give "completed".
test.each([
  ['completed', ['exerciseCompleted:squat'], 'partial'],
  ['completed', ['exerciseCompleted:squat', 'exerciseCompleted:squat'], 'completed'],
  ['missed', ['completed'], 'partial'],
  ['modified', ['completed'], 'partial'],
  ['modified', ['completed', 'completed'], 'modified'],
])(
  'answer "%s", then a click on the checkboxes %j: the completion is "%s"',
  (answer, checkboxes, completion) => {
    render()
    press(answer)
    for (const name of checkboxes) find(`[name="${name}"]`).click()
    expect(read()?.completion).toBe(completion)
    // The draft must tell a chosen answer from a derived one. In these cases an answer is still
    // selected at the end only for "modified".
    expect(loadFormDraft(scope)?.['completionChosen']).toBe(completion === 'modified')
  },
)

it('hides the check marks of device workouts while an answer to how the session went is selected', () => {
  const isAnswered = () => find('[data-execution-session]').classList.contains('is-answered')
  render()
  expect(isAnswered()).toBe(false)
  press('missed')
  expect(isAnswered()).toBe(true)
  // The class is lost with the old markup. It has to come back from the draft when the controls
  // are bound, without another click.
  render()
  expect(isAnswered()).toBe(true)
  // The new form has this checkbox unchecked, so the click checks it. That contradicts "missed"
  // and clears the answer.
  find('[name="completed"]').click()
  expect(isAnswered()).toBe(false)
})

it('restores the answer "modified" if the athlete checks the exercise again after a render', () => {
  render()
  press('modified')
  // "modified" has checked both checkboxes, so this click unchecks one and releases the answer.
  find('[name="completed"]').click()
  // Replaces the diary element and its data attributes. The released answer can only survive in
  // the stored draft.
  render()
  expect(read()?.completion).toBe('partial')

  // The form is back at [true, false], so this click completes the checkboxes, which is the
  // condition for restoring "modified".
  find('[name="completed"]').click()
  expect(read()?.completion).toBe('modified')
})

it('the answer "nothing" replaces all other answers about what got in the way, and returns when none of them is left', () => {
  render()
  press('fatigue')
  press('pain_or_restriction')
  expect(getPressedTexts()).toEqual(['Усталость', 'Боль или ограничение'])
  expect(find('[data-diary-restriction-panel]').hidden).toBe(false)
  press('none')
  expect(getPressedTexts()).toEqual(['Ничего'])
  // The first press selects the answer and removes "none". The second one deselects it, and the
  // empty selection falls back to "none".
  press('fatigue')
  press('fatigue')
  expect(getPressedTexts()).toEqual(['Ничего'])
  expect(read()?.restriction).toBeNull()
})

it('requires an answer to each question about a pain, and keeps unanswered ones empty after a render', () => {
  const select = (field: string, value: string) => fill(`[data-diary-select=${field}]`, value)
  // The validation also moves the focus to the first question without an answer, which the test
  // reads through `focused`.
  const isValid = () => validateSessionCard(find('[data-execution-session]'))
  const focused = () => (document.activeElement as HTMLElement).dataset['diarySelect']
  render()
  expect(isValid()).toBe(true)
  press('pain_or_restriction')
  expect([isValid(), focused()]).toEqual([false, 'body-area'])
  select('body-area', 'other')
  // The render between the steps shows that a restored draft doesn't fill the open questions with
  // default values, which would make the card valid too early.
  render()
  expect([isValid(), focused()]).toEqual([false, 'change'])
  select('change', 'unchanged')
  select('impact', 'stopped_session')
  render()
  expect(isValid()).toBe(true)
  // No side was chosen, and the card is valid nevertheless.
  expect(read()?.restriction).toMatchObject({
    bodyArea: 'other',
    change: 'unchanged',
    impact: 'stopped_session',
  })
})

it('accepts the answers about a pain from a draft of an older app version', () => {
  // The draft names a pain but contains no details about it. Unlike in the test above, the missing
  // answers must not block the report, and the body area is shown as "other".
  const diary = serializeAthleteSessionDiary({ blockers: ['pain_or_restriction'] })
  saveFormDraft(scope, { diary, completionChosen: true })
  render()
  expect(validateSessionCard(find('[data-execution-session]'))).toBe(true)
  expect(find<HTMLSelectElement>('[data-diary-select=body-area]').value).toBe('other')
})

it('reports the RPE only while its checkbox is checked', () => {
  renderReport({ actualRpe: 1 })
  expect(find('[data-diary-rpe-description]').textContent).toBe('Легко, ниже плановой нагрузки.')
  // The report contains an RPE, so the checkbox is checked at first and this click unchecks it.
  find('[data-diary-rpe-enabled]').click()
  expect([find('[data-diary-rpe-value]').textContent, read()?.actualRpe]).toEqual(['—', null])
  find('[data-diary-rpe-enabled]').click()
  // The select is only disabled in between and keeps its value, so the 1 returns without a new
  // choice.
  expect([find('[data-diary-rpe-value]').textContent, read()?.actualRpe]).toEqual(['1 / 10', 1])
})

it('keeps the exact text of a reported start time until the athlete changes it', () => {
  // The offset and the milliseconds would be lost if the time were read back from a local value
  // such as the one filled in below.
  const actualStartedAt = '2026-03-11T10:05:00.250+05:00'
  renderReport({ actualStartedAt })
  expect(read()?.actualStartedAt).toBe(actualStartedAt)
  fill('[data-diary-start]', '2026-03-11T06:00')
  // The expected value is parsed in the same way as the input, so the test doesn't depend on the
  // time zone of the computer.
  expect(read()?.actualStartedAt).toBe(new Date('2026-03-11T06:00').toISOString())
})

it('shows only the answered questions of a locked diary, and pain and comment as text', () => {
  const restriction = { bodyArea: 'knee', side: 'left', change: 'unchanged', impact: 'stopped_session' }
  const report = { completion: 'partial', blockers: ['pain_or_restriction'], restriction, comment: 'Колено' }
  render([resultOf('squat', { notes: serializeAthleteSessionDiary(report) })], true)
  // Questions 2 and 3 have no answer and are left out. The others keep their numbers instead of
  // being counted again.
  const questions = [...document.querySelectorAll('fieldset:not(.visually-hidden) .kicker')]
  expect(questions.map(question => question.textContent)).toEqual([
    '1 · Выполнение',
    '4 · Отклонения',
    '5 · Комментарий',
  ])
  const texts = [...document.querySelectorAll('fieldset [aria-hidden]')].map(text => text.textContent)
  expect(texts).toEqual(['Колено · Левая · Без изменений · Тренировка остановлена', 'Колено'])
})

describe('a draft of the diary', () => {
  it('restores a diary draft with the session revision for which the draft was begun', () => {
    render()
    press('coach_task')
    // The line break and the space after it are expected to become a single space in the comment.
    fill('[data-execution-session-notes]', 'Тяжело,\n но сделал')
    expect(status()).toBe('Черновик на телефоне')

    // Imitates a session that has changed on the server after the draft was begun.
    session.statusRevision = 4
    render()
    // Resets the shared session before the checks, so that a failed one doesn't affect other
    // tests. The page was already rendered with revision 4, so the 3 expected below can only come
    // from the draft.
    session.statusRevision = 3
    expect(getPressedTexts()).toEqual(['Задание тренера', 'Ничего'])
    expect(read()?.comment).toBe('Тяжело, но сделал')
    expect(find('[data-athlete-session-diary]').dataset['diarySessionStatusRevision']).toBe('3')
  })

  it('keeps an acknowledgement that was stored after the draft was begun', () => {
    render()
    press('missed')
    // This report isn't rendered, so the card knows nothing of the acknowledgement. The payload
    // has to combine the answer from the card with the id from the state.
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

  it('neither shows nor changes the diary draft in a locked diary', () => {
    render()
    press('missed')
    render([], true)
    expect(getPressedTexts()).toEqual(['Ничего'])
    // Locked diaries get no listeners, so the press must leave the stored "missed" untouched.
    press('completed')
    expect(loadFormDraft(scope)?.['diary']).toContain('"missed"')
  })

  it('moves a diary draft from the storage key of older app versions', () => {
    localStorage.setItem(olderKey, serializeAthleteSessionDiary({ completion: 'modified' }))
    render()
    expect(getPressedTexts()).toEqual(['С изменениями', 'Ничего'])
    // The older format contains just the diary and no revision, so the attribute stays empty
    // instead of taking the current 3.
    expect(find('[data-athlete-session-diary]').dataset['diarySessionStatusRevision']).toBe('')
    // Rendering alone moves the draft: the old key is gone and the new scope has an entry before
    // the athlete changes anything.
    expect(localStorage.getItem(olderKey)).toBeNull()
    expect(loadFormDraft(scope)).not.toBeNull()
  })
})
