import type { NutritionNutrientKey } from './nutrition'

export type NutritionRecipeStatus = 'draft' | 'verified' | 'retired'

export type NutritionRecipeSourceType =
  'canteen_recipe' | 'manufacturer_label' | 'laboratory' | 'reference_database' | 'manual'

/** Null where no value is known. */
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
  /** What the source proves. */
  evidenceScope: { ingredients: boolean; allergens: boolean; nutrientKeys: NutritionNutrientKey[] }
}

/** What a recipe says of its dish; it never changes within a version. */
export interface NutritionRecipeContent {
  name: string
  yieldGrams: number
  ingredients: NutritionRecipeIngredient[]
  allergens: string[]
  nutrientsPer100g: NutritionRecipeNutrients
  provenance: NutritionRecipeProvenance
}

/** What is sent to make a recipe or its next version. */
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
  /** What the server would let the signed-in user do; it asks again at every write. */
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

/** The server's record of a verified version at one portion. */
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

/** A recipe as it stands in the editor: numbers and the date stay as typed. */
export interface NutritionRecipeEditor {
  /** The kitchen that it was opened for; it is shown and written there alone. */
  canteenId: string
  mode: 'create' | 'revise'
  recipeId: string | null
  /** The newest version when the editor was opened; 0 for a new recipe. */
  expectedVersion: number
  name: string
  yieldGrams: string
  /** Separated by commas. */
  allergens: string
  allergensConfirmed: boolean
  ingredients: NutritionRecipeIngredientEditor[]
  /** An empty text is an unknown value. */
  nutrientsPer100g: Record<NutritionNutrientKey, string>
  sourceName: string
  sourceReference: string
  sourceType: NutritionRecipeSourceType
  /** As a date-time field writes it. */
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

/** One portion of one version, as the server works it out. */
export interface NutritionRecipePortionPreview {
  error: string | null
  isLoading: boolean
  /** As typed. */
  portionGrams: string
  recipeId: string
  recipeVersionId: string
  selection: NutritionRecipeSelectionSnapshot | null
}
