/*
 * Turns one block fact and the day's device evidence into the row a coach sees, with a nested row
 * for each exercise. The cancellation text is worked out once and handed down, where it serves
 * both as a label and as the sign that planned work no longer applies. Reports and device links
 * decide the statuses, the sources and which exercises of a cancelled block remain.
 */
import type { AssignedExercise } from '../../types/training'
import type { CoachDayBlockRow, CoachDayExerciseRow } from '../../types/training-day'
import type { CopyLanguage } from '../copy-language'
import {
  type DeviceEvidence,
  getCountedBlockStatus,
  getCountedExerciseStatus,
  getShareDoneByDevice,
  isExerciseDoneByDevice,
} from '../device-health/device-evidence'
import { formatBlockTarget, formatExerciseControlCell, formatExerciseWorkCell } from './assigned-plan-display'
import type { BlockFact } from './block-facts'
import { getExecutionDayStatusLabel } from './execution-status'
import { formatExerciseActualDetails, formatExerciseResultStatus } from './execution-texts'
import { getSortedBlockExercises } from './plan-rows'
import { sessionCancellationCopy } from './session-cancellation.copy'
import { roundLoad } from './training-load'
import { getExerciseResult } from './training-records'

/** One block as a coach reads it; of a cancelled one only what was done still stands. */
export function toCoachDayBlockRow(
  fact: BlockFact,
  evidence: DeviceEvidence,
  language: CopyLanguage,
): CoachDayBlockRow {
  const { item, plannedLoad, result } = fact
  const { block, plan, sessionName } = item
  const cancelled = getCancelledText(fact, language)
  const status = getCountedBlockStatus(evidence, fact)
  // Uses the block's original planned load even if the session was cancelled: 80 planned with a
  // share of 0.5 done by the device gives 40.
  const confirmedLoad = plannedLoad * getShareDoneByDevice(evidence, block)
  // An active block shows all its exercises, a cancelled one only those with a reported row or a
  // device link.
  const exercises = getSortedBlockExercises(block).filter(
    exercise => fact.isActive || isExerciseRecorded(fact, evidence, exercise),
  )
  // A report decides the actual load even if that load is 0; the device's share counts only where
  // there is no report. The planned load of a cancelled block becomes 0, but its actual load
  // stays.
  return {
    ...pickPresent(block, ['name', 'notes', 'blockType', 'rowKind']),
    ...pickPresent(item, ['sessionDeviceLinkMode']),
    assignedPlanId: plan.id,
    assignedBlockId: block.id,
    sessionName: cancelled ? `${sessionName} · ${cancelled}` : sessionName,
    target: cancelled ?? formatBlockTarget(block),
    plannedLoad: cancelled ? 0 : plannedLoad,
    actualLoad: result ? fact.actualLoad : roundLoad(confirmedLoad),
    status,
    statusLabel: getExecutionDayStatusLabel(status),
    exercises: exercises.map(exercise => toExerciseRow(fact, evidence, exercise, cancelled)),
  }
}

export function getMobileExecutionSourceLabel(hasManualMark: boolean, hasDeviceLink: boolean): string {
  if (hasManualMark) return 'отмечено спортсменом'
  return hasDeviceLink ? 'подтверждено устройством' : 'нет отметки или данных устройства'
}

function toExerciseRow(
  fact: BlockFact,
  evidence: DeviceEvidence,
  exercise: AssignedExercise,
  cancelled: string | null,
): CoachDayExerciseRow {
  const row = getExerciseResult(fact.result, exercise.id)
  const status = getCountedExerciseStatus(evidence, fact, exercise.id)
  const hasDeviceLink = isExerciseDoneByDevice(evidence, fact.item.block.id, exercise.id)
  // The source goes by the result of the whole block: a coach's correction comes first, then any
  // report, then the device link. An exercise without a row of its own in a reported block is
  // therefore still labelled as marked by the athlete.
  return {
    name: exercise.name,
    plannedWork: cancelled ?? formatExerciseWorkCell(exercise),
    plannedControl: cancelled ? '' : formatExerciseControlCell(exercise),
    actualDetails: formatExerciseActualDetails(row),
    status,
    statusLabel: row ? formatExerciseResultStatus(row) : getExecutionDayStatusLabel(status).toLowerCase(),
    sourceLabel: fact.result?.latestCorrection
      ? 'Корректировка тренера'
      : getMobileExecutionSourceLabel(fact.result !== null, hasDeviceLink),
  }
}

function isExerciseRecorded(fact: BlockFact, evidence: DeviceEvidence, exercise: AssignedExercise): boolean {
  return (
    getExerciseResult(fact.result, exercise.id) !== null ||
    isExerciseDoneByDevice(evidence, fact.item.block.id, exercise.id)
  )
}

function getCancelledText(fact: BlockFact, language: CopyLanguage): string | null {
  return fact.isActive ? null : sessionCancellationCopy[language].cancelled
}

/** A field that the block lacks stays absent in the row: the day analysis compares the records as text. */
function pickPresent<Source extends object, Key extends keyof Source>(
  source: Source,
  keys: readonly Key[],
): Pick<Source, Key> {
  // `in` tests whether the key exists, not its value, so a field that is present but null or
  // undefined is copied.
  const entries = keys.filter(key => key in source).map(key => [key, source[key]])
  return Object.fromEntries(entries) as Pick<Source, Key>
}
