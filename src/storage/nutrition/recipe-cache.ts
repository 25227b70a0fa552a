import { isRecord } from '../../lib/guards'
import { normalizeNutritionRecipeCatalog } from '../../lib/nutrition/recipes/recipe-type-guards'
import {
  isIsoStorageTimestamp,
  isLocalCacheOwner,
  isLocalNutritionIdentifier,
} from '../../lib/nutrition/type-guards'
import type { NutritionRecipeCatalog } from '../../types/nutrition-recipe'
import { listKeys, readJson, tryToStore, writeJson } from '../json-records'

export const NUTRITION_RECIPE_CATALOG_CACHE_KEY_PREFIX = 'kaldrin.mobile.nutritionRecipeCatalog.v1.'
/** A stored catalog with another version is ignored. */
export const NUTRITION_RECIPE_CATALOG_CACHE_VERSION = 1
/** A larger catalog can be used, but is not stored. */
export const MAX_NUTRITION_RECIPE_CATALOG_RECIPES = 1_000
export const MAX_NUTRITION_RECIPE_VERSIONS_PER_RECIPE = 100

export interface NutritionRecipeCatalogCacheEntry {
  ownerUserId: string
  savedAt: string
  catalog: NutritionRecipeCatalog
}

/** Keys of one user's canteens differ only after the colon, so that all can be deleted together. */
export function getNutritionRecipeCatalogCacheKey(ownerUserId: string, canteenId: string): string {
  const owner = encodeURIComponent(ownerUserId)
  return `${NUTRITION_RECIPE_CATALOG_CACHE_KEY_PREFIX}${owner}:${encodeURIComponent(canteenId)}`
}

/** Returns the stored recipes of a canteen, which can be read without a connection. */
export function loadNutritionRecipeCatalogCache(
  ownerUserId: string,
  canteenId: string,
): NutritionRecipeCatalogCacheEntry | null {
  if (!isLocalCacheOwner(ownerUserId) || !isLocalNutritionIdentifier(canteenId)) return null
  try {
    const record = readJson(getNutritionRecipeCatalogCacheKey(ownerUserId, canteenId), null)
    if (!isRecord(record) || record.version !== NUTRITION_RECIPE_CATALOG_CACHE_VERSION) return null
    return normalizeNutritionRecipeCatalogCacheEntry(record.entry, ownerUserId, canteenId)
  } catch {
    return null
  }
}

/** Returns false if the catalog is invalid or too large, or if the storage is full. */
export function saveNutritionRecipeCatalogCache(
  catalog: unknown,
  ownerUserId: string,
  savedAt = new Date().toISOString(),
): boolean {
  const entry = createEntry(catalog, ownerUserId, savedAt, true)
  if (!entry) return false
  const version = NUTRITION_RECIPE_CATALOG_CACHE_VERSION
  return tryToStore(() =>
    writeJson(getNutritionRecipeCatalogCacheKey(ownerUserId, entry.catalog.canteenId), { entry, version }),
  )
}

/** Validates a catalog without storing it. It may have any size. */
export function normalizeNutritionRecipeCatalogForMemory(
  catalog: unknown,
  ownerUserId: string,
  savedAt = new Date().toISOString(),
): NutritionRecipeCatalogCacheEntry | null {
  return createEntry(catalog, ownerUserId, savedAt, false)
}

/** Deletes the stored recipes of one canteen, or of all canteens if `canteenId` is missing. */
export function clearNutritionRecipeCatalogCache(ownerUserId: string, canteenId?: string): void {
  if (!isLocalCacheOwner(ownerUserId)) return
  tryToStore(() => {
    if (isLocalNutritionIdentifier(canteenId)) {
      localStorage.removeItem(getNutritionRecipeCatalogCacheKey(ownerUserId, canteenId))
      return
    }
    const prefix = getNutritionRecipeCatalogCacheKey(ownerUserId, '')
    for (const key of listKeys(prefix)) localStorage.removeItem(key)
  })
}

export function normalizeNutritionRecipeCatalogCacheEntry(
  value: unknown,
  expectedOwnerUserId: string,
  expectedCanteenId: string,
  enforceCacheLimits = true,
): NutritionRecipeCatalogCacheEntry | null {
  if (!isRecord(value) || value.ownerUserId !== expectedOwnerUserId) return null
  const { savedAt } = value
  if (!isIsoStorageTimestamp(savedAt)) return null
  if (enforceCacheLimits && !isWithinCacheLimits(value.catalog)) return null
  const catalog = normalizeNutritionRecipeCatalog(value.catalog, expectedCanteenId)
  return catalog && { ownerUserId: expectedOwnerUserId, savedAt, catalog }
}

function createEntry(
  catalog: unknown,
  ownerUserId: string,
  savedAt: string,
  enforceCacheLimits: boolean,
): NutritionRecipeCatalogCacheEntry | null {
  if (!isLocalCacheOwner(ownerUserId)) return null
  if (!isRecord(catalog) || !isLocalNutritionIdentifier(catalog.canteenId)) return null
  const value = { catalog, ownerUserId, savedAt }
  return normalizeNutritionRecipeCatalogCacheEntry(value, ownerUserId, catalog.canteenId, enforceCacheLimits)
}

function isWithinCacheLimits(catalog: unknown): boolean {
  if (!isRecord(catalog) || !Array.isArray(catalog.recipes)) return false
  const { recipes } = catalog
  const isShort = ({ versions }: Record<string, unknown>): boolean =>
    Array.isArray(versions) && versions.length <= MAX_NUTRITION_RECIPE_VERSIONS_PER_RECIPE
  return recipes.length <= MAX_NUTRITION_RECIPE_CATALOG_RECIPES && recipes.filter(isRecord).every(isShort)
}
