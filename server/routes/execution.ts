/*
 * Lets athletes report what they have done of a block, and lets coaches read and correct these
 * reports. A report passes the checks of the plan, the session and the exercises, and then
 * replaces the earlier record of the same block, from which it takes over the correction history
 * and the acknowledgements. A correction starts from the stored record instead and leaves the
 * calculation to `correctExecution`. The athlete's own version is kept in a separate collection
 * under the same ID, so that later corrections can restore values from it.
 */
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
import {
  type AuthenticatedEnv,
  requireAthleteId,
  requireAthletePlan,
  requireCoachedAthleteId,
} from '../access'
import { Refusal } from '../http-error'
import { type Input, readDayQuery, readInput } from '../input'
import { notifyCoaches } from '../notify'
import { requireCurrentVersion } from '../records'
import type { Server } from '../server'
import { correctExecution } from './execution-correction'
import {
  createExecutionResult,
  getExecutionResultId,
  readActualValues,
  readExerciseValues,
} from './execution-values'

export function executionRoutes(server: Server): Hono<AuthenticatedEnv> {
  const { records, respondIdempotently } = server
  const routes = new Hono<AuthenticatedEnv>()
  const listResults = (c: Context, athleteId: string) =>
    c.json({ results: records.list('execution', { athleteId, day: readDayQuery(c) }) })

  routes.get('/execution', c =>
    listResults(c, requireAthleteId(c, 'Only athlete accounts can view execution tracking')),
  )
  routes.get('/coach/athletes/:athleteId/execution', c => listResults(c, requireCoachedAthleteId(c, records)))

  routes.post('/execution', async c => {
    const athleteId = requireAthleteId(c, 'Only athlete accounts can submit execution tracking')
    const input = await readInput(c)
    // The body is read beforehand, because this callback is synchronous. Saving belongs inside it,
    // so that a repeated key can be answered with the first result instead of a second save.
    return respondIdempotently(c, () => ({ result: saveReport(server, athleteId, input) }))
  })

  routes.patch('/coach/athletes/:athleteId/execution/:resultId', async c => {
    const athleteId = requireCoachedAthleteId(c, records)
    const input = await readInput(c)
    const result = records.find('execution', c.req.param('resultId'))
    // An unknown ID gives `undefined` here, so it gets the same 404 as a report of another
    // athlete.
    if (result?.athleteId !== athleteId) throw new Refusal(404, 'Execution result not found')
    const plan = requireAthletePlan(records, athleteId, result.assignedPlanId)
    // The block may be gone from the plan. A correction without exercises still works then, but
    // `readExercises` refuses one that names exercises.
    const exercises = readExercises(input, findBlock(plan, result.assignedBlockId))
    const author = { actorName: c.get('user').fullName, createdAt: server.timestamp() }
    // Without a `latestCorrection`, the current record is the athlete's own. A new report resets
    // that field to null, so a copy left from before it is ignored here and overwritten below.
    const athleteReport =
      (result.latestCorrection && records.find('execution-before-correction', result.id)) || result
    const corrected = correctExecution({ currentReport: result, athleteReport }, input, exercises, author)
    // Both records must change together. If just the corrected one were saved, the athlete's
    // values would be lost to later corrections.
    return records.runInTransaction(() => {
      records.save('execution-before-correction', athleteReport)
      return c.json({ result: records.save('execution', corrected) })
    })
  })

  return routes
}

/** Saves the athlete's report of a block and notifies the coaches. */
function saveReport(server: Server, athleteId: string, input: Input): ExecutionResult {
  const { records, timestamp } = server
  const plan = requireAthletePlan(records, athleteId, input.text('assignedPlanId'))
  const block = requireReportableBlock(plan, input)
  const id = getExecutionResultId(plan.id, block.id)
  // Must be read before the save below, which overwrites the record with this ID.
  const previous = records.find('execution', id)
  const report = {
    completed: input.boolean('completed'),
    ...readActualValues(input),
    notes: keepAcknowledgements(input.optionalText('notes'), previous?.notes),
  }
  const result = createExecutionResult(plan, block.id, report, readExercises(input, block), timestamp())
  notifyCoaches(server, plan, { kind: 'execution_report', sourceId: id })
  // A new record has no history of its own, so without this a newer report would erase the earlier
  // corrections.
  return records.save('execution', { ...result, corrections: previous?.corrections ?? [] })
}

function findBlock(plan: AssignedPlan, blockId: string): AssignedBlock | undefined {
  // The sessions include cancelled ones, so the report of a cancelled session can still be
  // corrected.
  return getPlanSessionsWithHistory(plan)
    .flatMap(({ blocks }) => blocks)
    .find(({ id }) => id === blockId)
}

/** Returns the reported exercises. Throws a 409 if the block no longer has one of them. */
function readExercises(input: Input, block: AssignedBlock | undefined): ExecutionExercisePayload[] {
  // With an empty list, a correction takes `completed` and the values from the block fields of the
  // request.
  if (!input.has('exercises')) return []
  const exercises = input.inputList('exercises').map(readExerciseValues)
  // Without a block this is `undefined` for any exercise, which counts as unknown. An empty list
  // passes, since `every` is true for it.
  const isKnown = ({ assignedExerciseId }: ExecutionExercisePayload) =>
    block?.exercises?.some(({ id }) => id === assignedExerciseId)
  if (!exercises.every(isKnown)) throw new Refusal(409, 'Упражнения этого блока изменились. Обновите данные.')
  return exercises
}

/**
 * Returns the block to which the report belongs. Throws a 409 if its training session was cancelled, or if
 * the status of the session has changed since the athlete opened the form.
 */
function requireReportableBlock(plan: AssignedPlan, input: Input): AssignedBlock {
  const blockId = input.text('assignedBlockId')
  for (const session of getPlanSessionsWithHistory(plan)) {
    const block = session.blocks.find(({ id }) => id === blockId)
    if (!block) continue
    // Comes before the revision check, so a client that sends no revision is refused as well.
    if (session.status === 'cancelled') throw new Refusal(409, 'Тренировка отменена. Обновите данные.')
    if (input.has('expectedSessionStatusRevision')) {
      const expected = input.integer('expectedSessionStatusRevision', 0, Number.MAX_SAFE_INTEGER)
      // A session without a revision counts as 0. After a cancellation and a restoration it has 2,
      // so a form that still expects 0 is refused.
      requireCurrentVersion(session.statusRevision ?? 0, expected)
    }
    return block
  }
  throw new Refusal(404, 'Assigned block was not found for this plan')
}

/**
 * Copies the acknowledgements of coach responses from the previous report to the new one. The athlete may
 * have opened the form before acknowledging them.
 */
function keepAcknowledgements(notes: string, previousNotes: string | undefined): string {
  const diary = parseAthleteSessionDiary(notes)
  const previous = parseAthleteSessionDiary(previousNotes)
  // Notes that don't parse as a diary are stored as sent. The same goes for a first report, which
  // has no previous notes.
  if (!diary || !previous?.acknowledgedCoachResponseIds.length) return notes
  return serializeAthleteSessionDiary(
    addAcknowledgedCoachResponses(diary, previous.acknowledgedCoachResponseIds),
  )
}
