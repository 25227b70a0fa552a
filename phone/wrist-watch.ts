import type { DirectWatchWeatherPayload } from '../src/integrations/direct-watch/weather-record'
import { addDays, getLocalDayBounds, todayValue } from '../src/lib/dates'
import { markKey } from '../src/lib/direct-watch/key-mark'
import { readWeekStart } from './health-days'
import type { PhoneMemory } from './secure-storage'
import { type WatchFile, writeDay } from './watch-files'

/** How a file arrives that does not arrive whole. */
export type FileDamage = 'half a file' | 'wrong checksum' | 'unknown format'

/** How the watch hands a file over: some links fetch it again, or go on where they broke off. */
export type Handover = 'once' | 'twice' | 'in halves'
/** What becomes of its word that it has forgotten files. */
export type Confirmation = 'of all' | 'of half' | 'none' | 'not heard'

interface Notes {
  /** By it the watch tells whether a key is its own. */
  keyMark?: string
  /** The files that it was allowed to forget. */
  forgotten: string[]
}

/** A watch on the wrist of an athlete of the demo team, worn for some days already. */
export class WristWatch {
  /** "taken" by another application that holds the channel. */
  reach: 'near' | 'away' | 'taken' = 'near'
  isBonded = true
  handover: Handover = 'once'
  confirmation: Confirmation = 'of all'
  /** What its screen shows. */
  weather: DirectWatchWeatherPayload | null = null
  readonly #damages = new Map<string, FileDamage>()
  readonly #days = new Map<string, WatchFile[]>()
  readonly #weekStart: string
  /** The first midnight. */
  readonly #putOnAt: number

  constructor(
    private readonly memory: PhoneMemory,
    readonly id: string,
    readonly name: string,
    private readonly wornDays: number,
  ) {
    this.#weekStart = readWeekStart(memory)
    this.#putOnAt = getLocalDayBounds(addDays(this.#weekStart, 1 - wornDays))?.start ?? 0
  }

  /** The watch makes itself a new key and shows it this once. Until then it has none that anybody knows. */
  showNewKey(): string {
    const key = [...crypto.getRandomValues(new Uint8Array(16))]
      .map(byte => byte.toString(16).padStart(2, '0'))
      .join('')
    this.#write({ ...this.#read(), keyMark: markKey(key) })
    return key
  }

  /** Whatever it has not been allowed to forget, the oldest first. */
  get files(): WatchFile[] {
    const { forgotten } = this.#read()
    return this.#written().filter(({ id }) => !forgotten.includes(id))
  }

  /** Forgotten or not, the oldest first. */
  get writtenFiles(): WatchFile[] {
    return this.#written()
  }

  get forgottenFiles(): WatchFile[] {
    const { forgotten } = this.#read()
    return this.#written().filter(({ id }) => forgotten.includes(id))
  }

  /** Those that hold something of these days. */
  filesBetween(firstDate: string, lastDate: string): WatchFile[] {
    const from = getLocalDayBounds(firstDate)?.start ?? Infinity
    const to = getLocalDayBounds(lastDate)?.end ?? 0
    return this.files.filter(({ startsAt, endsAt }) => startsAt < to && endsAt > from)
  }

  /** From now on the file arrives like this; without an id, the newest one that is still there. */
  damage(how: FileDamage, fileId = this.files.at(-1)?.id): void {
    if (fileId) this.#damages.set(fileId, how)
  }

  /** From now on every file arrives whole. */
  repair(): void {
    this.#damages.clear()
  }

  damageOf(file: WatchFile): FileDamage | null {
    return this.#damages.get(file.id) ?? null
  }

  /** Confirms every file that it has ever written, also one that is gone already. */
  forget(fileIds: string[]): string[] {
    const written = new Set(this.#written().map(({ id }) => id))
    const known = fileIds.filter(id => written.has(id))
    const notes = this.#read()
    this.#write({ ...notes, forgotten: [...new Set([...notes.forgotten, ...known])] })
    return known
  }

  knows(keyMark: string | null): boolean {
    return keyMark !== null && keyMark === this.#read().keyMark
  }

  /** Every file whose time is over, forgotten or not. */
  #written(): WatchFile[] {
    const files: WatchFile[] = []
    for (
      let date = addDays(this.#weekStart, 1 - this.wornDays);
      date <= todayValue();
      date = addDays(date, 1)
    ) {
      const day = this.#days.get(date) ?? writeDay(date, this.#weekStart)
      this.#days.set(date, day)
      files.push(...day)
    }
    return files
      .filter(({ startsAt, endsAt }) => startsAt >= this.#putOnAt && endsAt <= Date.now())
      .sort((left, right) => left.endsAt - right.endsAt)
  }

  #read(): Notes {
    return JSON.parse(this.memory.getItem(this.#place) ?? '{"forgotten":[]}')
  }

  #write(notes: Notes): void {
    this.memory.setItem(this.#place, JSON.stringify(notes))
  }

  get #place(): string {
    return `simulated-phone.watch.${this.id}`
  }
}
