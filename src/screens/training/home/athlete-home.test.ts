// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import {
  blockOf,
  diaryEntryOf,
  exerciseOf,
  planOf,
  readDay,
  resultOf,
  sessionOf,
  stateOf,
} from '../../../../tests/records'
import { createMobileConnectionState } from '../../../lib/connection-status'
import { serializeAthleteSessionDiary } from '../../../lib/diary/athlete-session-diary'
import { serializeCoachDiaryResponse } from '../../../lib/diary/coach-diary-response'
import { setMarkup } from '../../../lib/markup'
import type { ReadinessEntry } from '../../../types/readiness'
import type { MobileSession } from '../../../types/session'
import type { MobileDataSnapshot } from '../../../types/snapshot'
import { renderAthleteHomeCard, renderAthleteNextStartCard } from './athlete-home.view'

const TODAY = '2026-03-11'
/**
 * The role and both ids have to fit the records below: 'athlete' is also the athlete id of the
 * readiness entry and of the coach's note.
 */
const session = { user: { id: 'user', role: 'athlete', athleteId: 'athlete' } } as MobileSession
/**
 * Contains only the fields that these tests need, hence the cast. Single tests spread it and
 * replace the day, the status or the reasons.
 */
const entry = {
  athleteId: 'athlete',
  entryDate: TODAY,
  score: 74,
  status: 'yellow',
  explanation: [{ code: 'fatigue', label: '', impact: 0 }],
} as unknown as ReadinessEntry

beforeEach(() => {
  // A date and time without a zone is parsed as local time, so today is 11 March in whatever time
  // zone the tests run.
  vi.useFakeTimers({ now: new Date(`${TODAY}T08:00`) })
  // The expected texts are Russian, so the language must not depend on the environment.
  vi.stubGlobal('navigator', { language: 'ru' })
  // Vitest runs the function returned from `beforeEach` after each test, which keeps the fake
  // clock and navigator out of other tests.
  return () => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  }
})

/**
 * Renders the card for an online athlete with an empty queue. The whole day counts as loaded
 * unless `data` brings its own `trainingCoverage`, which replaces the default because it is spread
 * last.
 */
function renderCard(data: Partial<MobileDataSnapshot>): HTMLElement {
  const root = document.createElement('div')
  const connection = createMobileConnectionState(true)
  const state = {
    ...stateOf({ trainingCoverage: readDay(TODAY), ...data }),
    connection,
    isOnline: true,
    queue: [],
    session,
  }
  setMarkup(root, renderAthleteHomeCard(state, 'athlete', TODAY))
  return root
}

it("shows the readiness score, the completed part of the training and the coach's comment", () => {
  const card = renderCard({
    readinessHistory: [entry],
    assignedPlans: [planOf([blockOf('strength'), blockOf('mat')])],
    executionResults: [resultOf('strength', { completed: true })],
    coachDiaryEntries: [
      {
        id: 'note',
        athleteId: 'athlete',
        assignedPlanId: 'plan',
        entryDate: TODAY,
        scope: 'day',
        notes: ' Без спарринга ',
        assignedBlockIds: [],
        assignedExerciseIds: [],
        coachName: 'Асель',
        updatedAt: 'soon',
      },
    ],
  })
  // Also contains the text of visually hidden elements, so these patterns check the content and
  // its order, not what is visible.
  const text = readText(card)
  expect(card.querySelector('.readiness-yellow .card-figure')?.textContent).toBe('74')
  expect(text).toMatch(/^Сегодня Частично 11 мар\. 2026 г\. · выполнение 1\/2 74/)
  expect(text).toMatch(/74 · Обсудить снижение нагрузки Выраженная усталость Выполнение 1\/2 частично/)
  expect(text).toMatch(/Снизить нагрузку\. Выраженная усталость\. А Асель Без спарринга/)
  // The view cuts the list off at three rows, so three neutral rows mean that all shown rows are
  // neutral.
  expect(card.querySelectorAll('.readiness-factor-row.is-neutral')).toHaveLength(3)
})

