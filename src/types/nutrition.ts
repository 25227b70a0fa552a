export const MOBILE_NUTRITION_MAX_MEALS = 12
export const MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL = 30
export const MOBILE_NUTRITION_MAX_ALLERGENS_PER_ITEM = 30
export const MOBILE_NUTRITION_MAX_ALLERGEN_LENGTH = 100
export const MOBILE_NUTRITION_MAX_IDENTIFIER_LENGTH = 100
export const MOBILE_NUTRITION_IDENTIFIER_PATTERN = /^[A-Za-z0-9][A-Za-z0-9._:-]{0,99}$/
export const MOBILE_NUTRITION_MAX_ITEM_NAME_LENGTH = 160
export const MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH = 100
export const MOBILE_NUTRITION_MAX_RECIPE_REFERENCE_LENGTH = 240
export const MOBILE_NUTRITION_MAX_RECIPE_VERSION_LENGTH = 80
export const MOBILE_NUTRITION_MAX_RESTRICTION_NOTES = 30
export const MOBILE_NUTRITION_MAX_TEXT_LENGTH = 500
/** The maximum lengths of text fields in which a whole list is typed, including the separators. */
export const MOBILE_NUTRITION_MAX_ALLERGEN_INPUT_LENGTH =
  MOBILE_NUTRITION_MAX_ALLERGENS_PER_ITEM * (MOBILE_NUTRITION_MAX_ALLERGEN_LENGTH + 3)
export const MOBILE_NUTRITION_MAX_RESTRICTION_NOTES_INPUT_LENGTH =
  MOBILE_NUTRITION_MAX_RESTRICTION_NOTES * (MOBILE_NUTRITION_MAX_TEXT_LENGTH + 3)
export const MOBILE_NUTRITION_SAFETY_MAX_VISITED_NODES = 20_000

export interface NutritionCanteen {
  id: string
  name: string
  timeZone?: string
}

export type NutritionMealKind =
  'breakfast' | 'morning_snack' | 'lunch' | 'afternoon_snack' | 'dinner' | 'evening_snack' | 'custom'

export interface NutritionMenuItem {
  id: string
  name: string
  portionGrams: number
  allergens: string[]
  allergensConfirmed: boolean
  recipeConfirmed: boolean
  recipeReference: string
  recipeVersion: string
  note: string | null
  catalogRecipeVersionId?: string
}

export interface NutritionMeal {
  id: string
  kind: NutritionMealKind
  label: string
  serviceTime: string
  note: string | null
  items: NutritionMenuItem[]
}

export interface NutritionOrderVersion {
  id: string
  version: number
  /** "draft", "sent", "accepted" or "superseded". Any other value is shown as cancelled. */
  status: string
  confirmations: {
    restrictionsConfirmed: boolean
    recipesConfirmed: boolean
    allergensConfirmed: boolean
    confirmedByCoachUserId: string | null
    confirmedAt: string | null
  }
  menu: { meals: NutritionMeal[] }
  kitchenRestrictionCodes: string[]
  restrictionNotes: string[]
}

export interface NutritionOrder {
  id: string
  athleteId: string
  canteenId: string
  serviceDate: string
  currentVersion: number
  publishedVersion: number | null
  versions: NutritionOrderVersion[]
}

export type NutritionIntakeStatus = 'full' | 'partial' | 'none'

export interface NutritionMealProgress {
  mealId: string
  issueStatus: string
  intakeStatus: NutritionIntakeStatus | null
}

export interface NutritionCoachOrderProjection {
  order: NutritionOrder
  progress: NutritionMealProgress[]
  publishedProgress: NutritionMealProgress[]
}

export interface NutritionCanteenOrderView {
  orderId: string
  versionId: string
  version: number
  status: string
  canteenId: string
  serviceDate: string
  isPublished: boolean
  pendingUpdateVersion: number | null
  /** Shown to the canteen instead of the athlete's name. */
  athleteServiceCode: string
  kitchenRestrictionCodes: string[]
  meals: (NutritionMeal & { progress: Pick<NutritionMealProgress, 'issueStatus'> })[]
}

