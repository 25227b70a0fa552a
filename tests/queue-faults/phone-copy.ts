/*
 * Holds the snapshot that one account sees, beginning with nothing but its plan. Reading from the
 * server overwrites the lists that belong to the account's role, and learning adds single records
 * to what is already there. The plan given to the constructor stays in the snapshot throughout,
 * and it also supplies the athlete and the day for the requests.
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
type Ask = (path: string) => Promise<unknown>

/** What an account's phone knows of the server: what it has read, and the answers to its own writes. */
export class PhoneCopy {
  #data: MobileDataSnapshot

  constructor(
    private readonly user: MobileUser,
    private readonly plan: AssignedPlan,
  ) {
    this.#data = { ...createEmptySnapshot(), assignedPlans: [plan] }
  }

  /**
   * Combines the latest snapshot with the user on each access, so a caller that keeps the result
   * doesn't see later reads.
   */
  get state() {
    return { data: this.#data, session: { user: this.user } }
  }

  /** A full refresh. */
  async read(ask: Ask, days: readonly string[]): Promise<void> {
    const { athleteId, day } = this.plan
    if (this.user.role === 'coach') {
      const path = `/coach/diary?athleteId=${athleteId}&entryDate=${day.dayDate}`
      const { entries } = (await ask(path)) as { entries: CoachDiaryEntry[] }
      this.#data = { ...this.#data, coachDiaryEntries: entries }
      return
    }
    // Results are requested for the plan's day only, but readiness for each date in `days`.
    const path = `/execution?scope=all&entryDate=${day.dayDate}`
    const { results } = (await ask(path)) as { results: ExecutionResult[] }
    const answers = await Promise.all(days.map(date => ask(`/readiness/day?date=${date}`)))
    const entries = (answers as { entry: ReadinessEntry | null }[]).flatMap(({ entry }) => entry ?? [])
    // Spreads the snapshot as it is after the waiting, so diary entries learned meanwhile survive,
    // while the two loaded lists are replaced.
    this.#data = { ...this.#data, executionResults: results, readinessHistory: entries }
  }

  /**
   * Each `reduce` starts from the current list and feeds it one record at a time, so later records
   * are applied on top of earlier ones.
   */
  learn({ executionResults = [], readinessHistory = [], coachDiaryEntries = [] }: Records): void {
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
