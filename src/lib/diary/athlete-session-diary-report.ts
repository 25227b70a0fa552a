import type { AthleteSessionDiary } from '../../types/diary'
import type { ExecutionPayload } from '../../types/training'
import { isSessionDuration, serializeAthleteSessionDiary } from './athlete-session-diary'

/**
 * Divides the minutes of a session among its block reports. The parts have at most two decimals and add up to
 * the total.
 */
export function splitAthleteSessionDurationMinutes(
  durationMinutes: number | null,
  partCount: number,
): number[] {
  if (!isSessionDuration(durationMinutes) || partCount <= 0) return []
  const hundredths = Math.round(durationMinutes * 100)
  const share = Math.floor(hundredths / partCount)
  const remainder = hundredths - share * partCount
  return Array.from({ length: partCount }, (_, index) => (index < remainder ? share + 1 : share) / 100)
}

/**
 * Adds the session diary to the report of one block. The diary becomes the notes of the report, and its
 * status, minutes and RPE replace those of the block.
 */
export function applyAthleteSessionDiaryToExecutionPayload(
  payload: ExecutionPayload,
  diary: AthleteSessionDiary,
  allocatedDurationMinutes: number | null,
  diaryExpectedRevision: number | null = null,
): ExecutionPayload {
  const isPartial = diary.completion === 'partial'
  const isDone = diary.completion === 'completed' || diary.completion === 'modified'
  // In a partly done session, exercises keep their own marks, and so do blocks without exercises.
  const completed = isPartial && !payload.exercises ? payload.completed : isDone
  const report: ExecutionPayload = {
    ...payload,
    completed,
    durationMinutes: allocatedDurationMinutes ?? payload.durationMinutes,
    notes: serializeAthleteSessionDiary(diary),
    rpe: diary.actualRpe ?? payload.rpe,
  }
  if (payload.expectedSessionStatusRevision === undefined || diaryExpectedRevision === null) {
    delete report.expectedSessionStatusRevision
  } else {
    report.expectedSessionStatusRevision = Math.min(
      payload.expectedSessionStatusRevision,
      diaryExpectedRevision,
    )
  }
  if (payload.exercises && !isPartial) {
    report.exercises = payload.exercises.map(exercise => ({ ...exercise, completed }))
  }
  return report
}
