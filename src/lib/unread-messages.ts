import type { MobileSession } from '../types/session'
import type { HasSnapshot, MobileDataSnapshot } from '../types/snapshot'
import { isCoachDiaryResponseAcknowledged, parseCoachDiaryResponse } from './coach-diary-response'
import { remember } from './remember'

/** Coach's answers and changed prescriptions that the signed-in athlete has not yet confirmed. */
export function getAthleteUnreadCoachMessageCount(state: HasSnapshot & { session: MobileSession }): number {
  const { user } = state.session
  if (user?.role !== 'athlete' || !user.athleteId) return 0
  const unreadResponses = countUnreadResponses(state.data).get(user.athleteId) ?? 0
  return unreadResponses + countUnreadChanges(state.data)
}

/** By athlete. The tab bar asks at every render, and the reports of a season are many. */
const countUnreadResponses = remember((data: MobileDataSnapshot) => {
  const counts = new Map<string, number>()
  for (const entry of data.coachDiaryEntries) {
    if (!parseCoachDiaryResponse(entry.notes) || isCoachDiaryResponseAcknowledged({ data }, entry)) continue
    counts.set(entry.athleteId, (counts.get(entry.athleteId) ?? 0) + 1)
  }
  return counts
})

function countUnreadChanges(data: MobileDataSnapshot): number {
  const changes = data.prescriptionChanges ?? []
  return changes.filter(change => change.isCurrent && !change.acknowledgedAt).length
}
