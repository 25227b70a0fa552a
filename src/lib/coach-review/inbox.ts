import type { HasSnapshot } from '../../types/snapshot'

/** A report that waits for the coach's answer. */
export interface CoachDiaryInboxSignal {
  id: string
  athleteId: string
  assignedPlanId: string
  trainingDate: string
  sourceExecutionResultId: string
}

export const getCoachDiaryInboxSignals = (_state: HasSnapshot): CoachDiaryInboxSignal[] => []
