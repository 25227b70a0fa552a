import { todayValue } from '../../src/lib/dates'
import { athleteExecutionSessionKey } from '../../src/lib/training/report/execution-session-key'
import type { MobileUser } from '../../src/types/session'
import { buildSeason } from './season'
import { drawShell } from './shell'

/** Today after a season of training: the athlete has a session open to report, the coach looks the day over. */
export function drawResults(role: 'athlete' | 'coach'): (root: HTMLElement) => void {
  return drawShell('results', app => {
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
