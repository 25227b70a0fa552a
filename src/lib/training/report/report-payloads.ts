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
  /** How the session went has been said, or what of it was done. */
  isAnswered: boolean
  /** Each block by itself, without the diary. */
  blocks: readonly ExecutionPayload[]
  diary: AthleteSessionDiary | null
  /** The revision of the session when the diary was begun. */
  diaryRevision: number | null
}

/** One report for each block; the diary of the session goes out with every one. */
export function createReportPayloads(
  state: HasExecutionResults,
  input: SessionCardInput,
): ExecutionPayload[] {
  const { blocks, diary: typed, diaryRevision } = input
  if (!typed) return [...blocks]

  const acknowledged = blocks
    .map(({ assignedPlanId, assignedBlockId }) =>
      getExecutionResultForBlock(state, assignedPlanId, assignedBlockId),
    )
    .flatMap(result => (result && readReportedDiary(result)?.acknowledgedCoachResponseIds) ?? [])
  // The coach's answer may have been acknowledged after the diary was begun.
  const diary = addAcknowledgedCoachResponses(typed, acknowledged)
  const minutes = splitAthleteSessionDurationMinutes(diary.actualDurationMinutes, blocks.length)
  return blocks.map((block, index) =>
    applyAthleteSessionDiaryToExecutionPayload(block, diary, minutes[index] ?? null, diaryRevision),
  )
}
