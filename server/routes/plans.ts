/*
 * Lists assigned plans and lets coaches remove them, cancel or restore their sessions, and edit
 * their exercises. The stored status isn't updated when a day passes; `withCurrentStatus` works
 * out the completed status whenever plans are returned. Routes that change a plan first get it
 * through `requireEditablePlan`, then build a changed copy and save it. Changes to a plan that
 * also touch its prescription changes run in one transaction, so both are stored or neither is.
 */
import { type Context, Hono } from 'hono'
import { isCurrentAssignedPlan } from '../../src/lib/training/plans/current-plan'
import {
  getPlanSessionsWithHistory,
  normalizeAssignedSessionProjection,
} from '../../src/lib/training/plans/session-cancellation'
import {
  MAX_CANCELLATION_REASON_LENGTH,
  MAX_EXERCISE_NOTE_LENGTH,
  TARGET_LIMITS,
} from '../../src/lib/training/value-limits'
import type { AssignedExercise, AssignedPlan, PrescriptionTargets } from '../../src/types/training'
import { type AuthenticatedEnv, readAthleteFilter, requireCoach } from '../access'
import { Refusal } from '../http-error'
import { type Input, readDayQuery, readInput } from '../input'
import { type Records, requireCurrentVersion } from '../records'
import type { Server } from '../server'
import { deleteUnacknowledgedChanges, saveAndNotifyPrescriptionChange } from './prescription-changes'

/**
 * The keys are the two statuses that the session route accepts, so the requested status picks its
 * message directly.
 */
const UNCHANGED_STATUS_MESSAGES = {
  scheduled: 'Тренировка уже в расписании. Обновите данные.',
  cancelled: 'Тренировка уже отменена. Обновите данные.',
}

export function planRoutes(server: Server): Hono<AuthenticatedEnv> {
  const { records, today, timestamp } = server
  const routes = new Hono<AuthenticatedEnv>()

  routes.get('/plans/assigned', c => {
    const athleteId = readAthleteFilter(c, records)
    if (c.req.query('scope') === 'history') {
      return c.json(paginateHistory(c, listPlans(server, { athleteId }, isHistory)))
    }
    const day = readDayQuery(c)
    // `scope=all` takes effect only together with a day. Without one, the request falls through to
    // the list of current plans.
    const isSingleDay = c.req.query('scope') === 'all' && day
    const assignedPlans = isSingleDay
      ? listPlans(server, { athleteId, day })
      : listPlans(server, { athleteId, since: today() }, plan => isCurrentAssignedPlan(plan, today()))
    return c.json({ assignedPlans })
  })

  // Archives the plan if its day has begun, or if it has reports or diary entries. Deletes it otherwise.
  routes.delete('/plans/assigned/:planId', c => {
    requireCoach(c)
    const plan = requireEditablePlan(c, records)
    // A plan of today is already kept, even without reports. With today at 2026-03-11, a plan of
    // 2026-03-12 without any records is deleted.
    const historyPreserved = plan.day.dayDate <= today() || hasReportsOrDiaryEntries(records, plan)
    records.runInTransaction(() => {
      if (historyPreserved) records.save('plan', { ...plan, status: 'archived' })
      else records.delete('plan', plan.id)
      // Runs in both cases, because the athlete no longer needs to confirm changes to a plan that
      // left the schedule.
      deleteUnacknowledgedChanges(records, plan)
    })
    return c.json({ historyPreserved })
  })

  routes.patch('/plans/assigned/:planId/sessions/:sessionId/status', async c => {
    const coach = requireCoach(c)
    const input = await readInput(c)
    const status = input.oneOf('status', ['scheduled', 'cancelled'])
    const expectedRevision = input.integer('expectedRevision', 0, Number.MAX_SAFE_INTEGER)
    const cancellationReason = input.optionalText('reason', MAX_CANCELLATION_REASON_LENGTH).trim()

    const plan = requireEditablePlan(c, records)
    // The session is looked up here and not in `plan.day.sessions`, which leaves out cancelled
    // sessions. Otherwise a cancelled one couldn't be scheduled again.
    const sessions = getPlanSessionsWithHistory(plan)
    const session = sessions.find(({ id }) => id === c.req.param('sessionId'))
    if (!session) throw new Refusal(404, 'Session not found')
    // A session whose status was never changed has no revision and counts as 0. Its first change
    // stores 1, which the next request must send as `expectedRevision`.
    const revision = session.statusRevision ?? 0
    // The revision is compared before the status, so a coach with an old copy gets the conflict
    // even if the requested status is already set.
    requireCurrentVersion(revision, expectedRevision)
    if (session.status === status) throw new Refusal(409, UNCHANGED_STATUS_MESSAGES[status])

    // The reason is replaced on each change, so restoring a session doesn't keep the old reason
    // unless the request sends it again.
    const changed = {
      ...session,
      status,
      statusRevision: revision + 1,
      statusChangedAt: timestamp(),
      statusChangedBy: coach.fullName,
      cancellationReason,
    }
    // `map` returns a new array, so sorting it doesn't reorder `sessions`.
    const sortedSessions = sessions
      .map(other => (other === session ? changed : other))
      .sort((left, right) => left.orderIndex - right.orderIndex)
    const day = { ...plan.day, sessions: sortedSessions }
    const assignedPlan = normalizeAssignedSessionProjection({ ...plan, day })
    return c.json({ assignedPlan: withCurrentStatus(records.save('plan', assignedPlan), today()) })
  })

  routes.patch('/plans/assigned/:planId/exercises/:exerciseId', async c => {
    const coach = requireCoach(c)
    const input = await readInput(c)
    const plan = requireEditablePlan(c, records)
    const exercise = findExercise(plan, c.req.param('exerciseId'))
    if (!exercise) throw new Refusal(404, 'Exercise not found')

    // The prescription is replaced as a whole and not merged with the old values, so the request
    // must carry the targets that should stay. The id, name and position come from the stored
    // exercise.
    const changed = { ...exercise, ...readPrescription(input) }
    const assignedPlan = replaceExercise(plan, changed)
    records.runInTransaction(() => {
      records.save('plan', assignedPlan)
      // Gets the plan and the exercise as they were before the edit, next to the new exercise.
      saveAndNotifyPrescriptionChange(server, { plan, coach, before: exercise, after: changed })
    })
    // The status is adjusted for the response only; the plan saved above keeps its stored one.
    return c.json({ assignedPlan: withCurrentStatus(assignedPlan, today()) })
  })

  return routes
}

