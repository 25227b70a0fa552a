/*
 * Records changes to the targets of assigned exercises and lets athletes list and acknowledge
 * them. A change starts with `isCurrent` true and `acknowledgedAt` null; a later edit of the same
 * exercise clears the flag, and the acknowledgement route fills in the time. Removing a plan
 * deletes those of its changes that still wait for an acknowledgement. The routes and both
 * exported functions work together only through the stored 'prescription-change' records.
 */
import { Hono } from 'hono'
import { createId } from '../../src/lib/ids'
import type { MobileUser } from '../../src/types/session'
import type { AssignedExercise, AssignedPlan, ExercisePrescription } from '../../src/types/training'
import { type AuthenticatedEnv, readAthleteFilter, requireAthleteId } from '../access'
import { Refusal } from '../http-error'
import { readDayRangeQuery } from '../input'
import { notifyAthlete } from '../notify'
import type { Records } from '../records'
import type { Server } from '../server'

const DAYS_IN_FEED = 30

export function prescriptionChangeRoutes({ records, today, timestamp }: Server): Hono<AuthenticatedEnv> {
  const routes = new Hono<AuthenticatedEnv>()

  routes.get('/plans/assigned-changes', c => {
    const athleteId = readAthleteFilter(c, records)
    const days = readDayRangeQuery(c, today(), DAYS_IN_FEED)
    return c.json({ changes: records.list('prescription-change', { athleteId, ...days }) })
  })

  routes.post('/plans/assigned-changes/:changeId/acknowledgement', c => {
    const athleteId = requireAthleteId(c, 'Only athlete accounts can acknowledge prescription changes')
    const change = records.find('prescription-change', c.req.param('changeId'))
    // A missing change and one of another athlete get the same 404, so the answer doesn't reveal
    // that the id exists.
    if (change?.athleteId !== athleteId) throw new Refusal(404, 'Prescription change not found')
    if (!change.isCurrent) {
      throw new Refusal(409, 'Задание изменилось ещё раз. Обновите данные и посмотрите новое.')
    }
    // A repeated acknowledgement keeps the time of the first one.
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

/**
 * Stores the changed targets of an exercise and notifies the athlete. Earlier changes of the exercise are no
 * longer current. Does nothing if the targets are the same as before or the plan is archived.
 */
export function saveAndNotifyPrescriptionChange(
  server: Server,
  { plan, coach, before, after }: PrescriptionEdit,
): void {
  const { records, timestamp } = server
  const previousTargets = pickTargets(before)
  const newTargets = pickTargets(after)
  // The strings can be compared because `pickTargets` writes both objects in the same key order.
  // Going from 3 to 4 sets gives different strings, while a new exercise name alone gives equal
  // ones and ends here.
  if (plan.status === 'archived' || JSON.stringify(previousTargets) === JSON.stringify(newTargets)) return

  const { athleteId, day } = plan
  // Runs before the new change is saved, otherwise the loop would also find that one and clear its
  // flag.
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
    before: previousTargets,
    after: newTargets,
    isCurrent: true,
    acknowledgedAt: null,
  })
  // The change is already stored at this point, so `sourceId` points to an existing record.
  notifyAthlete(server, plan, { kind: 'assignment_changed', sourceId: id })
}

/**
 * Deletes the changes of a removed plan that the athlete hasn't acknowledged. The exercises no longer have to
 * be done.
 */
export function deleteUnacknowledgedChanges(records: Records, { id, athleteId, day }: AssignedPlan): void {
  for (const change of records.list('prescription-change', { athleteId, day: day.dayDate })) {
    // Acknowledged changes stay, as do those of other plans on the same day.
    if (change.assignedPlanId === id && !change.acknowledgedAt)
      records.delete('prescription-change', change.id)
  }
}

function pickTargets(exercise: AssignedExercise): ExercisePrescription {
  const { targetSets, targetReps, targetWeightKg, targetDurationMinutes, targetRpe, notes } = exercise
  return { targetSets, targetReps, targetWeightKg, targetDurationMinutes, targetRpe, notes }
}
