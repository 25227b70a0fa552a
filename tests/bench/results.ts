import { todayValue } from '../../src/lib/dates'
import { athleteExecutionSessionKey } from '../../src/lib/training/report/execution-session-key'
import type { MobileUser } from '../../src/types/session'
import { buildSeason } from './season'
import { createAppRenderer } from './shell'

/**
 * Returns a function that renders the results of today, after a season of training. For an athlete, the
 * report form of a training session is open.
 */
export function createResultsRenderer(role: 'athlete' | 'coach'): (root: HTMLElement) => void {
  return createAppRenderer('results', app => {
    const { data } = buildSeason(1)
    const plan = data.assignedPlans.find(({ day }) => day.dayDate === todayValue())
    const [session] = plan?.day.sessions ?? []
    if (!plan || !session) return
    const { athleteId } = plan
    app.setQuietly({ data: { ...data, athletes: [{ athleteId, fullName: 'Тимур Алиханов' }] } })
    if (role === 'coach') {
      app.setQuietly({ selectedAthleteId: athleteId })
      return
    }
    const user: MobileUser = { id: 'user', fullName: 'Тимур Алиханов', email: '', role, athleteId }
    app.setQuietly({ session: { ...app.state.session, user } })
    app.setQuietly({ executionOpenSessionKey: athleteExecutionSessionKey(app.state, plan, session) })
  })
}
