// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { COACH, openSignedInApp, type SignedInApp } from '../../../tests/signed-in-app'
import { createDefaultNutritionCoachDraft } from '../../lib/nutrition/order/order-draft'
import { SESSION_KEY } from '../../storage/signed-in-user'
import { listenToPage } from '../app/page-events'

/**
 * Replaced before each test, so no state passes from one test to the next.
 */
let coach: SignedInApp
/**
 * The empty implementation keeps the test page in place and lets the tests count reloads. The spy
 * is created once, so its calls are cleared before each test.
 */
const reload = vi.spyOn(location, 'reload').mockImplementation(() => {})

beforeEach(() => {
  reload.mockClear()
  coach = openSignedInApp(COACH)
  vi.stubGlobal('confirm', () => true)
})

/** Changes local storage like another tab in which the user signs out or another user signs in. */
function changeUserInOtherTab(user: object | null): void {
  // Clearing everything first means that any other key found later was written by the tab under
  // test.
  localStorage.clear()
  localStorage.setItem(SESSION_KEY, JSON.stringify({ apiBaseUrl: '', sessionToken: null, user }))
}

it.each([
  ['has signed out', null],
  ['has signed in another user', { ...COACH, id: 'other' }],
])('sends and stores nothing more and reloads the page if another tab %s', async (_change, user) => {
  const { app, server } = coach
  const draft = createDefaultNutritionCoachDraft('a', 'anna', 'kitchen', '2026-03-11')
  changeUserInOtherTab(user)

  // Gives the tab a typed menu, so that there is something it could wrongly store.
  app.update({ nutritionDrafts: { a: draft } })
  app.nutrition.storeTypedMenus()
  expect(app.changeData(data => ({ ...data, savedAt: '2026-03-11T08:00:00Z' }))).toBe(false)
  expect(Object.keys(localStorage)).toEqual([SESSION_KEY])

  await app.refresh.refreshData(true)
  await app.session.handleLogout()
  expect(server.requests).toEqual([])
  // Several calls can notice the changed user, but `isReloading` in `TabSession` lets only the
  // first one reload.
  expect(reload).toHaveBeenCalledOnce()
})

it('rejects a response that arrives after another user has signed in, because it may belong to their cookie', async () => {
  const { app, server, records } = coach
  records['/coach/diary'] = { entries: [] }
  // The request must start while the coach is still signed in, so the response is held until the
  // user has changed.
  const heldResponse = server.hold('GET /coach/diary')
  const response = app.connection.client().request('/coach/diary')
  changeUserInOtherTab({ ...COACH, id: 'other' })
  heldResponse.release()
  await expect(response).rejects.toMatchObject({ statusCode: null })
})

it('reloads the page when another tab changes the user, but not while an invitation code is typed', () => {
  const { app } = coach
  listenToPage(app)
  // Browsers send `storage` events only to other tabs, so the test dispatches one itself.
  const notifyOfStorageChange = () => window.dispatchEvent(new StorageEvent('storage', { key: SESSION_KEY }))
  notifyOfStorageChange()
  expect(reload).not.toHaveBeenCalled()
  app.update({
    session: { ...app.state.session, user: null },
    nutritionInvitationAcceptanceDraft: { fullName: '', token: 'ABC' },
  })
  // The stored user now differs from the state, which has none. Only the draft prevents the
  // reload.
  notifyOfStorageChange()
  expect(reload).not.toHaveBeenCalled()
  app.update({ nutritionInvitationAcceptanceDraft: null })
  notifyOfStorageChange()
  expect(reload).toHaveBeenCalledOnce()
})
