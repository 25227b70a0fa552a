import { vi } from 'vitest'
import { createRecordedDay, type RecordedWorkout } from '../../phone/health-days'
import type { PhonePlatform } from '../../phone/phone'
import type { WristWatch } from '../../phone/wrist-watch'
import type { ServerApp } from '../../server/app'
import { addDays, todayValue } from '../../src/lib/dates'
import { dedupeDeviceWorkoutsForDisplay } from '../../src/lib/device-health/workouts/device-workout-display'
import type { DeviceHealthDailySummary, DeviceWorkout } from '../../src/types/device-health'
import type { MobileUser } from '../../src/types/session'
import { FaultyLine } from '../queue-faults/line'
import { WatchPhone } from '../watch-faults/phone'
import { DAYS, type Step } from './schedule'

const ADDRESS = 'http://server.test/api/v1/device-health/workouts'

interface Span {
  from: number
  to: number
}

const isOpen = (span: Span | undefined): boolean => span?.to === Number.POSITIVE_INFINITY

/** Whether the athlete has kept the day back. Whoever agrees again within the hour had withdrawn by mistake. */
const isKeptBack = (day: string, from: number, to: number): boolean =>
  to - from > 3_600_000 && todayValue(new Date(from)) <= day && day < todayValue(new Date(to))

/** One athlete with a phone for a week. The trainings are in its health store, and on a watch if one is linked. */
export class TrainingWeek {
  readonly #line: FaultyLine
  readonly #phone: WatchPhone
  readonly #user: MobileUser
  readonly #monday = todayValue()
  #watch: WristWatch | null = null
  /** When somebody else wore it. */
  readonly #loans: Span[] = []
  /** When there was no consent. */
  readonly #refusals: Span[] = []
  /** The days that the athlete has asked for by hand. */
  readonly #askedFor = new Set<string>()
  #isWithheld = false
  /** The day of the first press: before it, nobody has asked for anything. */
  #begunOn: string | null = null

