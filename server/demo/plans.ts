import { normalizeAssignedSessionProjection } from '../../src/lib/training/plans/session-cancellation'
import type { AssignedBlock, AssignedExercise, AssignedPlan, AssignedSession } from '../../src/types/training'
import { at, type DemoDay, getPhase, type Phase } from './calendar'
import { CUP_OFFSET } from './competitions'
import { type Character, type DemoAthlete, HEAD_COACH, isInjured } from './people'
import type { BlockRecipe, ExerciseRecipe, SessionRecipe } from './session-recipe'
import { findCancellation, getDayRecipe, getSessionRecipes } from './week'

/** For whom a plan is written, and at which point of the season. */
interface PlanContext {
  athlete: DemoAthlete
  day: DemoDay
  phase: Phase
}

/** The athlete's day as it was assigned; null on a day without training. */
export function createPlan(athlete: DemoAthlete, day: DemoDay): AssignedPlan | null {
  const { offset, date } = day
  const recipe = getDayRecipe(athlete, offset)
  if (!recipe) return null
  const phase = getPhase(offset)
  const id = `plan-${athlete.login}-${date}`
  return normalizeAssignedSessionProjection({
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
      notes: [recipe.notes, getPersonalNote(athlete, offset)].filter(Boolean).join('\n'),
      sessions: getSessionRecipes(athlete, offset).map((session, index) =>
        createSession({ athlete, day, phase }, session, `${id}-${index + 1}`, index),
      ),
    },
  })
}

const PERSONAL_NOTES: Partial<Record<Character, string>> = {
  'back from injury': 'Колено: без скручиваний под нагрузкой, после тренировки лёд 10 минут.',
  'cutting weight': 'Взвешивание утром и вечером, цифры — врачу команды.',
}

function getPersonalNote(athlete: DemoAthlete, offset: number): string | undefined {
  const isHealthyAgain = athlete.character === 'back from injury' && !isInjured(athlete, offset)
  return isHealthyAgain ? undefined : PERSONAL_NOTES[athlete.character]
}

function createSession(
  context: PlanContext,
  recipe: SessionRecipe,
  id: string,
  orderIndex: number,
): AssignedSession {
  const { athlete, day } = context
  const reason = findCancellation(athlete, day.offset, recipe)
  // What is left to an injured athlete has no bouts in it.
  const blocks =
    reason === null && isInjured(athlete, day.offset)
      ? recipe.blocks.filter(({ type }) => type !== 'metabolic')
      : recipe.blocks
  const session: AssignedSession = {
    id,
    name: recipe.name,
    orderIndex,
    status: 'scheduled',
    statusRevision: 0,
    // Weights are looked at block by block, a wrestling session as a whole.
    executionMode: recipe.workoutType === 'strength' ? 'blocks' : 'whole_session',
    deviceLinkMode: 'session',
    blocks: blocks.map((block, index) => createBlock(context, block, `${id}-${index + 1}`)),
  }
  if (reason === null) return session
  return {
    ...session,
    status: 'cancelled',
    statusRevision: 1,
    statusChangedAt: at(day.date, '06:40'),
    statusChangedBy: HEAD_COACH,
    cancellationReason: reason,
  }
}

function createBlock(context: PlanContext, recipe: BlockRecipe, id: string): AssignedBlock {
  const { name, notes = '', rowKind = 'exercise', exercises = [] } = recipe
  // A warm-up and a run take as long in every phase.
  const volume = exercises.length > 0 ? context.phase.volume : 1
  return {
    id,
    name,
    notes,
    blockType: recipe.type,
    blockPriority: recipe.priority,
    rowKind,
    targetSets: null,
    targetReps: null,
    targetWeightKg: null,
    targetDurationMinutes: volume === 1 ? recipe.minutes : Math.round((recipe.minutes * volume) / 5) * 5,
    targetRpe: getTargetRpe(context, recipe.rpe),
    exercises: exercises.map((exercise, index) =>
      createExercise(context, exercise, `${id}-${index + 1}`, index),
    ),
  }
}

function createExercise(
  context: PlanContext,
  recipe: ExerciseRecipe,
  id: string,
  orderIndex: number,
): AssignedExercise {
  const { athlete, day, phase } = context
  const { round = null, reps = null, load } = recipe
  const targetSets = Math.max(2, Math.round(recipe.sets * phase.volume))
  const weight =
    load && athlete.weightClass * load * phase.intensity * (isInjured(athlete, day.offset) ? 0.6 : 1)
  return {
    id,
    name: recipe.name,
    orderIndex,
    targetSets,
    targetReps: reps,
    targetWeightKg: weight ? Math.round(weight / 2.5) * 2.5 : null,
    targetDurationMinutes: round && round * targetSets,
    targetRpe: getTargetRpe(context, recipe.rpe),
    // The first part of a note is read as the volume.
    notes: [round && formatRounds(targetSets, round), recipe.notes].filter(Boolean).join(' / '),
  }
}

function formatRounds(sets: number, minutes: number): string {
  return minutes < 1 ? `${sets}×${minutes * 60} сек` : `${sets}×${minutes} мин`
}

/** Whoever comes back from an injury works well below the limit. */
function getTargetRpe({ athlete, day }: PlanContext, rpe: number): number {
  return isInjured(athlete, day.offset) && rpe > 5 ? rpe - 2 : rpe
}
