import { readList, readPlans, readRecord } from '../api/answers'
import type { MobileApiClient } from '../api/client'
import { path, withQuery } from '../api/paths'
import { getPlanSessionsWithHistory } from '../lib/training/plans/session-cancellation'
import { isDiaryEntry, isExecutionResult, isReadinessEntry } from '../storage/sound-snapshot'
import type { KnownRecord, PendingSyncAction } from '../types/sync'
import type { AssignedPlan, AssignedSession, ExecutionResult } from '../types/training'
import type { DayRecords } from './replaced-records'
import { endInTime } from './send-action'

const NOTHING: DayRecords = {
  coachDiaryEntries: [],
  executionResults: [],
  readinessEntry: null,
  readinessHistory: [],
}

/**
 * What the server holds of the days that writes are about: whoever may take the place of something newer asks here
 * first. Each day is read once, so one pass over the queue has its own.
 */
export class ServerDays {
  readonly #answers = new Map<string, Promise<unknown>>()

  constructor(private readonly client: Pick<MobileApiClient, 'request'>) {}

  async readRecords({ kind }: PendingSyncAction, { athleteId, day }: KnownRecord): Promise<DayRecords> {
    if (kind === 'readiness') {
      const entry = readRecord(await this.#read('/readiness/day', { date: day }), 'entry')
      return { ...NOTHING, readinessEntry: isReadinessEntry(entry) ? entry : null }
    }
    if (kind === 'execution') {
      const answer = await this.#read('/execution', { scope: 'all', entryDate: day })
      return {
        ...NOTHING,
        executionResults: readList<ExecutionResult>(answer, 'results').filter(isExecutionResult),
      }
    }
    const [diary, reports] = await Promise.all([
      this.#read('/coach/diary', { athleteId, entryDate: day }),
      this.readReports(athleteId, day),
    ])
    return {
      ...NOTHING,
      coachDiaryEntries: readList(diary, 'entries').filter(isDiaryEntry),
      executionResults: reports,
    }
  }

  /** What an athlete has reported of the day, for a coach. */
  async readReports(athleteId: string, day: string): Promise<ExecutionResult[]> {
    const address = path`/coach/athletes/${athleteId}/execution`
    const answer = await this.#read(address, { scope: 'all', entryDate: day })
    return readList<ExecutionResult>(answer, 'results').filter(isExecutionResult)
  }

  /** The session of a report as it is now, called off or not. */
  async readSession({ body }: PendingSyncAction, known: KnownRecord): Promise<AssignedSession | null> {
    const { athleteId, day, sessionId } = known
    const plan = (await this.readPlans(athleteId, day)).find(({ id }) => id === body['assignedPlanId'])
    const sessions = plan ? getPlanSessionsWithHistory(plan) : []
    return sessions.find(({ id }) => id === sessionId) ?? null
  }

  /** What the server has of the session that a report is about. */
  async readReportsOfSession(action: PendingSyncAction, known: KnownRecord): Promise<ExecutionResult[]> {
    const { executionResults } = await this.readRecords(action, known)
    const session = await this.readSession(action, known)
    return executionResults.filter(result => session?.blocks.some(({ id }) => id === result.assignedBlockId))
  }

  async readPlans(athleteId: string, day: string): Promise<AssignedPlan[]> {
    return readPlans(await this.#read('/plans/assigned', { scope: 'all', athleteId, entryDate: day }))
  }

  #read(place: string, query: Record<string, string>): Promise<unknown> {
    const address = withQuery(place, query)
    const answer = this.#answers.get(address) ?? endInTime(this.client.request(address))
    this.#answers.set(address, answer)
    return answer
  }
}
