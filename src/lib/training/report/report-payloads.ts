import type { AthleteSessionDiary } from '../../../types/diary'
import type { ExecutionPayload } from '../../../types/training'
import { addAcknowledgedCoachResponses } from '../../diary/athlete-session-diary'
import {
  applyAthleteSessionDiaryToExecutionPayload,
  splitAthleteSessionDurationMinutes,
} from '../../diary/athlete-session-diary-report'
import { getExecutionResultForBlock, type HasExecutionResults } from '../training-records'
import { readReportedDiary } from './session-notes'

/** What an athlete has entered for one session. */
export interface SessionCardInput {
  sessionKey: string | null
  /** True if the athlete has entered how the session went, or marked something as done. */
  isAnswered: boolean
  /** The input of each block, without the diary of the session. */
  blocks: readonly ExecutionPayload[]
  diary: AthleteSessionDiary | null
  /** The revision of the session when the athlete began the diary. */
  diaryRevision: number | null
}

/** Returns one report for each block. Every report contains the diary of the whole session. */
export function createReportPayloads(
  state: HasExecutionResults,
  input: SessionCardInput,
): ExecutionPayload[] {
  const { blocks, diary: enteredDiary, diaryRevision } = input
  if (!enteredDiary) return [...blocks]

  const acknowledged = blocks
    .map(({ assignedPlanId, assignedBlockId }) =>
      getExecutionResultForBlock(state, assignedPlanId, assignedBlockId),
    )
    .flatMap(result => (result && readReportedDiary(result)?.acknowledgedCoachResponseIds) ?? [])
  // Keeps the acknowledgements of coach responses that were stored after the diary was begun.
  const diary = addAcknowledgedCoachResponses(enteredDiary, acknowledged)
  const minutes = splitAthleteSessionDurationMinutes(diary.actualDurationMinutes, blocks.length)
  return blocks.map((block, index) =>
    applyAthleteSessionDiaryToExecutionPayload(block, diary, minutes[index] ?? null, diaryRevision),
  )
}
