// @vitest-environment node
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createServerApp } from '../../server/app'
import { MobileApiClient } from '../../src/api/client'
import { addDays, todayValue } from '../../src/lib/dates'
import { createUuid } from '../../src/lib/ids'
import type { MenstrualEpisodeInput, MenstrualJournalState } from '../../src/types/menstrual-journal'
import type { UserRole } from '../../src/types/session'

const ADDRESS = 'http://localhost:8787/api/v1'
const server = createServerApp({ database: ':memory:' })

beforeAll(() => {
  vi.stubGlobal('fetch', (url: string, init: RequestInit) => server.fetch(new Request(url, init)))
})
afterAll(() => {
  vi.unstubAllGlobals()
  server.close()
})

async function signIn(role: UserRole) {
  const { email = '', password = '' } = server.signIns.find(account => account.role === role) ?? {}
  const { sessionToken, user } = await new MobileApiClient(ADDRESS, null).login(email, password)
  return { client: new MobileApiClient(ADDRESS, sessionToken ?? null), user }
}

test.each<UserRole>(['athlete', 'coach', 'admin', 'canteen'])(
  'the server answers every read of a load: %s',
  async role => {
    const { client, user } = await signIn(role)
    expect(await client.me()).toEqual({ user })
    const { nutritionLoadState, prescriptionChangesUnavailable, loadScope, assignedPlans } =
      await client.loadAppData(role, todayValue(), user.athleteId)
    expect(nutritionLoadState).not.toBe('unavailable')
    expect(prescriptionChangesUnavailable ?? false).toBe(false)
    expect(loadScope?.unavailableFields ?? []).toEqual([])
    expect(assignedPlans.length > 0).toBe(role !== 'canteen')
  },
)

test.each<UserRole>(['athlete', 'coach'])('the server answers every focused read: %s', async role => {
  const { client, user } = await signIn(role)
  const entryDate = todayValue()
  const athleteId =
    user.athleteId ?? (await client.loadAppData(role, entryDate, null)).athletes[0]?.athleteId ?? ''
  for (const planMode of ['active', 'day'] as const) {
    const loaded = await client.loadTrainingData(role, {
      athleteId,
      entryDate,
      planMode,
      domains: ['plans', 'execution', 'diary', 'readiness', 'prescriptionChanges', 'adaptedPlan'],
    })
    expect(loaded.unavailable).toEqual([])
    expect(Object.keys(loaded.domains)).toHaveLength(6)
  }
  const page = await client.loadAssignedPlanHistoryPage(role, { athleteId, limit: 5 })
  expect(page).toMatchObject({ legacyComplete: false, plans: { length: 5 } })
})

test('a wrong password and an ended session are told in Russian', async () => {
  const email = server.signIns[0]?.email ?? ''
  await expect(new MobileApiClient(ADDRESS, null).login(email, 'wrong')).rejects.toMatchObject({
    message: 'Неверный логин или пароль.',
    statusCode: 401,
  })
  const { client } = await signIn('coach')
  await client.logout()
  await expect(client.me()).rejects.toMatchObject({
    message: 'Сессия истекла. Войдите снова.',
    statusCode: 401,
  })
})

test('the cycle journal keeps to its consent and its versions, and a coach sees it only when shared', async () => {
  const [vera, alina, coach] = ['vera', 'alina', 'trener'].map(openClient)
  if (!vera || !alina || !coach) throw new Error('The demo team lacks someone')
  const VERA = 'athlete-vera'
  const countShared = async () => {
    const path = `/coach/athletes/${VERA}/menstrual-journal`
    return (await coach.request<Pick<MenstrualJournalState, 'episodes'>>(path)).episodes.length
  }
  const id = createUuid()
  const startDate = addDays(todayValue(), -3)
  const save = (change: Partial<MenstrualEpisodeInput>, client = vera, athleteId = VERA) =>
    client.saveMenstrualEpisode(
      id,
      {
        startDate,
        endDate: null,
        painLevel: null,
        impact: 'unknown',
        expectedVersion: 0,
        consentVersion: 1,
        ...change,
      },
      athleteId,
    )

  const { consent, episodes } = await vera.getMenstrualJournal(VERA)
  expect(consent).toEqual({ enabled: true, shareWithCoach: false, version: 1 })
  expect(await countShared()).toBe(0)
  const created = await save({})
  expect(created.episodes).toHaveLength(episodes.length + 1)
  await expect(save({ painLevel: 4 })).rejects.toMatchObject({ statusCode: 409 })
  await expect(save({ expectedVersion: 1, endDate: addDays(startDate, -1) })).rejects.toMatchObject({
    statusCode: 400,
  })
  const corrected = await save({ expectedVersion: 1, painLevel: 4 })
  expect(corrected.episodes.find(episode => episode.id === id)).toEqual({
    id,
    version: 2,
    startDate,
    endDate: null,
    painLevel: 4,
    impact: 'unknown',
  })

  await vera.saveMenstrualConsent({ enabled: true, shareWithCoach: true, expectedVersion: 1 }, VERA)
  expect(await countShared()).toBe(episodes.length + 1)
  await expect(save({ expectedVersion: 2 })).rejects.toMatchObject({ statusCode: 409 })

  await alina.saveMenstrualConsent(
    { enabled: true, shareWithCoach: false, expectedVersion: 0 },
    'athlete-alina',
  )
  await expect(save({ expectedVersion: 2 }, alina, 'athlete-alina')).rejects.toMatchObject({
    statusCode: 404,
  })
  const foreign = await alina.deleteMenstrualEpisode(id, 2, 'athlete-alina')
  expect(foreign.episodes).toEqual([])

  const off = await vera.saveMenstrualConsent(
    { enabled: false, shareWithCoach: true, expectedVersion: 2 },
    VERA,
  )
  expect(off.consent).toEqual({ enabled: false, shareWithCoach: false, version: 3 })
  expect(off.episodes).toHaveLength(episodes.length + 1)
  expect(await countShared()).toBe(0)
  await expect(save({ expectedVersion: 2, consentVersion: 3 })).rejects.toMatchObject({ statusCode: 409 })
  await expect(vera.deleteMenstrualEpisode(id, 1, VERA)).rejects.toMatchObject({ statusCode: 409 })
  for (const _ of ['deleted', 'repeated after a lost answer']) {
    expect((await vera.deleteMenstrualEpisode(id, 2, VERA)).episodes).toHaveLength(episodes.length)
  }
})

function openClient(login: string): MobileApiClient {
  const user = server.signIns.find(({ email }) => email.startsWith(`${login}@`))?.user
  return new MobileApiClient(ADDRESS, user ? server.openSession(user) : null)
}
