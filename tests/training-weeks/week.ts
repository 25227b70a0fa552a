import { vi } from 'vitest'
import { recordDay } from '../../phone/health-days'
import type { PhonePlatform } from '../../phone/phone'
import type { WristWatch } from '../../phone/wrist-watch'
import type { ServerApp } from '../../server/app'
import { addDays, todayValue } from '../../src/lib/dates'
import { dedupeDeviceWorkoutsForDisplay } from '../../src/lib/device-health/workouts/device-workout-display'
import type { DeviceWorkout } from '../../src/types/device-health'
import type { MobileUser } from '../../src/types/session'
import { FaultyLine } from '../queue-faults/line'
import { WatchPhone } from '../watch-faults/phone'
import { DAYS, type Step } from './schedule'

const ADDRESS = 'http://server.test/api/v1/device-health/workouts'

/** One athlete with a phone for a week. The trainings are in its health store, and on a watch if one is linked. */
export class TrainingWeek {
  readonly #line: FaultyLine
  readonly #phone: WatchPhone
  readonly #user: MobileUser
  readonly #monday = todayValue()
  #watch: WristWatch | null = null
  #isWithheld = false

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
    this.#setClock(0, 9)
    await this.#press(0, 60)
  }

  async take({ day, hour, ...deed }: Step): Promise<void> {
    const phone = this.#phone
    this.#setClock(day, hour)
    switch (deed.does) {
      case 'open':
        await phone.restart()
        return phone.wait(deed.minutes * 60)
      case 'wake':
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
        if (this.#watch) this.#watch.reach = deed.is
        return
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
    await this.take({ ...at, does: 'watch', is: 'near' })
    await this.take({ ...at, does: 'open', minutes: 5 })
    if (this.#watch) await this.#phone.finish(this.#phone.app.directWatch.history.syncDirectWatchHistory())
    await this.take({ day: DAYS, hour: 15, does: 'open', minutes: 5 })
  }

  async findFaults(): Promise<string[]> {
    const headers = { Authorization: `Bearer ${this.server.openSession(this.#user)}` }
    const answer = await this.server.fetch(new Request(ADDRESS, { headers }))
    const { workouts } = (await answer.json()) as { workouts: DeviceWorkout[] }
    const days = Array.from({ length: DAYS }, (_, index) => addDays(this.#monday, index))
    return days.flatMap(day => {
      const held = workouts.filter(({ entryDate }) => entryDate === day)
      const shown = dedupeDeviceWorkoutsForDisplay(held)
      const trainings = recordDay(day, new Date(`${day}T23:59:00`), this.#monday).workouts
      const foreign = shown.length - trainings.length
      return [
        ...(foreign > 0 ? [`${day} shows ${foreign} too many`] : []),
        ...trainings.flatMap(training => {
          const [record, ...copies] = shown.filter(({ startTime }) => startTime === training.startTime)
          const name = `${training.workoutType} of ${training.startTime}`
          if (!record) return [`${name} is missing`]
          const isWhole =
            record.endTime === training.endTime &&
            record.activeCalories === training.activeCalories &&
            record.samples.length >= training.samples.length - 1
          return [
            ...(copies.length > 0 ? [`${name} is there ${copies.length + 1} times`] : []),
            ...(isWhole ? [] : [`${name} is not whole: ${record.provider}, ${record.samples.length} points`]),
          ]
        }),
      ]
    })
  }

  async #press(back: number, seconds: number): Promise<void> {
    this.#phone.app.deviceHealth.syncDeviceHealth(addDays(todayValue(), -back))
    await this.#phone.wait(seconds)
  }

  /** The page stands still meanwhile. It never goes back. */
  #setClock(day: number, hour: number): void {
    const time = new Date(`${addDays(this.#monday, day)}T${String(hour).padStart(2, '0')}:00:00`).getTime()
    vi.setSystemTime(Math.max(time, Date.now()))
  }
}
