// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import {
  blockOf,
  diaryEntryOf,
  exerciseOf,
  planOf,
  resultOf,
  sessionOf,
  stateOf,
} from '../../../../tests/records'
import { ATHLETE } from '../../../../tests/signed-in-app'
import { createMobileConnectionState } from '../../../lib/connection-status'
import {
  type AthleteSessionDiaryInput,
  serializeAthleteSessionDiary,
} from '../../../lib/diary/athlete-session-diary'
import { serializeCoachDiaryResponse } from '../../../lib/diary/coach-diary-response'
import { setMarkup } from '../../../lib/markup'
import { getCoverageKey } from '../../../lib/training/day-coverage'
import { athleteExecutionSessionKey } from '../../../lib/training/report/execution-session-key'
import { saveFormDraft } from '../../../storage/form-drafts'
import { createPendingAction } from '../../../sync/pending-action'
import type { PendingSyncAction } from '../../../types/sync'
import type { AssignedPlan, ExecutionResult } from '../../../types/training'
import { getSessionDiaryDraftScope } from '../workflow-drafts'
import { renderAthleteExecutionSession, type SessionCardState } from './session-card.view'

/**
 * The target of 5 reps differs from the 3 reps in a queued report, so a test can tell which source
 * filled the field.
 */
const exercise = exerciseOf('squat', { targetReps: 5 })
const session = sessionOf([blockOf('warm-up'), blockOf('strength', { exercises: [exercise] })], {
  id: 'morning',
  name: 'Бег на ПАНО',
})
const plan = planOf({ sessions: [session] }, { athleteId: 'anna' })
const trainingCoverage = {
  [getCoverageKey(plan.athleteId, 'execution', plan.day.dayDate)]: '2026-03-11T20:00:00',
}
const signedIn = { session: { apiBaseUrl: 'https://server', sessionToken: null, user: ATHLETE } }
/**
 * Built from the same state, plan and session that `render` uses by default, because the card is
 * opened and put in edit mode by comparing keys.
 */
const key = athleteExecutionSessionKey(signedIn, plan, session)
const done: AthleteSessionDiaryInput = { completion: 'completed', comment: 'Легко' }
const response = {
  sourceExecutionResultId: 'result of warm-up',
  decision: 'no_change',
  message: 'Продолжаем',
}
/**
 * Every rendered state contains this coach response. Its id is the one that `acknowledged` lists,
 * and it belongs to the block "warm-up".
 */
const answer = diaryEntryOf(serializeCoachDiaryResponse(response), ['warm-up'], { id: 'answer' })

// Drafts are kept in `localStorage`, so a draft left by one test would change the status in the
// next. The time has no offset and is therefore local, which keeps the clock at 21:00 in any time
// zone.
beforeEach(() => {
  localStorage.clear()
  vi.useFakeTimers({ now: new Date('2026-03-11T21:00') })
})
afterEach(() => vi.useRealTimers())

/**
 * The diary of a session travels in the notes of its block reports. Two blocks can therefore hold
 * different diaries, which some cases below rely on.
 */
function report(blockId: string, diary: AthleteSessionDiaryInput): ExecutionResult {
  return resultOf(blockId, { completed: true, notes: serializeAthleteSessionDiary(diary) })
}

/**
 * Creates a queued report that differs from `saved` in both the completion (partial) and the reps
 * (3). `fields` is spread last, so a test can override anything, such as the status.
 */
function queue(assignedBlockId: string, fields: Partial<PendingSyncAction> = {}): PendingSyncAction {
  const body = {
    assignedPlanId: 'plan',
    assignedBlockId,
    completed: false,
    notes: serializeAthleteSessionDiary({ completion: 'partial' }),
    exercises: [{ assignedExerciseId: 'squat', completed: true, repsCompleted: 3 }],
  }
  const action = createPendingAction('execution', body, ATHLETE.id, 'athlete')
  return { ...action, createdAt: '2026-03-11T20:00:00.000Z', ...fields }
}

interface CardState {
  results?: ExecutionResult[]
  queued?: PendingSyncAction[]
  isEdited?: boolean
  isHistorical?: boolean
  planStatus?: AssignedPlan['status']
}

/**
 * Renders the card into the body, where the query helpers below look for it. A test has to call
 * this again after it saves a draft, because saving doesn't touch the markup. `shown` replaces
 * only the session passed to the view; the plan and the key still come from `session`.
 */
