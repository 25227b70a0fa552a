/*
 * Turns unknown data into a recipe catalog that holds only known fields, or into null. Control
 * goes down from the catalog to its recipes and their versions, and each level passes on the ids
 * that the level below must repeat. A null from any level travels back up and discards the whole
 * catalog. A version is copied only after its fields, its lifecycle and the draft rules have been
 * checked.
 */
import type {
  NutritionRecipe,
  NutritionRecipeCatalog,
  NutritionRecipeVersion,
} from '../../../types/nutrition-recipe'
import { isOneOf, isRecord } from '../../guards'
import { NUTRITION_RECIPE_CALCULATION_VERSION } from '../nutrients'
import {
  isIsoStorageTimestamp,
  isLocalAmount,
  isLocalNutritionIdentifier,
  isNullableIsoStorageTimestamp,
  isNullableLocalText,
  isNullableNutritionIdentifier,
  isNutritionRecipeCreatorRole,
  isNutritionRecipeRetirementRole,
  isNutritionRecipeVerificationRole,
} from '../type-guards'
import { validateNutritionRecipeDraft } from './recipe-rules'

/**
 * Checks the recipe catalog of a canteen from the server or from local storage. Returns null if anything in
 * it is invalid, because an incomplete list of allergens is worse than no catalog.
 */
export function normalizeNutritionRecipeCatalog(
  value: unknown,
  expectedCanteenId: string,
): NutritionRecipeCatalog | null {
  if (!isRecord(value) || value.canteenId !== expectedCanteenId) return null
  const { capabilities, recipes: received } = value
  if (!isCapabilities(capabilities) || !Array.isArray(received)) return null
  const recipes = normalizeAll(received, recipe => normalizeNutritionRecipe(recipe, expectedCanteenId))
  // An empty array is truthy, so a catalog without recipes passes here, and only the null of an
  // invalid recipe is caught.
  if (!recipes || !areDistinct(recipes.map(({ id }) => id))) return null
  const { canCreateDraft, canVerify, canRetire } = capabilities
  return {
    canteenId: expectedCanteenId,
    recipes,
    capabilities: { canCreateDraft, canVerify, canRetire },
  }
}

/**
 * Unlike a catalog, which may be empty, a recipe needs at least one version. Its own id is checked
 * first, because each version is then compared with it.
 */
export function normalizeNutritionRecipe(value: unknown, expectedCanteenId: string): NutritionRecipe | null {
  if (!isRecord(value) || value.canteenId !== expectedCanteenId) return null
  const { createdAt, id, versions: received } = value
  if (!isLocalNutritionIdentifier(id) || !isIsoStorageTimestamp(createdAt)) return null
  if (!Array.isArray(received) || received.length === 0) return null
  const versions = normalizeAll(received, version =>
    normalizeNutritionRecipeVersion(version, id, expectedCanteenId),
  )
  if (!versions || !areDistinct(versions.map(version => version.id))) return null
  // Ids and numbers are checked separately: versions "a" and "b" have distinct ids, but are
  // refused if both carry the number 1.
  if (!areDistinct(versions.map(({ version }) => version))) return null
  return { id, canteenId: expectedCanteenId, versions, createdAt }
}

/**
 * Also ties the version to its parents: a valid version of another recipe or canteen gives null.
 */
export function normalizeNutritionRecipeVersion(
  value: unknown,
  expectedRecipeId: string,
  expectedCanteenId: string,
): NutritionRecipeVersion | null {
  if (!isVersion(value) || value.recipeId !== expectedRecipeId || value.canteenId !== expectedCanteenId)
    return null
  // Names each field, so unknown fields of the input are dropped and a new field of the type is
  // lost until it is added here. Nested data is copied, so that later changes to the result don't
  // reach the received object.
  return {
    id: value.id,
    recipeId: value.recipeId,
    canteenId: value.canteenId,
    version: value.version,
    status: value.status,
    calculationVersion: value.calculationVersion,
    name: value.name,
    yieldGrams: value.yieldGrams,
    ingredients: structuredClone(value.ingredients),
    allergens: [...value.allergens],
    allergensConfirmed: value.allergensConfirmed,
    nutrientsPer100g: { ...value.nutrientsPer100g },
    provenance: structuredClone(value.provenance),
    createdByUserId: value.createdByUserId,
    createdByRole: value.createdByRole,
    createdAt: value.createdAt,
    verifiedByUserId: value.verifiedByUserId,
    verifiedByActorId: value.verifiedByActorId,
    verifiedByRole: value.verifiedByRole,
    verifiedAt: value.verifiedAt,
    retiredByUserId: value.retiredByUserId,
    retiredByActorId: value.retiredByActorId,
    retiredByRole: value.retiredByRole,
    retiredAt: value.retiredAt,
  }
}

