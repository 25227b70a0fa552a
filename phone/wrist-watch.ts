import { addDays, getLocalDayBounds, todayValue } from '../src/lib/dates'
import { hashWatchKey } from '../src/lib/direct-watch/key-hash'
import type { DirectWatchWeatherPayload } from '../src/lib/direct-watch/weather-record'
import { loadOrInitWeekStart } from './health-days'
import type { PhoneMemory } from './secure-storage'
import { buildDayFiles, type WatchFile } from './watch-files'

/** What is wrong with a file that arrives damaged. */
export type FileDamage = 'half a file' | 'wrong checksum' | 'unknown format'

/** How the watch sends a file: once, twice, or interrupted after the first half and then completely. */
export type Handover = 'once' | 'twice' | 'in halves'
/**
 * Which of the acknowledged files the watch deletes and confirms. With "not heard" it deletes all, but the
 * connection breaks before it can confirm them.
 */
export type Confirmation = 'of all' | 'of half' | 'none' | 'not heard'

interface StoredState {
  /** A hash of the authentication key. The watch compares it with the hash of the key that the app uses. */
  keyMark?: string
  /** The ids of the deleted files. */
  forgotten: string[]
}

/** The simulated watch of an athlete of the demo team. It already contains the files of some days. */
export class WristWatch {
  /** "taken" if another app is connected to the watch. */
  reach: 'near' | 'away' | 'taken' = 'near'
  isBonded = true
  handover: Handover = 'once'
  confirmation: Confirmation = 'of all'
  /** The weather that the watch shows. */
  weather: DirectWatchWeatherPayload | null = null
  readonly #damages = new Map<string, FileDamage>()
  readonly #days = new Map<string, WatchFile[]>()
  readonly #weekStart: string
  /** The start of the first day on which the watch was worn. */
  readonly #wornSince: number

  constructor(
    private readonly memory: PhoneMemory,
    readonly id: string,
    readonly name: string,
    private readonly wornDays: number,
  ) {
    this.#weekStart = loadOrInitWeekStart(memory)
    this.#wornSince = getLocalDayBounds(addDays(this.#weekStart, 1 - wornDays))?.start ?? 0
  }

  /** Creates a new authentication key and returns it. Afterwards the watch refuses all older keys. */
  showNewKey(): string {
    const key = [...crypto.getRandomValues(new Uint8Array(16))]
      .map(byte => byte.toString(16).padStart(2, '0'))
      .join('')
    this.#saveState({ ...this.#loadState(), keyMark: hashWatchKey(key) })
    return key
  }

  /** All files that are still on the watch, oldest first. */
  get files(): WatchFile[] {
    const { forgotten } = this.#loadState()
    return this.#listWrittenFiles().filter(({ id }) => !forgotten.includes(id))
  }

  /** All files that were ever on the watch, also deleted ones, oldest first. */
  get writtenFiles(): WatchFile[] {
    return this.#listWrittenFiles()
  }

  get forgottenFiles(): WatchFile[] {
    const { forgotten } = this.#loadState()
    return this.#listWrittenFiles().filter(({ id }) => forgotten.includes(id))
  }

  /** Returns the files on the watch that contain data of these dates. */
  filesBetween(firstDate: string, lastDate: string): WatchFile[] {
    const from = getLocalDayBounds(firstDate)?.start ?? Infinity
    const to = getLocalDayBounds(lastDate)?.end ?? 0
    return this.files.filter(({ startsAt, endsAt }) => startsAt < to && endsAt > from)
  }

  /** Makes a file arrive damaged from now on. Without `fileId` this is the newest file on the watch. */
  damage(how: FileDamage, fileId = this.files.at(-1)?.id): void {
    if (fileId) this.#damages.set(fileId, how)
  }

  /** Makes all files arrive undamaged again. */
  repair(): void {
    this.#damages.clear()
  }

  getDamage(file: WatchFile): FileDamage | null {
    return this.#damages.get(file.id) ?? null
  }

  /**
   * Deletes these files and returns their ids. Also returns ids of files that were deleted before, but no
   * unknown ids.
   */
  forget(fileIds: string[]): string[] {
    const written = new Set(this.#listWrittenFiles().map(({ id }) => id))
    const writtenIds = fileIds.filter(id => written.has(id))
    const state = this.#loadState()
    this.#saveState({ ...state, forgotten: [...new Set([...state.forgotten, ...writtenIds])] })
    return writtenIds
  }

  hasKey(keyMark: string | null): boolean {
    return keyMark !== null && keyMark === this.#loadState().keyMark
  }

  /** Returns all files whose period has ended, also deleted ones. */
  #listWrittenFiles(): WatchFile[] {
    const files: WatchFile[] = []
    for (
      let date = addDays(this.#weekStart, 1 - this.wornDays);
      date <= todayValue();
      date = addDays(date, 1)
    ) {
      const day = this.#days.get(date) ?? buildDayFiles(date, this.#weekStart)
      this.#days.set(date, day)
      files.push(...day)
    }
    return files
      .filter(({ startsAt, endsAt }) => startsAt >= this.#wornSince && endsAt <= Date.now())
      .sort((left, right) => left.endsAt - right.endsAt)
  }

  #loadState(): StoredState {
    return JSON.parse(this.memory.getItem(this.#storageKey) ?? '{"forgotten":[]}')
  }

  #saveState(state: StoredState): void {
    this.memory.setItem(this.#storageKey, JSON.stringify(state))
  }

  get #storageKey(): string {
    return `simulated-phone.watch.${this.id}`
  }
}
