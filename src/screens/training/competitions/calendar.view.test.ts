/*
 * Checks which date decides that a competition is past, by rendering a coach's calendar under a
 * frozen clock and looking for the heading of the past section.
 */
import { expect, test, vi } from 'vitest'
import { COACH } from '../../../../tests/signed-in-app'
import { createMobileConnectionState } from '../../../lib/connection-status'
import { createEmptySnapshot } from '../../../storage/snapshot'
import { renderCalendarScreen } from './calendar.view'

test('lists a competition as past by the start date of the athlete, not by its first day', () => {
  // A time without a zone is read as local time, so the local date is 11 March wherever the test
  // runs.
  vi.useFakeTimers({ now: new Date('2026-03-11T12:00') })
  const hasPastSection = (competitionStartDate: string) => {
    const competition = { id: 'cup', title: 'Кубок', location: '', ageGroup: '', startDate: '2026-03-10' }
    // Gives the athlete another start today, because the next start is never listed as past.
    const next = { ...competition, id: 'next', startDate: '2026-03-11' }
    const plan = { athleteId: 'anna', competitionTitle: '' }
    const data = {
      ...createEmptySnapshot(),
      athletes: [{ athleteId: 'anna', fullName: 'Анна Ким' }],
      competitions: [competition, next],
      competitionPlans: [
        { ...plan, id: 'plan 1', competitionId: 'cup', competitionStartDate },
        { ...plan, id: 'plan 2', competitionId: 'next', competitionStartDate: next.startDate },
      ],
    }
    const session = { apiBaseUrl: '', sessionToken: null, user: COACH }
    const connection = createMobileConnectionState()
    const state = { connection, data, isBusy: false, isOnline: true, selectedAthleteId: 'anna', session }
    return String(renderCalendarScreen(state, 'anna')).includes('Прошедшие')
  }
  // The first day stays 10 March in both cases. Only the plan's date moves, from before the frozen
  // day to after it.
  expect(hasPastSection('2026-03-10')).toBe(true)
  expect(hasPastSection('2026-03-12')).toBe(false)
  vi.useRealTimers()
})
