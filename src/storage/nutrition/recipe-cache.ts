import { isRecord } from '../../lib/guards'
import { normalizeNutritionRecipeCatalog } from '../../lib/nutrition/recipes/recipe-shapes'
import {
  isIsoStorageTimestamp,
  isLocalCacheOwner,
  isLocalNutritionIdentifier,
} from '../../lib/nutrition/shapes'
import type { NutritionRecipeCatalog } from '../../types/nutrition-recipe'
import { listKeys, readJson, tryToStore, writeJson } from '../json-records'
import {
  getNutritionRecipeCatalogCacheKey,
  MAX_NUTRITION_RECIPE_CATALOG_RECIPES,
  MAX_NUTRITION_RECIPE_VERSIONS_PER_RECIPE,
  NUTRITION_RECIPE_CATALOG_CACHE_VERSION,
} from './store-records'

export interface NutritionRecipeCatalogCacheEntry {
  ownerUserId: string
  savedAt: string
  catalog: NutritionRecipeCatalog
}

/** The phone's copy of a canteen's recipes, for reading without a network. */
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

/** False when the catalog is unsound or too large for the phone, or the phone is full. */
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

/** The same checks for a catalog that is only looked at: in memory it may have any size. */
export function normalizeNutritionRecipeCatalogForMemory(
  catalog: unknown,
  ownerUserId: string,
  savedAt = new Date().toISOString(),
): NutritionRecipeCatalogCacheEntry | null {
  return createEntry(catalog, ownerUserId, savedAt, false)
}

/** Of one canteen, or without it everything that this user has read. */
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
