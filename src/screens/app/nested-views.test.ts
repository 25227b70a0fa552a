// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { COACH, openSignedInApp } from '../../../tests/signed-in-app'

it('leaves one view for a double tap on its back control, and the next one for the next tap', () => {
  const { app } = openSignedInApp(COACH, { selectedScreen: 'plans' })
  const goBack = vi.spyOn(history, 'back').mockReturnValue()
  app.nestedViews.pushNestedHistory('privacy')
  app.update({ selectedScreen: 'privacy' })

  app.nestedViews.closeNestedView()
  app.nestedViews.closeNestedView()
  expect(goBack).toHaveBeenCalledOnce()

  app.nestedViews.leaveNestedView()
  expect(app.state.selectedScreen).toBe('plans')
  app.nestedViews.pushNestedHistory('coach-inbox-detail')
  app.nestedViews.closeNestedView()
  expect(goBack).toHaveBeenCalledTimes(2)
})

it('leads back to where the view was opened, also when an earlier one was left by a tab', () => {
  const { app } = openSignedInApp(COACH, { selectedScreen: 'plans' })
  const press = (selector: string) => app.root.querySelector<HTMLElement>(selector)?.click()
  press('[data-open-privacy]')
  press('[data-screen="calendar"]')
  press('[data-open-privacy]')
  app.nestedViews.leaveNestedView()
  expect(app.state.selectedScreen).toBe('calendar')
})

it('shows the inbox from its top after a report that was opened from further down the team’s day', () => {
  const { app } = openSignedInApp(COACH, { selectedScreen: 'dashboard' })
  vi.spyOn(window, 'scrollY', 'get').mockReturnValue(900)
  const scroll = vi.spyOn(app, 'scrollToPlace')
  app.nestedViews.pushNestedHistory('coach-inbox-detail')
  app.update({ selectedScreen: 'inbox' })
  app.nestedViews.leaveNestedView()
  expect(scroll).toHaveBeenLastCalledWith(0)
})
