// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import {
  blockOf,
  diaryEntryOf,
  makeWorkout,
  planOf,
  readDay,
  resultOf,
  sessionOf,
} from '../../../../tests/records'
import { plan, renderResults, setUpNoon, TODAY } from '../../../../tests/results-screen'
import { ATHLETE, COACH } from '../../../../tests/signed-in-app'
import { serializeAthleteSessionDiary } from '../../../lib/diary/athlete-session-diary'
import { serializeCoachDiaryResponse } from '../../../lib/diary/coach-diary-response'
import { getCoverageKey } from '../../../lib/training/day-coverage'
import type { ReadinessEntry } from '../../../types/readiness'
import type { MobileUser } from '../../../types/session'
import type { MobileDataSnapshot } from '../../../types/snapshot'
import type { PendingSyncAction } from '../../../types/sync'
import type { AdaptedBlock, AdaptedPlan, ExecutionResult } from '../../../types/training'
import { captureElementStates, type ElementStates, restoreElementStates } from '../../common/element-state'

/**
 * The day before `TODAY`, which the expected texts below write as 11 March 2026.
 */
const YESTERDAY = '2026-03-10'
/**
 * The id "anna" links the records of these tests to the athlete whom the coach sees.
 */
const ROSTER = [{ athleteId: 'anna', fullName: 'Анна Ким' }]

setUpNoon()

/**
 * Today's workout of the athlete in the roster. A case below moves it to the day before by
 * replacing `entryDate`.
 */
const workout = { ...makeWorkout({ id: 'run', entryDate: TODAY }), athleteId: 'anna' }

test('shows only the sessions of an archived plan that were done or, to the athlete, have a queued report', () => {
  // Each name is both the block id and the session name, so a result can point to the block and a
  // card can be recognized by its text. "untouched" has neither a result nor a queued report.
  const names = ['done', 'begun', 'untouched']
  const sessions = names.map(name => sessionOf([blockOf(name)], { name }))
  const takenOff = planOf({ sessions }, { athleteId: 'anna', status: 'archived' })
  const body = { assignedPlanId: takenOff.id, assignedBlockId: 'begun' }
  // The queued report belongs to the athlete. The coach's screen gets the same queue, but must not
  // count the report.
  const waiting = { id: 'report', kind: 'execution', ownerUserId: ATHLETE.id, status: 'pending', body }
  const data = { athletes: ROSTER, assignedPlanHistory: [takenOff], executionResults: [resultOf('done')] }
  // Both users get the same data, so a difference between the lists can only come from the user.
  const listSessions = (user: MobileUser) => {
    const { page } = renderResults(user, data, { queue: [waiting as unknown as PendingSyncAction] })
    const cards = page.querySelectorAll('[data-execution-session]')
    // A card without a known name would become undefined and fail the comparison, as would a
    // different order.
    return [...cards].map(({ textContent }) => names.find(name => textContent?.includes(name)))
  }
  expect(listSessions(ATHLETE)).toEqual(['done', 'begun'])
  expect(listSessions(COACH)).toEqual(['done'])
})

test.each([ATHLETE, COACH])(
  'keeps the second plan of a day open after the user has opened it: $role',
  user => {
    // The second plan needs its own id, because the key under which its open state is kept
    // contains the plan id.
    const second = planOf([blockOf('sprint')], { athleteId: 'anna', id: 'plan 2' })
    const data = { assignedPlans: [plan, second], athletes: ROSTER }
    const findSecond = (page: ParentNode) =>
      page.querySelectorAll<HTMLDetailsElement>('[data-execution-plan-group]')[1]
    const before = renderResults(user, data).page
    expect(findSecond(before)?.open).toBe(false)
    // Stands in for the user's tap. The state is captured from this page and applied to a newly
    // rendered one, on which the plan would otherwise be closed.
    findSecond(before)?.setAttribute('open', '')

    const { page } = renderResults(user, data)
    restoreElementStates(page, captureElementStates(before))
    expect(findSecond(page)?.open).toBe(true)
  },
)

