// @vitest-environment node
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createServerApp } from '../../server/app'
import { MobileApiClient } from '../../src/api/client'
import { todayValue } from '../../src/lib/dates'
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
