import type { AthleteSessionDiary, CoachDiaryResponse } from '../../types/diary'
import type { MobileSession } from '../../types/session'
import type { HasSnapshot, MobileDataSnapshot } from '../../types/snapshot'
import type { PendingSyncAction } from '../../types/sync'
import type { AssignedPlan, AssignedSession, CoachDiaryEntry, ExecutionResult } from '../../types/training'
import { compareText } from '../compare-text'
import {
  type DiaryReviewReason,
  getAthleteSessionDiaryManualReviewReasons,
  hasAcknowledgedCoachResponse,
} from '../diary/athlete-session-diary'
import { parseCoachDiaryResponse } from '../diary/coach-diary-response'
import { isPainReadByCoach } from '../diary/reported-restriction'
import { groupBy, uniqueById } from '../lists'
import { memoize, memoizeVariants } from '../memoize'
import { getSessionExecution, type SessionExecution } from '../training/day/block-executions'
import { listDiaryReports, readReportedDiary } from '../training/report/session-notes'
import { listStoredPlans } from '../training/training-records'

/** The inbox is sorted by status, then by priority, in the order of these lists. */
const STATUSES = ['needs_response', 'response_queued', 'responded', 'informational', 'acknowledged'] as const
const PRIORITIES = ['urgent', 'review', 'normal'] as const

export type CoachDiaryInboxStatus = (typeof STATUSES)[number]
export type CoachDiaryInboxPriority = (typeof PRIORITIES)[number]

/** A signal: one reported training session in the coach's inbox, with the coach responses. */
export interface CoachDiaryInboxSignal {
  id: string
  athleteId: string
  athleteName: string
  assignedPlanId: string
  trainingDate: string
  sessionId: string
  sessionName: string
  assignedBlockIds: string[]
  /** Newest first. */
  executionResultIds: string[]
  /** The newest report of the session. A coach response refers to it. */
  sourceExecutionResultId: string
  updatedAt: string
  diary: AthleteSessionDiary
  /**
   * True if a coach has corrected how far the session was done. `diary` then contains the corrected value.
   */
  isCorrected: boolean
  manualReviewReasons: DiaryReviewReason[]
  priority: CoachDiaryInboxPriority
  status: CoachDiaryInboxStatus
  /** The newest coach entry with a response, and this response. */
  responseEntry: CoachDiaryEntry | null
  response: CoachDiaryResponse | null
  /** All responses, newest first. Several coaches may have responded to the same report. */
  answers?: CoachAnswer[]
}

export interface CoachAnswer {
  entry: CoachDiaryEntry
  response: CoachDiaryResponse
  /** True if the athlete has acknowledged the response. */
  isRead: boolean
}

interface InboxInput
  extends Pick<MobileDataSnapshot, 'athletes' | 'coachDiaryEntries' | 'executionResults'>,
    Partial<Pick<MobileDataSnapshot, 'deviceWorkoutLinks'>> {
  assignedPlans: readonly AssignedPlan[]
  /** The reports to which a queued response refers. */
  pendingResponseSourceExecutionResultIds?: ReadonlySet<string>
  /**
   * The queued responses themselves. Unlike the ids of the reports, they show which pain the coach had read.
   */
  pendingResponses?: readonly PendingResponse[]
}

type PendingResponse = Pick<CoachDiaryResponse, 'readRestriction' | 'sourceExecutionResultId'>

export type InboxState = HasSnapshot & { queue: readonly PendingSyncAction[]; session: MobileSession }

/**
 * Returns the signals of all athletes and days from the app state. Uses `buildCoachDiaryInboxSignals` and
 * caches the result.
 */
export function getCoachDiaryInboxSignals({ data, queue, session }: InboxState): CoachDiaryInboxSignal[] {
  const pendingResponses = listPendingResponses(queue, session.user?.id)
  return getCachedSignals(data, JSON.stringify(pendingResponses), () =>
    buildCoachDiaryInboxSignals({
      ...data,
      assignedPlans: uniqueById(listStoredPlans(data)),
      pendingResponses,
    }),
  )
}

