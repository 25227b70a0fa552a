import { type Context, Hono } from 'hono'
import {
  addAcknowledgedCoachResponses,
  parseAthleteSessionDiary,
  serializeAthleteSessionDiary,
} from '../../src/lib/diary/athlete-session-diary'
import { getPlanSessionsWithHistory } from '../../src/lib/training/plans/session-cancellation'
import type {
  AssignedBlock,
  AssignedPlan,
  ExecutionExercisePayload,
  ExecutionResult,
} from '../../src/types/training'
import { requireAthlete, requireCoachedAthlete, requireOwnPlan, type SignedIn } from '../access'
import { type Input, readAskedDay, readInput } from '../input'
import { notifyCoaches } from '../notify'
import { expectVersion } from '../records'
import { Refusal } from '../refusal'
import type { Server } from '../server'
import { correctExecution } from './execution-correction'
import {
  createExecutionResult,
  getExecutionResultId,
  readActualFigures,
  readExerciseReport,
} from './execution-figures'

export function executionRoutes(server: Server): Hono<SignedIn> {
  const { records, once } = server
  const routes = new Hono<SignedIn>()
  const listResults = (c: Context, athleteId: string) =>
    c.json({ results: records.list('execution', { athleteId, day: readAskedDay(c) }) })

  routes.get('/execution', c =>
    listResults(c, requireAthlete(c, 'Only athlete accounts can view execution tracking')),
  )
  routes.get('/coach/athletes/:athleteId/execution', c => listResults(c, requireCoachedAthlete(c, records)))

  routes.post('/execution', async c => {
    const athleteId = requireAthlete(c, 'Only athlete accounts can submit execution tracking')
    const input = await readInput(c)
    return once(c, () => ({ result: saveReport(server, athleteId, input) }))
  })

  routes.patch('/coach/athletes/:athleteId/execution/:resultId', async c => {
    const athleteId = requireCoachedAthlete(c, records)
    const input = await readInput(c)
    const result = records.find('execution', c.req.param('resultId'))
    if (result?.athleteId !== athleteId) throw new Refusal(404, 'Execution result not found')
    const plan = requireOwnPlan(records, athleteId, result.assignedPlanId)
    const exercises = readExercises(input, findBlock(plan, result.assignedBlockId))
    const author = { actorName: c.get('user').fullName, createdAt: server.timestamp() }
    const own = (result.latestCorrection && records.find('execution-before-correction', result.id)) || result
    const corrected = correctExecution({ result, own }, input, exercises, author)
    return records.together(() => {
      records.save('execution-before-correction', own)
      return c.json({ result: records.save('execution', corrected) })
    })
  })

  return routes
}

function saveReport(server: Server, athleteId: string, input: Input): ExecutionResult {
  const { records, timestamp } = server
  const plan = requireOwnPlan(records, athleteId, input.text('assignedPlanId'))
  const block = requireOpenBlock(plan, input)
  const id = getExecutionResultId(plan.id, block.id)
  const previous = records.find('execution', id)
  const report = {
    completed: input.flag('completed'),
    ...readActualFigures(input),
    notes: keepAcknowledgements(input.note('notes'), previous?.notes),
  }
  const result = createExecutionResult(plan, block.id, report, readExercises(input, block), timestamp())
  notifyCoaches(server, plan, { kind: 'execution_report', sourceId: id })
  return records.save('execution', { ...result, corrections: previous?.corrections ?? [] })
}

function findBlock(plan: AssignedPlan, blockId: string): AssignedBlock | undefined {
  return getPlanSessionsWithHistory(plan)
    .flatMap(({ blocks }) => blocks)
    .find(({ id }) => id === blockId)
}

function readExercises(input: Input, block: AssignedBlock | undefined): ExecutionExercisePayload[] {
  if (!input.has('exercises')) return []
  const exercises = input.inputs('exercises').map(readExerciseReport)
  const isKnown = ({ assignedExerciseId }: ExecutionExercisePayload) =>
    block?.exercises?.some(({ id }) => id === assignedExerciseId)
  if (!exercises.every(isKnown)) throw new Refusal(409, 'Упражнения этого блока изменились. Обновите данные.')
  return exercises
}

/** The reported block; refused when its session was called off, or changed since the form was opened. */
function requireOpenBlock(plan: AssignedPlan, input: Input): AssignedBlock {
  const blockId = input.text('assignedBlockId')
  for (const session of getPlanSessionsWithHistory(plan)) {
    const block = session.blocks.find(({ id }) => id === blockId)
    if (!block) continue
    if (session.status === 'cancelled') throw new Refusal(409, 'Тренировка отменена. Обновите данные.')
    if (input.has('expectedSessionStatusRevision')) {
      const expected = input.whole('expectedSessionStatusRevision', 0, Number.MAX_SAFE_INTEGER)
      expectVersion(session.statusRevision ?? 0, expected)
    }
    return block
  }
  throw new Refusal(404, 'Assigned block was not found for this plan')
}

/** A report that was begun before an acknowledgement does not take it back. */
function keepAcknowledgements(notes: string, previousNotes: string | undefined): string {
  const [diary, previous] = [parseAthleteSessionDiary(notes), parseAthleteSessionDiary(previousNotes)]
  if (!diary || !previous?.acknowledgedCoachResponseIds.length) return notes
  return serializeAthleteSessionDiary(
    addAcknowledgedCoachResponses(diary, previous.acknowledgedCoachResponseIds),
  )
}