test('shows a coach the load of a session that was cancelled after the training, although another one is open', () => {
  // Only "sprint" is cancelled. The plan keeps its own session, so the day as a whole still counts
  // as open.
  const cancelledSessions = [sessionOf([blockOf('sprint')])]
  const data = { assignedPlans: [{ ...plan, day: { ...plan.day, cancelledSessions } }] }
  // Returns undefined if the tile is missing, so neither expectation can pass by accident.
  const isLoadHidden = (executionResults: ExecutionResult[]) => {
    const { page } = renderResults(COACH, { ...data, athletes: ROSTER, executionResults })
    const load = [...page.querySelectorAll('.day-figures .tile')].find(tile =>
      tile.textContent?.startsWith('Нагрузка'),
    )
    return load?.classList.contains('is-more')
  }
  // The report refers to the cancelled block, not to the session that is still open. It must bring
  // the load tile out of the collapsed values.
  const report = resultOf('sprint', { athleteId: 'anna', completed: true, durationMinutes: 40, rpe: 6 })
  expect(isLoadHidden([])).toBe(true)
  expect(isLoadHidden([report])).toBe(false)
})

// Each row gives a title, the selected date, the data that differs from the default, and the
// headings that are visible without a tap, in their order.
test.each<[string, string, Partial<MobileDataSnapshot>, string[]]>([
  ['no line for today without data', TODAY, {}, []],
  [
    'today’s workout that belongs to no session',
    TODAY,
    { deviceWorkouts: [workout] },
    ['1 тренировок пришло'],
  ],
  [
    'a workout on a past day without a plan',
    YESTERDAY,
    { deviceWorkouts: [{ ...workout, entryDate: YESTERDAY }], assignedPlans: [] },
    ['Данных мало для анализа', '1 тренировок пришло'],
  ],
  ['the missing data of a past day', YESTERDAY, {}, ['Данных мало для анализа', 'Нет тренировок устройства']],
])('shows a coach without a tap, below the collapsed values of a day: %s', (_, date, data, expected) => {
  const ofDay = { ...plan, day: { ...plan.day, dayDate: date } }
  // Marks the day's records and its plans as loaded. Otherwise the screen could not tell data that
  // is missing from data that is still to come.
  const loadedKeys = [...Object.keys(readDay(date, 'anna')), getCoverageKey('anna', 'plans', date)]
  const trainingCoverage = Object.fromEntries(loadedKeys.map(key => [key, `${TODAY}T07:00:00`]))
  // `data` is spread last, so that a row can replace the default plan, for example with an empty
  // list.
  const { page } = renderResults(
    COACH,
    { athletes: ROSTER, assignedPlans: [ofDay], trainingCoverage, ...data },
    { selectedDayDate: date },
  )
  const lines = page.querySelectorAll('.day-support:not(.is-more) h3')
  expect([...lines].map(({ textContent }) => textContent)).toEqual(expected)
})

test('shows a coach which blocks are not part of the report of a whole session', () => {
  // The block ids also appear as block names in the text. Only "strength" gets a result, so
  // "Спринты" must be named as left out.
  const session = sessionOf([blockOf('strength'), blockOf('Спринты')])
  const whole = planOf({ sessions: [session] }, { athleteId: 'anna' })
  const report = resultOf('strength', { notes: serializeAthleteSessionDiary({ completion: 'completed' }) })
  const data = { athletes: ROSTER, assignedPlans: [whole], executionResults: [report] }
  const { text } = renderResults(COACH, data)
  expect(text).toContain('Не входит в отчёт: Спринты')
})

/**
 * Has the same score and status as the adapted plan below, so that the two agree. The cast allows
 * the fields that these tests do not need to be left out.
 */
const entry = {
  athleteId: 'anna',
  entryDate: TODAY,
  score: 61,
  status: 'yellow',
  explanation: [],
} as unknown as ReadinessEntry
/**
 * A base without sessions, which the tests extend. Its `assignedPlanId` must match the plan on the
 * screen.
 */
