import type { MobileApiClient } from '../api/client'
import { path, withQuery } from '../api/paths'
import { withTimeout } from '../api/request'
import { readList, readPlans, readRecord } from '../api/responses'
import { getPlanSessionsWithHistory } from '../lib/training/plans/session-cancellation'
import { isDiaryEntry, isExecutionResult, isReadinessEntry } from '../storage/valid-snapshot'
import type { BaseRecord, PendingSyncAction } from '../types/sync'
import type { AssignedPlan, AssignedSession, ExecutionResult } from '../types/training'
import type { DayRecords } from './base-records'

const NO_RECORDS: DayRecords = {
  coachDiaryEntries: [],
  executionResults: [],
  readinessEntry: null,
  readinessHistory: [],
}

/**
 * Fetches the current records of a day from the server, to compare them with a write before it is sent. Sends
 * each request only one time: create a new instance to see later changes.
 */
export class ServerDayRecords {
  readonly #responses = new Map<string, Promise<unknown>>()

  constructor(private readonly client: Pick<MobileApiClient, 'request'>) {}

  /** Fetches the records that this kind of write can conflict with. The other fields stay empty. */
  async fetchRecords({ kind }: PendingSyncAction, { athleteId, day }: BaseRecord): Promise<DayRecords> {
    if (kind === 'readiness') {
      const entry = readRecord(await this.#fetch('/readiness/day', { date: day }), 'entry')
      return { ...NO_RECORDS, readinessEntry: isReadinessEntry(entry) ? entry : null }
    }
    if (kind === 'execution') {
      const response = await this.#fetch('/execution', { scope: 'all', entryDate: day })
      return {
        ...NO_RECORDS,
        executionResults: readList<ExecutionResult>(response, 'results').filter(isExecutionResult),
      }
    }
    const [diary, reports] = await Promise.all([
      this.#fetch('/coach/diary', { athleteId, entryDate: day }),
      this.fetchReports(athleteId, day),
    ])
    return {
      ...NO_RECORDS,
      coachDiaryEntries: readList(diary, 'entries').filter(isDiaryEntry),
      executionResults: reports,
    }
  }

  /** Fetches an athlete's reports of the day. Only a coach may do this. */
  async fetchReports(athleteId: string, day: string): Promise<ExecutionResult[]> {
    const address = path`/coach/athletes/${athleteId}/execution`
    const response = await this.#fetch(address, { scope: 'all', entryDate: day })
    return readList<ExecutionResult>(response, 'results').filter(isExecutionResult)
  }

  /** Fetches the training session to which a report belongs, even if it is cancelled. */
  async fetchSession({ body }: PendingSyncAction, base: BaseRecord): Promise<AssignedSession | null> {
    const { athleteId, day, sessionId } = base
    const plan = (await this.fetchPlans(athleteId, day)).find(({ id }) => id === body['assignedPlanId'])
    const sessions = plan ? getPlanSessionsWithHistory(plan) : []
    return sessions.find(({ id }) => id === sessionId) ?? null
  }

  /** Fetches the stored reports of all blocks of the training session to which a report belongs. */
  async fetchReportsOfSession(action: PendingSyncAction, base: BaseRecord): Promise<ExecutionResult[]> {
    const { executionResults } = await this.fetchRecords(action, base)
    const session = await this.fetchSession(action, base)
    return executionResults.filter(result => session?.blocks.some(({ id }) => id === result.assignedBlockId))
  }

  async fetchPlans(athleteId: string, day: string): Promise<AssignedPlan[]> {
    return readPlans(await this.#fetch('/plans/assigned', { scope: 'all', athleteId, entryDate: day }))
  }

  #fetch(path: string, query: Record<string, string>): Promise<unknown> {
    const address = withQuery(path, query)
    const response = this.#responses.get(address) ?? withTimeout(this.client.request(address))
    this.#responses.set(address, response)
    return response
  }
}