/** Returns an active plan of a past day as completed, even if the athlete has reported nothing. */
function withCurrentStatus(plan: AssignedPlan, today: string): AssignedPlan {
  return plan.status === 'active' && plan.day.dayDate < today ? { ...plan, status: 'completed' } : plan
}

function listPlans(
  { records, today }: Server,
  query: Parameters<Records['list']>[1],
  matches: (plan: AssignedPlan) => boolean = () => true,
): AssignedPlan[] {
  // The status must be worked out before `matches` runs. An active plan of yesterday becomes
  // completed first, and only then does `isHistory` accept it.
  return records
    .list('plan', query)
    .map(plan => withCurrentStatus(plan, today()))
    .filter(matches)
}

function isHistory(plan: AssignedPlan): boolean {
  // Archived plans count as history too, even if their day is today.
  return plan.status !== 'active'
}

function paginateHistory(c: Context, plans: AssignedPlan[]) {
  const offset = Number(c.req.query('offset') ?? 0)
  const limit = Number(c.req.query('limit') ?? 20)
  // Text that isn't a number becomes NaN, which fails the whole-number check and gets a 400.
  if (!Number.isInteger(offset) || offset < 0) throw new Refusal(400, 'offset must be a whole number')
  if (!Number.isInteger(limit) || limit < 1 || limit > 100)
    throw new Refusal(400, 'limit must be from 1 to 100')
  // With 85 plans and a limit of 40, offset 40 gives 80 < 85, so more follow. Offset 80 returns
  // the last five, and an offset past the end returns an empty page.
  const hasMore = offset + limit < plans.length
  return {
    assignedPlans: plans.slice(offset, offset + limit),
    pageInfo: { offset, limit, totalCount: plans.length, hasMore },
  }
}

/**
 * Returns the plan from the URL path. Throws a 409 if it was archived, because archived plans can't be
 * changed.
 */
function requireEditablePlan(c: Context, records: Records): AssignedPlan {
  const plan = records.find('plan', c.req.param('planId') ?? '')
  if (!plan) throw new Refusal(404, 'Assigned plan not found')
  if (plan.status === 'archived') throw new Refusal(409, 'План уже убран из расписания. Обновите данные.')
  return plan
}

function hasReportsOrDiaryEntries(records: Records, { id, athleteId, day }: AssignedPlan): boolean {
  const query = { athleteId, day: day.dayDate }
  // The query narrows records to the athlete and the day. The id must match as well, because a
  // record of that day may belong to another plan.
  return [...records.list('execution', query), ...records.list('diary', query)].some(
    record => record.assignedPlanId === id,
  )
}

function readPrescription(input: Input): Omit<AssignedExercise, 'id' | 'name' | 'orderIndex'> {
  // Takes the allowed range from `TARGET_LIMITS` under the same name as the input field, so the
  // two can't be mixed up.
  const readTarget = (name: keyof PrescriptionTargets) => {
    const { min, max } = TARGET_LIMITS[name]
    return input.numberOrNull(name, min, max)
  }
  return {
    targetSets: readTarget('targetSets'),
    targetReps: readTarget('targetReps'),
    targetWeightKg: readTarget('targetWeightKg'),
    targetDurationMinutes: readTarget('targetDurationMinutes'),
    targetRpe: readTarget('targetRpe'),
    notes: input.optionalText('notes', MAX_EXERCISE_NOTE_LENGTH).trim(),
  }
}

/**
 * Finds an exercise of the plan. Doesn't search cancelled training sessions, because they can't be changed.
 */
function findExercise(plan: AssignedPlan, exerciseId: string): AssignedExercise | undefined {
  return plan.day.sessions
    .flatMap(session => session.blocks)
    .flatMap(block => block.exercises ?? [])
    .find(({ id }) => id === exerciseId)
}

function replaceExercise(plan: AssignedPlan, changed: AssignedExercise): AssignedPlan {
  // Copies the sessions, blocks and exercise lists instead of editing them, because the caller
  // still needs the old plan for the prescription change. Blocks without exercises are passed on
  // as they are.
  const sessions = plan.day.sessions.map(session => ({
    ...session,
    blocks: session.blocks.map(block =>
      block.exercises
        ? {
            ...block,
            exercises: block.exercises.map(exercise => (exercise.id === changed.id ? changed : exercise)),
          }
        : block,
    ),
  }))
  return { ...plan, day: { ...plan.day, sessions } }
}