function render(
  { results = [], queued = [], isEdited = false, isHistorical = false, planStatus = 'active' }: CardState,
  shown = session,
): void {
  const state: SessionCardState = {
    ...signedIn,
    ...stateOf({ executionResults: results, coachDiaryEntries: [answer], trainingCoverage }),
    connection: createMobileConnectionState(true),
    isOnline: true,
    executionEditSessionKey: isEdited ? key : null,
    executionOpenSessionKey: key,
    isBusy: false,
    queue: queued,
  }
  const options = { isHistorical, deviceWorkouts: [], deviceWorkoutLinks: [] }
  setMarkup(
    document.body,
    renderAthleteExecutionSession(state, { ...plan, status: planStatus }, shown, options),
  )
}

/**
 * Gives undefined if no element matches, so `toBeUndefined` checks that an element is absent.
 */
const text = (selector: string) => document.querySelector(selector)?.textContent
/**
 * Requires both the locked marker and a missing save button. A card that is marked as locked but
 * still offers the button counts as not locked.
 */
const isLocked = () =>
  document.querySelector('[data-execution-locked="true"]') !== null && !text('[data-execution-save-session]')
const reps = () => document.querySelector<HTMLInputElement>('[name="exerciseReps:squat"]')?.value

const saved = [report('warm-up', done), report('strength', done)]
/**
 * Differs from `done` only in the acknowledgement, so a report with it must still count as the
 * same diary.
 */
const acknowledged = { ...done, acknowledgedCoachResponseIds: ['answer'] }

// The rows also fix which status wins. A queued report hides the saved status, and a refused one
// hides the queued one: "warm-up" is waiting, "strength" is invalid, and the heading asks for a
// correction. One reported block of two gives a partial status.
test.each<[string, CardState, status: string, locked: boolean]>([
  ['no report', {}, 'Не заполнено', false],
  ['a complete report', { results: saved }, 'Отчёт сохранён', true],
  ['a complete report that is being edited', { results: saved, isEdited: true }, 'Отчёт сохранён', false],
  [
    'a complete report in which one block contains an acknowledgement',
    { results: [report('warm-up', acknowledged), report('strength', done)] },
    'Отчёт сохранён',
    true,
  ],
  ['a report of one block', { results: [report('strength', done)] }, 'Сохранено частично', false],
  [
    'blocks with different diaries',
    { results: [report('warm-up', { completion: 'missed' }), report('strength', done)] },
    'Сохранено частично',
    false,
  ],
  [
    'a plain note of an older app version',
    { results: [resultOf('strength', { notes: 'Ок' })] },
    'Не заполнено',
    false,
  ],
  ['a queued report', { results: saved, queued: [queue('strength')] }, 'Ожидает отправки', true],
  [
    'a refused and a queued report',
    { queued: [queue('warm-up'), queue('strength', { status: 'invalid' })] },
    'Нужно исправить отправку',
    true,
  ],
  ['a past day', { results: saved, isHistorical: true }, 'Архив · Отчёт сохранён', true],
])(
  "a session card with %s shows the status, and is locked if it can't be changed",
  (_name, situation, status, locked) => {
    render(situation)
    expect(text('summary .chip')).toBe(status)
    expect(isLocked()).toBe(locked)
  },
)

// The archive prefix appears in every row of an archived plan, but for a completed plan only while
// a report is queued. `as const` keeps the literal types, so that the `in` checks below can tell
// the two shapes of `fields` apart.
it.each([
  ['a draft', 'completed', {}, 'Черновик на телефоне'],
  ['a draft', 'archived', {}, 'Архив · Черновик на телефоне'],
  ['a refused report', 'completed', { status: 'invalid' }, 'Нужно исправить отправку'],
  ['a refused report', 'archived', { status: 'invalid' }, 'Архив · Нужно исправить отправку'],
  ['a queued report', 'completed', { status: 'pending' }, 'Архив · Ожидает отправки'],
  ['a queued report', 'archived', { status: 'pending' }, 'Архив · Ожидает отправки'],
] as const)(
  'a past session card with %s of a plan that is %s shows the status, and whether the coach has removed the plan',
  (_, planStatus, fields, status) => {
    // An empty `fields` stands for the draft case. The draft must exist before the render, which
    // reads it from the storage.
    if (!('status' in fields)) {
      saveFormDraft(getSessionDiaryDraftScope(signedIn, plan, 'morning'), {
        diary: serializeAthleteSessionDiary(done),
      })
    }
    // One queued block is enough to set the status of the whole session.
    const queued = 'status' in fields ? [queue('strength', fields)] : []
    render({ queued, isHistorical: true, planStatus })
    expect(text('summary .chip')).toBe(status)
    // Without a card, the left side is undefined and equals neither true nor false, so a missing
    // card can't pass as a missing notice.
    expect(text('details')?.includes('Тренер убрал эту тренировку')).toBe(planStatus === 'archived')
  },
)

