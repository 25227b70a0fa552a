// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { COACH, openSignedInApp, type SignedInApp } from '../../../tests/signed-in-app'
import { createDefaultNutritionCoachDraft } from '../../lib/nutrition/order/order-draft'
import { SESSION_KEY } from '../../storage/signed-in-user'
import { listenToPage } from '../app/page-events'

let coach: SignedInApp
/**
 * Replaced once for the whole file, so that the test page stays alive and the calls can be
 * counted.
 */
const reload = vi.spyOn(location, 'reload').mockImplementation(() => {})

beforeEach(() => {
  // Forgets the calls of the previous test but keeps the empty implementation. Otherwise
  // `toHaveBeenCalledOnce` would count them too.
  reload.mockClear()
  coach = openSignedInApp(COACH)
  vi.stubGlobal('confirm', () => true)
})

/** What another tab leaves in the storage when its user signs out, or somebody else signs in. */
function changeUser(user: object | null): void {
  localStorage.clear()
  localStorage.setItem(SESSION_KEY, JSON.stringify({ apiBaseUrl: '', sessionToken: null, user }))
}

it.each([
  ['nobody', null],
  ['another', { ...COACH, id: 'other' }],
])('a page that finds %s signed in sends and stores nothing more, and starts anew', async (_case, user) => {
  const { app, server } = coach
  const draft = createDefaultNutritionCoachDraft('a', 'anna', 'kitchen', '2026-03-11')
  changeUser(user)

  app.update({ nutritionDrafts: { a: draft } })
  app.nutrition.storeTypedMenus()
  expect(app.changeData(data => ({ ...data, savedAt: '2026-03-11T08:00:00Z' }))).toBe(false)
  // The one key is what `changeUser` wrote. Any other key would mean that the page had put data of
  // its own user back.
  expect(Object.keys(localStorage)).toEqual([SESSION_KEY])

  await app.refresh.refreshData(true)
  await app.session.handleLogout()
  expect(server.requests).toEqual([])
  // The mocked reload leaves the page running after a refused request. `isStartingAnew` in
  // `PageOwner` keeps later refusals from reloading again.
  expect(reload).toHaveBeenCalledOnce()
})

it('drops what the server has answered to the cookie of the next user', async () => {
  const { app, server, records } = coach
  records['/coach/diary'] = { entries: [] }
  const answer = server.hold('GET /coach/diary')
  // Not awaited yet: the answer is held back, so waiting here would never end. The user has to
  // change between request and answer.
  const read = app.connection.client().request('/coach/diary')
  changeUser({ ...COACH, id: 'other' })
  answer.release()
  await expect(read).rejects.toMatchObject({ statusCode: null })
})

it('is told by the other tab, and keeps an invitation that only this page holds', () => {
  const { app } = coach
  listenToPage(app)
  const tell = () => window.dispatchEvent(new StorageEvent('storage', { key: SESSION_KEY }))
  tell()
  expect(reload).not.toHaveBeenCalled()
  // The page now has no user while the storage still names the coach. The ids differ, so the draft
  // alone holds back the reload.
  app.update({
    session: { ...app.state.session, user: null },
    nutritionInvitationAcceptanceDraft: { fullName: '', token: 'ABC' },
  })
  tell()
  expect(reload).not.toHaveBeenCalled()
  // Without the draft `isFree` becomes true, and the same event now leads to the reload.
  app.update({ nutritionInvitationAcceptanceDraft: null })
  tell()
  expect(reload).toHaveBeenCalledOnce()
})
