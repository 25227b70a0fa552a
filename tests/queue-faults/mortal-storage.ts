import { SmallStorage } from '../app/web-storage'

/** The storage of a page that the phone may close in the middle of its work: what it would still store is lost. */
export class MortalStorage extends SmallStorage {
  changesLeft = Number.POSITIVE_INFINITY

  get isClosed(): boolean {
    return this.changesLeft <= 0
  }

  override setItem(key: string, value: string): void {
    if (this.isClosed) return
    super.setItem(key, value)
    this.changesLeft -= 1
  }

  override removeItem(key: string): void {
    if (this.isClosed) return
    super.removeItem(key)
    this.changesLeft -= 1
  }
}