  constructor(
    private readonly server: ServerApp,
    platform: PhonePlatform,
  ) {
    const user = server.signIns.map(({ user }) => user).find(({ role }) => role === 'athlete')
    if (!user) throw new Error('The demo team has no athlete')
    this.#user = user
    this.#line = new FaultyLine(server.fetch)
    this.#phone = new WatchPhone(this.#line, platform)
    const { appleHealth, healthConnect } = this.#phone.phone
    for (const store of [appleHealth, healthConnect]) {
      store.permission = 'granted'
      const read = store.readDailyWorkouts.bind(store)
      store.readDailyWorkouts = async options => {
        if (this.#isWithheld) throw new Error('Телефон занят.')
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

  async take({ day, hour, ...deed }: Step): Promise<void> {
    const phone = this.#phone
    this.#setClock(day, hour)
    switch (deed.does) {
      case 'open':
        await phone.restart()
        this.#readServer()
        return phone.wait(deed.minutes * 60)
      case 'wake':
        this.#readServer()
        return phone.wait(deed.minutes * 60)
      case 'press':
        return this.#press(deed.back, deed.seconds)
      case 'line':
        this.#line.state = deed.state
        return
      case 'deliver':
        for (const store of [phone.phone.appleHealth, phone.phone.healthConnect]) {
          store.bridgeHoursLate = deed.hoursLate || null
        }
        return
      case 'withhold':
        this.#isWithheld = deed.isWithheld
        return
      case 'refuse':
        phone.refusedPath = deed.path
        return
      case 'confirm':
        if (this.#watch) this.#watch.confirmation = deed.what
        return
      case 'watch':
        if (this.#watch && !this.#isLent) this.#watch.reach = deed.is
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

  /** Everything works again, and the athlete looks at the application twice on the day after. */
  async end(): Promise<void> {
    const at = { day: DAYS, hour: 12 }
    await this.take({ ...at, does: 'line', state: 'works' })
    await this.take({ ...at, does: 'deliver', hoursLate: 0 })
    await this.take({ ...at, does: 'withhold', isWithheld: false })
    await this.take({ ...at, does: 'refuse', path: null })
    await this.take({ ...at, does: 'confirm', what: 'of all' })
    await this.take({ ...at, does: 'agree' })
    await this.take({ ...at, does: 'take back' })
    await this.take({ ...at, does: 'watch', is: 'near' })
    await this.take({ ...at, does: 'open', minutes: 5 })
    if (this.#watch) await this.#phone.finish(this.#phone.app.directWatch.history.syncDirectWatchHistory())
    await this.take({ day: DAYS, hour: 15, does: 'open', minutes: 5 })
  }

  get #isLent(): boolean {
    return isOpen(this.#loans.at(-1))
  }

  async #withdraw(): Promise<void> {
    if (isOpen(this.#refusals.at(-1)) || this.#begunOn === null) return
    this.#refusals.push({ from: Date.now(), to: Number.POSITIVE_INFINITY })
    // What waits is deleted, and a phone that has sent nothing yet begins anew.
    const { deviceHealthSummaries } = this.#phone.app.state.data
    if (!deviceHealthSummaries.some(({ entryDate }) => entryDate >= this.#monday)) this.#begunOn = null
    await this.#phone.finish(this.#phone.app.consent.revokeHealthDataAccess())
  }

  async #agree(): Promise<void> {
    const refusal = this.#refusals.at(-1)
    if (!refusal || !isOpen(refusal)) return
    refusal.to = Date.now()
    this.#begunOn ??= todayValue()
    await this.#phone.finish(this.#phone.app.consent.grantHealthDataAccess())
  }

  /** A health store knows only what its owner has done. */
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

  async findFaults(): Promise<string[]> {
    const headers = { Authorization: `Bearer ${this.server.openSession(this.#user)}` }
    const answer = await this.server.fetch(new Request(ADDRESS, { headers }))
    const { workouts } = (await answer.json()) as { workouts: DeviceWorkout[] }
    const days = Array.from({ length: DAYS }, (_, index) => addDays(this.#monday, index))
    const isAskedFor = (day: string) => this.#begunOn !== null && day >= this.#begunOn
    return days.filter(isAskedFor).flatMap(day => {
      const held = workouts.filter(({ entryDate }) => entryDate === day)
      const { workouts: trainings } = createRecordedDay(day, new Date(`${day}T23:59:00`), this.#monday)
      const refusal = this.#refusals.find(({ from, to }) => isKeptBack(day, from, to))
      if (refusal) {
        const mayBeThere = this.#askedFor.has(day) || day === todayValue(new Date(refusal.from))
        return held.length > 0 && !mayBeThere ? [`${day} was kept back`] : []
      }
      const excess = dedupeDeviceWorkoutsForDisplay(held).length - trainings.length
      return [
        ...(excess > 0 ? [`${day} shows ${excess} trainings too many`] : []),
        ...trainings.flatMap(training => this.#compare(training, held)),
      ]
    })
  }

  #compare(training: RecordedWorkout, held: readonly DeviceWorkout[]): string[] {
    const { activeCalories, endTime, samples, startTime, workoutType } = training
    const name = `${workoutType} of ${startTime}`
    const records = held.filter(record => record.startTime === startTime)
    const [start, end] = [startTime, endTime].map(time => Date.parse(time))
    if (this.#loans.some(({ from, to }) => (end ?? 0) > from && (start ?? 0) < to)) {
      return records.length > 0 ? [`${name} is somebody else's`] : []
    }
    // What was still on the watch when it was lent is taken for the other's.
    const isLeft = this.#loans.some(({ to }) => (start ?? 0) < to)
    if (records.length === 0) return isLeft ? [] : [`${name} is missing`]
    const isWhole = records.some(
      record =>
        record.endTime === endTime &&
        record.activeCalories === activeCalories &&
        record.samples.length >= samples.length - 1,
    )
    const sources = new Set(records.map(({ provider }) => provider))
    return [
      ...(records.length > sources.size ? [`${name} is there ${records.length} times`] : []),
      ...(isWhole || isLeft ? [] : [`${name} is not whole`]),
    ]
  }

  /** What the phone learns of the days at every refresh. */
  async #readServer(): Promise<void> {
    const { app } = this.#phone
    const { api, isCurrent } = app.captureSignedInUser()
    const answers = Promise.all([
      api.request<{ summaries: DeviceHealthDailySummary[] }>('/device-health/daily-summaries'),
      api.request<{ workouts: DeviceWorkout[] }>('/device-health/workouts?includeSamples=false'),
    ])
    const [days, trainings] = await answers.catch(() => [])
    if (!days || !trainings || !isCurrent()) return
    const { summaries: deviceHealthSummaries } = days
    app.changeData(data => ({ ...data, deviceHealthSummaries, deviceWorkouts: trainings.workouts }))
  }

  async #press(back: number, seconds: number): Promise<void> {
    this.#begunOn ??= todayValue()
    if (!isOpen(this.#refusals.at(-1))) this.#askedFor.add(addDays(todayValue(), -back))
    this.#phone.app.deviceHealth.syncDeviceHealth(addDays(todayValue(), -back))
    await this.#phone.wait(seconds)
  }

  /** The page stands still meanwhile. It never goes back. */
  #setClock(day: number, hour: number): void {
    const time = new Date(`${addDays(this.#monday, day)}T${String(hour).padStart(2, '0')}:00:00`).getTime()
    vi.setSystemTime(Math.max(time, Date.now()))
  }
}
