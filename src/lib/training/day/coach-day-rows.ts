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
import type { BlockExecution } from './block-executions'
import { getExecutionDayStatusLabel } from './execution-status'
import { formatExerciseFact } from './execution-texts'
import { roundLoad } from './training-load'

/**
 * Returns one block as a row of the coach's day record, or null if the session was reported without this
 * block. For a cancelled session, the row contains only the exercises that were done or reported.
 */
export function toCoachDayBlockRow(
  execution: BlockExecution,
  language: CopyLanguage,
): CoachDayBlockRow | null {
  const { isActive, item, plannedLoad, result, status } = execution
  if (status === null) return null
  const { block, plan, sessionId, sessionName } = item
  const cancelled = isActive ? null : sessionCancellationCopy[language].cancelled
  const exercises = getSortedBlockExercises(block).filter(
    ({ id }) => isActive || getExerciseResult(result, id) || execution.exercises.get(id) === 'completed',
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
    actualLoad: roundLoad(execution.actualLoad),
    status,
    statusLabel: getExecutionDayStatusLabel(status),
    exercises: exercises.map(exercise => toExerciseRow(execution, exercise, cancelled)),
  }
}

export function getMobileExecutionSourceLabel(hasManualMark: boolean, hasDeviceLink: boolean): string {
  if (hasManualMark) return 'отмечено спортсменом'
  return hasDeviceLink ? 'подтверждено устройством' : 'нет отметки или данных устройства'
}

function toExerciseRow(
  execution: BlockExecution,
  exercise: AssignedExercise,
  cancelled: string | null,
): CoachDayExerciseRow {
  const status = execution.exercises.get(exercise.id) ?? 'missed'
  return {
    name: exercise.name,
    plannedWork: cancelled ?? formatExerciseWorkCell(exercise),
    plannedControl: cancelled ? '' : formatExerciseControlCell(exercise),
    actualDetails: formatExerciseFact(execution, exercise.id),
    status,
    statusLabel: getExecutionDayStatusLabel(status).toLowerCase(),
    // Without a report, only a linked device workout can have completed the exercise.
    sourceLabel: execution.result?.latestCorrection
      ? 'Корректировка тренера'
      : getMobileExecutionSourceLabel(execution.result !== null, status === 'completed'),
  }
}

/**
 * Copies the fields that exist in `source`. A missing field stays missing instead of becoming `undefined`.
 */
function pickPresent<Source extends object, Key extends keyof Source>(
  source: Source,
  keys: readonly Key[],
): Pick<Source, Key> {
  const entries = keys.filter(key => key in source).map(key => [key, source[key]])
  return Object.fromEntries(entries) as Pick<Source, Key>
}
