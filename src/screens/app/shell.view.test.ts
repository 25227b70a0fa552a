// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { ATHLETE, COACH, openSignedInApp } from '../../../tests/signed-in-app'
import { createMobileConnectionState } from '../../lib/connection-status'
import { createEmptySnapshot } from '../../storage/snapshot'
import { createPendingAction } from '../../sync/pending-action'
import type { PrescriptionChange } from '../../types/training'

// Each row holds a role, a screen that the role lacks, the label of the tab expected instead, and
// the number of its tabs.
it.each([
  ['coach', 'readiness', 'Команда', 7],
  ['canteen', 'dashboard', 'Заказы', 1],
  ['athlete', 'plans', 'Главная', 7],
] as const)(
  'shows a %s the first tab if the role has no screen "%s"',
  (role, selectedScreen, label, count) => {
    // The `athleteId` matters for the athlete row: without it, `renderAppShell` returns a page
    // that has no tab bar.
    const { app } = openSignedInApp({ ...COACH, role, athleteId: 'anna' }, { selectedScreen })
    const tabs = [...app.root.querySelectorAll('.bottom-nav button')]
    const active = tabs.filter(tab => tab.getAttribute('aria-current') === 'page')
    // Comparing the whole list also proves that no second tab is marked as open.
    expect(active.map(tab => tab.getAttribute('aria-label'))).toEqual([label])
    expect(tabs).toHaveLength(count)
    // The fallback affects only what is shown. The state keeps the screen that was asked for.
    expect(app.state.selectedScreen).toBe(selectedScreen)
  },
)

it('shows 120 unread messages as 99 in the badge and as 120 in the accessible name of the tab', () => {
  // The cast allows a change with just the two fields that this test sets. The array repeats one
  // object 120 times, so the count must not depend on distinct entries.
  const change = { isCurrent: true, acknowledgedAt: null } as PrescriptionChange
  const data = { ...createEmptySnapshot(), prescriptionChanges: Array(120).fill(change) }
  const tab = openSignedInApp(ATHLETE, { data }).app.root.querySelector('[data-screen="messages"]')
  expect(tab?.getAttribute('aria-label')).toBe('Тренер: новых 120')
  expect(tab?.querySelector('.tab-badge')?.textContent).toBe('99')
})

it('counts only the pending writes of the signed-in user in the menu', () => {
  const own = createPendingAction('coach-diary', {}, COACH.id, COACH.role)
  const refused = { ...own, status: 'invalid' } as const
  const ofAnother = createPendingAction('coach-diary', {}, 'another', COACH.role)
  // Of the four actions, two are pending and belong to the coach, one is refused and one belongs
  // to another user. The menu must therefore show 2.
  const { app } = openSignedInApp(COACH, { queue: [own, own, refused, ofAnother] })
  const readMenu = () => app.root.querySelector('.top-bar-actions')?.textContent ?? ''
  const sync = () => app.root.querySelector<HTMLButtonElement>('[data-sync]')
  // The `s` flag lets the dot match line breaks, which may stand between the two parts of the
  // menu.
  expect(readMenu()).toMatch(/очередь 2\s.*Синхр\. \(2\)/s)
  expect(sync()?.disabled).toBe(false)

  // With no pending write of the coach left, the refused one is reported as an error and the sync
  // button has nothing to send.
  app.update({ queue: [refused, ofAnother] })
  expect(readMenu()).toContain('ошибка 1')
  expect(sync()?.disabled).toBe(true)
})

it('marks the login session as confirmed only while the phone is online', () => {
  const { app } = openSignedInApp(COACH, { connection: createMobileConnectionState(true), isOnline: true })
  const isConfirmed = () =>
    app.root.querySelector<HTMLElement>('[data-connection-status]')?.dataset['confirmed']
  expect(isConfirmed()).toBe('true')
  app.setQuietly({ isOnline: false })
  // A deferred render makes this call too, so the display must follow the connection without
  // waiting for a full render.
  app.connection.updateConnectionDisplay()
  expect(isConfirmed()).toBe('false')
})
