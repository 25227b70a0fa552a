/*
 * Builds what an athlete reports about one training session, together with the coach's answer,
 * from an outcome decided elsewhere. createReport first works out the coach's response, then one
 * diary for the session, and then one execution result per block, each carrying the same
 * serialized diary as its notes. createCoachComment stands apart and makes a remark on a whole
 * day. Random choices draw from the generator passed in, so changing the number or order of draws
 * changes the demo data that follows.
 */
import {
  createAthleteSessionDiary,
  serializeAthleteSessionDiary,
} from '../../src/lib/diary/athlete-session-diary'
import { splitAthleteSessionDurationMinutes } from '../../src/lib/diary/athlete-session-diary-report'
import { serializeCoachDiaryResponse } from '../../src/lib/diary/coach-diary-response'
import { isSessionLevelPlanUnit } from '../../src/lib/training/plans/plan-rows'
import type { DiaryCompletion, DiaryRestrictionImpact } from '../../src/types/diary'
import type {
  AssignedBlock,
  AssignedExercise,
  AssignedPlan,
  CoachDiaryEntry,
  ExecutionExercisePayload,
  ExecutionResult,
} from '../../src/types/training'
import { createExecutionResult, getExecutionResultId } from '../routes/execution-values'
import type { AthleteDay } from './athlete-days'
import { addMinutes, toTimestamp } from './calendar'
import { COACH_RESPONSES, inflect, SCRIPTED_REPORTS_YESTERDAY } from './diary-texts'
import { ASSISTANT_COACH, type DemoAthlete, HEAD_COACH, isWoman } from './people'
import type { SeededRandom } from './random'
import { isYesterday, roundRpe, type SessionOutcome, type TrainedSession } from './session-outcome'
import type { SessionTemplate } from './session-template'

/** Only the reports of the last days contain values for single exercises. */
const DAYS_WITH_EXERCISES = 28

/** Coaches respond to a report within this many days. */
const COACH_RESPONSE_DAYS = 2

export interface SessionReport {
  results: ExecutionResult[]
  /** The coach's response, or null if the report needs none or the coach hasn't responded yet. */
  coachResponse: CoachDiaryEntry | null
}

/** Creates the athlete's report of a training session and the coach's response. */
export function createReport(
  athlete: DemoAthlete,
  day: AthleteDay,
  trainedSession: TrainedSession,
  outcome: SessionOutcome,
  random: SeededRandom,
): SessionReport {
  const { plan, session } = trainedSession
  // A session that starts at 10:00 and lasts 90 minutes is reported at 11:55.
  const writtenAt = addMinutes(outcome.startsAt, outcome.minutes + 25)
  const coachResponse = createCoachResponse(athlete, day, trainedSession, outcome, writtenAt, random)
  // The response has to exist before the diary, which stores its id once acknowledged. A response
  // at offset -3 is still open, one at -4 is acknowledged.
  const isAcknowledged = coachResponse !== null && day.offset < -3

  // Adds the minutes and the effort to the diary only if the session is reported as a whole. Otherwise each
  // block report contains its own.
  const isWholeSession = isSessionLevelPlanUnit(session)
  const diary = createAthleteSessionDiary({
    completion: outcome.completion,
    actualDurationMinutes: isWholeSession ? outcome.minutes : null,
    actualStartedAt: outcome.startsAt,
    scheduleChanged: Boolean(outcome.minutesLate),
    actualRpe: isWholeSession ? outcome.rpe : null,
    successfulAspects:
      outcome.blocker === 'none' ? [random.pick(['coach_task', 'movement_quality', 'working_pace'])] : [],
    blockers: [outcome.blocker],
    restriction: {
      bodyArea: 'knee',
      side: 'right',
      change: outcome.painChange ?? 'unchanged',
      impact: IMPACTS[outcome.completion],
    },
    comment: inflect(outcome.comment, isWoman(athlete)),
    acknowledgedCoachResponseIds: isAcknowledged ? [coachResponse.id] : [],
  })

  // Splits the minutes of a session that is reported as a whole. A block without a share here gets
  // its minutes from getBlockMinutes.
  const shares = splitAthleteSessionDurationMinutes(diary.actualDurationMinutes, session.blocks.length)
  const results = session.blocks.map((block, index) => {
    const report = {
      completed: isFinished(outcome.completion),
      setsCompleted: null,
      repsCompleted: null,
      weightKg: null,
      durationMinutes: shares[index] ?? getBlockMinutes(session.blocks, block, outcome),
      rpe: diary.actualRpe ?? roundRpe((block.targetRpe ?? outcome.rpe) * outcome.effortFactor),
      notes: serializeAthleteSessionDiary(diary),
    }
    // The limit itself is excluded: offset -27 still gets exercise values, offset -28 gets an
    // empty list.
    const reported = day.offset > -DAYS_WITH_EXERCISES ? (block.exercises ?? []) : []
    const exercises = reported.map(exercise => reportExercise(exercise, outcome, random))
    return createExecutionResult(plan, block.id, report, exercises, writtenAt)
  })
  return { results, coachResponse }
}