// The advice names only two reasons. Fatigue and soreness both fit into it, so the separate list
// is redundant. Pain as a third reason appears in neither the advice nor the answers, so the list
// must stay visible.
it.each([
  [['fatigue', 'soreness'], true],
  [['fatigue', 'soreness', 'pain'], false],
])('reasons %j: hides their list only if the advice contains all of them: %s', (codes, isHidden) => {
  const explanation = codes.map(code => ({ code, label: '', impact: 0 }))
  const card = renderCard({ readinessHistory: [{ ...entry, explanation }] })
  expect(card.querySelector('.readiness-overview small')?.classList.contains('visually-hidden')).toBe(
    isHidden,
  )
})

// The two cases show the count in different places. With all data it is in the readiness overview.
// While the readiness is missing, the overview is left out and the heading shows the count.
it.each([
  ['all data', readDay(TODAY)],
  ['everything except the readiness', omitReadiness(readDay(TODAY))],
])('shows "0/1" instead of "not done" before the training, after loading %s', (_name, trainingCoverage) => {
  const card = renderCard({ assignedPlans: [planOf([blockOf('strength')])], trainingCoverage })
  // `textContent` ignores CSS. Without removing these elements, the hidden status 'Не выполнено'
  // would make the last check fail.
  for (const hidden of card.querySelectorAll('.visually-hidden')) hidden.remove()
  expect(readText(card)).toContain('0/1')
  expect(readText(card)).not.toMatch(/не выполнено/i)
})

// Exercises take precedence over blocks in the count, so one finished exercise gives 1/1 although
// the run is still open. Only the text after the count reveals the open block.
it('names the open block if all exercises are done but a block without exercises is not', () => {
  const strength = blockOf('strength', { exercises: [exerciseOf('squat')] })
  const card = renderCard({
    assignedPlans: [planOf([strength, blockOf('run')])],
    executionResults: [resultOf('strength', { completed: true })],
  })
  expect(readText(card)).toContain('Выполнение 1/1 частично · ещё 1 блок не выполнен')
})

it("shows yesterday's decision of the coach if it was made in the evening", () => {
  const notes = serializeCoachDiaryResponse({
    sourceExecutionResultId: 'report',
    decision: 'discuss_in_person',
    message: 'Утром к врачу',
  })
  // The entry belongs to the day before but was updated at 21:00, while the clock of the test
  // stands at 08:00 on the next morning.
  const answer = diaryEntryOf(notes, [], { entryDate: '2026-03-10', updatedAt: '2026-03-10T21:00:00' })
  const card = renderCard({ coachDiaryEntries: [answer] })
  expect(card.querySelector('.quote')?.textContent).toBe('Вчера: Обсудить лично. Утром к врачу')
})

// A stop of today or yesterday removes the advice of a green day, and one from two days ago no
// longer does. Yellow advice already restricts the training, so it stays despite the stop.
// Undefined means that there is no advice element.
it.each([
  [TODAY, 'green', undefined],
  ['2026-03-10', 'green', undefined],
  ['2026-03-09', 'green', 'Плановая нагрузка по текущей анкете. Выраженная усталость.'],
  [TODAY, 'yellow', 'Снизить нагрузку. Выраженная усталость.'],
])('contact stop of %s, "%s" readiness: shows the advice %s', (day, status, advice) => {
  const notes = serializeCoachDiaryResponse({
    sourceExecutionResultId: 'report',
    decision: 'stop_contact_work',
    message: 'К врачу',
  })
  const stop = diaryEntryOf(notes, ['mat'], { entryDate: day, updatedAt: `${day}T06:00:00` })
  // The athlete has already acknowledged the stop. That must not bring back the advice to train as
  // planned.
  const confirmed = serializeAthleteSessionDiary({ acknowledgedCoachResponseIds: [stop.id] })
  const card = renderCard({
    coachDiaryEntries: [diaryEntryOf('Сбор в 17:15', [], { id: 'later' }), stop],
    executionResults: [resultOf('mat', { notes: confirmed })],
    readinessHistory: [{ ...entry, status } as ReadinessEntry],
  })
  expect(card.querySelector('.quote')?.textContent).toBe('Сбор в 17:15')
  expect(card.querySelector('.readiness-advice')?.textContent).toBe(advice)
})

