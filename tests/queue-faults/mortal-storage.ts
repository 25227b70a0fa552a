import { SmallStorage } from '../app/web-storage'
import type { StorageState } from './schedule'

/** The storage of a page that the phone may close in the middle of its work: what it would still store is lost. */
export class MortalStorage extends SmallStorage {
  changesLeft = Number.POSITIVE_INFINITY
  /** Whether it has once taken nothing at all. */
  hasRefused = false
  #takesNothing = false

  get isClosed(): boolean {
    return this.changesLeft <= 0
  }

  set state(state: StorageState) {
    this.hasRoom = state === 'has room'
    this.#takesNothing = state === 'takes nothing at all'
  }

  override setItem(key: string, value: string): void {
    if (this.isClosed) return
    this.hasRefused ||= this.#takesNothing
    if (this.#takesNothing) throw new DOMException('The disk is full.', 'QuotaExceededError')
    super.setItem(key, value)
    this.changesLeft -= 1
  }

  override removeItem(key: string): void {
    if (this.isClosed) return
    super.removeItem(key)
    this.changesLeft -= 1
  }
}
