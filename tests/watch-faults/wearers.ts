import { vi } from 'vitest'
import type { WristWatch } from '../../phone/wrist-watch'
import type { ServerApp } from '../../server/app'
import { addDays, todayValue } from '../../src/lib/dates'
import type { MobileUser } from '../../src/types/session'
import { FaultyLine } from '../queue-faults/line'
import { WatchPhone } from './phone'
import type { AthleteName, Reading, Step } from './schedule'
import { ServerRecords } from './server-records'
import { compareWithWholeReading } from './whole-reading'

interface Wearer {
  user: MobileUser
  /** The first is the linked one. */
  watches: WristWatch[]
}

const HOUR_MS = 3_600_000
/** A watch of a month takes long to read. */
const DAYS_ON_WATCH = 2
/** No schedule rests for longer. */
const DAYS_OF_SCHEDULE = 14
/** Long enough for everything to happen meanwhile. */
const READING_MS = 6000

/** Two athletes who share a phone, and their watches. */
export class WatchWearers {
  readonly #line: FaultyLine
  readonly #phone: WatchPhone
  readonly #wearers: Record<AthleteName, Wearer>
  #name: AthleteName = 'athlete'
  #latest = Date.now()

  constructor(private readonly server: ServerApp) {
    this.#line = new FaultyLine(server.fetch)
    this.#phone = new WatchPhone(this.#line)
    const { bluetooth, coordinator } = this.#phone.phone.directWatch
    coordinator.readingMs = READING_MS
    const [first, second, third] = [1, 2, 3].map(() => bluetooth.addWatch(DAYS_ON_WATCH))
    const users = server.signIns.map(({ user }) => user).filter(({ role }) => role === 'athlete')
    const [athlete, other] = users
    if (!first || !second || !third || !athlete || !other) throw new Error('The demo team is not complete')
    this.#wearers = {
      athlete: { user: athlete, watches: [first, third] },
      'other athlete': { user: other, watches: [second] },
    }
  }

  async start(): Promise<void> {
    this.#writeAtHome()
    for (const { user } of Object.values(this.#wearers)) this.#phone.grantConsent(user)
    await this.#phone.start()
    await this.#signIn('athlete')
  }

  /** The watches stay on the clock of home, wherever the phone is taken. */
  #writeAtHome(): void {
    const now = Date.now()
    vi.setSystemTime(now + DAYS_OF_SCHEDULE * 24 * HOUR_MS)
    for (const watch of this.#watches) watch.writtenFiles.at(-1)
    vi.setSystemTime(now)
  }

  async take(step: Step): Promise<void> {
    this.#latest = Math.max(this.#latest, Date.now())
    const phone = this.#phone
    const { app } = phone
    switch (step.does) {
      case 'read':
        this.#read(step.how)
        return phone.wait(1)
      case 'wait':
        return phone.wait(step.seconds)
      case 'rest':
        vi.setSystemTime(Date.now() + step.hours * HOUR_MS)
        return phone.wait(1)
      case 'line':
        this.#line.state = step.state
        return
      case 'refuse':
        phone.refusedPath = step.path
        return
      case 'sign in':
        return this.#signIn(step.as)
      case 'consent':
        if (step.isGranted) app.consent.grantHealthDataAccess()
        else app.consent.revokeHealthDataAccess()
        return phone.settle()
      case 'storage':
        phone.storage.hasRoom = !step.isFull
        return
      case 'watch':
        for (const watch of this.#watches) watch.reach = step.is
        return
      case 'damage':
        for (const watch of this.#watches) {
          const file = watch.files.at(-1 - (step.back ?? 0))
          if (step.how && file) watch.damage(step.how, file.id)
          if (!step.how) watch.repair()
        }
        return
      case 'hand over':
        for (const watch of this.#watches) watch.handover = step.how
        return
      case 'confirm':
        for (const watch of this.#watches) watch.confirmation = step.what
        return
      case 'set clock':
        vi.setSystemTime(Date.now() + step.hours * HOUR_MS)
        return phone.wait(1)
      case 'travel':
        vi.stubEnv('TZ', step.to)
        return phone.wait(1)
      case 'exchange': {
        const { watches } = this.#wearers[this.#name]
        watches.reverse()
        // A full phone stays with the watch that it has.
        if (!(await this.#link())) watches.reverse()
        return
      }
      case 'delete refused': {
        const { discardInvalidQueuedAction, loadQueue } = phone.modules
        const { user } = this.#wearers[this.#name]
        for (const { id } of loadQueue()) discardInvalidQueuedAction(id, user.id)
        return
      }
      case 'restart':
        return phone.restart()
    }
  }

  /** Everything works again, and whoever is signed in reads their watch. */
  async recover(): Promise<void> {
    this.#line.state = 'works'
    this.#phone.refusedPath = null
    // With a clock that is an hour behind, the last hour has not been written.
    vi.setSystemTime(Math.max(this.#latest, Date.now()))
    await this.take({ does: 'storage', isFull: false })
    await this.take({ does: 'watch', is: 'near' })
    await this.take({ does: 'damage', how: null })
    await this.take({ does: 'hand over', how: 'once' })
    await this.take({ does: 'confirm', what: 'of all' })
    // Nobody could sign in on a full phone.
    if (!this.#phone.app.state.session.user) await this.#signIn(this.#name)
    // The days without a consent would stay on the watch: here they are given as well.
    this.#phone.grantConsent(this.#wearers[this.#name].user)
    await this.#phone.restart()
    await this.#link()
    await this.#readEverything()
    // A training waits on the watch for the minutes of its time. The last are closed late in the evening at home.
    if (this.findLeftovers().length === 0) return
    await this.take({ does: 'travel', to: 'UTC' })
    vi.setSystemTime(new Date(`${addDays(todayValue(), 2)}T23:45:00`))
    await this.#readEverything()
  }

  async #readEverything(): Promise<void> {
    for (let pass = 0; pass < 2; pass += 1) {
      await this.#rest()
      this.#read('history')
    }
    await this.#rest()
  }

  /** Files that a watch has let go of although the server lacks something of them, and data under a wrong name. */
  async findLosses(): Promise<string[]> {
    const complaints: string[] = []
    for (const [name, { user, watches }] of Object.entries(this.#wearers)) {
      const records = await new ServerRecords(this.server, user).load()
      const foreign = this.#watches.filter(watch => !watches.includes(watch)).map(watch => watch.name)
      for (const device of records.sourceDevices.filter(device => foreign.includes(device))) {
        complaints.push(`${name} has got what ${device} has recorded`)
      }
      for (const watch of watches) {
        for (const file of watch.forgottenFiles) {
          if (await records.hasAllOf(file)) continue
          complaints.push(`${watch.name} has forgotten ${file.about.kind} of ${file.about.timestamp}`)
        }
      }
    }
    return complaints
  }

  /** What the server has of the watch that was read in the end, beside one reading of everything. */
  async findDifferences(): Promise<string[]> {
    const { user, watches } = this.#wearers[this.#name]
    const records = await new ServerRecords(this.server, user).load()
    return watches.slice(0, 1).flatMap(watch => compareWithWholeReading(watch, records))
  }

  findLeftovers(): string[] {
    const [watch] = this.#wearers[this.#name].watches
    return (watch?.files ?? []).map(
      ({ about }) => `${watch?.name} still has ${about.kind} of ${about.timestamp}`,
    )
  }

  get #watches(): WristWatch[] {
    return Object.values(this.#wearers).flatMap(({ watches }) => watches)
  }

  #read(how: Reading): void {
    const { deviceHealth, directWatch } = this.#phone.app
    const today = todayValue()
    if (how === 'day') directWatch.day.syncDirectWatch(today)
    else if (how === 'yesterday') directWatch.day.syncDirectWatch(addDays(today, -1))
    else if (how === 'health') deviceHealth.syncDeviceHealth(today)
    else if (how === 'history') directWatch.history.syncDirectWatchHistory()
    else this.#phone.phone.directWatch.coordinator.start('service-timer', { force: true })
  }

  /** A sign-in needs the server; what has gone wrong before goes wrong again afterwards. */
  async #signIn(name: AthleteName): Promise<void> {
    const { state } = this.#line
    this.#line.state = 'works'
    const { user } = this.#wearers[name]
    const isIn = await this.#phone.signIn(user, this.server.openSession(user))
    this.#line.state = state
    if (!isIn) return
    this.#name = name
    await this.#link()
  }

  /** False when the phone has no room for it. */
  async #link(): Promise<boolean> {
    const [watch] = this.#wearers[this.#name].watches
    try {
      if (watch) await this.#phone.link(watch)
      return true
    } catch {
      return false
    }
  }

  /** Until nothing is under way any more. */
  async #rest(): Promise<void> {
    const { directWatch } = this.#phone.app
    do await this.#phone.wait(10)
    while (directWatch.isBusy)
  }
}