const cancelledEvening = sessionOf([blockOf('mat')], { name: 'Вечер', status: 'cancelled' })

it('names a cancelled session', () => {
  // The cancelled session has a block too, but the expected 0/1 counts only the block of the
  // session that still takes place.
  const day = { sessions: [sessionOf([blockOf('strength')])], cancelledSessions: [cancelledEvening] }
  expect(readText(renderCard({ assignedPlans: [planOf(day)] }))).toMatch(
    /^Сегодня Не выполнено .* выполнение 0\/1 Тренировка отменена: Вечер/,
  )
})

it('shows a day as cancelled if all its sessions are', () => {
  const day = { sessions: [], cancelledSessions: [cancelledEvening] }
  const card = renderCard({ assignedPlans: [planOf(day)] })
  // `closest` starts at the heading itself, so this covers a hidden heading as well as a hidden
  // parent.
  expect(card.querySelector('h3')?.closest('.visually-hidden')).toBeNull()
  const text = readText(card)
  expect(text).toMatch(/^Сегодня Тренировка отменена 11/)
  expect(text).not.toContain('Вечер')
})

it("asks for today's readiness answers if there are none, and shows the trend of the days before", () => {
  // Yesterday's entry must not pass for today's: the score stays '-', and the entry only feeds the
  // trend.
  const card = renderCard({ readinessHistory: [{ ...entry, entryDate: '2026-03-10' }] })
  expect(card.querySelector('.is-missing-readiness .card-figure')?.textContent).toBe('-')
  expect(card.querySelector('.readiness-trend-svg.is-mini')).not.toBeNull()
  expect(readText(card)).toMatch(
    /готовность не заполнена заполни готовность до тренировки Выполнение - нет тренировки.*Готовность нет записи/,
  )
  expect(readText(card)).toContain('Сегодня чек-ин не заполнен.')
  // The order matters: the first button is the primary action, here the missing readiness answers.
  expect([...card.querySelectorAll('button')].map(({ dataset }) => dataset['screen'])).toEqual([
    'readiness',
    'results',
  ])
})

it('shows "loading" and asks for nothing until the day is loaded', () => {
  // The dash of the score is directly followed by the training button, so neither an overview nor
  // a request for answers comes between them.
  expect(readText(renderCard({ trainingCoverage: {} }))).toMatch(/^Сегодня Загружаю….*- Открыть выполнение/)
})

it('shows the number of days until the next competition', () => {
  const start = { competitionTitle: 'Кубок', competitionStartDate: TODAY }
  const root = document.createElement('div')
  setMarkup(root, renderAthleteNextStartCard(start))
  expect(readText(root)).toContain('11 мар. 2026 г. · через 0 дн.')
})

/**
 * Relies on the coverage keys containing the word 'readiness'. If they were renamed, nothing would
 * be removed and both cases above would test the same coverage.
 */
function omitReadiness(coverage: Record<string, string>): Record<string, string> {
  return Object.fromEntries(Object.entries(coverage).filter(([key]) => !key.includes('readiness')))
}

/**
 * Collapses the line breaks and indentation of the templates, so that the patterns can use single
 * spaces.
 */
function readText(element: HTMLElement): string {
  return (element.textContent ?? '').replace(/\s+/g, ' ').trim()
}

it('shows "not done" only if the reports of the day are loaded', () => {
  const assignedPlans = [planOf([blockOf('strength')])]
  expect(readText(renderCard({ assignedPlans }))).toMatch(/Не выполнено.*выполнение 0\/1/)
  // Only the plans and the readiness remain loaded. An open block then proves nothing, because its
  // report may exist but not be loaded yet.
  const withoutReports = Object.entries(readDay(TODAY)).filter(([key]) => !key.includes('execution'))
  const text = readText(renderCard({ assignedPlans, trainingCoverage: Object.fromEntries(withoutReports) }))
  expect(text).toMatch(/^Сегодня Загружаю…/)
  expect(text).not.toMatch(/не выполнено|0\/1/i)
})