const adapted: AdaptedPlan = {
  assignedPlanId: plan.id,
  athleteId: 'anna',
  dayDate: TODAY,
  readinessStatus: 'yellow',
  readinessScore: 61,
  explanation: [],
  sessions: [],
  removedBlocks: [],
  reducedBlocks: [],
  replacedBlocks: [],
}
/**
 * Rendered as "Присед 4 → 3 подх." on the card.
 */
const change = {
  targetType: 'exercise',
  targetId: 'squat',
  targetName: 'Присед',
  unit: 'sets',
  before: 4,
  after: 3,
} as const

// In the first row, the reductions 20, 20 and 10 must become "-20%, -10%". In the second, the
// empty object takes the default action "reduced" and the other block is "kept", so one changed
// block is counted.
test.each<[string, Partial<AdaptedBlock>[], RegExp]>([
  [
    'the changed volumes, and each percentage of a reduction once',
    [
      { appliedReductionPercent: 20, volumeChanges: [change] },
      { appliedReductionPercent: 20 },
      { appliedReductionPercent: 10 },
    ],
    /Снижение объёма: -20%, -10% Присед 4 → 3 подх\. Исходное/,
  ],
  [
    'the number of changed blocks if no volume was changed',
    [{}, { action: 'kept' }],
    /1 блоков скорректировано без изменения числового объёма\./,
  ],
  ['that no change was necessary', [{ action: 'kept' }], /Числовая корректировка объёма не потребовалась/],
])('the card of an adaptation shows %s, only today', (_, blocks, expected) => {
  // The first element can be undefined for the type checker, and a plan without sessions should
  // stop the test with a clear message.
  const [session] = plan.day.sessions
  if (!session) throw new Error('No session')
  // The defaults come before `fields`, so a row states only what differs from a reduced block
  // without a percentage. The index gives each block its own id.
  const adaptedBlocks = blocks.map((fields, index) => ({
    ...blockOf(`${index}`),
    action: 'reduced',
    appliedReductionPercent: null,
    ...fields,
  }))
  const adaptedPlan = { ...adapted, sessions: [{ ...session, blocks: adaptedBlocks }] }
  const data = { adaptedPlan, assignedPlans: [plan], readinessHistory: [entry], athletes: ROSTER }
  expect(renderResults(ATHLETE, data).text).toMatch(expected)
  expect(renderResults(COACH, data).text).toMatch(expected)
  // The adaptation is still in the data, but the selected day is the one after `TODAY`, so its
  // card must be gone.
  expect(renderResults(COACH, data, { selectedDayDate: '2026-03-12' }).text).not.toMatch(expected)
})

test('advises against training on a day with "red" readiness, but keeps its sessions for the report', () => {
  // Both the readiness entry and the adaptation are set to red, so they do not contradict each
  // other.
  const red = { ...entry, status: 'red' } as ReadinessEntry
  const adaptedPlan: AdaptedPlan = { ...adapted, readinessStatus: 'red' }
  const { page, text } = renderResults(ATHLETE, {
    adaptedPlan,
    assignedPlans: [plan],
    readinessHistory: [red],
  })
  expect(text).toContain('Отложить тренировку из-за текущих показателей. Задания ниже сохранены')
  // The adapted plan lists no sessions, so the one card that remains must come from the assigned
  // plan.
  expect(page.querySelectorAll('[data-execution-session]')).toHaveLength(1)
})

