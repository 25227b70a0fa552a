// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ServerApp } from '../../server/app'
import { MobileApiClient } from '../../src/api/client'
import { DEFAULT_DOMAINS } from '../../src/api/training-data'
import { getCoachDiaryInboxSignals } from '../../src/lib/coach-review/inbox'
import { buildOfflineCoachDayAiReview } from '../../src/lib/coach-review/offline-review'
import { getCoachDayCleanSummary } from '../../src/lib/training/day/coach-day-data'
import { renderAppShell } from '../../src/screens/app/shell.view'
import { loadStoredState } from '../../src/screens/app/stored-state'
import { type AppState, createAppState, createViewState } from '../../src/screens/common/state'
import { getScreensForRole } from '../../src/screens/common/tabs'
import { createInitialNutritionUiState } from '../../src/screens/nutrition/nutrition-ui'
import { createMobilePlansUiState, type PlansSection } from '../../src/screens/training/plans-ui-state'
import { createEmptySnapshot, mergeMobileAppDataLoadResult } from '../../src/storage/snapshot'
import { saveSnapshot } from '../../src/storage/stored-snapshot'
import { mergeTrainingData } from '../../src/storage/training-data'
import type { ReadinessPayload } from '../../src/types/readiness'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import { openDemoSession } from '../demo-session'
import { openDemoServer } from './demo-server'

const ADDRESS = 'http://localhost:8787/api/v1'
const SUNDAY = '2026-03-08'
const WEDNESDAY = '2026-03-11'

/**
 * The answers of a tired athlete for today, from which `createRecords` gets its adapted plan.
 */
const TIRED: ReadinessPayload = {
  entryDate: WEDNESDAY,
  observationContext: { observedAt: null, trainingRelation: 'unknown' },
  sleepHours: 5,
  sleepQuality: 2,
  generalFeeling: 2,
  fatigueLevel: 4,
  muscleSoreness: 4,
  motivationLevel: 3,
  restingHr: 60,
  bodyWeight: 74,
  painLevel: 0,
  illnessFlag: false,
  feverFlag: false,
}

beforeEach(() => {
  // Replaces only `Date`. Real timers go on, so code that waits for one doesn't hang.
  vi.useFakeTimers({ now: new Date(`${WEDNESDAY}T08:00:00`), toFake: ['Date'] })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  localStorage.clear()
})

type Role = 'athlete' | 'coach' | 'canteen'

it.each<Role>(['athlete', 'coach', 'canteen'])(
  'renders every screen of the %s if any stored value is missing, null or of another type',
  async role => {
    // Has to come before `listViews`, which reads the session and the snapshot back from local
    // storage.
    const data = await storeSmallSnapshot(role)
    const views = listViews(data)
    // Collects the errors instead of stopping at the first, so that one run names the damaged
    // paths that fail. A copy adds one error at most, because the first view that throws ends its
    // loop.
    const errors: string[] = []
    for (const { path, damaged } of createDamagedCopies(data)) {
      // Replaces only the snapshot; the session and the selected athlete stay intact.
      // `JSON.stringify` omits a field that is undefined, which makes it missing, and writes an
      // undefined list item as null.
      localStorage.setItem('kaldrin.mobile.snapshot', JSON.stringify(damaged))
      try {
        const stored = loadStoredState()
        for (const view of views) renderView(stored, view)
      } catch (error) {
        errors.push(`${path}: ${error}`)
      }
    }

    expect(errors).toEqual([])
  },
)

