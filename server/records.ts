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
import type { DatabaseConnection } from './database'
import { Refusal } from './http-error'

export interface RecordTypes {
  'account-deletion': AccountDeletionRequest & { id: string }
  'ai-review': CoachAiReview & { id: string }
  athlete: AthleteProfile
  'athlete-plan': ServerPersonalPlan
  canteen: NutritionCanteen
  /** An invitation to work for a canteen. Its ID is the hash of the invitation token. */
  'canteen-invitation': {
    id: string
    canteenId: string
    email: string
    expiresAt: string
    isAccepted?: boolean
  }
  /** Assigns an account to a canteen. Its ID is the ID of the account. */
  'canteen-staff': { id: string; canteenId: string }
  competition: Competition
  'competition-plan': CompetitionPlan
  'competition-result': CompetitionResultPayload & { id: string }
  'device-samples': DaySamples
  'device-summary': ServerHealthSummary
  'device-workout': ServerWorkout
  'device-workout-link': Omit<DeviceWorkoutLink, 'workout'>
  diary: CoachDiaryEntry
  execution: ExecutionResult
  /** The athlete's report of a block as it was before the first correction by a coach. */
  'execution-before-correction': ExecutionResult
  'meal-progress': MealProgress
  'menstrual-consent': Omit<MenstrualConsent, 'version'> & { id: string; athleteId: string }
  'menstrual-episode': Omit<MenstrualEpisode, 'version'> & { athleteId: string }
  notification: Notification
  'nutrition-order': ServerOrder
  'nutrition-recipe-version': NutritionRecipeVersion
  'nutrition-target': ServerTarget
  'nutrition-template': ServerWeekTemplate
  plan: AssignedPlan
  'prescription-change': PrescriptionChange & { assignedPlanId: string; assignedExerciseId: string }
  'push-device': { id: string; accountId: string; platform: string; token: string }
  readiness: ReadinessEntry & { id: string }
  'workout-samples': { id: string; samples: DeviceWorkoutSample[] }
}

export type RecordKind = keyof RecordTypes

/** An athlete of the team. The canteen sees only the service code, never the name. */
export interface AthleteProfile extends CoachAthlete {
  id: string
  baselineRestingHr: number
  baselineWeightKg: number
  serviceCode: string
}

export type ServerHealthSummary = DeviceHealthDailySummary &
  Required<Pick<DeviceHealthDailySummary, 'id' | 'athleteId' | 'createdAt' | 'updatedAt'>>

/**
 * A workout without its samples. They are stored as `workout-samples`, because most requests don't need them.
 */
export type ServerWorkout = Omit<DeviceWorkout, 'samples'> &
  Required<Pick<DeviceWorkout, 'id' | 'athleteId' | 'sampleCount'>>

/** All samples of one metric from one provider on one day. */
export interface DaySamples {
  id: string
  athleteId: string
  entryDate: string
  provider: string
  metric: DeviceHealthSample['metric']
  samples: Pick<DeviceHealthSample, 'sampledAt' | 'value'>[]
}

/**
 * The menu of an athlete for one day at one canteen. Each change by the coach adds a version. The active
 * version is the one that the canteen has accepted and cooks. Its number is `publishedVersion`.
 */
export interface ServerOrder extends NutritionOrder {
  versions: ServerOrderVersion[]
}

/**
 * A menu for an athlete who eats at home, stored in the shape of an order. Its ID begins with
 * "athlete-plan:".
 */
export interface ServerPersonalPlan extends ServerOrder {
  archivedAt: string | null
}

export interface ServerOrderVersion extends NutritionOrderVersion {
  /** The version of the athlete's daily nutrition target for which the coach wrote the menu. */
  dailyTargetVersionId?: string | null
}

export interface ServerTarget extends NutritionDailyTarget {
  athleteId: string
}

/** The menus of a week that a coach reuses for other athletes. Only its author can see the template. */
export interface ServerWeekTemplate {
  id: string
  authorId: string
  name: string
  canteenId: string
  days: { dayOffset: number; menu: NutritionOrderVersion['menu'] }[]
}

/**
 * Whether the canteen has issued a meal, and how much of it the athlete has eaten. The ID is
 * "ORDER_ID:MEAL_ID".
 */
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

/**
 * The filters of `Records.list`. The days `since` and `until` are included. A missing filter matches all
 * records.
 */
export interface RecordQuery {
  athleteId?: string | null
  day?: string | undefined
  since?: string
  until?: string
  limit?: number
}

/** Identifies a write request that the client may send again, for example after a lost response. */
export interface IdempotentWrite {
  accountId: string
  endpoint: string
  key: string | undefined
}

/** Repeated requests are recognized for this many days. A phone is rarely offline for longer. */
const DAYS_TO_KEEP_RESPONSES = 30

/**
 * The records in the database. Each has a kind, an ID and a version, which counts how often the record was
 * written.
 */