// The stop has no effect before the day it was given, but it continues on the days after it.
test.each<[string, string, string[]]>([
  ['the day before the report', '2026-03-09', []],
  ['the day of the report', YESTERDAY, ['Остановить контактную работу']],
  ['today', TODAY, ['Остановить контактную работу']],
])(
  'shows a coach an active contact stop above a newer comment, but not before the report: %s',
  (_, selectedDayDate, expected) => {
    // The id is also used as the message. The date is the same for each entry, so only the time
    // decides which one is newer.
    const writeEntry = (id: string, decision: string, time: string) => {
      const notes = serializeCoachDiaryResponse({ sourceExecutionResultId: 'report', decision, message: id })
      const fields = { id, athleteId: 'anna', entryDate: YESTERDAY, updatedAt: `${YESTERDAY}T${time}` }
      return diaryEntryOf(notes, ['strength'], fields)
    }
    // The entry from 20:00 is newer and changes nothing, but must not replace the stop from 19:00.
    // The last entry also orders a stop, but for another athlete; if it were counted, the list
    // would have two stops.
    const coachDiaryEntries = [
      writeEntry('К врачу', 'stop_contact_work', '19:00'),
      writeEntry('Завтра на ковёр', 'no_change', '20:00'),
      { ...writeEntry('Чужой', 'stop_contact_work', '19:00'), athleteId: 'boris' },
    ]
    const { page } = renderResults(COACH, { athletes: ROSTER, coachDiaryEntries }, { selectedDayDate })
    const stops = [...page.querySelectorAll('[data-standing-stop]')]
    expect(stops.map(stop => stop.querySelector('strong')?.textContent)).toEqual(expected)
    // The athlete acknowledges the contact stop, not the coach.
    expect(page.querySelector('[data-standing-stop] button')).toBeNull()
  },
)

test('shows a coach that the athlete has reported pain in the readiness entry, even if it is the last reason', () => {
  // Builds the readiness entry with one reason for each code, in the given order, and returns the
  // text of its tile.
  const readReadiness = (codes: string[]) => {
    const explanation = codes.map(code => ({ code, label: '', impact: 0 }))
    const { page } = renderResults(COACH, { athletes: ROSTER, readinessHistory: [{ ...entry, explanation }] })
    const tiles = [...page.querySelectorAll('.day-figures .tile')].map(({ textContent }) => textContent)
    return tiles.find(text => text?.startsWith('Готовность'))
  }
  expect(readReadiness(['fatigue', 'soreness'])).toBe('Готовность 61 Обсудить снижение нагрузки')
  // Pain is in the third place, so it would be lost if only the first two reasons were read. The
  // rest of the text stays the same as without pain.
  expect(readReadiness(['fatigue', 'soreness', 'pain'])).toBe(
    'Готовность 61 Обсудить снижение нагрузки · Отмечена боль',
  )
})

test('tells a coach what to do without a team, without a plan, and without a plan on the selected day', () => {
  // The three steps go from no athletes, to an athlete without a plan, to a plan on another day.
  // Each must give its own advice.
  expect(renderResults(COACH, {}).text).toMatch(/^Выберите спортсмена/)
  expect(renderResults(COACH, { athletes: ROSTER }).text).toContain('Нет блоков для результата')

  const { page, text } = renderResults(
    COACH,
    { athletes: ROSTER, assignedPlans: [plan] },
    { selectedDayDate: '2026-03-12' },
  )
  expect(text).toContain('На выбранную дату нет плана')
  const days = [...page.querySelectorAll('[data-execution-date-filter] option')].map(day => day.textContent)
  // The selected day is offered although it has no plan, so the filter can show the current
  // choice. The day of the plan follows it.
  expect(days).toEqual(['12 мар. 2026 г. · выбранный день', '11 мар. 2026 г. · '])
})

