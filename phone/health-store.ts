import { answerAfter } from './answers'
import { type RecordedDay, readWeekStart, recordDay } from './health-days'
import type { PhoneMemory } from './secure-storage'

export type HealthPermission = 'not asked' | 'granted' | 'half given' | 'refused'

const PERMISSION = 'simulated-phone.health-permission'
const HOUR_MS = 3_600_000

/** What the health stores of both phones have in common: a user, a watch, and everything that goes wrong. */
export class HealthStore {
  /** What the user chooses when the phone asks. */
  choice: Exclude<HealthPermission, 'not asked'> = 'granted'
  /** How long the phone thinks about each answer; `Infinity` when it never gives one. */
  delayMs = 0
  /** What every read fails with, if it does. */
  failure: string | null = null
  /** Nobody has worn the watch. */
  isEmpty = false
  /**
   * The watch delivers through an application that copies its data, so many hours after the fact; null for a
   * watch that writes into the store itself.
   */
  bridgeHoursLate: number | null = null
  /** Further applications have copied every workout, each a few seconds off. */
  hasCopiedWorkouts = false

  private readonly weekStart: string

  constructor(private readonly memory: PhoneMemory) {
    this.weekStart = readWeekStart(memory)
  }

  /** As the phone's settings have it; "not asked" makes the phone ask again. */
  get permission(): HealthPermission {
    const stored = this.memory.getItem(PERMISSION)
    return stored === 'granted' || stored === 'half given' || stored === 'refused' ? stored : 'not asked'
  }

  set permission(permission: HealthPermission) {
    this.memory.setItem(PERMISSION, permission)
  }

  protected answer<Answer>(give: () => Answer): Promise<Answer> {
    return answerAfter(this.delayMs, give)
  }

  protected askUser(): HealthPermission {
    if (this.permission === 'not asked') this.permission = this.choice
    return this.permission
  }

  /** What the application gets to see: who gives half of the permissions keeps pulse and workouts to themselves. */
  protected readDay(date: string): RecordedDay {
    if (this.failure !== null) throw new Error(this.failure)
    const day = this.deliverDay(date)
    if (this.permission === 'granted') return day
    const hidden = { heartRate: null, oxygenSaturation: null, workouts: [] }
    return this.permission === 'half given' ? { ...day, ...hidden } : { ...hidden, sleep: null, steps: null }
  }

  /** What has reached the phone by now. */
  protected deliverDay(date: string): RecordedDay {
    if (this.isEmpty)
      return { sleep: null, heartRate: null, oxygenSaturation: null, steps: null, workouts: [] }
    return this.recordUntil(date, new Date(Date.now() - (this.bridgeHoursLate ?? 0) * HOUR_MS))
  }

  protected recordUntil(date: string, until: Date): RecordedDay {
    return recordDay(date, until, this.weekStart)
  }

  protected hasDelivered(date: string): boolean {
    const { sleep, workouts } = this.deliverDay(date)
    return sleep !== null || workouts.length > 0
  }
}
