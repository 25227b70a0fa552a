import type { CoachAiReview, CoachAthlete } from '../src/types/coach-review'
import type {
  DeviceHealthDailySummary,
  DeviceHealthSample,
  DeviceWorkout,
  DeviceWorkoutLink,
  DeviceWorkoutSample,
} from '../src/types/device-health'
import type { MenstrualConsent, MenstrualEpisode } from '../src/types/menstrual-journal'
import type {
  NutritionCanteen,
  NutritionDailyTarget,
  NutritionMealProgress,
  NutritionOrder,
  NutritionOrderVersion,
} from '../src/types/nutrition'
import type { NutritionRecipeVersion } from '../src/types/nutrition-recipe'
import type { ReadinessEntry } from '../src/types/readiness'
import type { AccountDeletionRequest } from '../src/types/session'
import type {
  AssignedPlan,
  CoachDiaryEntry,
  Competition,
  CompetitionPlan,
  CompetitionResultPayload,
  ExecutionResult,
  PrescriptionChange,
} from '../src/types/training'
import { DAY_MS } from './accounts'
import type { DatabaseFile } from './database'
import { Refusal } from './refusal'

/** What the server stores, by kind. */
export interface RecordTypes {
  'account-deletion': AccountDeletionRequest & { id: string }
  'ai-review': CoachAiReview & { id: string }
  athlete: AthleteProfile
  'athlete-plan': ServerPlan
  canteen: NutritionCanteen
  /** Its id is the hash of the code that opens it. */
  'canteen-invitation': {
    id: string
    canteenId: string
    email: string
    expiresAt: string
    isAccepted?: boolean
  }
  /** Which canteen an account cooks for; its id is the account's. */
  'canteen-staff': { id: string; canteenId: string }
  competition: Competition
  'competition-plan': CompetitionPlan
  'competition-result': CompetitionResultPayload & { id: string }
  'device-samples': DaySamples
  'device-summary': ServerSummary
  'device-workout': ServerWorkout
  'device-workout-link': Omit<DeviceWorkoutLink, 'workout'>
  diary: CoachDiaryEntry
  execution: ExecutionResult
  /** The athlete's own report of a block that a coach has corrected since. */
  'execution-before-correction': ExecutionResult
  'meal-progress': MealProgress
  'menstrual-consent': Omit<MenstrualConsent, 'version'> & { id: string; athleteId: string }
  'menstrual-episode': Omit<MenstrualEpisode, 'version'> & { athleteId: string }
  notification: Notification
  'nutrition-order': ServerOrder
  'nutrition-recipe-version': NutritionRecipeVersion
  'nutrition-target': ServerTarget
  'nutrition-template': ServerTemplate
  plan: AssignedPlan
  'prescription-change': PrescriptionChange & { assignedPlanId: string; assignedExerciseId: string }
  'push-device': { id: string; accountId: string; platform: string; token: string }
  readiness: ReadinessEntry & { id: string }
  'workout-samples': { id: string; samples: DeviceWorkoutSample[] }
}

export type RecordKind = keyof RecordTypes

/** The service code is all that a kitchen knows of an athlete. */
export interface AthleteProfile extends CoachAthlete {
  id: string
  baselineRestingHr: number
  baselineWeightKg: number
  serviceCode: string
}

export type ServerSummary = DeviceHealthDailySummary &
  Required<Pick<DeviceHealthDailySummary, 'id' | 'athleteId' | 'createdAt' | 'updatedAt'>>

/** Its samples are a record of their own: most reads do without them. */
export type ServerWorkout = Omit<DeviceWorkout, 'samples'> &
  Required<Pick<DeviceWorkout, 'id' | 'athleteId' | 'sampleCount'>>

/** All samples of one metric that one provider has for one day. */
export interface DaySamples {
  id: string
  athleteId: string
  entryDate: string
  provider: string
  metric: DeviceHealthSample['metric']
  samples: Pick<DeviceHealthSample, 'sampledAt' | 'value'>[]
}

export interface ServerOrder extends NutritionOrder {
  versions: ServerOrderVersion[]
}

/** A menu for an athlete who eats at home, in the shape of an order. Its id begins with "athlete-plan:". */
export interface ServerPlan extends ServerOrder {
  archivedAt: string | null
}

export interface ServerOrderVersion extends NutritionOrderVersion {
  /** The version of the athlete's daily target that the menu was made for. */
  dailyTargetVersionId?: string | null
}

export interface ServerTarget extends NutritionDailyTarget {
  athleteId: string
}

/** The menus of a week, without whom they were written for. Nobody but its author sees it. */
export interface ServerTemplate {
  id: string
  authorId: string
  name: string
  canteenId: string
  days: { dayOffset: number; menu: NutritionOrderVersion['menu'] }[]
}

/** What became of a meal of the menu in force. Its id is the order's and the meal's, joined by a colon. */
export interface MealProgress extends NutritionMealProgress {
  id: string
}

export interface Notification {
  id: string
  accountId: string
  target: {
    athleteId: string
    assignedPlanId: string
    entryDate: string
    sourceId: string
    kind: 'assignment_changed' | 'coach_response' | 'execution_report'
  }
}

/** Where to look. Days are inclusive; what is left out does not matter. */
export interface RecordQuery {
  athleteId?: string | null
  day?: string | undefined
  since?: string
  until?: string
  limit?: number
}

