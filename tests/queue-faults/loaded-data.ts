/*
 * Keeps one user's records in a snapshot that starts empty except for the assigned plan. A refresh
 * replaces the lists that the user's role loads, while records from write responses are merged
 * into the existing lists one by one. Both assign a new snapshot object, and `state` hands out the
 * current one.
 */
import { upsertReadinessHistory } from '../../src/lib/readiness/readiness-day'
import { upsertById, upsertExecutionResult } from '../../src/lib/training/training-records'
import { createEmptySnapshot } from '../../src/storage/snapshot'
import type { ReadinessEntry } from '../../src/types/readiness'
import type { MobileUser } from '../../src/types/session'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import type { AssignedPlan, CoachDiaryEntry, ExecutionResult } from '../../src/types/training'

type Records = Partial<
  Pick<MobileDataSnapshot, 'executionResults' | 'readinessHistory' | 'coachDiaryEntries'>
>
type Fetch = (path: string) => Promise<unknown>

/** The server data that the app of one user has loaded, together with the responses to its own writes. */
export class LoadedData {
  #data: MobileDataSnapshot

  constructor(
    private readonly user: MobileUser,
    private readonly plan: AssignedPlan,
  ) {
    this.#data = { ...createEmptySnapshot(), assignedPlans: [plan] }
  }

  /**
   * Read this again after each change: an object returned earlier still refers to the previous
   * snapshot.
   */
  get state() {
    return { data: this.#data, session: { user: this.user } }
  }

  /** Loads the data from the server again, like a full refresh. */
  async refresh(fetchJson: Fetch, days: readonly string[]): Promise<void> {
    const { athleteId, day } = this.plan
    // A coach loads only the diary of the plan's athlete and day, so the other lists stay as they
    // were.
    if (this.user.role === 'coach') {
      const path = `/coach/diary?athleteId=${athleteId}&entryDate=${day.dayDate}`
      const { entries } = (await fetchJson(path)) as { entries: CoachDiaryEntry[] }
      this.#data = { ...this.#data, coachDiaryEntries: entries }
      return
    }
    const path = `/execution?scope=all&entryDate=${day.dayDate}`
    const { results } = (await fetchJson(path)) as { results: ExecutionResult[] }
    // Nothing is assigned until every response is there. If one request fails, the old snapshot
    // stays.
    const responses = await Promise.all(days.map(date => fetchJson(`/readiness/day?date=${date}`)))
    // Days without an entry vanish here: an entry, `null` and an entry give a list of two.
    const entries = (responses as { entry: ReadinessEntry | null }[]).flatMap(({ entry }) => entry ?? [])
    this.#data = { ...this.#data, executionResults: results, readinessHistory: entries }
  }

  /**
   * An omitted list counts as empty, and `reduce` then returns the current list unchanged.
   */
  applyRecords({ executionResults = [], readinessHistory = [], coachDiaryEntries = [] }: Records): void {
    this.#data = {
      ...this.#data,
      executionResults: executionResults.reduce(upsertExecutionResult, this.#data.executionResults),
      readinessHistory: readinessHistory.reduce(upsertReadinessHistory, this.#data.readinessHistory),
      coachDiaryEntries: coachDiaryEntries.reduce<CoachDiaryEntry[]>(
        upsertById,
        this.#data.coachDiaryEntries,
      ),
    }
  }
}
