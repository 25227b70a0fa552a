import type { NutritionMealKind } from './nutrition'
import type { NutritionRecipeSelectionSnapshot } from './nutrition-recipe'

/**
 * Two drafts are compared, and an unchanged save recognised, by their JSON text: whoever makes one of these records
 * writes its fields in the order given here.
 */

/** A menu that a coach is writing, for one athlete, day and canteen. Texts stay as typed until they are sent. */
export interface NutritionCoachDraft {
  allergensConfirmed: boolean
  athleteId: string
  /** The order's version that the draft was started from; 0 without an order. */
  baseVersion: number
  canteenId: string
  /** The newer version that the draft ran into, once the server has confirmed it. */
  conflictServerVersion: number | null
  /** Somebody else has changed the order since: nothing is sent until the coach has compared the two. */
  hasVersionConflict: boolean
  key: string
  /** Codes that this version does not know stay as they came: they lock the draft. */
  kitchenRestrictionCodes: string[]
  meals: NutritionCoachDraftMeal[]
  /** What the last attempt to save sent, and its idempotency key: a repeat of the same goes out under it again. */
  pendingMutationFingerprint: string | null
  pendingMutationId: string | null
  recipesConfirmed: boolean
  /** One a line; the kitchen does not see them. */
  restrictionNotes: string
  restrictionsConfirmed: boolean
  serviceDate: string
  sourceOrderId: string | null
  /**
   * What was taken over from the athlete's other menus, each restriction once. The next version of an order has its
   * own restrictions and none of these.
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
  /** For the athlete; the kitchen does not see it. */
  note: string
  portionGrams: string
  recipeConfirmed: boolean
  recipeReference: string
  recipeVersion: string
}