export class Records {
  readonly #statements = new Map<string, ReturnType<DatabaseConnection['prepare']>>()

  constructor(
    private readonly database: DatabaseConnection,
    private readonly now: () => Date,
  ) {}

  find<Kind extends RecordKind>(kind: Kind, id: string): RecordTypes[Kind] | null {
    const row = this.#prepare('SELECT body FROM records WHERE kind = ? AND id = ?').get(kind, id)
    return row ? readBody<Kind>(row) : null
  }

  /**
   * Returns the records with the newest day first. Records of the same day, or without a day, are in the
   * order in which they were created.
   */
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

  /** Adds the record, or replaces the one with the same ID. */
  save<Kind extends RecordKind>(kind: Kind, record: RecordTypes[Kind]): RecordTypes[Kind] {
    this.#prepare(
      `INSERT INTO records VALUES (?, ?, ?, ?, 1, ?)
         ON CONFLICT DO UPDATE SET
           athlete_id = excluded.athlete_id, day = excluded.day, body = excluded.body, version = version + 1`,
    ).run(kind, record.id, getAthleteId(record), getDay(record), JSON.stringify(record))
    return record
  }

  /**
   * Like `save`, but throws a 409 if the stored record no longer has the version that the caller has read.
   */
  saveIfUnchanged<Kind extends RecordKind>(
    kind: Kind,
    record: RecordTypes[Kind],
    expectedVersion: number,
  ): RecordTypes[Kind] {
    requireCurrentVersion(this.getVersion(kind, record.id), expectedVersion)
    return this.save(kind, record)
  }

  /** Returns how often the record was written, or 0 if there is no such record. */
  getVersion(kind: RecordKind, id: string): number {
    const row = this.#prepare('SELECT version FROM records WHERE kind = ? AND id = ?').get(kind, id)
    return (row as { version: number } | undefined)?.version ?? 0
  }

  delete(kind: RecordKind, id: string): void {
    this.#prepare('DELETE FROM records WHERE kind = ? AND id = ?').run(kind, id)
  }

  /** Runs the callback in a database transaction. If it throws, none of its changes are stored. */
  runInTransaction<Result>(write: () => Result): Result {
    return this.database.inTransaction ? write() : this.database.transaction(write)()
  }

  /**
   * Runs the write in a transaction and stores its response. If the same account has already sent the same
   * idempotency key to this endpoint, returns the stored response and changes nothing. After a failed write
   * the client can use the key again.
   */
  runIdempotently<Result extends object>(
    { accountId, endpoint, key }: IdempotentWrite,
    write: () => Result,
  ): Result {
    return this.runInTransaction(() => {
      if (!key) return write()
      const now = this.now()
      const oldest = new Date(now.getTime() - DAYS_TO_KEEP_RESPONSES * DAY_MS).toISOString()
      this.#prepare('DELETE FROM replies WHERE answered_at < ?').run(oldest)
      const storedResponse = this.#prepare(
        'SELECT body FROM replies WHERE account_id = ? AND endpoint = ? AND idempotency_key = ?',
      ).get(accountId, endpoint, key) as { body: string } | undefined
      if (storedResponse) return JSON.parse(storedResponse.body) as Result

      const response = write()
      this.#prepare('INSERT INTO replies VALUES (?, ?, ?, ?, ?)').run(
        accountId,
        endpoint,
        key,
        now.toISOString(),
        JSON.stringify(response),
      )
      return response
    })
  }

  /** Caches the prepared statement, because preparing it takes longer than running it. */
  #prepare(sql: string) {
    const statement = this.#statements.get(sql) ?? this.database.prepare(sql)
    this.#statements.set(sql, statement)
    return statement
  }
}

/** Throws a 409 if the record has changed since the client loaded it. */
export function requireCurrentVersion(current: number, expected: number): void {
  if (current !== expected)
    throw new Refusal(409, 'Данные изменились после того, как вы их открыли. Обновите их и повторите.')
}

// The type is not checked, because only this server writes the records.
function readBody<Kind extends RecordKind>(row: unknown): RecordTypes[Kind] {
  return JSON.parse((row as { body: string }).body)
}

function getAthleteId(record: object): string | null {
  return 'athleteId' in record && typeof record.athleteId === 'string' ? record.athleteId : null
}

/** Returns the calendar day of the record. The name of this field depends on the kind. */
function getDay(record: object): string | null {
  const { entryDate, trainingDate, serviceDate, targetDate, competitionStartDate, startDate, day } =
    record as Record<string, unknown>
  const dayDate = (day as { dayDate?: unknown } | undefined)?.dayDate
  const value = [
    entryDate,
    trainingDate,
    serviceDate,
    targetDate,
    competitionStartDate,
    startDate,
    dayDate,
  ].find(candidate => typeof candidate === 'string')
  return typeof value === 'string' ? value : null
}
