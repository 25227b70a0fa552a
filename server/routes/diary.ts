/*
 * Stores what coaches write about an athlete's plan and records when the athlete has read a
 * response. An entry is either a plain comment or a structured response inside the text of
 * `notes`, and parsing that text decides which one it is. A response refers to a report of the
 * athlete, which is checked when the entry is saved and again when it is acknowledged. The
 * acknowledgement isn't stored in the entry but in the diary inside the athlete's reports.
 */
import { type Context, Hono } from 'hono'
import {
  acknowledgeCoachResponse,
  parseAthleteSessionDiary,
  serializeAthleteSessionDiary,
} from '../../src/lib/diary/athlete-session-diary'
import { parseCoachDiaryResponse } from '../../src/lib/diary/coach-diary-response'
import { createId } from '../../src/lib/ids'
import { getPlanSessionsWithHistory } from '../../src/lib/training/plans/session-cancellation'
import type { CoachDiaryResponse } from '../../src/types/diary'
import type { AssignedPlan, CoachDiaryEntry, ExecutionResult } from '../../src/types/training'
import {
  type AuthenticatedEnv,
  readAthleteFilter,
  requireAthleteId,
  requireAthletePlan,
  requireCoach,
  requireTeamAthleteId,
} from '../access'
import { Refusal } from '../http-error'
import { type Input, readDayQuery, readInput } from '../input'
import { notifyAthlete } from '../notify'
import type { Records } from '../records'
import type { Server } from '../server'

export function diaryRoutes(server: Server): Hono<AuthenticatedEnv> {
  const { records, respondIdempotently, timestamp } = server
  const routes = new Hono<AuthenticatedEnv>()
  // Both lists share this code. The routes check the role first, and the athlete filter then
  // determines whose entries are returned.
  const listEntries = (c: Context<AuthenticatedEnv>) =>
    c.json({
      entries: records.list('diary', { athleteId: readAthleteFilter(c, records), day: readDayQuery(c) }),
    })

  routes.get('/diary', c => {
    requireAthleteId(c, 'Only athlete accounts can view coach diary entries')
    return listEntries(c)
  })

  routes.get('/coach/diary', c => {
    requireCoach(c, 'Only coach or admin accounts can view coach diary entries')
    return listEntries(c)
  })

  routes.post('/coach/diary', async c => {
    const coach = requireCoach(c, 'Only coach or admin accounts can save coach diary entries')
    const input = await readInput(c)
    return respondIdempotently(c, () => {
      const athleteId = requireTeamAthleteId(input.text('athleteId'), records)
      const plan = requireAthletePlan(records, athleteId, input.text('assignedPlanId'))
      const entry = readEntry(input, plan, { coachName: coach.fullName, updatedAt: timestamp() })
      const response = parseCoachDiaryResponse(entry.notes)
      // Runs before the notification and the save, so a response to a report of another plan
      // leaves no trace. Plain comments have no source report and skip the check.
      if (response) requireSourceReport(records, entry, response)
      // `readEntry` has already created the ID, so the notification can refer to the entry before
      // it is saved.
      notifyAthlete(server, plan, { kind: 'coach_response', sourceId: entry.id })
      return { entry: records.save('diary', entry) }
    })
  })

  routes.post('/diary/:entryId/acknowledgement', c => {
    const athleteId = requireAthleteId(c, 'Only athlete accounts can acknowledge coach responses')
    const entry = records.find('diary', c.req.param('entryId'))
    const response = parseCoachDiaryResponse(entry?.notes)
    // A missing entry, an entry of another athlete and a plain comment all get the same 404. This
    // happens before the idempotent part, which can then rely on the entry and the response.
    if (entry?.athleteId !== athleteId || !response) {
      throw new Refusal(404, 'Coach response was not found for this athlete')
    }
    return respondIdempotently(c, () => {
      saveAcknowledgement(records, entry, response)
      return { coachDiaryEntryId: entry.id }
    })
  })

  return routes
}

