// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import {
  blockOf,
  exerciseOf,
  exerciseResultOf,
  linkOf,
  planOf,
  resultOf,
  sessionOf,
} from '../../../tests/records'
import { ATHLETE, COACH } from '../../../tests/signed-in-app'
import { buildCoachDayAiPayload } from '../../lib/coach-review/day-payload'
import {
  type AthleteSessionDiaryInput,
  createAthleteSessionDiary,
} from '../../lib/diary/athlete-session-diary'
import {
  applyAthleteSessionDiaryToExecutionPayload,
  splitAthleteSessionDurationMinutes,
} from '../../lib/diary/athlete-session-diary-report'
import { getCoachDayCleanSummary } from '../../lib/training/day/coach-day-data'
import { getCoverageKey } from '../../lib/training/day-coverage'
import { createEmptySnapshot } from '../../storage/snapshot'
import { createPendingAction } from '../../sync/pending-action'
import type { MobileUser } from '../../types/session'
import type { MobileDataSnapshot } from '../../types/snapshot'
import type { AssignedSession, ExecutionPayload, ExecutionResult } from '../../types/training'
import { type AppState, createAppState, type ScreenId } from '../common/state'
import { createInitialNutritionUiState } from '../nutrition/nutrition-ui'
import { createMobilePlansUiState } from '../training/plans-ui-state'
import { renderScreen } from './screen.view'
import { loadStoredState } from './stored-state'

const TODAY = '2026-03-11'