/** Stores two days of an athlete as the user's local data, reduced to one or two records of each kind. */
async function storeSmallSnapshot(role: Role): Promise<MobileDataSnapshot> {
  const server = openDemoServer()
  vi.stubGlobal('fetch', (url: string, init: RequestInit) => server.fetch(new Request(url, init)))
  // Comes before the data are loaded, so that the new records are among them.
  const { athleteId, blockIds } = await createRecords(server)
  const { client, records, user } = signIn(server, role)
  const load = await client.loadAppData(role, SUNDAY, athleteId)
  // The screens show Sunday, for which the canteen has no menus. Uses those of Wednesday instead.
  const { nutrition } = await client.loadNutritionDay(WEDNESDAY, role === 'coach' ? athleteId : null)
  const menus = nutrition ? { ...nutrition, date: SUNDAY } : null
  let data = mergeMobileAppDataLoadResult(createEmptySnapshot(), { ...load, nutrition: menus }, SUNDAY)
  if (role !== 'canteen') {
    const domains = [...DEFAULT_DOMAINS, 'adaptedPlan'] as const
    const day = { athleteId, entryDate: SUNDAY, planMode: 'day', domains } as const
    data = mergeTrainingData(data, await client.loadTrainingData(role, day))
  }
  if (role === 'coach') {
    // Builds the review from the merged training data, so this can't move above the merge.
    const { dayPayload } = buildOfflineCoachDayAiReview(getCoachDayCleanSummary({ data }, athleteId, SUNDAY))
    const { review } = await client.generateCoachDayAiReview(athleteId, SUNDAY, dayPayload)
    data = { ...data, coachAiReviews: [review] }
  }
  server.close()

  // Every remaining field costs up to three damaged copies, and each copy is rendered in all
  // views. With the full lists, the number of renders would multiply.
  const small = reduceLists(data, blockIds, athleteId) as MobileDataSnapshot
  for (const [key, record] of Object.entries(records)) localStorage.setItem(key, JSON.stringify(record))
  localStorage.setItem('kaldrin.mobile.selectedAthleteId', athleteId)
  saveSnapshot(small, user.id)
  return small
}

function signIn(server: ServerApp, role: Role) {
  const { token, user, records } = openDemoSession(server, role, 'granted')
  return { client: new MobileApiClient(ADDRESS, token), user, records }
}

/**
 * Creates records on the server that the demo data lack: a cancelled session and a coach entry about the
 * other session on Sunday, and an adapted plan for today. Returns the ID of one block of each session.
 */
async function createRecords(server: ServerApp): Promise<{ athleteId: string; blockIds: string[] }> {
  const athlete = signIn(server, 'athlete')
  const coach = signIn(server, 'coach')
  const athleteId = athlete.user.athleteId ?? ''
  await athlete.client.submitReadiness(TIRED, 'tired', athleteId)

  const sunday = { athleteId, entryDate: SUNDAY }
  const { domains } = await coach.client.loadTrainingData('coach', { ...sunday, planMode: 'day' })
  const [plan] = domains.plans ?? []
  const [cancelled, completed] = plan?.day.sessions ?? []
  const [first, second] = [cancelled?.blocks[0], completed?.blocks[0]]
  // Stops here if the demo data change, rather than letting the test go on without these records.
  // A missing session also has no first block, so checking `second` covers `completed`.
  if (!plan || !cancelled || !first || !second) throw new Error('The athlete has not trained twice on Sunday')
  const status = { status: 'cancelled', expectedRevision: 0 } as const
  await coach.client.updateAssignedSessionStatus(plan.id, cancelled.id, status)
  const comment = { ...sunday, assignedPlanId: plan.id, scope: 'tasks', notes: 'Хорошая работа' } as const
  // Names the block, so that `reduceLists` finds its ID in the coach entry and keeps that entry.
  const tasks = { assignedBlockIds: [second.id], assignedExerciseIds: [] }
  await coach.client.submitCoachDiary({ ...comment, ...tasks }, 'comment')
  return { athleteId, blockIds: [first.id, second.id] }
}

/**
 * Reduces each list to the items that mention one of the blocks. Without any, keeps one item, today's if
 * possible.
 */
function reduceLists(value: unknown, blockIds: readonly string[], athleteId: string): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (!Array.isArray(value)) {
    const fields = Object.entries(value).map(([name, content]) => [
      name,
      reduceLists(content, blockIds, athleteId),
    ])
    return Object.fromEntries(fields)
  }
  // Searches for the text with its quotes, so only a whole string matches: `2026-03-11` finds that
  // date, but not a time such as `2026-03-11T08:00:00`.
  const mentions = (text: string) => (item: unknown) => JSON.stringify(item).includes(`"${text}"`)
  const ofBlocks = value.filter(item => blockIds.some(id => mentions(id)(item)))
  // For an empty list, this gives one undefined item, which the check of the length below
  // discards.
  const kept =
    ofBlocks.length > 0
      ? ofBlocks
      : [value.find(mentions(WEDNESDAY)) ?? value.find(mentions(athleteId)) ?? value[0]]
  return value.length > 0 ? kept.map(item => reduceLists(item, blockIds, athleteId)) : []
}