function readEntry(
  input: Input,
  plan: AssignedPlan,
  author: Pick<CoachDiaryEntry, 'coachName' | 'updatedAt'>,
): CoachDiaryEntry {
  const scope = input.oneOf('scope', ['day', 'tasks'])
  // For the scope `day`, selected tasks are ignored even if the client sends them, so such an
  // entry is always stored with empty lists.
  const assignedBlockIds = scope === 'tasks' ? input.textList('assignedBlockIds') : []
  const assignedExerciseIds = scope === 'tasks' ? input.textList('assignedExerciseIds') : []
  const selectedIds = [...assignedBlockIds, ...assignedExerciseIds]
  // Notes that consist only of spaces count as missing.
  const notes = input.optionalText('notes').trim()
  if (!notes) throw new Refusal(400, 'Diary notes are required')
  if (scope === 'tasks' && selectedIds.length === 0)
    throw new Refusal(400, 'Diary task selection is required')

  const blocks = getPlanSessionsWithHistory(plan).flatMap(session => session.blocks)
  // Blocks and exercises go into one set. A block `b1` with the exercises `e1` and `e2` gives
  // `b1`, `e1` and `e2`. For the scope `day`, nothing is selected and the check below passes.
  const taskIds = new Set(blocks.flatMap(block => [block.id, ...(block.exercises ?? []).map(({ id }) => id)]))
  if (!selectedIds.every(id => taskIds.has(id)))
    throw new Refusal(404, 'Assigned diary task was not found for this plan')

  if (input.day('entryDate') !== plan.day.dayDate) {
    throw new Refusal(400, 'entryDate must be the day of the plan')
  }
  // The athlete, the plan and the date are taken from the plan that was found, not from the input.
  return {
    id: createId('diary'),
    athleteId: plan.athleteId,
    assignedPlanId: plan.id,
    entryDate: plan.day.dayDate,
    scope,
    assignedBlockIds,
    assignedExerciseIds,
    notes,
    ...author,
  }
}

/**
 * Returns the athlete's report to which the coach has responded. Throws a 404 if it doesn't belong to the
 * plan of the entry.
 */
function requireSourceReport(
  records: Records,
  entry: CoachDiaryEntry,
  response: CoachDiaryResponse,
): ExecutionResult {
  const report = records.find('execution', response.sourceExecutionResultId)
  // A report that doesn't exist has no plan ID and fails the same comparison.
  if (report?.assignedPlanId !== entry.assignedPlanId)
    throw new Refusal(404, 'The source athlete report was not found')
  return report
}

/**
 * Stores that the athlete has read the coach response. Each block report of the training session contains a
 * copy of the diary, so all of them are updated. Their `updatedAt` doesn't change, because it shows when the
 * athlete has reported.
 */
function saveAcknowledgement(records: Records, entry: CoachDiaryEntry, response: CoachDiaryResponse): void {
  const source = requireSourceReport(records, entry, response)
  const plan = requireAthletePlan(records, entry.athleteId, source.assignedPlanId)
  // The response names one report, and the block of that report leads to the session whose reports
  // have to be updated.
  const session = getPlanSessionsWithHistory(plan).find(({ blocks }) =>
    blocks.some(({ id }) => id === source.assignedBlockId),
  )
  // Checked before the loop, so a refused acknowledgement changes no report.
  if (!parseAthleteSessionDiary(source.notes) || !session) {
    throw new Refusal(409, 'The source athlete report cannot accept an acknowledgement')
  }

  for (const report of records.list('execution', { athleteId: entry.athleteId, day: plan.day.dayDate })) {
    const diary = parseAthleteSessionDiary(report.notes)
    // The athlete can have reports from other sessions on the same day. These are skipped, as are
    // reports whose notes contain no diary.
    if (!diary || !session.blocks.some(({ id }) => id === report.assignedBlockId)) continue
    // The diary is part of the text in `notes`, so it has to be parsed, changed and written back
    // as text.
    const notes = serializeAthleteSessionDiary(acknowledgeCoachResponse(diary, entry.id))
    records.save('execution', { ...report, notes })
  }
}
