import { Hono } from 'hono'
import { createId } from '../../src/lib/ids'
import type { MobileUser } from '../../src/types/session'
import type { AssignedExercise, AssignedPlan, ExercisePrescription } from '../../src/types/training'
import { athleteInScope, requireAthlete, type SignedIn } from '../access'
import { readAskedDays } from '../input'
import { notifyAthlete } from '../notify'
import type { Records } from '../records'
import { Refusal } from '../refusal'
import type { Server } from '../server'

const DAYS_IN_FEED = 30

export function prescriptionChangeRoutes({ records, today, timestamp }: Server): Hono<SignedIn> {
  const routes = new Hono<SignedIn>()

  routes.get('/plans/assigned-changes', c => {
    const athleteId = athleteInScope(c, records)
    const days = readAskedDays(c, today(), DAYS_IN_FEED)
    return c.json({ changes: records.list('prescription-change', { athleteId, ...days }) })
  })

  routes.post('/plans/assigned-changes/:changeId/acknowledgement', c => {
    const athleteId = requireAthlete(c, 'Only athlete accounts can acknowledge prescription changes')
    const change = records.find('prescription-change', c.req.param('changeId'))
    if (change?.athleteId !== athleteId) throw new Refusal(404, 'Prescription change not found')
    if (!change.isCurrent) {
      throw new Refusal(409, 'Задание изменилось ещё раз. Обновите данные и посмотрите новое.')
    }
    const acknowledgedAt = change.acknowledgedAt ?? timestamp()
    return c.json({ change: records.save('prescription-change', { ...change, acknowledgedAt }) })
  })

  return routes
}

export interface PrescriptionEdit {
  plan: AssignedPlan
  coach: MobileUser
  before: AssignedExercise
  after: AssignedExercise
}

/** Tells the athlete what is new in what there is to do; saving the same values again tells nothing. */
export function recordPrescriptionChange(
  server: Server,
  { plan, coach, before, after }: PrescriptionEdit,
): void {
  const { records, timestamp } = server
  const [old, current] = [pickPrescription(before), pickPrescription(after)]
  if (plan.status === 'archived' || JSON.stringify(old) === JSON.stringify(current)) return

  const { athleteId, day } = plan
  for (const change of records.list('prescription-change', { athleteId, day: day.dayDate })) {
    if (change.isCurrent && change.assignedExerciseId === after.id) {
      records.save('prescription-change', { ...change, isCurrent: false })
    }
  }
  const id = createId('change')
  records.save('prescription-change', {
    id,
    athleteId,
    assignedPlanId: plan.id,
    assignedExerciseId: after.id,
    exerciseName: after.name,
    entryDate: day.dayDate,
    coachName: coach.fullName,
    createdAt: timestamp(),
    before: old,
    after: current,
    isCurrent: true,
    acknowledgedAt: null,
  })
  notifyAthlete(server, plan, { kind: 'assignment_changed', sourceId: id })
}

/** What an athlete no longer has to do, they need not take note of. */
export function forgetPrescriptionChanges(records: Records, { id, athleteId, day }: AssignedPlan): void {
  for (const change of records.list('prescription-change', { athleteId, day: day.dayDate })) {
    if (change.assignedPlanId === id && !change.acknowledgedAt)
      records.remove('prescription-change', change.id)
  }
}

function pickPrescription(exercise: AssignedExercise): ExercisePrescription {
  const { targetSets, targetReps, targetWeightKg, targetDurationMinutes, targetRpe, notes } = exercise
  return { targetSets, targetReps, targetWeightKg, targetDurationMinutes, targetRpe, notes }
}
