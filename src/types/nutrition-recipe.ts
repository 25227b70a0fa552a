import type { NutritionNutrientKey } from './nutrition'

export type NutritionRecipeStatus = 'draft' | 'verified' | 'retired'

export type NutritionRecipeSourceType =
  'canteen_recipe' | 'manufacturer_label' | 'laboratory' | 'reference_database' | 'manual'

/** A value is null if it is not known. */
export type NutritionRecipeNutrients = Record<NutritionNutrientKey, number | null>

export interface NutritionRecipeIngredient {
  id: string
  name: string
  amountGrams: number
  allergens: string[]
}

export interface NutritionRecipeProvenance {
  sourceType: NutritionRecipeSourceType
  sourceName: string
  sourceReference: string | null
  checkedAt: string
  /** The parts of the recipe that the source proves. */
  evidenceScope: { ingredients: boolean; allergens: boolean; nutrientKeys: NutritionNutrientKey[] }
}

/** The content of a recipe version. It never changes. */
export interface NutritionRecipeContent {
  name: string
  yieldGrams: number
  ingredients: NutritionRecipeIngredient[]
  allergens: string[]
  nutrientsPer100g: NutritionRecipeNutrients
  provenance: NutritionRecipeProvenance
}

/** The content that is sent to create a recipe or its next version. */
export interface NutritionRecipeDraft extends NutritionRecipeContent {
  allergensConfirmed: boolean
}

export interface NutritionRecipeVersion extends NutritionRecipeContent {
  id: string
  recipeId: string
  canteenId: string
  version: number
  status: NutritionRecipeStatus
  calculationVersion: string
  allergensConfirmed: boolean
  createdByUserId: string | null
  createdByRole: 'coach' | 'canteen' | 'admin'
  createdAt: string
  verifiedByUserId: string | null
  verifiedByActorId: string | null
  verifiedByRole: 'coach' | 'admin' | null
  verifiedAt: string | null
  retiredByUserId: string | null
  retiredByActorId: string | null
  retiredByRole: 'coach' | 'admin' | 'canteen' | null
  retiredAt: string | null
}

export interface NutritionRecipe {
  id: string
  canteenId: string
  versions: NutritionRecipeVersion[]
  createdAt: string
}

/** The recipes of one canteen. */
export interface NutritionRecipeCatalog {
  canteenId: string
  recipes: NutritionRecipe[]
  /** What the signed-in user may do. The server checks it again for every write. */
  capabilities: { canCreateDraft: boolean; canVerify: boolean; canRetire: boolean }
}

export interface NutritionRecipePortion {
  portionGrams: number
  calculationVersion: string
  nutrients: NutritionRecipeNutrients
  completeness: 'complete' | 'incomplete'
  missingNutrients: NutritionNutrientKey[]
  missingRequiredNutrients: NutritionNutrientKey[]
}

/** A verified recipe version with the nutrients of one portion, as calculated by the server. */
export interface NutritionRecipeSelectionSnapshot extends NutritionRecipeContent {
  recipeId: string
  recipeVersionId: string
  recipeVersion: number
  statusAtSelection: 'verified'
  verifiedAt: string
  verifiedByActorId: string
  verifiedByRole: 'coach' | 'admin'
  calculationVersion: string
  portion: NutritionRecipePortion
}

/** The input of the recipe editor. Numbers and the date stay as typed. */
export interface NutritionRecipeEditor {
  /** The canteen to which the recipe belongs. The editor is hidden while another canteen is selected. */
  canteenId: string
  mode: 'create' | 'revise'
  recipeId: string | null
  /** The newest version when the editor was opened, or 0 for a new recipe. */
  expectedVersion: number
  name: string
  yieldGrams: string
  /** Separated by commas. */
  allergens: string
  allergensConfirmed: boolean
  ingredients: NutritionRecipeIngredientEditor[]
  /** An empty text means that the value is not known. */
  nutrientsPer100g: Record<NutritionNutrientKey, string>
  sourceName: string
  sourceReference: string
  sourceType: NutritionRecipeSourceType
  /** The value of an `<input type="datetime-local">`. */
  checkedAt: string
  evidenceIngredients: boolean
  evidenceAllergens: boolean
  evidenceNutrientKeys: NutritionNutrientKey[]
}

export interface NutritionRecipeIngredientEditor {
  allergens: string
  amountGrams: string
  id: string
  name: string
}

/** The nutrients of one portion, which the server calculates while the user enters its weight. */
export interface NutritionRecipePortionPreview {
  error: string | null
  isLoading: boolean
  /** As typed. */
  portionGrams: string
  recipeId: string
  recipeVersionId: string
  selection: NutritionRecipeSelectionSnapshot | null
}
