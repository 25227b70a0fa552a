import { createAthleteSessionDiary, serializeAthleteSessionDiary } from '../../src/lib/athlete-session-diary'
import { splitAthleteSessionDurationMinutes } from '../../src/lib/athlete-session-diary-report'
import { serializeCoachDiaryResponse } from '../../src/lib/coach-diary-response'
import type { AthleteSessionDiary, DiaryBlocker } from '../../src/types/diary'
import type {
  AssignedPlan,
  AssignedSession,
  CoachDiaryEntry,
  ExecutionResult,
} from '../../src/types/training'
import { createExerciseResults, getExecutionResultId } from '../routes/execution-figures'
import type { AthleteDay } from './athlete-days'
import { at, minutesAfter } from './calendar'
import { ANSWER_TO, COACH_COMMENTS, FIRST_LOOK, GOOD_DAY, inflect, RESPONSES, TROUBLE } from './diary-texts'
import { ASSISTANT_COACH, type DemoAthlete, HEAD_COACH, isWoman } from './people'
import type { TrainedSession } from './plans'
import type { Chance } from './random'

const DAYS_WITH_EXERCISES = 28

export interface SessionReport {
  results: ExecutionResult[]
  diary: AthleteSessionDiary
  /** The coach's answer, when the report called for one. */
  answer: CoachDiaryEntry | null
}

/** The athlete's report of one session, with the answer that it got. */
export function createReport(
  athlete: DemoAthlete,
  day: AthleteDay,
  { plan, session, startsAt }: TrainedSession,
  chance: Chance,
): SessionReport {
  const plannedMinutes = session.blocks.reduce((sum, block) => sum + (block.targetDurationMinutes ?? 0), 0)
  const trouble = pickTrouble(athlete, day, chance)
  const answerId = `answer-${session.id}`
  const isAnswered = trouble !== 'none' && (day.offset < -1 || isFirstLook(athlete, day))

  const diary = createAthleteSessionDiary({
    completion: trouble === 'none' ? 'completed' : chance.pick(['modified', 'partial', 'completed']),
    actualDurationMinutes: Math.round(plannedMinutes * chance.between(0.92, 1.12)),
    actualStartedAt: startsAt,
    scheduleChanged: trouble === 'time_or_conditions',
    actualRpe: Math.min(10, Math.max(2, Math.round(3 + day.strain * 5.5 + chance.between(-0.8, 0.8)))),
    successfulAspects:
      trouble === 'none' ? [chance.pick(['coach_task', 'movement_quality', 'working_pace'])] : [],
    blockers: [trouble],
    restriction: { bodyArea: 'knee', side: 'right', change: 'unchanged', impact: 'reduced_selected_work' },
    comment: inflect(pickComment(athlete, day, trouble, chance), isWoman(athlete)),
    acknowledgedCoachResponseIds: isAnswered && day.offset < -3 ? [answerId] : [],
  })
  const updatedAt = minutesAfter(startsAt, (diary.actualDurationMinutes ?? 0) + 25)
  const results = createResults(plan, session, diary, day, updatedAt, chance)

  const answer = isAnswered
    ? createAnswer(
        athlete,
        plan,
        session,
        {
          id: answerId,
          trouble,
          sourceId: results[0]?.id ?? '',
          writtenAt: updatedAt,
          message: isFirstLook(athlete, day) ? FIRST_LOOK.message : null,
        },
        chance,
      )
    : null
  return { results, diary, answer }
}

function pickComment(athlete: DemoAthlete, day: AthleteDay, trouble: DiaryBlocker, chance: Chance): string {
  if (isFirstLook(athlete, day)) return FIRST_LOOK.comment
  return chance.pick(trouble === 'none' ? GOOD_DAY : TROUBLE[trouble])
}

/** Whoever opens the first athlete finds a fresh answer of the coach. */
function isFirstLook({ login }: DemoAthlete, { offset }: AthleteDay): boolean {
  return login === 'artyom' && offset === -1
}

