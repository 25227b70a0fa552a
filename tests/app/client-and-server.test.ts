// @vitest-environment node
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createServerApp, type ServerApp } from '../../server/app'
import { MobileApiClient } from '../../src/api/client'
import { addDays, todayValue } from '../../src/lib/dates'
import { createUuid } from '../../src/lib/ids'
import type { MenstrualEpisodeInput } from '../../src/types/menstrual-journal'
import type { UserRole } from '../../src/types/session'

const ADDRESS = 'http://localhost:8787/api/v1'
let server: ServerApp

// Each test gets its own in-memory database, so saved data cannot leak between tests. `fetch` is
// routed straight into `server.fetch`, so the real client and server code meet without a network
// port.
beforeEach(() => {
  server = createServerApp({ database: ':memory:' })
  vi.stubGlobal('fetch', (url: string, init: RequestInit) => server.fetch(new Request(url, init)))
})
afterEach(() => {
  vi.unstubAllGlobals()
  server.close()
})

/**
 * Takes the first account with the role and goes through the real login, so the returned client
 * carries a token that the server has issued.
 */
async function signIn(role: UserRole) {
  const { email = '', password = '' } = server.signIns.find(account => account.role === role) ?? {}
  const { sessionToken, user } = await new MobileApiClient(ADDRESS, null).login(email, password)
  return { client: new MobileApiClient(ADDRESS, sessionToken ?? null), user }
}

it.each<UserRole>(['athlete', 'coach', 'admin', 'canteen'])(
  'loadAppData loads all data for the role "%s"',
  async role => {
    const { client, user } = await signIn(role)
    expect(await client.me()).toEqual({ user })
    const { nutritionLoadState, prescriptionChangesUnavailable, loadScope, assignedPlans } =
      await client.loadAppData(role, todayValue(), user.athleteId)
    // The answer itself names parts that could not be loaded, so a resolved promise is not enough.
    // These three checks make sure that nothing was left out.
    expect(nutritionLoadState).not.toBe('unavailable')
    expect(prescriptionChangesUnavailable ?? false).toBe(false)
    expect(loadScope?.unavailableFields ?? []).toEqual([])
    // Compares two booleans, so it checks both directions: the canteen must get no plans, and the
    // other three roles must get at least one.
    expect(assignedPlans.length > 0).toBe(role !== 'canteen')
  },
)

it.each<UserRole>(['athlete', 'coach'])('loadTrainingData loads all data for the role "%s"', async role => {
  const { client, user } = await signIn(role)
  const entryDate = todayValue()
  // A user without an athlete of their own, such as a coach, falls back to the first athlete in
  // the loaded app data.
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
})

it.each<UserRole>(['athlete', 'coach'])('loads five past plans for the role "%s"', async role => {
  const { client, user } = await signIn(role)
  const athleteId =
    user.athleteId ?? (await client.loadAppData(role, todayValue(), null)).athletes[0]?.athleteId ?? ''
  const page = await client.loadAssignedPlanHistoryPage(role, { athleteId, limit: 5 })
  // Only the number of plans is compared, not their content. The test data therefore needs at
  // least five past plans for the chosen athlete.
  expect(page).toMatchObject({ legacyComplete: false, plans: { length: 5 } })
})

