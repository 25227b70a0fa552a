// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { ATHLETE, COACH, openSignedInApp, settle } from '../../../tests/signed-in-app'
import { createEmptySnapshot } from '../../storage/snapshot'
import type { CoachAthlete } from '../../types/coach-review'
import type { MobileUser } from '../../types/session'
import type { Competition, CompetitionPlan } from '../../types/training'
import type { AppState } from '../common/state'

/**
 * The same text serves both tests, so an exact match shows that this very error was displayed or
 * kept.
 */
const ERROR = 'Ключ часов должен быть 32 hex-символа.'

// Each row gives a user, a starting state and the control to click. The last row starts with
// `watchSettingsOpen: true` because `isLeavingView` skips fields that are falsy beforehand: true
// to false leaves a view, false to true does not.
it.each<[string, MobileUser, Partial<AppState>, string]>([
  ['the privacy settings open', COACH, { selectedScreen: 'results' }, '[data-open-privacy]'],
  ['a competition is tapped', COACH, { selectedScreen: 'calendar' }, '[data-coach-open-day]'],
  [
    'a section of the nutrition screen opens',
    COACH,
    { selectedScreen: 'nutrition' },
    '[data-nutrition-view=recipes]',
  ],
  [
    'the watch settings are closed',
    ATHLETE,
    { selectedScreen: 'watches', watchSettingsOpen: true },
    '[data-watch-settings-back]',
  ],
])('removes the error of a view when %s', async (_case, user, state, selector) => {
  // The plan ties 'cup' to 'anna', the selected athlete.
  const competition = { id: 'cup', startDate: '2026-03-14' } as Competition
  const plan = { id: 'plan', athleteId: 'anna', competitionId: 'cup' } as CompetitionPlan
  const data = {
    ...createEmptySnapshot(),
    athletes: [{ athleteId: 'anna' } as CoachAthlete],
    competitions: [competition],
    competitionPlans: [plan],
  }
  const { app, server } = openSignedInApp(user, { data, selectedAthleteId: 'anna', ...state })
  app.update({ error: ERROR })
  expect(app.root.querySelector('.status-error')?.textContent).toBe(ERROR)
  // A selector without a match clicks nothing, so the error stays and the next expectation fails.
  app.root.querySelector<HTMLElement>(selector)?.click()
  expect(app.root.querySelector('.status-error')).toBeNull()
  await settle(server)
})

it('keeps the message of a save that then opens another screen, and an error that appears with the screen', () => {
  const { app } = openSignedInApp(ATHLETE)
  app.update({ message: 'Сохранено на сервере' })
  // Leaving a view adds only `error: null` to the patch, so the message survives.
  app.update({ selectedScreen: 'readiness' })
  expect(app.state.message).toBe('Сохранено на сервере')
  // The patch is spread after `error: null`, so its own error wins.
  app.update({ error: ERROR, selectedScreen: 'watches' })
  expect(app.state.error).toBe(ERROR)
})
