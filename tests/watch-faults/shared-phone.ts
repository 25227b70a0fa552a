import { vi } from 'vitest'
import type { WristWatch } from '../../phone/wrist-watch'
import type { ServerApp } from '../../server/app'
import { addDays, todayValue } from '../../src/lib/dates'
import type { MobileUser } from '../../src/types/session'
import { FaultyConnection } from '../queue-faults/connection'
import { compareWithCompleteRead } from './complete-read'
import { WatchPhone } from './phone'
import type { AthleteName, Reading, Step } from './schedule'
import { ServerRecords } from './server-records'

interface Owner {
  user: MobileUser
  /** The first watch is the linked one. */
  watches: WristWatch[]
}

const HOUR_MS = 3_600_000
/** Only a few days, because reading the data of a month takes long. */
const DAYS_ON_WATCH = 2
/** Longer than the simulated time of any schedule. */
const DAYS_OF_SCHEDULE = 14
/** The duration of a background read. It is long enough for other steps to happen during the read. */
const READING_MS = 6000

/** Two athletes who share a phone, and their three watches. */
export class SharedPhone {
  readonly #connection: FaultyConnection
  readonly #phone: WatchPhone
  readonly #owners: Record<AthleteName, Owner>
  #name: AthleteName = 'athlete'
  #latestTime = Date.now()

  constructor(private readonly server: ServerApp) {
    this.#connection = new FaultyConnection(server.fetch)
    this.#phone = new WatchPhone(this.#connection)
    const { bluetooth, coordinator } = this.#phone.phone.directWatch
    coordinator.readingMs = READING_MS
    const [first, second, third] = [1, 2, 3].map(() => bluetooth.addWatch(DAYS_ON_WATCH))
    const users = server.signIns.map(({ user }) => user).filter(({ role }) => role === 'athlete')
    const [athlete, other] = users
    if (!first || !second || !third || !athlete || !other) throw new Error('The demo team is not complete')
    this.#owners = {
      athlete: { user: athlete, watches: [first, third] },
      'other athlete': { user: other, watches: [second] },
    }
  }

  async start(): Promise<void> {
    this.#createWatchFiles()
    for (const { user } of Object.values(this.#owners)) this.#phone.grantConsent(user)
    await this.#phone.start()
    await this.#signIn('athlete')
  }

  /**
   * Creates the files of the watches in advance. Otherwise they would depend on the time zone to which the
   * phone travels.
   */
  #createWatchFiles(): void {
    const now = Date.now()
    vi.setSystemTime(now + DAYS_OF_SCHEDULE * 24 * HOUR_MS)
    for (const watch of this.#watches) watch.writtenFiles.at(-1)
    vi.setSystemTime(now)
  }

  async runStep(step: Step): Promise<void> {
    this.#latestTime = Math.max(this.#latestTime, Date.now())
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
      case 'connection':
        this.#connection.state = step.state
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
        const { watches } = this.#owners[this.#name]
        watches.reverse()
        // If the storage is full, the phone stays linked to the former watch.
        if (!(await this.#link())) watches.reverse()
        return
      }
      case 'delete refused': {
        const { discardInvalidQueuedAction, loadQueue } = phone.modules
        const { user } = this.#owners[this.#name]
        for (const { id } of loadQueue()) discardInvalidQueuedAction(id, user.id)
        return
      }
      case 'restart':
        return phone.restart()
    }
  }

  /** Ends all faults. Then the signed-in athlete reads the linked watch until it has no files left. */
  async recover(): Promise<void> {
    this.#connection.state = 'works'
    this.#phone.refusedPath = null
    // Corrects a clock that was set back. Otherwise the watch would not contain the files of the last hours
    // yet.
    vi.setSystemTime(Math.max(this.#latestTime, Date.now()))
    await this.runStep({ does: 'storage', isFull: false })
    await this.runStep({ does: 'watch', is: 'near' })
    await this.runStep({ does: 'damage', how: null })
    await this.runStep({ does: 'hand over', how: 'once' })
    await this.runStep({ does: 'confirm', what: 'of all' })
    // The last sign-in has failed if the storage was full.
    if (!this.#phone.app.state.session.user) await this.#signIn(this.#name)
    // Replaces the consent. Otherwise the app would not read the days without a consent, and their files
    // would stay on the watch.
    this.#phone.grantConsent(this.#owners[this.#name].user)
    await this.#phone.restart()
    await this.#link()
    await this.#readEverything()
    // The file of a workout stays on the watch until the day samples of the same time have been read. The
    // watch writes the last ones late in the evening, in its own time zone.
    if (this.findLeftovers().length === 0) return
    await this.runStep({ does: 'travel', to: 'UTC' })
    vi.setSystemTime(new Date(`${addDays(todayValue(), 2)}T23:45:00`))
    await this.#readEverything()
  }

  async #readEverything(): Promise<void> {
    for (let attempt = 0; attempt < 2; attempt += 1) {
      await this.#waitUntilIdle()
      this.#read('history')
    }
    await this.#waitUntilIdle()
  }

  /**
   * Returns the files that a watch has deleted although the server lacks some of their data, and data that
   * was stored for the wrong athlete.
   */
  async findLosses(): Promise<string[]> {
    const complaints: string[] = []
    for (const [name, { user, watches }] of Object.entries(this.#owners)) {
      const records = await new ServerRecords(this.server, user).load()
      const otherWatchNames = this.#watches.filter(watch => !watches.includes(watch)).map(watch => watch.name)
      for (const device of records.sourceDevices.filter(device => otherWatchNames.includes(device))) {
        complaints.push(`data of ${device} is stored for the wrong user: ${name}`)
      }
      for (const watch of watches) {
        for (const file of watch.forgottenFiles) {
          if (await records.hasAllOf(file)) continue
          complaints.push(
            `${watch.name} has deleted ${file.about.kind} of ${file.about.timestamp}, but the server lacks some of its data`,
          )
        }
      }
    }
    return complaints
  }

  /** Returns the differences between the server's data and a single read of all files of the linked watch. */
  async findDifferences(): Promise<string[]> {
    const { user, watches } = this.#owners[this.#name]
    const records = await new ServerRecords(this.server, user).load()
    return watches.slice(0, 1).flatMap(watch => compareWithCompleteRead(watch, records))
  }

  /** Returns the files that are still on the linked watch. */
  findLeftovers(): string[] {
    const [watch] = this.#owners[this.#name].watches
    return (watch?.files ?? []).map(
      ({ about }) => `${watch?.name} still has ${about.kind} of ${about.timestamp}`,
    )
  }

  get #watches(): WristWatch[] {
    return Object.values(this.#owners).flatMap(({ watches }) => watches)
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

  /**
   * Signs in an athlete and links their watch. The connection works during the sign-in, which needs the
   * server. Afterwards it has the same faults as before.
   */
  async #signIn(name: AthleteName): Promise<void> {
    const { state } = this.#connection
    this.#connection.state = 'works'
    const { user } = this.#owners[name]
    const isSignedIn = await this.#phone.signIn(user, this.server.openSession(user))
    this.#connection.state = state
    if (!isSignedIn) return
    this.#name = name
    await this.#link()
  }

  /** Returns false if the storage is full. */
  async #link(): Promise<boolean> {
    const [watch] = this.#owners[this.#name].watches
    try {
      if (watch) await this.#phone.link(watch)
      return true
    } catch {
      return false
    }
  }

  /** Waits until nothing is being read or sent. */
  async #waitUntilIdle(): Promise<void> {
    const { directWatch } = this.#phone.app
    do await this.#phone.wait(10)
    while (directWatch.isBusy)
  }
}