test('shows a coach how much of the plan was reported, and which data of the day is missing', () => {
  const empty = renderResults(COACH, { athletes: ROSTER }).page.querySelector('.card.is-empty')
  // Accepts a missing card and returns an empty list for it, so the comparison fails with a
  // readable difference and not with an exception.
  const readTiles = (card: Element | null | undefined) =>
    [...(card?.querySelectorAll('.tile') ?? [])].map(tile => tile.textContent)
  expect(empty?.textContent).toContain('11 мар. 2026 г. · нет плана')
  // Compares the complete list, so a tile that is added, removed or moved also fails here.
  expect(readTiles(empty)).toEqual([
    'План нет плана на сегодня не назначено',
    'Упражнения - нет заданий',
    'Нагрузка 0 / 0 нет плановой нагрузки',
    'Источник нагрузки Нет факта приоритет: факт спортсмена → устройство → оценка',
    'Полнота факта 0% 0 из 0 блоков имеют отметку',
    'Готовность - нет записи',
    'Сон устройства - сон не пришёл',
    'Пульс покоя - пульс не пришёл',
    'Тренировки устройства - тренировки не пришли',
  ])

  // The only block is completed, which gives 1 of 1 exercises and a completeness of 100%.
  const executionResults = [resultOf('strength', { athleteId: 'anna', completed: true, notes: 'Легко' })]
  const { page, text } = renderResults(COACH, { athletes: ROSTER, assignedPlans: [plan], executionResults })
  // Checks just the two tiles that the report changes and ignores the others.
  expect(readTiles(page.querySelector('.card'))).toEqual(
    expect.arrayContaining([
      'Упражнения 1/1 1 вып. · 0 част. · 0 нет',
      'Полнота факта 100% 1 из 1 блоков имеют отметку',
    ]),
  )
  expect(text).toMatch(/Комментарий спортсмена утро: Легко/)
})

const restriction = {
  bodyArea: 'knee',
  side: 'right',
  change: 'appeared',
  impact: 'stopped_session',
} as const
/**
 * The text for `restriction`, with its four values in order: body area, side, change and impact.
 */
const PAIN = 'ограничение: Колено · Правая · Появилось сегодня · Тренировка остановлена'

// A comment alone hides the other answers, pain is shown along with it, and without a comment all
// answers appear. The last row looks like a formatted diary but is plain text, so it must not be
// cut at "комментарий".
test.each<[string, string, string]>([
  ['the comment', serializeAthleteSessionDiary({ comment: 'Легко' }), 'утро: Легко'],
  [
    'the pain and the comment',
    serializeAthleteSessionDiary({ blockers: ['pain_or_restriction'], restriction, comment: 'Хруст' }),
    `утро: ${PAIN} · комментарий: Хруст`,
  ],
  [
    'all answers of a report without a comment',
    serializeAthleteSessionDiary({ completion: 'completed' }),
    'утро: По плану · получилось: не отмечено · помешало: Ничего',
  ],
  ['the complete text of a plain note', 'Бег · комментарий: нет', 'утро: Бег · комментарий: нет'],
])('shows %s above the report of a session', (_, notes, expected) => {
  const executionResults = [resultOf('strength', { athleteId: 'anna', notes })]
  const { page } = renderResults(COACH, { athletes: ROSTER, assignedPlans: [plan], executionResults })
  expect(readVisibleNote(page)).toBe(expected)
})

/** Returns the athlete's comment above the reports, without the parts that only screen readers get. */
function readVisibleNote(page: HTMLElement): string | undefined {
  // Removes the hidden parts from the page itself, so elements for screen readers in this note
  // cannot be checked afterwards.
  const note = page.querySelector('.day-comment .quote')
  for (const hidden of note?.querySelectorAll('.visually-hidden') ?? []) hidden.remove()
  return note?.textContent
}

