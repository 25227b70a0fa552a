import { createRecordedDay, loadOrInitWeekStart, type RecordedDay } from './health-days'
import { respondAfter } from './responses'
import type { PhoneMemory } from './secure-storage'

export type HealthPermission = 'not asked' | 'granted' | 'half given' | 'refused'

const PERMISSION_KEY = 'simulated-phone.health-permission'
const HOUR_MS = 3_600_000

/**
 * The common part of the simulated health stores. Tests and developers set its public fields to simulate the
 * user, the watch and errors.
 */
export class HealthStore {
  /** The user's answer to the permission request. */
  choice: Exclude<HealthPermission, 'not asked'> = 'granted'
  /** The delay of each response. With `Infinity` the plugin never responds. */
  delayMs = 0
  /** If not null, every read throws this error. */
  failure: string | null = null
  /** True if the store contains no data, because the watch was not worn. */
  isEmpty = false
  /**
   * The delay in hours after which another app ("bridge") copies the data of the watch to the store. Null if
   * the watch writes to the store without another app.
   */
  bridgeHoursLate: number | null = null
  /** True if other apps have added copies of every workout, whose start times differ by a few seconds. */
  hasCopiedWorkouts = false

  private readonly weekStart: string

  constructor(private readonly memory: PhoneMemory) {
    this.weekStart = loadOrInitWeekStart(memory)
  }

  /** The permission in the phone's settings. With "not asked" the phone asks the user again. */
  get permission(): HealthPermission {
    const stored = this.memory.getItem(PERMISSION_KEY)
    return stored === 'granted' || stored === 'half given' || stored === 'refused' ? stored : 'not asked'
  }

  set permission(permission: HealthPermission) {
    this.memory.setItem(PERMISSION_KEY, permission)
  }

  protected respond<Answer>(getResponse: () => Answer): Promise<Answer> {
    return respondAfter(this.delayMs, getResponse)
  }

  protected requestPermission(): HealthPermission {
    if (this.permission === 'not asked') this.permission = this.choice
    return this.permission
  }

  /**
   * Returns the data that the app may read. With "half given" this does not include heart rate, SpO2 and
   * workouts.
   */
  protected readDay(date: string): RecordedDay {
    if (this.failure !== null) throw new Error(this.failure)
    const day = this.deliverDay(date)
    if (this.permission === 'granted') return day
    const hidden = { heartRate: null, oxygenSaturation: null, workouts: [] }
    return this.permission === 'half given' ? { ...day, ...hidden } : { ...hidden, sleep: null, steps: null }
  }

  /** Returns the data of this date that the store contains now. */
  protected deliverDay(date: string): RecordedDay {
    if (this.isEmpty)
      return { sleep: null, heartRate: null, oxygenSaturation: null, steps: null, workouts: [] }
    return this.getRecordedDay(date, new Date(Date.now() - (this.bridgeHoursLate ?? 0) * HOUR_MS))
  }

  protected getRecordedDay(date: string, until: Date): RecordedDay {
    return createRecordedDay(date, until, this.weekStart)
  }

  protected hasDelivered(date: string): boolean {
    const { sleep, workouts } = this.deliverDay(date)
    return sleep !== null || workouts.length > 0
  }
}