/** A write that may arrive more than once. */
export interface RepeatableWrite {
  accountId: string
  endpoint: string
  key: string | undefined
}

/** Longer than a phone in use goes without a network. */
const DAYS_OF_REPEATS = 30

export class Records {
  readonly #statements = new Map<string, ReturnType<DatabaseFile['prepare']>>()

  constructor(
    private readonly database: DatabaseFile,
    private readonly now: () => Date,
  ) {}

  find<Kind extends RecordKind>(kind: Kind, id: string): RecordTypes[Kind] | null {
    const row = this.#prepare('SELECT body FROM records WHERE kind = ? AND id = ?').get(kind, id)
    return row ? readBody<Kind>(row) : null
  }

  /** Newest day first; of one day, or without any, in the order in which they came. */
  list<Kind extends RecordKind>(kind: Kind, query: RecordQuery = {}): RecordTypes[Kind][] {
    const conditions = [
      ['kind = ?', kind],
      ['athlete_id = ?', query.athleteId],
      ['day = ?', query.day],
      ['day >= ?', query.since],
      ['day <= ?', query.until],
    ].filter((condition): condition is [string, string] => condition[1] != null)
    const where = conditions.map(([condition]) => condition).join(' AND ')
    return this.#prepare(`SELECT body FROM records WHERE ${where} ORDER BY day DESC, rowid LIMIT ?`)
      .all(...conditions.map(([, value]) => value), query.limit ?? -1)
      .map(row => readBody<Kind>(row))
  }

  /** Writes the record in place of the one with its id. */
  save<Kind extends RecordKind>(kind: Kind, record: RecordTypes[Kind]): RecordTypes[Kind] {
    this.#prepare(
      `INSERT INTO records VALUES (?, ?, ?, ?, 1, ?)
         ON CONFLICT DO UPDATE SET
           athlete_id = excluded.athlete_id, day = excluded.day, body = excluded.body, version = version + 1`,
    ).run(kind, record.id, ownerOf(record), dayOf(record), JSON.stringify(record))
    return record
  }

  /** As `save`, but refused when someone else has written the record since the caller read it. */
  saveVersion<Kind extends RecordKind>(
    kind: Kind,
    record: RecordTypes[Kind],
    expectedVersion: number,
  ): RecordTypes[Kind] {
    expectVersion(this.version(kind, record.id), expectedVersion)
    return this.save(kind, record)
  }

  /** How often the record was written; 0 when there is none. */
  version(kind: RecordKind, id: string): number {
    const row = this.#prepare('SELECT version FROM records WHERE kind = ? AND id = ?').get(kind, id)
    return (row as { version: number } | undefined)?.version ?? 0
  }

  remove(kind: RecordKind, id: string): void {
    this.#prepare('DELETE FROM records WHERE kind = ? AND id = ?').run(kind, id)
  }

  /** All or nothing. */
  together<Result>(write: () => Result): Result {
    return this.database.inTransaction ? write() : this.database.transaction(write)()
  }

  /**
   * A write that arrives again under its key, after a lost answer for example, gets the first answer
   * again and changes nothing. Keys belong to an account and an endpoint; a refused write leaves its key unused.
   */
  once<Answer extends object>({ accountId, endpoint, key }: RepeatableWrite, write: () => Answer): Answer {
    return this.together(() => {
      if (!key) return write()
      const now = this.now()
      const oldest = new Date(now.getTime() - DAYS_OF_REPEATS * DAY_MS).toISOString()
      this.#prepare('DELETE FROM replies WHERE answered_at < ?').run(oldest)
      const known = this.#prepare(
        'SELECT body FROM replies WHERE account_id = ? AND endpoint = ? AND idempotency_key = ?',
      ).get(accountId, endpoint, key) as { body: string } | undefined
      if (known) return JSON.parse(known.body) as Answer

      const answer = write()
      this.#prepare('INSERT INTO replies VALUES (?, ?, ?, ?, ?)').run(
        accountId,
        endpoint,
        key,
        now.toISOString(),
        JSON.stringify(answer),
      )
      return answer
    })
  }

  /** Preparing a statement takes longer than running it. */
  #prepare(sql: string) {
    const statement = this.#statements.get(sql) ?? this.database.prepare(sql)
    this.#statements.set(sql, statement)
    return statement
  }
}

/** Refuses a change that was made from an older state than the current one. */
export function expectVersion(current: number, expected: number): void {
  if (current !== expected)
    throw new Refusal(409, 'Данные изменились после того, как вы их открыли. Обновите их и повторите.')
}

// The server wrote these documents itself, so their shape is known.
function readBody<Kind extends RecordKind>(row: unknown): RecordTypes[Kind] {
  return JSON.parse((row as { body: string }).body)
}

function ownerOf(record: object): string | null {
  return 'athleteId' in record && typeof record.athleteId === 'string' ? record.athleteId : null
}

/** The calendar day of a record, under the name that its kind has for it. */
function dayOf(record: object): string | null {
  const { entryDate, trainingDate, serviceDate, targetDate, competitionStartDate, startDate, day } =
    record as Record<string, unknown>
  const dayDate = (day as { dayDate?: unknown } | undefined)?.dayDate
  const found = [
    entryDate,
    trainingDate,
    serviceDate,
    targetDate,
    competitionStartDate,
    startDate,
    dayDate,
  ].find(value => typeof value === 'string')
  return typeof found === 'string' ? found : null
}
