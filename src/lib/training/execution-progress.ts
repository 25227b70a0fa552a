/*
 * Turns the counts of an athlete's day into a short progress figure and a status text.
 */
import type { CoachDaySummary } from '../../types/training-day'

type DayCounts = Pick<
  CoachDaySummary,
  'blockCount' | 'completedBlockCount' | 'completedExerciseCount' | 'exerciseCount'
>

/** "3/5": exercises where the day has them, else blocks. */
export function formatAthleteExecutionCompletion(summary: DayCounts): string {
  if (summary.exerciseCount > 0) return `${summary.completedExerciseCount}/${summary.exerciseCount}`
  // A day without blocks or exercises has no share to show, so it reads "-" and not "0/0".
  return summary.blockCount > 0 ? `${summary.completedBlockCount}/${summary.blockCount}` : '-'
}

export function formatAthleteExecutionDetail(
  summary: Pick<CoachDaySummary, 'blockCount' | 'exerciseCount' | 'statusLabel'>,
): string {
  const hasWork = summary.exerciseCount > 0 || summary.blockCount > 0
  return hasWork ? summary.statusLabel.toLowerCase() : 'нет тренировки'
}
