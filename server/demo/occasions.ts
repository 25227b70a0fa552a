/*
 * Adds traces of coaches' work to demo data that is already on the server. It looks up saved plans
 * and reports, then stores change records for some exercises and a corrected copy of one report.
 * It must run after the plans and reports are saved, because a missing one is skipped without an
 * error.
 */
import { addDays } from '../../src/lib/dates'
import type { AssignedExercise, AssignedPlan, ExercisePrescription } from '../../src/types/training'
import type { Server } from '../server'
import { toTimestamp } from './calendar'
import { ASSISTANT_COACH, HEAD_COACH } from './people'

/** Creates some exercises that a coach has changed, and a report that a coach has corrected. */
export function saveChangesAndCorrection(server: Server): void {
  savePrescriptionChanges(server)
  saveCorrection(server)
}

/**
 * A change that a coach has made to the targets of an exercise. `before` contains only the targets that have
 * changed.
 */
interface DemoPrescriptionChange {
  athlete: string
  offset: number
  exercise: string
  before: Partial<ExercisePrescription>
  coachName: string
  isAcknowledged: boolean
}

/**
 * Each `exercise` must equal the name in the athlete's plan for that day, letter for letter.
 */
const CHANGES: DemoPrescriptionChange[] = [
  {
    athlete: 'artyom',
    offset: 0,
    exercise: 'Приседания со штангой',
    before: { targetSets: 5, targetWeightKg: 122.5, targetRpe: 9 },
    coachName: HEAD_COACH,
    isAcknowledged: false,
  },
  {
    athlete: 'artyom',
    offset: 1,
    exercise: 'Накат в обе стороны',
    before: { targetDurationMinutes: 18, notes: '6×3 мин' },
    coachName: ASSISTANT_COACH,
    isAcknowledged: true,
  },
  {
    athlete: 'magomed',
    offset: 0,
    exercise: 'Румынская тяга',
    before: { targetSets: 5, targetReps: 8 },
    coachName: HEAD_COACH,
    isAcknowledged: false,
  },
  {
    athlete: 'ilya',
    offset: 0,
    exercise: 'Приседания со штангой',
    before: { targetWeightKg: 110, targetRpe: 8, notes: 'Полная амплитуда' },
    coachName: HEAD_COACH,
    isAcknowledged: true,
  },
]

function savePrescriptionChanges({ records, today, timestamp }: Server): void {
  for (const { athlete, offset, exercise: name, before, coachName, isAcknowledged } of CHANGES) {
    const entryDate = addDays(today(), offset)
    // Plan ids are built from the login and the date, so this depends on the format used when the
    // plans were saved.
    const plan = records.find('plan', `plan-${athlete}-${entryDate}`)
    const exercise = plan && findExercise(plan, name)
    if (!plan || !exercise) continue
    // Separates the identity of the exercise from its targets. What remains in `after` is the
    // current state, and laying the old values over it gives a complete `before`. If the plan has
    // 4 sets of 6 and the change lists 5 and 8, only those two targets differ between the sides.
    const { id, orderIndex, name: exerciseName, ...after } = exercise
    records.save('prescription-change', {
      id: `change-${id}`,
      athleteId: plan.athleteId,
      assignedPlanId: plan.id,
      assignedExerciseId: id,
      exerciseName,
      entryDate,
      coachName,
      createdAt: toTimestamp(addDays(today(), -1), '21:15'),
      before: { ...after, ...before },
      after,
      isCurrent: true,
      acknowledgedAt: isAcknowledged ? timestamp() : null,
    })
  }
}

/**
 * Returns the first match in the order of sessions and blocks. Blocks without exercises, such as a
 * run, count as empty.
 */
function findExercise(plan: AssignedPlan, name: string): AssignedExercise | undefined {
  return plan.day.sessions
    .flatMap(session => session.blocks)
    .flatMap(block => block.exercises ?? [])
    .find(exercise => exercise.name === name)
}

/** Creates a correction of one strength report. The athlete had counted the breaks as training time. */
function saveCorrection({ records, today }: Server): void {
  const day = addDays(today(), -3)
  // A result with a weight marks the report as strength work. A missing weight or a weight of 0
  // doesn't count.
  const report = records
    .list('execution', { athleteId: 'athlete-kirill', day })
    .find(({ exerciseResults }) => exerciseResults?.some(({ weightKg }) => weightKg))
  if (!report) return
  // Takes off a fifth, so 60 minutes become 48. The spread below keeps the report's other fields,
  // including its id, and `before` still reads the uncorrected minutes from `report`.
  const durationMinutes = Math.round((report.durationMinutes ?? 0) * 0.8)
  const createdAt = toTimestamp(day, '20:10')
  records.save('execution', {
    ...report,
    durationMinutes,
    updatedAt: createdAt,
    latestCorrection: { actorName: ASSISTANT_COACH },
    corrections: [
      {
        actorName: ASSISTANT_COACH,
        createdAt,
        correctionReason: 'В минуты попали перерывы между подходами',
        changedFields: ['durationMinutes'],
        before: { durationMinutes: report.durationMinutes },
        after: { durationMinutes },
      },
    ],
  })
}