export interface NutritionAthleteOrderView {
  orderId: string
  versionId: string
  version: number
  serviceDate: string
  status: string
  meals: (NutritionMeal & { progress: Pick<NutritionMealProgress, 'issueStatus' | 'intakeStatus'> })[]
}

export interface NutritionDailyTargetValues {
  energyKcal: number
  proteinG: number
  carbohydrateG: number
  fatG: number
  fiberG: number | null
  sodiumMg: number | null
}

export type NutritionNutrientKey = keyof NutritionDailyTargetValues

export interface NutritionReferenceBodyMass {
  valueKg: number
  observedDate: string
  source: string
}

export interface NutritionDailyTargetVersion {
  id: string
  version: number
  status: string
  dayContext: string
  values: NutritionDailyTargetValues
  referenceBodyMass: NutritionReferenceBodyMass | null
  privateCoachNote: string | null
}

/** A coach's input for daily targets. The fields are sent in the order given here. */
export interface NutritionDailyTargetInput
  extends Pick<
    NutritionDailyTargetVersion,
    'dayContext' | 'privateCoachNote' | 'referenceBodyMass' | 'values'
  > {
  athleteId: string
  targetDate: string
}

export interface NutritionDailyTarget {
  id: string
  targetDate: string
  currentVersion: number
  publishedVersion: number | null
  versions: NutritionDailyTargetVersion[]
}

export interface NutritionAggregate {
  sourceCount: number
  completeness: string
  nutrients: Partial<
    Record<
      NutritionNutrientKey,
      { exactValue: number | null; knownSubtotal: number; unknownSourceCount: number }
    >
  >
}

export interface NutritionDailyComparison {
  target: NutritionDailyTargetValues
  planned: NutritionAggregate
  actual: NutritionAggregate
}

export interface NutritionDailyTargetProjection {
  athleteId: string
  target: NutritionDailyTarget | null
  publishedVersion: NutritionDailyTargetVersion | null
  capabilities: { canCreate: boolean; canRevise: boolean; canPublish: boolean; canCancel: boolean }
  comparison: NutritionDailyComparison | null
}

export interface NutritionAthleteDailyTarget {
  versionId: string
  targetDate: string
  dayContext: string
  version: number
  values: NutritionDailyTargetValues
  comparison: NutritionDailyComparison | null
}

interface NutritionDayCommon {
  date: string
  facilities: NutritionCanteen[]
  /** The complete number of orders. Set only if the copy in local storage contains fewer. */
  orderCount?: number
  /** When this day was loaded. Set only if the rest of the snapshot is newer. */
  savedAt?: string | null
}

export interface NutritionCoachDay extends NutritionDayCommon {
  role: 'coach' | 'admin'
  orders: NutritionCoachOrderProjection[]
  dailyTargets: NutritionDailyTargetProjection[]
}

export interface NutritionCanteenDay extends NutritionDayCommon {
  role: 'canteen'
  orders: NutritionCanteenOrderView[]
}

export interface NutritionAthleteDay extends NutritionDayCommon {
  role: 'athlete'
  orders: NutritionAthleteOrderView[]
  dailyTarget: NutritionAthleteDailyTarget | null
}

/** The nutrition data of one day, as far as the signed-in user's role may see it. */
export type NutritionDay = NutritionCoachDay | NutritionCanteenDay | NutritionAthleteDay

/**
 * Identifies a write whose outcome is not known yet. If the same content is sent again, the request must use
 * the same idempotency key.
 */
export interface NutritionMutationIntent {
  fingerprint: string
  idempotencyKey: string
}

/**
 * The invitation of a canteen employee. The coach can read the code only right after creating it, because it
 * is not stored.
 */
export interface NutritionInvitationReceipt {
  invitation: { email: string; expiresAt: string }
  invitationToken: string
}
