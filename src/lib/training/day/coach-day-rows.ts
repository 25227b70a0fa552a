import type { AssignedExercise } from '../../../types/training'
import type { CoachDayBlockRow, CoachDayExerciseRow } from '../../../types/training-day'
import type { CopyLanguage } from '../../copy-language'
import {
  formatBlockTarget,
  formatExerciseControlCell,
  formatExerciseWorkCell,
} from '../plans/assigned-plan-display'
import { getSortedBlockExercises } from '../plans/plan-rows'
import { sessionCancellationCopy } from '../plans/session-cancellation.copy'
import { getExerciseResult } from '../training-records'
import type { BlockFact } from './block-facts'
import { getExecutionDayStatusLabel } from './execution-status'
import { formatExerciseFact } from './execution-texts'
import { roundLoad } from './training-load'

/**
 * One block as a coach reads it; of a cancelled one only what was done still stands. Null for a block that the report of
 * its session leaves out.
 */
export function toCoachDayBlockRow(fact: BlockFact, language: CopyLanguage): CoachDayBlockRow | null {
  const { isActive, item, plannedLoad, result, status } = fact
  if (status === null) return null
  const { block, plan, sessionId, sessionName } = item
  const cancelled = isActive ? null : sessionCancellationCopy[language].cancelled
  const exercises = getSortedBlockExercises(block).filter(
    ({ id }) => isActive || getExerciseResult(result, id) || fact.exercises.get(id) === 'completed',
  )
  return {
    ...pickPresent(block, ['name', 'notes', 'blockType', 'rowKind']),
    ...pickPresent(item, ['sessionDeviceLinkMode']),
    assignedPlanId: plan.id,
    assignedBlockId: block.id,
    sessionId,
    sessionName: cancelled ? `${sessionName} · ${cancelled}` : sessionName,
    target: cancelled ?? formatBlockTarget(block),
    plannedLoad: cancelled ? 0 : plannedLoad,
    actualLoad: roundLoad(fact.actualLoad),
    status,
    statusLabel: getExecutionDayStatusLabel(status),
    exercises: exercises.map(exercise => toExerciseRow(fact, exercise, cancelled)),
  }
}

export function getMobileExecutionSourceLabel(hasManualMark: boolean, hasDeviceLink: boolean): string {
  if (hasManualMark) return 'отмечено спортсменом'
  return hasDeviceLink ? 'подтверждено устройством' : 'нет отметки или данных устройства'
}

function toExerciseRow(
  fact: BlockFact,
  exercise: AssignedExercise,
  cancelled: string | null,
): CoachDayExerciseRow {
  const status = fact.exercises.get(exercise.id) ?? 'missed'
  return {
    name: exercise.name,
    plannedWork: cancelled ?? formatExerciseWorkCell(exercise),
    plannedControl: cancelled ? '' : formatExerciseControlCell(exercise),
    actualDetails: formatExerciseFact(fact, exercise.id),
    status,
    statusLabel: getExecutionDayStatusLabel(status).toLowerCase(),
    // Of a block that nobody has reported, only a device can say that an exercise was done.
    sourceLabel: fact.result?.latestCorrection
      ? 'Корректировка тренера'
      : getMobileExecutionSourceLabel(fact.result !== null, status === 'completed'),
  }
}

/** A field that the block lacks stays absent in the row: the day analysis compares the records as text. */
function pickPresent<Source extends object, Key extends keyof Source>(
  source: Source,
  keys: readonly Key[],
): Pick<Source, Key> {
  const entries = keys.filter(key => key in source).map(key => [key, source[key]])
  return Object.fromEntries(entries) as Pick<Source, Key>
}
