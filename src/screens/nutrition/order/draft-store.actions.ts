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

/** Drafts are saved when the user has not typed for this time. */
const SAVE_DELAY_MS = 250

/**
 * These messages also tell the outcome of a request. They stay until all drafts are stored, instead of being
 * replaced by the general storage error.
 */
const WRITE_ERRORS: readonly (string | null)[] = [
  NUTRITION_POST_WRITE_DRAFT_STORAGE_ERROR,
  NUTRITION_CONFLICT_DRAFT_STORAGE_ERROR,
]
const STORAGE_ERRORS = [...WRITE_ERRORS, NUTRITION_DRAFT_STORAGE_ERROR, NUTRITION_DRAFT_FAULT_ERROR]

/** Saves the coach's unsaved menus (drafts) to local storage. */
export class DraftStoreActions {
  /** The error message if a draft in local storage is missing or outdated, otherwise null. */
  private storageError: string | null = null
  #timer: number | null = null

  constructor(private readonly app: MobileApp) {}

  /**
   * Saves all drafts after a short delay, or immediately. An immediate save returns false if a draft could
   * not be stored. With `key`, input errors in other drafts don't count.
   */
  persistNutritionDrafts(immediate = false, key?: string): boolean {
    this.cancelNutritionDraftPersistence()
    if (!isCoachRole(this.app.state.session.user?.role)) return true
    if (immediate) return this.commit(key)
    this.#timer = window.setTimeout(() => this.commit(), SAVE_DELAY_MS)
    return true
  }

  /** Returns the storage error to show next to a success message, or null. */
  getStorageError(): string | null {
    const { error } = this.app.state
    return this.storageError && WRITE_ERRORS.includes(error) ? error : this.storageError
  }

  clearUserState(): void {
    this.storageError = null
  }

  cancelNutritionDraftPersistence(): void {
    if (this.#timer !== null) window.clearTimeout(this.#timer)
    this.#timer = null
  }

  /**
   * Saves the drafts now, and shows or removes the storage error. If there are too many drafts, deletes the
   * oldest ones. Renders only in the background, because the user may be typing.
   */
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
      // Doesn't use `setQuietly`, because that would save the drafts again.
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
