import { normalizeAssignedSessionProjection } from '../../src/lib/training/plans/session-cancellation'
import type { AssignedBlock, AssignedExercise, AssignedPlan, AssignedSession } from '../../src/types/training'
import { type DemoDay, getPhase, type Phase, toTimestamp } from './calendar'
import { CUP_OFFSET } from './competitions'
import { type Character, type DemoAthlete, HEAD_COACH, isInjured } from './people'
import type { BlockTemplate, ExerciseTemplate, SessionTemplate } from './session-template'
import { findCancellationReason, findDayTemplate, listPlannedSessions } from './week'

/** The athlete for whom a plan is written, the day and the training phase. */
interface PlanContext {
  athlete: DemoAthlete
  day: DemoDay
  phase: Phase
}

/** Creates the training plan of a day. Returns null for a day without training. */
export function createPlan(athlete: DemoAthlete, day: DemoDay): AssignedPlan | null {
  const { offset, date } = day
  const template = findDayTemplate(athlete, offset)
  if (!template) return null
  const phase = getPhase(offset)
  const id = `plan-${athlete.login}-${date}`
  return normalizeAssignedSessionProjection({
    id,
    athleteId: athlete.id,
    athleteName: athlete.fullName,
    templateName: phase.templateName,
    status: 'active',
    plannedPhase: phase.name,
    createdAt: toTimestamp(date, '07:00'),
    competitionContextSnapshot: {
      phase: phase.name,
      taperState: offset > 6 ? 'taper' : null,
      weightCutState: athlete.character === 'cutting weight' ? 'active' : null,
      daysToCompetition: CUP_OFFSET - offset,
    },
    day: {
      dayDate: date,
      label: template.label,
      notes: [template.notes, getPersonalNote(athlete, offset)].filter(Boolean).join('\n'),
      sessions: listPlannedSessions(athlete, offset).map((session, index) =>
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
  template: SessionTemplate,
  id: string,
  orderIndex: number,
): AssignedSession {
  const { athlete, day } = context
  const reason = findCancellationReason(athlete, day.offset, template)
  // Removes wrestling bouts from the plan of an injured athlete. A cancelled session keeps all its blocks.
  const blocks =
    reason === null && isInjured(athlete, day.offset)
      ? template.blocks.filter(({ type }) => type !== 'metabolic')
      : template.blocks
  const session: AssignedSession = {
    id,
    name: template.name,
    orderIndex,
    status: 'scheduled',
    statusRevision: 0,
    // Athletes report a strength session block by block, and other sessions as a whole.
    executionMode: template.workoutType === 'strength' ? 'blocks' : 'whole_session',
    deviceLinkMode: 'session',
    blocks: blocks.map((block, index) => createBlock(context, block, `${id}-${index + 1}`)),
  }
  if (reason === null) return session
  return {
    ...session,
    status: 'cancelled',
    statusRevision: 1,
    statusChangedAt: toTimestamp(day.date, '06:40'),
    statusChangedBy: HEAD_COACH,
    cancellationReason: reason,
  }
}

function createBlock(context: PlanContext, template: BlockTemplate, id: string): AssignedBlock {
  const { name, notes = '', rowKind = 'exercise', exercises = [] } = template
  // The training phase changes the length of a block only if it has exercises. A warm-up and a run always
  // take the same time.
  const volume = exercises.length > 0 ? context.phase.volume : 1
  return {
    id,
    name,
    notes,
    blockType: template.type,
    blockPriority: template.priority,
    rowKind,
    targetSets: null,
    targetReps: null,
    targetWeightKg: null,
    targetDurationMinutes: volume === 1 ? template.minutes : Math.round((template.minutes * volume) / 5) * 5,
    targetRpe: getTargetRpe(context, template.rpe),
    exercises: exercises.map((exercise, index) =>
      createExercise(context, exercise, `${id}-${index + 1}`, index),
    ),
  }
}

function createExercise(
  context: PlanContext,
  template: ExerciseTemplate,
  id: string,
  orderIndex: number,
): AssignedExercise {
  const { athlete, day, phase } = context
  const { setMinutes = null, reps = null, weightFactor } = template
  const targetSets = Math.max(2, Math.round(template.sets * phase.volume))
  const weight =
    weightFactor &&
    athlete.weightClass * weightFactor * phase.intensity * (isInjured(athlete, day.offset) ? 0.6 : 1)
  return {
    id,
    name: template.name,
    orderIndex,
    targetSets,
    targetReps: reps,
    targetWeightKg: weight ? Math.round(weight / 2.5) * 2.5 : null,
    targetDurationMinutes: setMinutes && setMinutes * targetSets,
    targetRpe: getTargetRpe(context, template.rpe),
    // Begins with the sets, because the app shows the first part of the note as the volume of the exercise.
    notes: [setMinutes && formatSets(targetSets, setMinutes), template.notes].filter(Boolean).join(' / '),
  }
}

function formatSets(sets: number, minutes: number): string {
  return minutes < 1 ? `${sets}×${minutes * 60} сек` : `${sets}×${minutes} мин`
}

/** Returns a lower target effort for injured athletes. */
function getTargetRpe({ athlete, day }: PlanContext, rpe: number): number {
  return isInjured(athlete, day.offset) && rpe > 5 ? rpe - 2 : rpe
}
