import {
  NUTRITION_CONFLICT_DRAFT_STORAGE_ERROR,
  NUTRITION_DRAFT_EVICTION_WARNING,
  NUTRITION_DRAFT_FAULT_ERROR,
  NUTRITION_DRAFT_STORAGE_ERROR,
  NUTRITION_POST_WRITE_DRAFT_STORAGE_ERROR,
} from '../../../lib/nutrition/messages'
import { isCoachRole } from '../../../lib/selection'
import { saveNutritionCoachDrafts } from '../../../storage/nutrition/order-drafts'
import type { MobileApp } from '../../app/mobile-app'

/** A burst of keystrokes is stored once. */
const SAVE_DELAY_MS = 250

/** They say what became of the write as well, and stay until all is safe. */
const WRITE_ERRORS: readonly (string | null)[] = [
  NUTRITION_POST_WRITE_DRAFT_STORAGE_ERROR,
  NUTRITION_CONFLICT_DRAFT_STORAGE_ERROR,
]
const STORAGE_ERRORS = [...WRITE_ERRORS, NUTRITION_DRAFT_STORAGE_ERROR, NUTRITION_DRAFT_FAULT_ERROR]

/** Keeps on the phone what a coach has typed of a menu. */
export class DraftStoreActions {
  /** Why the phone holds an older copy of some menu; null when it does not. */
  private storageError: string | null = null
  #timer: number | null = null

  constructor(private readonly app: MobileApp) {}

  /**
   * Stores the drafts now or in a moment. False when they are not safe on the phone; with a key, when that one draft
   * is not: a menu must not wait for the mistake in another.
   */
  persistNutritionDrafts(immediate = false, key?: string): boolean {
    this.cancelNutritionDraftPersistence()
    if (!isCoachRole(this.app.state.session.user?.role)) return true
    if (immediate) return this.commit(key)
    this.#timer = window.setTimeout(() => this.commit(), SAVE_DELAY_MS)
    return true
  }

  /** What is left to say after something else has gone well. */
  getStorageError(): string | null {
    const { error } = this.app.state
    return this.storageError && WRITE_ERRORS.includes(error) ? error : this.storageError
  }

  leaveFormerUser(): void {
    this.storageError = null
  }

  cancelNutritionDraftPersistence(): void {
    if (this.#timer !== null) window.clearTimeout(this.#timer)
    this.#timer = null
  }

  /** Nothing here may draw the page under somebody who types. */
  private commit(key?: string): boolean {
    this.#timer = null
    const { error, nutritionDrafts, session } = this.app.state
    if (!session.user || !isCoachRole(session.user.role) || !this.app.pageOwner.isSignedIn()) return true
    const {
      evictedKeys = [],
      ok,
      faultyKeys = [],
    } = saveNutritionCoachDrafts(nutritionDrafts, session.user.id)
    const isFaulty = faultyKeys.length > 0
    this.storageError = ok ? null : isFaulty ? NUTRITION_DRAFT_FAULT_ERROR : NUTRITION_DRAFT_STORAGE_ERROR
    if (evictedKeys.length > 0) {
      const kept = Object.entries(nutritionDrafts).filter(([draftKey]) => !evictedKeys.includes(draftKey))
      // Past `setQuietly`, which would store them once more.
      this.app.state.nutritionDrafts = Object.fromEntries(kept)
    }
    if (!ok) {
      const shown = this.getStorageError()
      if (error !== shown) this.app.updateInBackground({ error: shown })
    } else if (evictedKeys.length > 0) {
      this.app.updateInBackground({ error: NUTRITION_DRAFT_EVICTION_WARNING })
    } else if (STORAGE_ERRORS.includes(error)) {
      this.app.updateInBackground({ error: null })
    }
    return ok || (key !== undefined && isFaulty && !faultyKeys.includes(key))
  }
}