/** Cached, because every render needs the signals and a season has thousands of reports. */
const getCachedSignals = memoizeVariants<MobileDataSnapshot, CoachDiaryInboxSignal[]>(2)

/**
 * Returns the signals sorted by status, priority and time. Those that need a response come first, and urgent
 * ones before others.
 */
export function buildCoachDiaryInboxSignals(input: InboxInput): CoachDiaryInboxSignal[] {
  const answers = groupBy(input.coachDiaryEntries.filter(readResponse), entry =>
    getPlanDayKey(entry, entry.entryDate),
  )
  const pendingIds = [...(input.pendingResponseSourceExecutionResultIds ?? [])]
  const pendingResponses =
    input.pendingResponses ?? pendingIds.map(sourceExecutionResultId => ({ sourceExecutionResultId }))
  return groupReports(input)
    .flatMap(group =>
      finalizeSignal(
        group,
        findCorrectedSession(input, group),
        answers.get(getPlanDayKey(group, group.trainingDate)) ?? [],
        pendingResponses,
      ),
    )
    .sort(compareSignals)
}

const STATUS_LABELS: Record<CoachDiaryInboxStatus, string> = {
  needs_response: 'Нужен ответ',
  response_queued: 'Ожидает отправки',
  responded: 'Ждём спортсмена',
  informational: 'Получен',
  acknowledged: 'Закрыто',
}

export function formatCoachDiaryInboxStatus(status: CoachDiaryInboxStatus): string {
  return STATUS_LABELS[status] ?? STATUS_LABELS.informational
}

/** All reports of one training session. */
interface ReportGroup
  extends Pick<
    CoachDiaryInboxSignal,
    'id' | 'athleteId' | 'athleteName' | 'assignedPlanId' | 'trainingDate' | 'sessionId' | 'sessionName'
  > {
  plan: AssignedPlan
  blockIds: Set<string>
  results: ExecutionResult[]
}

function groupReports({ assignedPlans, athletes, executionResults }: InboxInput): ReportGroup[] {
  const plans = new Map(assignedPlans.map(plan => [plan.id, plan]))
  const names = new Map(athletes.map(({ athleteId, fullName }) => [athleteId, fullName]))
  const groups = new Map<string, ReportGroup>()
  for (const result of executionResults) {
    const plan = plans.get(result.assignedPlanId)
    const session = plan && sessionsByBlock(plan).get(result.assignedBlockId)
    if (!session || !readReportedDiary(result)) continue

    const id = `${plan.id}:${session.id}`
    const group = groups.get(id)
    if (group) {
      group.blockIds.add(result.assignedBlockId)
      group.results.push(result)
      continue
    }
    const { athleteId } = result
    groups.set(id, {
      id,
      athleteId,
      athleteName: names.get(athleteId) || plan.athleteName || 'Спортсмен',
      assignedPlanId: plan.id,
      trainingDate: result.trainingDate || plan.day.dayDate,
      sessionId: session.id,
      sessionName: session.name,
      plan,
      blockIds: new Set([result.assignedBlockId]),
      results: [result],
    })
  }
  return [...groups.values()]
}

/** Includes cancelled sessions, because they may have been reported before they were cancelled. */
const sessionsByBlock = memoize(({ day }: AssignedPlan) => {
  const sessions = new Map<string, AssignedSession>()
  for (const session of [...(day.sessions ?? []), ...(day.cancelledSessions ?? [])]) {
    for (const { id } of session.blocks) if (!sessions.has(id)) sessions.set(id, session)
  }
  return sessions
})

/** Returns the session if a coach has corrected how far it was done, otherwise null. */
function findCorrectedSession(
  data: InboxInput,
  { plan, results, sessionId }: ReportGroup,
): SessionExecution | null {
  if (!results.some(({ latestCorrection }) => latestCorrection)) return null
  const execution = getSessionExecution({ data: { deviceWorkoutLinks: [], ...data } }, plan, sessionId)
  return execution.isCorrected ? execution : null
}