it('explains in Russian that the password is wrong or the session has expired', async () => {
  const email = server.signIns[0]?.email ?? ''
  // Both cases have status 401, so only the message tells a wrong password from an expired
  // session.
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

describe('the cycle journal', () => {
  const VERA = 'athlete-vera'
  const ALINA = 'athlete-alina'
  const startDate = addDays(todayValue(), -3)
  let vera: MobileApiClient
  let id: string
  /** The number of episodes before the test adds its own. */
  let oldCount: number

  beforeEach(async () => {
    vera = openClient('vera')
    id = createUuid()
    oldCount = (await vera.getMenstrualJournal(VERA)).episodes.length
  })

  // Saves under the `id` of the current test, so a second call addresses the same episode.
  // Expected version 0 creates it, and consent version 1 is the one that Vera's journal starts
  // with. `fields` overrides these defaults.
  const saveEpisode = (fields: Partial<MenstrualEpisodeInput>, client = vera, athleteId = VERA) => {
    const episode = { startDate, endDate: null, painLevel: null, impact: 'unknown' } as const
    const input = { ...episode, expectedVersion: 0, consentVersion: 1, ...fields }
    return client.saveMenstrualEpisode(id, input, athleteId)
  }
  const saveConsent = (enabled: boolean, shareWithCoach: boolean, expectedVersion: number) =>
    vera.saveMenstrualConsent({ enabled, shareWithCoach, expectedVersion }, VERA)

  it('rejects an outdated version of an episode, and an end before its start', async () => {
    const created = await saveEpisode({})
    expect(created.episodes).toHaveLength(oldCount + 1)

    // The default expected version is still 0, but the first save has already raised the episode
    // to version 1.
    await expect(saveEpisode({ painLevel: 4 })).rejects.toMatchObject({ statusCode: 409 })
    // The expected version is right this time, so only the dates can cause the refusal: the end is
    // four days ago, the start three.
    const endDate = addDays(startDate, -1)
    await expect(saveEpisode({ expectedVersion: 1, endDate })).rejects.toMatchObject({ statusCode: 400 })

    // Neither refused save may have raised the version. It is therefore still 1 here and becomes
    // 2.
    const corrected = await saveEpisode({ expectedVersion: 1, painLevel: 4 })
    expect(corrected.episodes.find(episode => episode.id === id)).toEqual({
      id,
      version: 2,
      startDate,
      endDate: null,
      painLevel: 4,
      impact: 'unknown',
    })
  })

  it('shows the cycle journal to the coach only while the athlete shares it', async () => {
    const coach = openClient('trener')
    const countForCoach = async () => {
      const path = `/coach/athletes/${VERA}/menstrual-journal`
      return (await coach.request<{ episodes: unknown[] }>(path)).episodes.length
    }
    const { consent } = await vera.getMenstrualJournal(VERA)
    expect(consent).toEqual({ enabled: true, shareWithCoach: false, version: 1 })
    expect(await countForCoach()).toBe(0)

    await saveConsent(true, true, 1)
    expect(await countForCoach()).toBe(oldCount)

    // A journal that is switched off is never shared.
    const off = await saveConsent(false, true, 2)
    // The request asked for sharing, but the server stores false. The two saves have raised the
    // consent version from 1 to 3.
    expect(off.consent).toEqual({ enabled: false, shareWithCoach: false, version: 3 })
    expect(await countForCoach()).toBe(0)
  })

  it('rejects an episode with an outdated consent version, or while the journal is switched off', async () => {
    await saveConsent(true, true, 1)
    await expect(saveEpisode({ consentVersion: 1 })).rejects.toMatchObject({ statusCode: 409 })
    // This save raises the consent version to 3. The next episode names exactly that version, so
    // its refusal comes from the journal being off and not from an outdated consent.
    await saveConsent(false, false, 2)
    await expect(saveEpisode({ consentVersion: 3 })).rejects.toMatchObject({ statusCode: 409 })
  })

  it('does not let an athlete change or delete the episode of another one', async () => {
    await saveEpisode({})
    const alina = openClient('alina')
    const consent = { enabled: true, shareWithCoach: false, expectedVersion: 0 }
    // Alina needs a journal that is switched on. Otherwise her request could fail because of the
    // missing consent before the owner of the episode matters.
    await alina.saveMenstrualConsent(consent, ALINA)

    await expect(saveEpisode({ expectedVersion: 1 }, alina, ALINA)).rejects.toMatchObject({ statusCode: 404 })
    // Deleting an episode of someone else raises no error and returns Alina's own empty list. That
    // is why Vera's count has to be checked as well.
    expect((await alina.deleteMenstrualEpisode(id, 1, ALINA)).episodes).toEqual([])
    expect((await vera.getMenstrualJournal(VERA)).episodes).toHaveLength(oldCount + 1)
  })

  it('deletes only the newest version of an episode, even if the journal is switched off', async () => {
    await saveEpisode({})
    await saveEpisode({ expectedVersion: 1, painLevel: 4 })
    const { episodes } = await saveConsent(false, false, 1)
    expect(episodes).toHaveLength(oldCount + 1)

    await expect(vera.deleteMenstrualEpisode(id, 1, VERA)).rejects.toMatchObject({ statusCode: 409 })
    // The second pass deletes an episode that is already gone and must get the same answer, so
    // that a client may safely repeat the request.
    for (const _ of ['first request', 'repeated request after a lost response']) {
      expect((await vera.deleteMenstrualEpisode(id, 2, VERA)).episodes).toHaveLength(oldCount)
    }
  })
})

/**
 * Finds the account by the part of the email before the "@" and opens a session without a
 * password. An unknown login gives a client without a token.
 */
function openClient(login: string): MobileApiClient {
  const user = server.signIns.find(({ email }) => email.startsWith(`${login}@`))?.user
  return new MobileApiClient(ADDRESS, user ? server.openSession(user) : null)
}
