import { type Context, Hono } from 'hono'
import { isCurrentAssignedPlan } from '../../src/lib/training/plans/current-plan'
import {
  getPlanSessionsWithHistory,
  normalizeAssignedSessionProjection,
} from '../../src/lib/training/plans/session-cancellation'
import type { AssignedExercise, AssignedPlan } from '../../src/types/training'
import { athleteInScope, requireCoach, type SignedIn } from '../access'
import { type Input, readAskedDay, readInput } from '../input'
import { expectVersion, type Records } from '../records'
import { Refusal } from '../refusal'
import type { Server } from '../server'
import { forgetPrescriptionChanges, recordPrescriptionChange } from './prescription-changes'

const SESSION_IS = {
  scheduled: 'Тренировка уже в расписании. Обновите данные.',
  cancelled: 'Тренировка уже отменена. Обновите данные.',
}

export function planRoutes(server: Server): Hono<SignedIn> {
  const { records, today, timestamp } = server
  const routes = new Hono<SignedIn>()

  routes.get('/plans/assigned', c => {
    const athleteId = athleteInScope(c, records)
    if (c.req.query('scope') === 'history') {
      return c.json(readHistoryPage(c, readPlans(server, { athleteId }, isHistory)))
    }
    const day = readAskedDay(c)
    const isDay = c.req.query('scope') === 'all' && day
    const assignedPlans = isDay
      ? readPlans(server, { athleteId, day })
      : readPlans(server, { athleteId, since: today() }, plan => isCurrentAssignedPlan(plan, today()))
    return c.json({ assignedPlans })
  })

  // What was done and said on the day keeps its plan; an untouched one goes without a trace.
  routes.delete('/plans/assigned/:planId', c => {
    requireCoach(c)
    const plan = requirePlan(c, records)
    const historyPreserved = plan.day.dayDate <= today() || hasFacts(records, plan)
    records.together(() => {
      if (historyPreserved) records.save('plan', { ...plan, status: 'archived' })
      else records.remove('plan', plan.id)
      forgetPrescriptionChanges(records, plan)
    })
    return c.json({ historyPreserved })
  })

  routes.patch('/plans/assigned/:planId/sessions/:sessionId/status', async c => {
    const coach = requireCoach(c)
    const input = await readInput(c)
    const status = input.oneOf('status', ['scheduled', 'cancelled'])
    const expectedRevision = input.whole('expectedRevision', 0, Number.MAX_SAFE_INTEGER)
    const cancellationReason = input.note('reason', 1000).trim()

    const plan = requirePlan(c, records)
    const sessions = getPlanSessionsWithHistory(plan)
    const session = sessions.find(({ id }) => id === c.req.param('sessionId'))
    if (!session) throw new Refusal(404, 'Session not found')
    const revision = session.statusRevision ?? 0
    expectVersion(revision, expectedRevision)
    if (session.status === status) throw new Refusal(409, SESSION_IS[status])

    const changed = {
      ...session,
      status,
      statusRevision: revision + 1,
      statusChangedAt: timestamp(),
      statusChangedBy: coach.fullName,
      cancellationReason,
    }
    const inOrder = sessions
      .map(other => (other === session ? changed : other))
      .sort((one, other) => one.orderIndex - other.orderIndex)
    const day = { ...plan.day, sessions: inOrder }
    const assignedPlan = normalizeAssignedSessionProjection({ ...plan, day })
    return c.json({ assignedPlan: presentPlan(records.save('plan', assignedPlan), today()) })
  })

  routes.patch('/plans/assigned/:planId/exercises/:exerciseId', async c => {
    const coach = requireCoach(c)
    const input = await readInput(c)
    const plan = requirePlan(c, records)
    const exercise = findExercise(plan, c.req.param('exerciseId'))
    if (!exercise) throw new Refusal(404, 'Exercise not found')

    const changed = { ...exercise, ...readPrescription(input) }
    const assignedPlan = replaceExercise(plan, changed)
    records.together(() => {
      records.save('plan', assignedPlan)
      recordPrescriptionChange(server, { plan, coach, before: exercise, after: changed })
    })
    return c.json({ assignedPlan: presentPlan(assignedPlan, today()) })
  })

  return routes
}

/** A day that is over counts as done, whatever was reported; today's plan stays active until midnight. */
function presentPlan(plan: AssignedPlan, today: string): AssignedPlan {
  return plan.status === 'active' && plan.day.dayDate < today ? { ...plan, status: 'completed' } : plan
}

function readPlans(
  { records, today }: Server,
  query: Parameters<Records['list']>[1],
  isWanted: (plan: AssignedPlan) => boolean = () => true,
): AssignedPlan[] {
  return records
    .list('plan', query)
    .map(plan => presentPlan(plan, today()))
    .filter(isWanted)
}

function isHistory(plan: AssignedPlan): boolean {
  return plan.status !== 'active'
}

function readHistoryPage(c: Context, plans: AssignedPlan[]) {
  const offset = Number(c.req.query('offset') ?? 0)
  const limit = Number(c.req.query('limit') ?? 20)
  if (!Number.isInteger(offset) || offset < 0) throw new Refusal(400, 'offset must be a whole number')
  if (!Number.isInteger(limit) || limit < 1 || limit > 100)
    throw new Refusal(400, 'limit must be from 1 to 100')
  const hasMore = offset + limit < plans.length
  return {
    assignedPlans: plans.slice(offset, offset + limit),
    pageInfo: { offset, limit, totalCount: plans.length, hasMore },
  }
}

/** What was taken out of the schedule is a record, and takes no changes. */
function requirePlan(c: Context, records: Records): AssignedPlan {
  const plan = records.find('plan', c.req.param('planId') ?? '')
  if (!plan) throw new Refusal(404, 'Assigned plan not found')
  if (plan.status === 'archived') throw new Refusal(409, 'План уже убран из расписания. Обновите данные.')
  return plan
}

function hasFacts(records: Records, { id, athleteId, day }: AssignedPlan): boolean {
  const query = { athleteId, day: day.dayDate }
  return [...records.list('execution', query), ...records.list('diary', query)].some(
    fact => fact.assignedPlanId === id,
  )
}

function readPrescription(input: Input): Omit<AssignedExercise, 'id' | 'name' | 'orderIndex'> {
  return {
    targetSets: input.numberOrNull('targetSets', 0, 100),
    targetReps: input.numberOrNull('targetReps', 0, 1000),
    targetWeightKg: input.numberOrNull('targetWeightKg', 0, 1000),
    targetDurationMinutes: input.numberOrNull('targetDurationMinutes', 0, 1440),
    targetRpe: input.numberOrNull('targetRpe', 1, 10),
    notes: input.note('notes', 2000).trim(),
  }
}

/** A cancelled session is a record of what was planned and takes no changes. */
function findExercise(plan: AssignedPlan, exerciseId: string): AssignedExercise | undefined {
  return plan.day.sessions
    .flatMap(session => session.blocks)
    .flatMap(block => block.exercises ?? [])
    .find(({ id }) => id === exerciseId)
}

function replaceExercise(plan: AssignedPlan, changed: AssignedExercise): AssignedPlan {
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