const IMPACTS: Record<DiaryCompletion, DiaryRestrictionImpact> = {
  completed: 'avoided_contact_or_support',
  modified: 'reduced_selected_work',
  partial: 'reduced_session',
  missed: 'stopped_session',
}

function isFinished(completion: DiaryCompletion): boolean {
  return completion === 'completed' || completion === 'modified'
}

/**
 * Gives a block its planned proportion of the minutes actually trained. With blocks planned at 15,
 * 45 and 30 minutes and 80 minutes trained, the second gets 45 / 90 * 80 = 40. At least one block
 * needs planned minutes, since their sum is the divisor. Each block is rounded on its own, so the
 * total can differ slightly.
 */
function getBlockMinutes(blocks: AssignedBlock[], block: AssignedBlock, { minutes }: SessionOutcome): number {
  const readMinutes = ({ targetDurationMinutes }: AssignedBlock) => targetDurationMinutes ?? 0
  const planned = blocks.reduce((sum, other) => sum + readMinutes(other), 0)
  return Math.round((readMinutes(block) / planned) * minutes)
}

/**
 * Creates the report of an exercise. After a modified session each exercise has slightly fewer sets. After a
 * partial session some exercises are only half done.
 */
function reportExercise(
  exercise: AssignedExercise,
  { completion, share, effortFactor }: SessionOutcome,
  random: SeededRandom,
): ExecutionExercisePayload {
  const completed = isFinished(completion) || random.isTrueWithProbability(0.6)
  // A partial session ignores `share`: of 4 target sets, an incomplete exercise gets 2. A modified
  // session with a share of 0.8 gets round(3.2) = 3. The lower bound below keeps at least one set.
  const part = completion === 'partial' ? (completed ? 1 : 0.5) : share
  const targetSets = exercise.targetSets ?? 1
  const setsCompleted = Math.max(1, Math.round(targetSets * part))
  const { targetDurationMinutes: minutes, targetRpe } = exercise
  // Minutes follow the sets done: 12 minutes for 4 sets become 6 for 2. A null target for minutes
  // or effort stays null, and repetitions and weight are copied from the plan.
  return {
    assignedExerciseId: exercise.id,
    completed,
    setsCompleted,
    repsCompleted: exercise.targetReps,
    weightKg: exercise.targetWeightKg,
    durationMinutes: minutes && (minutes / targetSets) * setsCompleted,
    rpe: targetRpe && roundRpe(targetRpe * effortFactor),
    notes: '',
  }
}

/**
 * Answers only reports with a blocker. Unscripted answers exist from offset -2 backwards, so newer
 * reports still wait for the coach. A scripted one for yesterday skips that limit and replaces
 * both decision and message, and no message is drawn then.
 */
function createCoachResponse(
  athlete: DemoAthlete,
  day: AthleteDay,
  { plan, session }: TrainedSession,
  { blocker }: SessionOutcome,
  writtenAt: string,
  random: SeededRandom,
): CoachDiaryEntry | null {
  if (blocker === 'none') return null
  const { decision, messages } = COACH_RESPONSES[blocker]
  const scripted = isYesterday(day) ? SCRIPTED_REPORTS_YESTERDAY[athlete.login]?.coachResponse : undefined
  if (!scripted && day.offset > -COACH_RESPONSE_DAYS) return null

  // The response covers all blocks but names the result of the first one as its source.
  const [source] = session.blocks
  return {
    id: `answer-${session.id}`,
    athleteId: plan.athleteId,
    assignedPlanId: plan.id,
    entryDate: plan.day.dayDate,
    scope: 'tasks',
    assignedBlockIds: session.blocks.map(({ id }) => id),
    assignedExerciseIds: [],
    notes: serializeCoachDiaryResponse({
      sourceExecutionResultId: source ? getExecutionResultId(plan.id, source.id) : '',
      ...(scripted ?? { decision, message: inflect(random.pick(messages), isWoman(athlete)) }),
    }),
    coachName: random.isTrueWithProbability(0.7) ? HEAD_COACH : ASSISTANT_COACH,
    updatedAt: addMinutes(writtenAt, random.integer(20, 200)),
  }
}

/** Creates a comment by the coach on a whole day, which isn't a response to a report. */
export function createCoachComment(
  athlete: DemoAthlete,
  plan: AssignedPlan,
  { coachComments }: SessionTemplate,
  random: SeededRandom,
): CoachDiaryEntry {
  // The id comes from the plan, so a second comment on the same plan would get the same id. Scope
  // 'day' goes with empty lists, whereas a response uses 'tasks' and lists its blocks.
  return {
    id: `comment-${plan.id}`,
    athleteId: plan.athleteId,
    assignedPlanId: plan.id,
    entryDate: plan.day.dayDate,
    scope: 'day',
    assignedBlockIds: [],
    assignedExerciseIds: [],
    notes: inflect(random.pick(coachComments), isWoman(athlete)),
    coachName: HEAD_COACH,
    updatedAt: toTimestamp(plan.day.dayDate, '20:40'),
  }
}
