import type { NutritionMealKind } from './nutrition'
import type { NutritionRecipeSelectionSnapshot } from './nutrition-recipe'

/**
 * The app compares drafts by their JSON text. Code that creates one of these records must therefore write its
 * fields in the order given here.
 */

/**
 * A menu that a coach is writing for one athlete, day and canteen. Texts stay as typed until they are sent.
 */
export interface NutritionCoachDraft {
  allergensConfirmed: boolean
  athleteId: string
  /** The version of the order on which the draft is based, or 0 if there is no order yet. */
  baseVersion: number
  canteenId: string
  /** The newer version of the order that conflicts with the draft. Null if it could not be loaded. */
  conflictServerVersion: number | null
  /**
   * True if the last save met a newer version of the order, or if its outcome is unknown. The draft can't be
   * saved until the coach has compared it with the order.
   */
  hasVersionConflict: boolean
  key: string
  /** May contain codes that this app version doesn't know. They lock the draft. */
  kitchenRestrictionCodes: string[]
  meals: NutritionCoachDraftMeal[]
  /**
   * The fingerprint of the content that the last attempt to save has sent, and its idempotency key. If the
   * same content is sent again, the same key is used.
   */
  pendingMutationFingerprint: string | null
  pendingMutationId: string | null
  recipesConfirmed: boolean
  /** One note per line. The canteen doesn't see them. */
  restrictionNotes: string
  restrictionsConfirmed: boolean
  serviceDate: string
  sourceOrderId: string | null
  /**
   * The restrictions that were copied from the athlete's other menus. Each one is copied only one time, so
   * that it stays off if the coach unchecks it. Missing if the draft was created from an order.
   */
  inheritedRestrictionCodes?: string[]
}

export interface NutritionCoachDraftMeal {
  id: string
  items: NutritionCoachDraftItem[]
  kind: NutritionMealKind
  label: string
  note: string
  serviceTime: string
}

export interface NutritionCoachDraftItem {
  /** Separated by commas. */
  allergens: string
  allergensConfirmed: boolean
  catalogRecipeSnapshot?: NutritionRecipeSelectionSnapshot | null
  catalogRecipeVersionId?: string | null
  id: string
  name: string
  /** Shown to the athlete, but not to the canteen. */
  note: string
  portionGrams: string
  recipeConfirmed: boolean
  recipeReference: string
  recipeVersion: string
}
