import { vi } from 'vitest'
import { createRecordedDay, type RecordedWorkout } from '../../phone/health-days'
import type { PhonePlatform } from '../../phone/phone'
import type { WristWatch } from '../../phone/wrist-watch'
import type { ServerApp } from '../../server/app'
import { addDays, todayValue } from '../../src/lib/dates'
import { dedupeDeviceWorkoutsForDisplay } from '../../src/lib/device-health/workouts/device-workout-display'
import type { DeviceHealthDailySummary, DeviceWorkout } from '../../src/types/device-health'
import type { MobileUser } from '../../src/types/session'
import { FaultyConnection } from '../queue-faults/connection'
import { WatchPhone } from '../watch-faults/phone'
import { DAYS, type Step } from './schedule'

const ADDRESS = 'http://server.test/api/v1/device-health/workouts'

interface Period {
  from: number
  to: number
}

const hasNotEnded = (period: Period | undefined): boolean => period?.to === Number.POSITIVE_INFINITY

/**
 * True if the day lies in a period without consent, so that the app must not read it automatically. A period
 * of up to one hour counts as a mistake and excludes no days.
 */
const isExcludedDay = (day: string, from: number, to: number): boolean =>
  to - from > 3_600_000 && todayValue(new Date(from)) <= day && day < todayValue(new Date(to))

/**
 * Simulates a week of an athlete with a phone. The workouts are in the phone's health store, and on a watch
 * if one is linked.
 */
export class TrainingWeek {
  readonly #connection: FaultyConnection
  readonly #phone: WatchPhone
  readonly #user: MobileUser
  readonly #monday = todayValue()
  #watch: WristWatch | null = null
  /** The periods in which another person wore the watch. */
  readonly #loans: Period[] = []
  /** The periods without consent to health data. */
  readonly #periodsWithoutConsent: Period[] = []
  /** The days that the athlete has synced with the button. */
  readonly #manuallySyncedDays = new Set<string>()
  #areWorkoutsUnavailable = false
  /** The day of the first sync, or null before it. The app doesn't have to read earlier days. */
  #firstSyncDay: string | null = null