function finalizeSignal(
  group: ReportGroup,
  correction: SessionExecution | null,
  answersOfDay: readonly CoachDiaryEntry[],
  pendingResponses: readonly PendingResponse[],
): CoachDiaryInboxSignal | [] {
  const { blockIds } = group
  const reports = listDiaryReports(group.results)
  const [latest] = reports
  if (!latest) return []
  const executionResultIds = reports.map(({ result }) => result.id)
  const answers = answersOfDay
    .flatMap((entry): CoachAnswer[] => {
      const response = readResponse(entry)
      const isOfSession =
        executionResultIds.includes(response?.sourceExecutionResultId ?? '') ||
        entry.assignedBlockIds.some(id => blockIds.has(id))
      const isRead = reports.some(({ diary }) => hasAcknowledgedCoachResponse(diary, entry.id))
      return response && isOfSession ? [{ entry, response, isRead }] : []
    })
    .sort((left, right) => compareText(right.entry.updatedAt, left.entry.updatedAt))
  const diary = correction?.diary ?? latest.diary
  // Leaves out these two reasons after a correction: the coach already knows how far the session was done.
  const manualReviewReasons = getAthleteSessionDiaryManualReviewReasons(diary).filter(
    reason => !correction || (reason !== 'missed_session' && reason !== 'modified_session'),
  )

  const getStatus = (): CoachDiaryInboxStatus => {
    const isAnswer = (response: PendingResponse) => isPainReadByCoach(response, diary)
    if (answers.some(({ response }) => isAnswer(response))) {
      return answers.every(({ isRead }) => isRead) ? 'acknowledged' : 'responded'
    }
    const pending = pendingResponses.filter(response =>
      executionResultIds.includes(response.sourceExecutionResultId),
    )
    if (pending.some(isAnswer)) return 'response_queued'
    return manualReviewReasons.length > 0 ? 'needs_response' : 'informational'
  }
  // Lists the fields, because spreading `group` would take three times as long, and a season has thousands of
  // reports.
  return {
    id: group.id,
    athleteId: group.athleteId,
    athleteName: group.athleteName,
    assignedPlanId: group.assignedPlanId,
    trainingDate: group.trainingDate,
    sessionId: group.sessionId,
    sessionName: group.sessionName,
    assignedBlockIds: [...blockIds],
    executionResultIds,
    sourceExecutionResultId: latest.result.id,
    updatedAt: latest.result.updatedAt,
    diary,
    isCorrected: correction !== null,
    manualReviewReasons,
    priority: resolvePriority(diary, manualReviewReasons),
    status: getStatus(),
    responseEntry: answers[0]?.entry ?? null,
    response: answers[0]?.response ?? null,
    answers,
  }
}

function resolvePriority(
  { restriction }: AthleteSessionDiary,
  reasons: readonly DiaryReviewReason[],
): CoachDiaryInboxPriority {
  if (restriction?.change === 'worsened' || restriction?.impact === 'stopped_session') return 'urgent'
  return reasons.length > 0 ? 'review' : 'normal'
}

function compareSignals(left: CoachDiaryInboxSignal, right: CoachDiaryInboxSignal): number {
  return (
    STATUSES.indexOf(left.status) - STATUSES.indexOf(right.status) ||
    PRIORITIES.indexOf(left.priority) - PRIORITIES.indexOf(right.priority) ||
    compareText(right.updatedAt, left.updatedAt)
  )
}

/** Returns the queued responses of this coach. Ignores those that the server has refused. */
function listPendingResponses(
  queue: readonly PendingSyncAction[],
  userId: string | undefined,
): CoachDiaryResponse[] {
  return queue.flatMap(({ body, kind, ownerUserId, status }) => {
    if (kind !== 'coach-diary' || ownerUserId !== userId || status === 'invalid') return []
    return parseCoachDiaryResponse(body['notes']) ?? []
  })
}

const readResponse = memoize((entry: CoachDiaryEntry) => parseCoachDiaryResponse(entry.notes))

/**
 * Returns a key for an athlete's plan day. A coach response has the same key as the report that it answers.
 */
function getPlanDayKey(
  { athleteId, assignedPlanId }: Pick<CoachDiaryEntry, 'athleteId' | 'assignedPlanId'>,
  day: string,
): string {
  return JSON.stringify([athleteId, assignedPlanId, day])
}