function pickTrouble(athlete: DemoAthlete, day: AthleteDay, chance: Chance): DiaryBlocker {
  if (isFirstLook(athlete, day)) return 'fatigue'
  const { character } = athlete
  const { offset, answers } = day
  if (character === 'back from injury' && chance.happens(0.3)) return 'pain_or_restriction'
  if (character === 'overreached' && offset > -9) return 'fatigue'
  if (answers.fatigueLevel >= 4 && chance.happens(0.6)) return 'fatigue'
  if (chance.happens(0.04)) return 'time_or_conditions'
  return chance.happens(0.015) ? 'unclear_task' : 'none'
}

function createResults(
  plan: AssignedPlan,
  session: AssignedSession,
  diary: AthleteSessionDiary,
  day: AthleteDay,
  updatedAt: string,
  chance: Chance,
): ExecutionResult[] {
  const notes = serializeAthleteSessionDiary(diary)
  const minutes = splitAthleteSessionDurationMinutes(diary.actualDurationMinutes, session.blocks.length)
  const isDone = diary.completion === 'completed' || diary.completion === 'modified'
  return session.blocks.map((block, index) => {
    const result: ExecutionResult = {
      id: getExecutionResultId(plan.id, block.id),
      athleteId: plan.athleteId,
      assignedPlanId: plan.id,
      assignedBlockId: block.id,
      trainingDate: plan.day.dayDate,
      completed: isDone,
      setsCompleted: null,
      repsCompleted: null,
      weightKg: null,
      durationMinutes: minutes[index] ?? null,
      rpe: diary.actualRpe,
      notes,
      plannedLoad: null,
      actualLoad: null,
      loadCalculation: null,
      latestCorrection: null,
      updatedAt,
      completedAt: isDone ? updatedAt : null,
    }
    // Only the last weeks are looked at exercise by exercise.
    const reported = day.offset > -DAYS_WITH_EXERCISES ? (block.exercises ?? []) : []
    const exercises = reported.map(exercise => {
      const completed = isDone || chance.happens(0.6)
      return {
        assignedExerciseId: exercise.id,
        completed,
        setsCompleted: completed ? exercise.targetSets : Math.max(1, (exercise.targetSets ?? 2) - 2),
        repsCompleted: exercise.targetReps,
        weightKg: exercise.targetWeightKg,
        durationMinutes: exercise.targetDurationMinutes,
        rpe: exercise.targetRpe,
        notes: '',
      }
    })
    return { ...result, exerciseResults: createExerciseResults(result, exercises) }
  })
}

function createAnswer(
  athlete: DemoAthlete,
  plan: AssignedPlan,
  session: AssignedSession,
  about: { id: string; trouble: DiaryBlocker; sourceId: string; writtenAt: string; message: string | null },
  chance: Chance,
): CoachDiaryEntry {
  const decision = about.trouble === 'none' ? 'no_change' : ANSWER_TO[about.trouble]
  return {
    id: about.id,
    athleteId: plan.athleteId,
    assignedPlanId: plan.id,
    entryDate: plan.day.dayDate,
    scope: 'tasks',
    assignedBlockIds: session.blocks.map(({ id }) => id),
    assignedExerciseIds: [],
    notes: serializeCoachDiaryResponse({
      sourceExecutionResultId: about.sourceId,
      decision,
      message: about.message ?? inflect(chance.pick(RESPONSES[decision]), isWoman(athlete)),
    }),
    coachName: chance.happens(0.7) ? HEAD_COACH : ASSISTANT_COACH,
    updatedAt: minutesAfter(about.writtenAt, chance.whole(20, 200)),
  }
}

/** A coach's own note about a day, now and then. */
export function createComment(athlete: DemoAthlete, plan: AssignedPlan, chance: Chance): CoachDiaryEntry {
  return {
    id: `comment-${plan.id}`,
    athleteId: plan.athleteId,
    assignedPlanId: plan.id,
    entryDate: plan.day.dayDate,
    scope: 'day',
    assignedBlockIds: [],
    assignedExerciseIds: [],
    notes: inflect(chance.pick(COACH_COMMENTS), isWoman(athlete)),
    coachName: HEAD_COACH,
    updatedAt: at(plan.day.dayDate, '20:40'),
  }
}
