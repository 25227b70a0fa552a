import type { AssignedBlock, AssignedExercise, AssignedPlan, AssignedSession } from '../../src/types/training'
import { at, type DemoDay, getPhase, type Phase } from './calendar'
import { type DemoAthlete, HEAD_COACH } from './people'
import {
  type BlockRecipe,
  type ExerciseRecipe,
  getDayRecipe,
  type SessionRecipe,
  type Style,
} from './sessions'

/** The day of the cup that the team prepares for. */
export const CUP_OFFSET = 12

/** A session that an athlete has been through. */
export interface TrainedSession {
  plan: AssignedPlan
  session: AssignedSession
  startsAt: string
  /** What a watch calls it. */
  workoutType: string
}

/** The athlete's day as it was assigned; null on a day off. */
export function createPlan(athlete: DemoAthlete, { offset, date }: DemoDay): AssignedPlan | null {
  const recipe = getDayRecipe(offset)
  if (!recipe || offset >= CUP_OFFSET) return null
  const phase = getPhase(offset)
  const id = `plan-${athlete.login}-${date}`
  const sessions = recipe
    .sessions(getStyle(athlete))
    .map((session, index) => createSession(athlete, phase, session, `${id}-${index + 1}`, index))
  const cancelled = sessions.filter(session => cancelSession(athlete, session, offset, date))
  return {
    id,
    athleteId: athlete.id,
    athleteName: athlete.fullName,
    templateName: phase.templateName,
    status: 'active',
    plannedPhase: phase.name,
    createdAt: at(date, '07:00'),
    competitionContextSnapshot: {
      phase: phase.name,
      taperState: offset > 6 ? 'taper' : null,
      weightCutState: athlete.character === 'cutting weight' ? 'active' : null,
      daysToCompetition: CUP_OFFSET - offset,
    },
    day: {
      dayDate: date,
      label: recipe.label,
      notes: [recipe.notes, PERSONAL_NOTES[athlete.character]].filter(Boolean).join('\n'),
      sessions: sessions.filter(session => !cancelled.includes(session)),
      cancelledSessions: cancelled,
    },
  }
}

const PERSONAL_NOTES: Partial<Record<DemoAthlete['character'], string>> = {
  'back from injury': 'Колено: без скручиваний под нагрузкой, после тренировки лёд 10 минут.',
  'cutting weight': 'Взвешивание утром и вечером, цифры — врачу команды.',
}

export function getStyle({ discipline }: DemoAthlete): Style {
  return discipline === 'Греко-римская борьба' ? 'greco-roman' : 'freestyle'
}

function createSession(
  athlete: DemoAthlete,
  phase: Phase,
  recipe: SessionRecipe,
  id: string,
  orderIndex: number,
): AssignedSession {
  return {
    id,
    name: recipe.name,
    orderIndex,
    status: 'scheduled',
    statusRevision: 0,
    // Weights are looked at block by block, a wrestling session as a whole.
    executionMode: recipe.workoutType === 'strength' ? 'blocks' : 'whole_session',
    deviceLinkMode: 'session',
    blocks: recipe.blocks.map((block, index) => createBlock(athlete, phase, block, `${id}-${index + 1}`)),
  }
}

function createBlock(athlete: DemoAthlete, phase: Phase, recipe: BlockRecipe, id: string): AssignedBlock {
  return {
    id,
    name: recipe.name,
    notes: recipe.notes ?? '',
    blockType: recipe.type,
    blockPriority: recipe.priority,
    rowKind: recipe.rowKind ?? 'exercise',
    targetSets: null,
    targetReps: null,
    targetWeightKg: null,
    targetDurationMinutes: recipe.minutes,
    targetRpe: recipe.rpe,
    exercises: (recipe.exercises ?? []).map((exercise, index) =>
      createExercise(athlete, phase, exercise, `${id}-${index + 1}`, index),
    ),
  }
}

function createExercise(
  athlete: DemoAthlete,
  phase: Phase,
  recipe: ExerciseRecipe,
  id: string,
  orderIndex: number,
): AssignedExercise {
  const load =
    recipe.load && recipe.load * phase.intensity * (athlete.character === 'back from injury' ? 0.6 : 1)
  const targetSets = Math.max(2, Math.round(recipe.sets * phase.volume))
  const { round = null, notes = '' } = recipe
  return {
    id,
    name: recipe.name,
    orderIndex,
    targetSets,
    targetReps: recipe.reps ?? null,
    targetWeightKg: load ? Math.round((athlete.weightClass * load) / 2.5) * 2.5 : null,
    targetDurationMinutes: round && round * targetSets,
    targetRpe: recipe.rpe ?? null,
    notes: round && round >= 1 ? [`${targetSets}×${round} мин`, notes].filter(Boolean).join(' / ') : notes,
  }
}

/** Sessions that the coach has called off, by the day and whom it concerns; the whole team without a name. */
const CANCELLATIONS: { offset: number; session: string; athleteId?: string; reason: string }[] = [
  { offset: -5, session: 'Кросс', reason: 'Гроза и скользкая трасса. Отдыхаем до вечера.' },
  {
    offset: 0,
    session: 'Техника в стойке',
    athleteId: 'athlete-ilya',
    reason: 'Сегодня приём у врача, колено не грузим.',
  },
  {
    offset: 3,
    session: 'Спарринги',
    athleteId: 'athlete-magomed',
    reason: 'Сначала восстановление, спарринги — на следующей неделе.',
  },
]

function cancelSession(
  athlete: DemoAthlete,
  session: AssignedSession,
  offset: number,
  date: string,
): boolean {
  const cancellation = CANCELLATIONS.find(
    ({ offset: day, session: name, athleteId }) =>
      day === offset && name === session.name && (!athleteId || athleteId === athlete.id),
  )
  if (!cancellation) return false
  Object.assign(session, {
    status: 'cancelled',
    statusRevision: 1,
    statusChangedAt: at(date, '06:40'),
    statusChangedBy: HEAD_COACH,
    cancellationReason: cancellation.reason,
  })
  return true
}