/**
 * The section is apart from the patch because it belongs to the state of the plans, which
 * `renderAppShell` takes as a separate argument.
 */
interface View {
  patch: Partial<AppState>
  section: PlansSection
}

/** Returns all different views of the data: each screen as it opens, and with each of its details open. */
function listViews(data: MobileDataSnapshot): View[] {
  const stored = loadStoredState()
  // Adds the inbox signals, which are computed from the data, so that their IDs can open details
  // too.
  const records = [...Object.values(data), getCoachDiaryInboxSignals({ ...stored, data })]
  const ids = records.flatMap(list => (Array.isArray(list) ? list.map(({ id }) => id) : []))
  const metrics = ['pulse', 'sleep', 'steps'].map(watchDetailMetric => ({ watchDetailMetric }))
  // Derives the details from the initial view state, so a new field is covered without a change
  // here. A field that is false opens with true; one that is null and ends in `Id` is tried with
  // all collected IDs, whatever record they belong to.
  const openings = Object.entries(createViewState()).flatMap(([field, closed]) => {
    const opened = closed === false ? [true] : closed === null && field.endsWith('Id') ? ids : []
    return opened.map(value => ({ [field]: value }))
  })
  const views = new Map<string, View>()
  for (const { id: selectedScreen } of getScreensForRole(stored.session.user?.role)) {
    for (const opening of [{}, ...metrics, ...openings]) {
      for (const section of ['current', 'history'] as const) {
        const view = { patch: { ...opening, selectedScreen }, section }
        const page = renderView(stored, view)
        // An ID that opens nothing gives the same page as the closed screen, and is dropped here.
        // The empty opening comes first, so the plain view is the one that stays.
        if (!views.has(page)) views.set(page, view)
      }
    }
  }
  return [...views.values()]
}

function renderView(stored: ReturnType<typeof loadStoredState>, { patch, section }: View): string {
  // The patch comes last, so that it wins over the defaults. The dates select Sunday, for which
  // the data were loaded, although the clock shows Wednesday.
  const state = {
    ...createAppState(stored),
    selectedDayDate: SUNDAY,
    executionDateFilter: SUNDAY,
    planDateFilter: SUNDAY,
    ...patch,
  }
  const plansUi = { ...createMobilePlansUiState(), section }
  const page = renderAppShell(state, createInitialNutritionUiState(), plansUi)
  // Ignores a class of the frame, so that two views with the same screen count as one.
  return page.toString().replace(' is-watch-detail', '')
}

/**
 * Yields copies of the value. In each, one field or item at any depth is missing, null or of another type.
 */
function* createDamagedCopies(value: unknown): Generator<{ path: string; damaged: unknown }> {
  // Ends the recursion: a plain value has no fields to damage. `{ a: { b: 1 } }` gives six copies,
  // three with another `a` and three with another `a.b`.
  if (typeof value !== 'object' || value === null) return
  for (const [name, content] of Object.entries(value)) {
    // Copies only this level and shares the rest with the original, which therefore stays
    // unchanged. In a list, the name is the index, so the assignment replaces that item.
    const replace = (next: unknown) =>
      Object.assign(Array.isArray(value) ? [...value] : { ...value }, { [name]: next })
    for (const next of [undefined, null, typeof content === 'string' ? 7 : 'text']) {
      // Skips a copy that would equal the original: a field that is already null gives two copies
      // instead of three.
      if (next !== content) yield { path: `${name} = ${next}`, damaged: replace(next) }
    }
    for (const { path, damaged } of createDamagedCopies(content)) {
      yield { path: `${name}.${path}`, damaged: replace(damaged) }
    }
  }
}