// The time has no zone, so it is 20:00 on TODAY in local time wherever the tests run; a time in
// UTC could fall on another day. The language matters as well, because the readers below search
// the screens for Russian words.
beforeEach(() => {
  vi.useFakeTimers({ now: new Date(`${TODAY}T20:00`) })
  vi.spyOn(navigator, 'language', 'get').mockReturnValue('ru')
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const coolDown = blockOf('cool-down', { rowKind: 'recovery', targetDurationMinutes: 10, targetRpe: 2 })
const talk = blockOf('talk', { rowKind: 'note' })
/**
 * 60 minutes at RPE 8 give a load of 480, and the cool-down adds 10 × 2 = 20. That total of 500 is
 * what the cases expect that count as done without any reported minutes.
 */
const load = { targetDurationMinutes: 60, targetRpe: 8 }

/**
 * Progress counts exercises in the first session, 2 in total, and blocks in the second, where the
 * note counts too and makes the total 3. Both share the id 'session', which the inbox signal in
 * readCoachScreens refers to.
 */
const SESSIONS = {
  'with exercises': sessionOf(
    [blockOf('strength', { ...load, exercises: [exerciseOf('squat'), exerciseOf('press')] }), coolDown, talk],
    { id: 'session', executionMode: 'blocks' },
  ),
  'without exercises': sessionOf([blockOf('run', { ...load, rowKind: 'workout' }), coolDown, talk], {
    id: 'session',
  }),
}

/** Returns the report of a training session as the athlete's phone sends it. */
function reportOf({ blocks }: AssignedSession, input: AthleteSessionDiaryInput): ExecutionPayload[] {
  const diary = createAthleteSessionDiary(input)
  // The diary holds one duration for the whole session, while a report is made for each block, so
  // the minutes are split over the blocks. A block without a share gets null below.
  const minutes = splitAthleteSessionDurationMinutes(diary.actualDurationMinutes, blocks.length)
  return blocks.map((block, index) => {
    // The payload carries neither a record id nor an athlete. When a report is turned into a
    // server record, stored() puts the athlete back.
    const { id: _, athleteId: __, ...report } = resultOf(block.id)
    // The athlete has checked only the first exercise. This matters for a partly done session.
    const exercises = (block.exercises ?? []).map(({ id }, place) =>
      exerciseResultOf(id, { completed: place === 0 }),
    )
    const payload = exercises.length > 0 ? { ...report, exercises } : report
    // The diary is applied after the check marks are set. A session reported as completed is still
    // expected to show 2/2, although only one exercise is checked here, while a partial one shows
    // 1/2.
    return applyAthleteSessionDiaryToExecutionPayload(payload, diary, minutes[index] ?? null, null)
  })
}

/**
 * Turns payloads into records as the coach's phone would load them: the exercises of a payload
 * become exerciseResults, and the athlete becomes 'anna', the one whose screens are rendered.
 */
const stored = (payloads: ExecutionPayload[]): ExecutionResult[] =>
  payloads.map(({ exercises = [], ...payload }) =>
    resultOf(payload.assignedBlockId, {
      ...payload,
      athleteId: 'anna',
      exerciseResults: exercises.map(exercise => exerciseResultOf(exercise.assignedExerciseId, exercise)),
    }),
  )

/** Returns the reports as the server returns them after a coach has checked or unchecked everything. */
const corrected = (results: ExecutionResult[], completed: boolean): ExecutionResult[] =>
  results.map(result => ({
    ...result,
    completed,
    ...(!completed && !result.exerciseResults?.length && { durationMinutes: null, rpe: null }),
    exerciseResults: (result.exerciseResults ?? []).map(row => ({ ...row, completed })),
    latestCorrection: { actorName: 'Асель' },
  }))

/** All of this must be loaded, or a screen shows less. */
const LOADED_KINDS = ['plans', 'execution', 'diary', 'readiness', 'devices'] as const

/**
 * 70 minutes at RPE 8 give the load of 560 in the cases below. It differs from the planned 500 on
 * purpose of the check: a screen that showed the plan instead of the report would fail.
 */
const planned = { actualDurationMinutes: 70, actualRpe: 8 }

/**
 * A reader sets only the keys that its screen shows. A key that is set to undefined means that the
 * element was not found, and the comparison then fails.
 */
interface Outcome {
  status?: string | undefined
  done?: string | undefined
  load?: string | undefined
}

interface Case {
  /** The data that both phones have loaded. */
  data?: (session: AssignedSession) => Partial<MobileDataSnapshot>
  queued?: AthleteSessionDiaryInput
  status: string
  exercises: string
  blocks: string
  load: string
  /** The result on the athlete's phone, if it differs from the coach's phone. */
  own?: { status: string; exercises: string; blocks: string }
}

/**
 * Returns a function because the reports depend on the blocks, and each case runs with both kinds
 * of session.
 */
const reported = (input: AthleteSessionDiaryInput) => (session: AssignedSession) => ({
  executionResults: stored(reportOf(session, input)),
})

/**
 * Also the expected result when there is no report at all, so both situations have to look the
 * same in these figures.
 */
const MISSED = { status: 'Не выполнено', exercises: '0/2', blocks: '0/3', load: '0' }
const DONE = { status: 'Выполнено', exercises: '2/2', blocks: '3/3' }

const CASES: Record<string, Case> = {
  'done as planned': { data: reported({ ...planned, completion: 'completed' }), ...DONE, load: '560' },
  'done with changes': { data: reported({ ...planned, completion: 'modified' }), ...DONE, load: '560' },
  'done in part': {
    data: reported({ actualDurationMinutes: 40, actualRpe: 5, completion: 'partial' }),
    status: 'Частично',
    exercises: '1/2',
    blocks: '0/3',
    load: '200',
  },
  'done without the blocks that were removed because of a low readiness': {
    // Only the first block is reported, so progress is 1/1 and not 1/3. The exercises stay at 2/2
    // because both belong to that block, and the load stays at 70 × 8 = 560 because the diary
    // covers the whole session.
    data: session =>
      reported({ ...planned, completion: 'completed' })({ ...session, blocks: session.blocks.slice(0, 1) }),
    ...DONE,
    blocks: '1/1',
    load: '560',
  },
  'reported as missed': { data: reported({ ...planned, completion: 'missed' }), ...MISSED },
  'not reported': MISSED,
  cancelled: { status: 'Тренировка отменена', exercises: '-', blocks: '-', load: '0' },
  'corrected to done': {
    // The athlete reported a missed session without minutes or RPE. After the correction the load
    // is expected to come from the targets: 60 × 8 + 10 × 2 = 500.
    data: session => ({
      executionResults: corrected(stored(reportOf(session, { completion: 'missed' })), true),
    }),
    ...DONE,
    load: '500',
  },
  'corrected to not done': {
    // With exercises, the corrected records keep their minutes and RPE, and without exercises both
    // become null. The load has to be 0 either way.
    data: session => ({
      executionResults: corrected(stored(reportOf(session, { ...planned, completion: 'completed' })), false),
    }),
    ...MISSED,
  },
  'linked to a workout': {
    // Only the first block has a link and nothing is reported, yet the whole session is expected
    // to count as done: 3/3 blocks and the planned load of 500.
    data: ({ blocks }) => ({
      deviceWorkoutLinks: blocks.slice(0, 1).map(({ id }) => ({ ...linkOf(id), athleteId: 'anna' })),
    }),
    ...DONE,
    load: '500',
  },
  'reported, but still in the queue of the phone': {
    queued: { ...planned, completion: 'completed' },
    ...MISSED,
    own: { ...DONE, status: 'Ожидает отправки' },
  },
}

describe.each(Object.entries(CASES))(
  'a training session that is %s',
  (name, { data, own, queued, ...expected }) => {
    test.each(Object.entries(SESSIONS))(
      '%s has the same status, progress and load on every screen',
      (kind, session) => {
        const isCancelled = name === 'cancelled'
        const plan = planOf(
          isCancelled
            ? { cancelledSessions: [{ ...session, status: 'cancelled' }] }
            : { sessions: [session] },
          { athleteId: 'anna' },
        )
        // The same session, with the same block ids, also stands in the plan of the next day. The
        // screens must therefore tell the two plans of one athlete apart.
        const tomorrow = planOf(
          { dayDate: '2026-03-12', sessions: [session] },
          { id: 'tomorrow', athleteId: 'anna' },
        )
        // The case data is spread last, so it can add to or replace these defaults. The plan of
        // today is missing here because each phone gets it from a different list.
        const shared: Partial<MobileDataSnapshot> = {
          assignedPlans: [tomorrow],
          athletes: [{ athleteId: 'anna', fullName: 'Анна Ким' }],
          trainingCoverage: Object.fromEntries(
            LOADED_KINDS.map(dataKind => [getCoverageKey('anna', dataKind, TODAY), new Date().toISOString()]),
          ),
          ...data?.(session),
        }
        // Only the athlete's phone has this queue. The coach's phone cannot know of the report
        // yet, which is why the queued case expects MISSED there and a separate own result here.
        const queue = queued
          ? reportOf(session, queued).map(payload =>
              createPendingAction('execution', payload, ATHLETE.id, ATHLETE.role),
            )
          : []
        const athlete = { data: { ...shared, assignedPlans: [plan, tomorrow] }, queue }
        // For the coach, the plan of today is in the history with the status completed. That
        // status alone must not make an unreported session look done.
        const coach = {
          data: { ...shared, assignedPlanHistory: [{ ...plan, status: 'completed' as const }] },
        }

        const count = kind === 'with exercises' ? 'exercises' : 'blocks'
        const outcome = { status: expected.status, done: expected[count], load: expected.load }
        const ownOutcome = own ? { status: own.status, done: own[count] } : outcome
        // Each entry pairs what a screen shows with what it should show. The inbox takes part only
        // if the case has execution results, so it is left out for a linked or a queued session.
        const outcomes: [screen: string, actual: Outcome, expected: Outcome][] = [
          ...Object.entries(readAthleteScreens(athlete)).map(
            ([screen, actual]): [string, Outcome, Outcome] => [screen, actual, ownOutcome],
          ),
          ...Object.entries(readCoachScreens(coach, Boolean(shared.executionResults))).map(
            ([screen, actual]): [string, Outcome, Outcome] => [screen, actual, outcome],
          ),
        ]
        // Reduces the expected outcome to the keys that a screen reports. For example, the
        // athlete's day has only done, so it is compared with { done: '2/2' } and neither status
        // nor load is required.
        const pick = (from: Outcome, like: Outcome) =>
          Object.fromEntries(Object.keys(like).map(key => [key, from[key as keyof Outcome]]))
        // One comparison covers all the screens, so a failure lists every screen that disagrees,
        // not just the first.
        expect(Object.fromEntries(outcomes.map(([screen, actual]) => [screen, actual]))).toEqual(
          Object.fromEntries(
            outcomes.map(([screen, actual, expectedOutcome]) => [screen, pick(expectedOutcome, actual)]),
          ),
        )
      },
    )
  },
)

test('a queued report of a plan that the coach has removed has the same progress on both screens of the athlete', () => {
  const session = SESSIONS['with exercises']
  // The archived plan is put only into the history, and no results are loaded. The progress of 2/2
  // can therefore come only from the queued payloads.
  const removedPlan = planOf({ sessions: [session] }, { athleteId: 'anna', status: 'archived' })
  const queue = reportOf(session, { ...planned, completion: 'completed' }).map(payload =>
    createPendingAction('execution', payload, ATHLETE.id, ATHLETE.role),
  )
  expect(readAthleteScreens({ data: { assignedPlanHistory: [removedPlan] }, queue })).toEqual({
    Главная: { status: 'Ожидает отправки', done: '2/2' },
    Факт: { done: '2/2' },
  })
})

test('coaches see "not done" today on every screen if everything was reported as missed, and not before', () => {
  const session = SESSIONS['with exercises']
  const isVisible = (selectedScreen: ScreenId, selector: string, data: Partial<MobileDataSnapshot>) => {
    const trainingCoverage = Object.fromEntries(
      LOADED_KINDS.map(kind => [getCoverageKey('anna', kind, TODAY), new Date().toISOString()]),
    )
    const assignedPlans = [planOf({ sessions: [session] }, { athleteId: 'anna' })]
    const athletes = [{ athleteId: 'anna', fullName: 'Анна Ким' }]
    const page = renderPage(COACH, selectedScreen, {
      data: { assignedPlans, athletes, trainingCoverage, ...data },
    })
    const status = [...page.querySelectorAll(selector)].find(element =>
      /^не выполнено$/i.test(element.textContent ?? ''),
    )
    // There are three outcomes: without a matching element the value is undefined, inside a hidden
    // parent it is an element, and only for visible text is it null. So a status that is missing
    // and one that is meant for screen readers both give false.
    return status?.closest('.visually-hidden') === null
  }
  const statuses: [ScreenId, string][] = [
    ['dashboard', '.priority-figures > span'],
    ['athletes', '.card-head p'],
    ['results', '.readiness-conclusion'],
  ]
  const read = (data: Partial<MobileDataSnapshot>) =>
    statuses.map(([screen, selector]) => isVisible(screen, selector, data))
  // Everything is loaded but nothing is reported yet, so none of the three places may show the
  // words.
  expect(read({})).toEqual([false, false, false])
  expect(read(reported({ ...planned, completion: 'missed' })(session))).toEqual([true, true, true])
})

type Shown = Partial<Omit<AppState, 'data'>> & { data: Partial<MobileDataSnapshot> }

/**
 * Draws one screen into an element outside the document, which is enough for reading text. The
 * data is laid over an empty snapshot, and the other given fields, such as queue, are laid over
 * the finished state, so they win over the stored state.
 */
function renderPage(user: MobileUser, selectedScreen: ScreenId, { data, ...state }: Shown): HTMLElement {
  const appState = createAppState({
    ...loadStoredState(),
    data: { ...createEmptySnapshot(), ...data },
    session: { apiBaseUrl: '', sessionToken: null, user },
    selectedScreen,
    selectedAthleteId: 'anna',
  })
  // The plans screen has to open its history, because readCoachScreens looks there for the status
  // of the plan.
  const plansUi = { ...createMobilePlansUiState(), section: 'history' as const }
  const page = document.createElement('div')
  page.innerHTML = String(
    renderScreen({ ...appState, ...state }, 'anna', createInitialNutritionUiState(), plansUi),
  )
  return page
}

/**
 * Runs of whitespace become one space, so line breaks in the markup do not disturb patterns such
 * as "выполнение (\S+)". A missing page or element gives undefined.
 */
const textOf = (page: ParentNode | null | undefined, selector: string): string | undefined =>
  page?.querySelector(selector)?.textContent?.replace(/\s+/g, ' ').trim()

/** Returns the innermost card that contains the text. */
const findCard = (page: HTMLElement, words: string): Element | undefined =>
  [...page.querySelectorAll('.card')].reverse().find(card => card.textContent?.includes(words))

/** Returns the value of the tile or row whose label matches. */
const readTile = (card: Element | undefined, label: RegExp): string | undefined =>
  textOf(
    [...(card?.querySelectorAll('.tile, .row') ?? [])].find(tile =>
      label.test(tile.textContent?.trim() ?? ''),
    ),
    'strong, dd',
  )

/**
 * Takes the leading number and ignores a mark of approximation: "≈ 500" gives "500". Text that
 * does not start with a number, such as "-", gives undefined.
 */
const readLoad = (text: string | undefined): string | undefined => /^(?:≈ )?([\d.]+)/.exec(text ?? '')?.[1]

function readAthleteScreens(shown: Shown): Record<string, Outcome> {
  const home = renderPage(ATHLETE, 'dashboard', shown)
  const results = renderPage(ATHLETE, 'results', shown)
  // Takes the first plan group on the screen. If its summary has no count, done becomes "-", as
  // the cancelled case expects.
  const day = textOf(results, '[data-execution-plan-group] > summary') ?? ''
  return {
    Главная: {
      status: textOf(home, '.home-card h3'),
      done: /выполнение (\S+)/.exec(textOf(home, '.home-card') ?? '')?.[1],
    },
    Факт: { done: /(\d+\/\d+) отмечено/.exec(day)?.[1] ?? '-' },
  }
}

/**
 * The inbox describes the session in the words of the diary, so its heading is translated into the
 * status of the other screens. A heading that fits no pattern is kept as it is and shows up in the
 * failed comparison.
 */
const DIARY_WORDS: [RegExp, string][] = [
  [/^(По плану|С изменениями)/, 'Выполнено'],
  [/^Выполнена частично/, 'Частично'],
  [/^Не выполнена/, 'Не выполнено'],
]

function readCoachScreens(shown: Shown, isReported: boolean): Record<string, Outcome> {
  const team = renderPage(COACH, 'dashboard', shown).querySelector('[data-coach-priority-athlete]')
  const athlete = findCard(renderPage(COACH, 'athletes', shown), 'День спортсмена')
  const results = renderPage(COACH, 'results', shown)
  const review = findCard(results, 'Выбранный день')
  const analytics = findCard(results, 'Аналитика дня')
  const day = results.querySelector('[data-execution-plan-group] > summary')
  // This entry is not read from a page: it calls the functions that build the payload for the AI
  // review, so the payload has to agree with the screens.
  const { execution, load } = buildCoachDayAiPayload(
    getCoachDayCleanSummary({ data: { ...createEmptySnapshot(), ...shown.data } }, 'anna', TODAY, 'ru'),
  )
  const inbox = findCard(
    renderPage(COACH, 'inbox', { ...shown, coachDiaryInboxSignalId: 'plan:session' }),
    'Комментарий спортсмена',
  )
  const completion = textOf(inbox, 'h3') ?? ''
  return {
    Команда: {
      status: textOf(team, '.priority-figures > span'),
      done: /Вып\. (\S+)/.exec(team?.textContent ?? '')?.[1],
    },
    Атлет: {
      done: textOf(athlete, '.card-figure'),
      load: readLoad(readTile(athlete, /^Нагрузка/)),
    },
    'Факт, разбор': {
      status: textOf(review, '.readiness-conclusion'),
      done: readTile(review, /^(Упражнения|Блоки)/),
      load: readLoad(readTile(review, /^Нагрузка/)),
    },
    'Факт, день': {
      status: textOf(day, '.chip'),
      done: textOf(day, '.figure') ?? '-',
      load: /Факт нагрузки: (\S+)/.exec(day?.textContent ?? '')?.[1],
    },
    'Факт, аналитика': {
      status: textOf(analytics, '.chip'),
      done: readTile(analytics, /^Выполнение/),
      load: readLoad(readTile(analytics, /^Внутренняя нагрузка/)),
    },
    'Разбор дня': { status: execution.statusLabel, load: String(load.actual) },
    История: { status: textOf(renderPage(COACH, 'plans', shown), '.plan-history-status') },
    ...(isReported && {
      Входящие: { status: DIARY_WORDS.find(([words]) => words.test(completion))?.[1] ?? completion },
    }),
  }
}