test('shows all answers above a closed report, which belongs to a second plan or to a cancelled session', () => {
  const listSession = (blockId: string) => [sessionOf([blockOf(blockId)])]
  // The first plan has one open and one cancelled session. The second plan starts out collapsed,
  // so the coach sees neither its report nor the cancelled one without a tap.
  const firstDay = { sessions: listSession('open'), cancelledSessions: listSession('cancelled') }
  const assignedPlans = [
    planOf(firstDay, { athleteId: 'anna' }),
    planOf({ sessions: listSession('second') }, { athleteId: 'anna', id: 'plan 2' }),
  ]
  // The comment is also the block id, so each comment shows which report it came from.
  const reportOf = (comment: string, assignedPlanId: string) =>
    resultOf(comment, {
      assignedPlanId,
      notes: serializeAthleteSessionDiary({ blockers: ['fatigue'], comment }),
    })
  const executionResults = [
    reportOf('open', 'plan'),
    reportOf('cancelled', 'plan'),
    reportOf('second', 'plan 2'),
  ]
  const { page } = renderResults(COACH, { athletes: ROSTER, assignedPlans, executionResults })
  // Notes are separated by a blank line. The first belongs to the open report and has just the
  // comment, while the other two repeat the answers, such as fatigue.
  expect(readVisibleNote(page)?.split('\n\n')).toEqual([
    'утро: open',
    expect.stringMatching(/помешало: Усталость · комментарий: cancelled$/),
    expect.stringMatching(/помешало: Усталость · комментарий: second$/),
  ])
})

test('opens the details of a block if a coach’s correction arrives, and lets the coach close them', () => {
  const report = resultOf('strength', { athleteId: 'anna' })
  const latestCorrection = { actorName: 'Сергей' }
  // Renders the same report with changed fields. `states` carries over what the user had opened or
  // closed on an earlier page.
  const renderReport = (fields: Partial<ExecutionResult>, states?: ElementStates) => {
    const executionResults = [{ ...report, ...fields }]
    const { page } = renderResults(COACH, { athletes: ROSTER, assignedPlans: [plan], executionResults })
    if (states) restoreElementStates(page, states)
    const details = page.querySelector<HTMLDetailsElement>('.block-load')
    if (!details) throw new Error('No details')
    return { details, page }
  }
  const before = renderReport({})
  expect(before.details.open).toBe(false)

  // The captured state says closed, but the correction is new and must open the details all the
  // same.
  const corrected = renderReport({ latestCorrection }, captureElementStates(before.page))
  expect(corrected.details.textContent).toContain('исправлено тренером: Сергей')
  expect(corrected.details.open).toBe(true)

  corrected.details.open = false
  // The correction is the same as before, so the state that the coach chose must now win.
  expect(renderReport({ latestCorrection }, captureElementStates(corrected.page)).details.open).toBe(false)
})

test('shows "not done" to a coach only if the device data is loaded, because a watch can confirm the training', () => {
  const all = readDay(TODAY, 'anna')
  // Removes the coverage of the device data and leaves the other records of the day loaded.
  const trainingCoverage = Object.fromEntries(Object.entries(all).filter(([key]) => !key.includes('devices')))
  const data = { assignedPlans: [plan], athletes: ROSTER }
  const readTexts = (coverage: Record<string, string>) =>
    renderResults(COACH, { ...data, trainingCoverage: coverage }, { selectedDayDate: TODAY }).text
  expect(readTexts(all)).toMatch(/Не выполнено.*0\/1/)
  expect(readTexts(trainingCoverage)).toContain('Загружаю…')
  // Neither a verdict, nor a count, nor a missing entry may be claimed while the device data is
  // still to come.
  expect(readTexts(trainingCoverage)).not.toMatch(/Не выполнено|0\/1|нет записи/i)
})

test('collapses the values of a plan if it is the only one of the day, and shows them if there are several', () => {
  const second = planOf([blockOf('mat')], { id: 'second', athleteId: 'anna' })
  // Filters by the title, because the plans themselves are `details` elements as well and contain
  // these panels.
  const getOpenStates = (assignedPlans: (typeof plan)[]) => {
    const { page } = renderResults(COACH, { athletes: ROSTER, assignedPlans }, { selectedDayDate: TODAY })
    const panels = [...page.querySelectorAll<HTMLDetailsElement>('details')]
    return panels
      .filter(panel => panel.textContent?.trim().startsWith('Аналитика дня'))
      .map(({ open }) => open)
  }
  expect(getOpenStates([plan])).toEqual([false])
  // With two plans, the day no longer has a single set of values, so the panel of each plan starts
  // open.
  expect(getOpenStates([plan, second])).toEqual([true, true])
})