it('shows a report of a past day as complete although one block was not reported', () => {
  // Moves the clock ten hours on, past midnight. The option `isHistorical` alone leaves the clock
  // as `beforeEach` set it.
  vi.setSystemTime(new Date('2026-03-12T07:00'))
  const results = [report('strength', done)]
  render({ results, isHistorical: true })
  expect(text('summary .chip')).toBe('Архив · Отчёт сохранён')
  // Only the reported block is listed here, although the session has two.
  expect(document.querySelectorAll('[data-execution-form]')).toHaveLength(1)
  // A draft makes the card editable again, with all blocks.
  saveFormDraft(getSessionDiaryDraftScope(signedIn, plan, 'morning'), {
    diary: serializeAthleteSessionDiary(done),
  })
  // The draft brings back the form of "warm-up", which has no report, so the same results now
  // count as partial.
  render({ results, isHistorical: true })
  expect(text('summary .chip')).toBe('Архив · Сохранено частично')
  expect(document.querySelectorAll('[data-execution-form]')).toHaveLength(2)
})

it('shows no diary for a session without tasks, unless it has a draft', () => {
  // The copy keeps the id "morning", so the draft saved below under that id belongs to this
  // session too.
  const empty = { ...session, blocks: [] }
  render({}, empty)
  expect(document.querySelector('[data-athlete-session-diary]')).toBeNull()
  expect(text('details')).not.toContain('Не заполнено')
  saveFormDraft(getSessionDiaryDraftScope(signedIn, plan, 'morning'), {
    diary: serializeAthleteSessionDiary(done),
  })
  render({}, empty)
  // The comment comes from the draft, since no report is passed.
  expect(text('[data-execution-session-notes]')).toBe('Легко')
})

it('renders no button in the heading of a card, so that a tap anywhere in the heading opens the card', () => {
  render({})
  expect(text('summary strong')).toBe('Бег на ПАНО')
  expect(document.querySelector('summary [role="button"]')).toBeNull()
})

it('shows that there is a draft, and keeps a saved report locked until the athlete edits it', () => {
  saveFormDraft(getSessionDiaryDraftScope(signedIn, plan, 'morning'), {
    diary: serializeAthleteSessionDiary(done),
  })
  render({ results: saved })
  expect(text('summary .chip')).toBe('Черновик на телефоне')
  // The draft changes only the heading. The lock stays because the edit key is null in this
  // render.
  expect(isLocked()).toBe(true)
})

it('says visibly that a report is saved unless the heading of the card says so', () => {
  render({ results: saved })
  // The heading already says that the report is saved, so the note repeats it only for screen
  // readers. In the second render the refused report takes over the heading, and the note must
  // become visible.
  expect(text('.note > strong.visually-hidden')).toBe('Отчёт по тренировке сохранён')
  render({ results: saved, queued: [queue('strength', { status: 'invalid' })] })
  expect(text('.note > strong:not(.visually-hidden)')).toBe('Отчёт по тренировке сохранён')
})

it('says that a coach has corrected the report, even if only its values have changed', () => {
  // Keeps the same diary as the other block, so only `latestCorrection` can reveal the coach's
  // change.
  const corrected = { ...report('strength', done), latestCorrection: { actorName: 'Асель' } }
  render({ results: [report('warm-up', done), corrected] })
  expect(text('.note:not(.is-button)')).toBe('Тренер исправил отчёт.')
})

it('shows the queued report instead of the saved one, except on a past day', () => {
  render({ results: saved, queued: [queue('strength')] })
  // The 3 reps and the partial completion both come from the body that `queue` creates.
  expect(reps()).toBe('3')
  expect(text('[aria-pressed="true"]')).toBe('Выполнена частично')

  render({ results: saved, queued: [queue('strength')], isHistorical: true })
  // The saved report has no reps for the squat. The field stays empty and isn't filled with the
  // target of 5.
  expect(reps()).toBe('')
  expect(text('[aria-pressed="true"]')).toBe('По плану')
})

it('shows the button to acknowledge a response until one block report contains the acknowledgement', () => {
  render({ results: saved })
  expect(text('[data-ack-coach-response="answer"]')).toBe('Ознакомился')
  // Only "warm-up" contains the acknowledgement, and that is enough to replace the button with a
  // chip of the same text.
  render({ results: [report('warm-up', acknowledged), report('strength', done)] })
  expect(text('[data-ack-coach-response]')).toBeUndefined()
  expect(text('.coach-answer .chip')).toBe('Ознакомился')
})