/**
 * True if the data about verification and retirement match the status of the recipe version. A version that a
 * coach has verified can't be retired by the canteen.
 */
export function isNutritionRecipeLifecycleConsistent(version: Record<string, unknown>): boolean {
  // The user ids take no part in this check: the time, the actor id and the role decide. Their
  // format isn't checked here either, only that they are strings or null; `isVersion` tests the
  // format before it calls this.
  const { retiredAt, retiredByActorId, retiredByRole, verifiedAt, verifiedByActorId, verifiedByRole } =
    version
  // Both flags can be false: with a time but no role, the version is neither verified nor
  // unverified, and no status accepts it. The same happens if a field is undefined instead of
  // null.
  const isUnverified = isAbsent(verifiedAt, verifiedByActorId, verifiedByRole)
  const isVerified = isPresent(verifiedAt, verifiedByActorId, verifiedByRole, ['coach', 'admin'])
  if (version.status === 'retired') {
    // A draft can be retired without ever being verified, and only then may the canteen do it.
    // With `retiredByRole` "canteen", a version whose verification fields are null passes, and one
    // verified by a coach or an admin fails.
    const mayRetire = isVerified ? ['coach', 'admin'] : ['coach', 'admin', 'canteen']
    return (isVerified || isUnverified) && isPresent(retiredAt, retiredByActorId, retiredByRole, mayRetire)
  }
  // Any trace of a retirement contradicts the other statuses. A status that is neither "verified"
  // nor "draft" ends up false as well.
  if (!isAbsent(retiredAt, retiredByActorId, retiredByRole)) return false
  return version.status === 'verified' ? isVerified : version.status === 'draft' && isUnverified
}

function isVersion(value: unknown): value is NutritionRecipeVersion {
  return (
    isRecord(value) &&
    isLocalNutritionIdentifier(value.id) &&
    isLocalAmount(value.version, 1, 1_000_000) &&
    Number.isInteger(value.version) &&
    value.calculationVersion === NUTRITION_RECIPE_CALCULATION_VERSION &&
    isNullableNutritionIdentifier(value.createdByUserId) &&
    isNutritionRecipeCreatorRole(value.createdByRole) &&
    isIsoStorageTimestamp(value.createdAt) &&
    isNullableNutritionIdentifier(value.verifiedByUserId) &&
    isNullableLocalText(value.verifiedByActorId, 160) &&
    isNutritionRecipeVerificationRole(value.verifiedByRole) &&
    isNullableIsoStorageTimestamp(value.verifiedAt) &&
    isNullableNutritionIdentifier(value.retiredByUserId) &&
    isNullableLocalText(value.retiredByActorId, 160) &&
    isNutritionRecipeRetirementRole(value.retiredByRole) &&
    isNullableIsoStorageTimestamp(value.retiredAt) &&
    isNutritionRecipeLifecycleConsistent(value) &&
    validateNutritionRecipeDraft(value).length === 0
  )
}

function isCapabilities(value: unknown): value is NutritionRecipeCatalog['capabilities'] {
  return (
    isRecord(value) &&
    [value.canCreateDraft, value.canVerify, value.canRetire].every(hint => typeof hint === 'boolean')
  )
}

function isPresent(at: unknown, actorId: unknown, role: unknown, roles: readonly string[]): boolean {
  return typeof at === 'string' && typeof actorId === 'string' && isOneOf(roles, role)
}

function isAbsent(...marks: unknown[]): boolean {
  return marks.every(mark => mark === null)
}

/** Applies `normalize` to all values. Returns null if one of them is invalid. */
export function normalizeAll<Item>(
  values: readonly unknown[],
  normalize: (value: unknown) => Item | null,
): Item[] | null {
  // Null is reserved for "invalid", so `normalize` can't use it for a valid item. The loop stops
  // at the first null; an empty input gives an empty array.
  const items: Item[] = []
  for (const value of values) {
    const item = normalize(value)
    if (item === null) return null
    items.push(item)
  }
  return items
}

/**
 * Compares like a `Set`: 1 and "1" are different, objects count by identity, and an empty list is
 * distinct.
 */
export function areDistinct(values: readonly unknown[]): boolean {
  return new Set(values).size === values.length
}
