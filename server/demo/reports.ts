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
import { createExecutionResult, getExecutionResultId } from '../routes/execution-figures'
import type { AthleteDay } from './athlete-days'
import { at, minutesAfter } from './calendar'
import { ANSWERS, inflect, YESTERDAY } from './diary-texts'
import { ASSISTANT_COACH, type DemoAthlete, HEAD_COACH, isWoman } from './people'
import type { Chance } from './random'
import { isYesterday, type SessionCourse, type TrainedSession, toRpe } from './session-course'
import type { SessionRecipe } from './session-recipe'

const DAYS_WITH_EXERCISES = 28

/** The team's coaches answer within two days. */
const DAYS_TO_ANSWER = 2

export interface SessionReport {
  results: ExecutionResult[]
  /** The coach's answer, when the report called for one. */
  answer: CoachDiaryEntry | null
}

/** The athlete's report of one session, with the answer that it got. */
export function createReport(
  athlete: DemoAthlete,
  day: AthleteDay,
  trained: TrainedSession,
  course: SessionCourse,
  chance: Chance,
): SessionReport {
  const { plan, session } = trained
  const writtenAt = minutesAfter(course.startsAt, course.minutes + 25)
  const answer = createAnswer(athlete, day, trained, course, writtenAt, chance)
  const isRead = answer !== null && day.offset < -3

  // Whoever reports block by block gives minutes and effort there.
  const isWhole = isSessionLevelPlanUnit(session)
  const diary = createAthleteSessionDiary({
    completion: course.completion,
    actualDurationMinutes: isWhole ? course.minutes : null,
    actualStartedAt: course.startsAt,
    scheduleChanged: Boolean(course.minutesLate),
    actualRpe: isWhole ? course.rpe : null,
    successfulAspects:
      course.trouble === 'none' ? [chance.pick(['coach_task', 'movement_quality', 'working_pace'])] : [],
    blockers: [course.trouble],
    restriction: {
      bodyArea: 'knee',
      side: 'right',
      change: course.painChange ?? 'unchanged',
      impact: IMPACTS[course.completion],
    },
    comment: inflect(course.comment, isWoman(athlete)),
    acknowledgedCoachResponseIds: isRead ? [answer.id] : [],
  })

  const shares = splitAthleteSessionDurationMinutes(diary.actualDurationMinutes, session.blocks.length)
  const results = session.blocks.map((block, index) => {
    const report = {
      completed: isFinished(course.completion),
      setsCompleted: null,
      repsCompleted: null,
      weightKg: null,
      durationMinutes: shares[index] ?? getBlockMinutes(session.blocks, block, course),
      rpe: diary.actualRpe ?? toRpe((block.targetRpe ?? course.rpe) * course.hardness),
      notes: serializeAthleteSessionDiary(diary),
    }
    // Only the last weeks are looked at exercise by exercise.
    const reported = day.offset > -DAYS_WITH_EXERCISES ? (block.exercises ?? []) : []
    const exercises = reported.map(exercise => reportExercise(exercise, course, chance))
    return createExecutionResult(plan, block.id, report, exercises, writtenAt)
  })
  return { results, answer }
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

function getBlockMinutes(blocks: AssignedBlock[], block: AssignedBlock, { minutes }: SessionCourse): number {
  const readMinutes = ({ targetDurationMinutes }: AssignedBlock) => targetDurationMinutes ?? 0
  const planned = blocks.reduce((sum, other) => sum + readMinutes(other), 0)
  return Math.round((readMinutes(block) / planned) * minutes)
}

/** A session with changes is a little short everywhere; one that was cut short leaves exercises half done. */
function reportExercise(
  exercise: AssignedExercise,
  { completion, share, hardness }: SessionCourse,
  chance: Chance,
): ExecutionExercisePayload {
  const completed = isFinished(completion) || chance.happens(0.6)
  const part = completion === 'partial' ? (completed ? 1 : 0.5) : share
  const targetSets = exercise.targetSets ?? 1
  const setsCompleted = Math.max(1, Math.round(targetSets * part))
  const { targetDurationMinutes: minutes, targetRpe } = exercise
  return {
    assignedExerciseId: exercise.id,
    completed,
    setsCompleted,
    repsCompleted: exercise.targetReps,
    weightKg: exercise.targetWeightKg,
    durationMinutes: minutes && (minutes / targetSets) * setsCompleted,
    rpe: targetRpe && toRpe(targetRpe * hardness),
    notes: '',
  }
}

function createAnswer(
  athlete: DemoAthlete,
  day: AthleteDay,
  { plan, session }: TrainedSession,
  { trouble }: SessionCourse,
  writtenAt: string,
  chance: Chance,
): CoachDiaryEntry | null {
  if (trouble === 'none') return null
  const { decision, messages } = ANSWERS[trouble]
  const early = isYesterday(day) ? YESTERDAY[athlete.login]?.answer : undefined
  if (!early && day.offset > -DAYS_TO_ANSWER) return null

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
      ...(early ?? { decision, message: inflect(chance.pick(messages), isWoman(athlete)) }),
    }),
    coachName: chance.happens(0.7) ? HEAD_COACH : ASSISTANT_COACH,
    updatedAt: minutesAfter(writtenAt, chance.whole(20, 200)),
  }
}

/** A coach's own note about a day, now and then. */
export function createComment(
  athlete: DemoAthlete,
  plan: AssignedPlan,
  { remarks }: SessionRecipe,
  chance: Chance,
): CoachDiaryEntry {
  return {
    id: `comment-${plan.id}`,
    athleteId: plan.athleteId,
    assignedPlanId: plan.id,
    entryDate: plan.day.dayDate,
    scope: 'day',
    assignedBlockIds: [],
    assignedExerciseIds: [],
    notes: inflect(chance.pick(remarks), isWoman(athlete)),
    coachName: HEAD_COACH,
    updatedAt: at(plan.day.dayDate, '20:40'),
  }
}