  constructor(
    private readonly server: ServerApp,
    platform: PhonePlatform,
  ) {
    const user = server.signIns.map(({ user }) => user).find(({ role }) => role === 'athlete')
    if (!user) throw new Error('The demo team has no athlete')
    this.#user = user
    this.#connection = new FaultyConnection(server.fetch)
    this.#phone = new WatchPhone(this.#connection, platform)
    const { appleHealth, healthConnect } = this.#phone.phone
    for (const store of [appleHealth, healthConnect]) {
      store.permission = 'granted'
      const read = store.readDailyWorkouts.bind(store)
      store.readDailyWorkouts = async options => {
        if (this.#areWorkoutsUnavailable) throw new Error('Телефон занят.')
        return read(options)
      }
    }
  }

  async start(hasStore: boolean, hasWatch: boolean): Promise<void> {
    this.#phone.phone.healthConnect.isInstalled = hasStore
    this.#setClock(0, 5)
    this.#phone.grantConsent(this.#user)
    await this.#phone.start()
    await this.#phone.signIn(this.#user, this.server.openSession(this.#user))
    if (hasWatch) {
      this.#watch = this.#phone.phone.directWatch.bluetooth.addWatch(1)
      await this.#phone.link(this.#watch)
    }
    this.#phone.readServer = () => this.#readServer()
  }

  async runStep({ day, hour, ...action }: Step): Promise<void> {
    const phone = this.#phone
    this.#setClock(day, hour)
    switch (action.does) {
      case 'open':
        await phone.restart()
        this.#readServer()
        return phone.wait(action.minutes * 60)
      case 'wake':
        this.#readServer()
        return phone.wait(action.minutes * 60)
      case 'press':
        return this.#tapSync(action.back, action.seconds)
      case 'connection':
        this.#connection.state = action.state
        return
      case 'deliver':
        for (const store of [phone.phone.appleHealth, phone.phone.healthConnect]) {
          store.bridgeHoursLate = action.hoursLate || null
        }
        return
      case 'withhold':
        this.#areWorkoutsUnavailable = action.isWithheld
        return
      case 'refuse':
        phone.refusedPath = action.path
        return
      case 'confirm':
        if (this.#watch) this.#watch.confirmation = action.what
        return
      case 'watch':
        if (this.#watch && !this.#isLent) this.#watch.reach = action.is
        return
      case 'lend':
        return this.#lend()
      case 'take back':
        return this.#takeBack()
      case 'withdraw':
        return this.#withdraw()
      case 'agree':
        return this.#agree()
    }
  }

  /** Ends all faults. The athlete then opens the app two times on the day after the week. */
  async end(): Promise<void> {
    const at = { day: DAYS, hour: 12 }
    await this.runStep({ ...at, does: 'connection', state: 'works' })
    await this.runStep({ ...at, does: 'deliver', hoursLate: 0 })
    await this.runStep({ ...at, does: 'withhold', isWithheld: false })
    await this.runStep({ ...at, does: 'refuse', path: null })
    await this.runStep({ ...at, does: 'confirm', what: 'of all' })
    await this.runStep({ ...at, does: 'agree' })
    await this.runStep({ ...at, does: 'take back' })
    await this.runStep({ ...at, does: 'watch', is: 'near' })
    await this.runStep({ ...at, does: 'open', minutes: 5 })
    if (this.#watch) await this.#phone.finish(this.#phone.app.directWatch.history.syncDirectWatchHistory())
    await this.runStep({ day: DAYS, hour: 15, does: 'open', minutes: 5 })
  }

  get #isLent(): boolean {
    return hasNotEnded(this.#loans.at(-1))
  }

  async #withdraw(): Promise<void> {
    if (hasNotEnded(this.#periodsWithoutConsent.at(-1)) || this.#firstSyncDay === null) return
    this.#periodsWithoutConsent.push({ from: Date.now(), to: Number.POSITIVE_INFINITY })
    // Revoking the consent deletes unsent data. If the server has no data of this week yet, the app therefore
    // only has to read the days from the next consent on.
    const { deviceHealthSummaries } = this.#phone.app.state.data
    if (!deviceHealthSummaries.some(({ entryDate }) => entryDate >= this.#monday)) this.#firstSyncDay = null
    await this.#phone.finish(this.#phone.app.consent.revokeHealthDataAccess())
  }

  async #agree(): Promise<void> {
    const periodWithoutConsent = this.#periodsWithoutConsent.at(-1)
    if (!periodWithoutConsent || !hasNotEnded(periodWithoutConsent)) return
    periodWithoutConsent.to = Date.now()
    this.#firstSyncDay ??= todayValue()
    await this.#phone.finish(this.#phone.app.consent.grantHealthDataAccess())
  }

  /**
   * Lends the watch to another person. Does nothing on a phone with a health store, which contains only data
   * of its owner.
   */
  #lend(): void {
    if (!this.#watch || this.#isLent || this.#phone.phone.healthConnect.isInstalled) return
    this.#loans.push({ from: Date.now(), to: Number.POSITIVE_INFINITY })
    this.#watch.reach = 'away'
  }

  async #takeBack(): Promise<void> {
    const loan = this.#loans.at(-1)
    if (!this.#watch || !loan || !this.#isLent) return
    loan.to = Date.now()
    this.#watch.reach = 'near'
    const { setup } = this.#phone.app.directWatch
    const form = document.createElement('form')
    form.innerHTML = `<input data-direct-watch-auth-key value="${this.#watch.showNewKey()}">`
    await this.#phone.finish(setup.saveDirectWatchAuthKey(form))
    if (this.#phone.modules.loadDirectWatchConfig().wearerAskedAt) setup.answerWatchOwnerQuestion(false)
  }

  /** Compares the server's data with the workouts of the week, and returns the errors. */
  async findFaults(): Promise<string[]> {
    const headers = { Authorization: `Bearer ${this.server.openSession(this.#user)}` }
    const response = await this.server.fetch(new Request(ADDRESS, { headers }))
    const { workouts } = (await response.json()) as { workouts: DeviceWorkout[] }
    const days = Array.from({ length: DAYS }, (_, index) => addDays(this.#monday, index))
    const isExpected = (day: string) => this.#firstSyncDay !== null && day >= this.#firstSyncDay
    return days.filter(isExpected).flatMap(day => {
      const storedWorkouts = workouts.filter(({ entryDate }) => entryDate === day)
      const { workouts: recordedWorkouts } = createRecordedDay(day, new Date(`${day}T23:59:00`), this.#monday)
      const periodWithoutConsent = this.#periodsWithoutConsent.find(({ from, to }) =>
        isExcludedDay(day, from, to),
      )
      if (periodWithoutConsent) {
        const mayBeStored =
          this.#manuallySyncedDays.has(day) || day === todayValue(new Date(periodWithoutConsent.from))
        return storedWorkouts.length > 0 && !mayBeStored ? [`${day} was read without consent`] : []
      }
      const excessCount = dedupeDeviceWorkoutsForDisplay(storedWorkouts).length - recordedWorkouts.length
      return [
        ...(excessCount > 0 ? [`${day} shows ${excessCount} workouts too many`] : []),
        ...recordedWorkouts.flatMap(workout => this.#compare(workout, storedWorkouts)),
      ]
    })
  }

  #compare(workout: RecordedWorkout, storedWorkouts: readonly DeviceWorkout[]): string[] {
    const { activeCalories, endTime, samples, startTime, workoutType } = workout
    const name = `${workoutType} of ${startTime}`
    const records = storedWorkouts.filter(record => record.startTime === startTime)
    const [start, end] = [startTime, endTime].map(time => Date.parse(time))
    if (this.#loans.some(({ from, to }) => (end ?? 0) > from && (start ?? 0) < to)) {
      return records.length > 0 ? [`${name} was recorded by another person`] : []
    }
    // Workouts that were still on the watch when it was lent may be missing: the app can't tell whose they
    // are.
    const mayBeMissing = this.#loans.some(({ to }) => (start ?? 0) < to)
    if (records.length === 0) return mayBeMissing ? [] : [`${name} is missing`]
    const isComplete = records.some(
      record =>
        record.endTime === endTime &&
        record.activeCalories === activeCalories &&
        record.samples.length >= samples.length - 1,
    )
    const sources = new Set(records.map(({ provider }) => provider))
    return [
      ...(records.length > sources.size ? [`${name} is stored ${records.length} times`] : []),
      ...(isComplete || mayBeMissing ? [] : [`${name} is not complete`]),
    ]
  }

  /** Loads the health data from the server, like a refresh of the app. */
  async #readServer(): Promise<void> {
    const { app } = this.#phone
    const { api, isCurrent } = app.captureSignedInUser()
    const responses = Promise.all([
      api.request<{ summaries: DeviceHealthDailySummary[] }>('/device-health/daily-summaries'),
      api.request<{ workouts: DeviceWorkout[] }>('/device-health/workouts?includeSamples=false'),
    ])
    const [summaryBody, workoutBody] = await responses.catch(() => [])
    if (!summaryBody || !workoutBody || !isCurrent()) return
    const { summaries: deviceHealthSummaries } = summaryBody
    app.changeData(data => ({ ...data, deviceHealthSummaries, deviceWorkouts: workoutBody.workouts }))
  }

  async #tapSync(back: number, seconds: number): Promise<void> {
    this.#firstSyncDay ??= todayValue()
    if (!hasNotEnded(this.#periodsWithoutConsent.at(-1)))
      this.#manuallySyncedDays.add(addDays(todayValue(), -back))
    this.#phone.app.deviceHealth.syncDeviceHealth(addDays(todayValue(), -back))
    await this.#phone.wait(seconds)
  }

  /** Sets the clock without running timers, as if the phone had been asleep. The clock never goes back. */
  #setClock(day: number, hour: number): void {
    const time = new Date(`${addDays(this.#monday, day)}T${String(hour).padStart(2, '0')}:00:00`).getTime()
    vi.setSystemTime(Math.max(time, Date.now()))
  }
}
