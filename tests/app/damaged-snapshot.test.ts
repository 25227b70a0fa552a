// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { MobileApiClient } from '../../src/api/client'
import { renderAppShell } from '../../src/screens/app/shell.view'
import { loadStoredState } from '../../src/screens/app/stored-state'
import { type AppState, createAppState } from '../../src/screens/common/state'
import { getScreensForRole } from '../../src/screens/common/tabs'
import { createInitialNutritionRecipeUiState } from '../../src/screens/nutrition/nutrition-ui'
import { createMobilePlansUiState } from '../../src/screens/training/plans-ui-state'
import {
  createEmptySnapshot,
  mergeMobileAppDataLoadResult,
  normalizeMobileDataSnapshot,
} from '../../src/storage/snapshot'
import { saveSnapshot } from '../../src/storage/stored-snapshot'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import { openDemoServer } from './demo-server'

const ADDRESS = 'http://localhost:8787/api/v1'
const TUESDAY = '2026-03-10'

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-11T08:00:00'), toFake: ['Date'] })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it.each(['athlete', 'coach'] as const)(
  'every screen of the %s is drawn, whichever field a stored record lacks',
  async role => {
    const state = await loadTuesday(role)
    const complaints: string[] = []
    for (const { path, rest } of leaveOneOut(state.data)) {
      try {
        drawScreens({ ...state, data: normalizeMobileDataSnapshot(rest as MobileDataSnapshot) })
      } catch (error) {
        complaints.push(`without ${path}: ${error}`)
      }
    }
    expect(complaints).toEqual([])
  },
)

/** An athlete's day after its training, with one record of each kind. */
async function loadTuesday(role: 'athlete' | 'coach'): Promise<AppState> {
  const server = openDemoServer()
  vi.stubGlobal('fetch', (url: string, init: RequestInit) => server.fetch(new Request(url, init)))
  const findUser = (wanted: string) => server.signIns.find(account => account.role === wanted)?.user
  const user = findUser(role)
  const athleteId = findUser('athlete')?.athleteId ?? null
  if (!user) throw new Error(`The demo team has no ${role}`)
  const client = new MobileApiClient(ADDRESS, server.openSession(user))
  const load = await client.loadAppData(role, TUESDAY, athleteId)
  server.close()

  const data = mergeMobileAppDataLoadResult(createEmptySnapshot(), load, TUESDAY)
  const records = Object.entries(data).map(([field, value]) => [field, takeOne(value)])
  return {
    ...createAppState(loadStoredState()),
    data: Object.fromEntries(records),
    session: { apiBaseUrl: ADDRESS, sessionToken: null, user },
    selectedAthleteId: athleteId,
    selectedDayDate: TUESDAY,
    executionDateFilter: TUESDAY,
    planDateFilter: TUESDAY,
  }
}

function takeOne(value: unknown): unknown {
  if (!Array.isArray(value)) return value
  const ofTuesday = value.filter(item => JSON.stringify(item).includes(`"${TUESDAY}"`))
  return [...ofTuesday, ...value].slice(0, 1)
}

/** The value without one field or item, once for each of them, however deep it lies. */
function* leaveOneOut(value: unknown): Generator<{ path: string; rest: unknown }> {
  if (typeof value !== 'object' || value === null) return
  for (const [name, content] of Object.entries(value)) {
    const replace = (next: unknown) =>
      Object.assign(Array.isArray(value) ? [...value] : { ...value }, { [name]: next })
    yield { path: name, rest: replace(undefined) }
    for (const { path, rest } of leaveOneOut(content)) {
      yield { path: `${name}.${path}`, rest: replace(rest) }
    }
  }
}

function drawScreens(state: AppState): void {
  const { user } = state.session
  saveSnapshot(state.data, user?.id)
  for (const { id } of getScreensForRole(user?.role)) {
    const shown = { ...state, selectedScreen: id }
    renderAppShell(shown, createInitialNutritionRecipeUiState(), createMobilePlansUiState())
  }
}
