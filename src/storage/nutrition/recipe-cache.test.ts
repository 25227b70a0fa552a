/*
 * Checks that recipe catalogs survive a round trip through the cache and that damaged ones are
 * rejected. Each test gets a fresh fake `localStorage`, so no entry leaks from one test into the
 * next. The storage tests save, load and clear entries, while the validation tests go through
 * `isAccepted` and store nothing. Catalogs are built from valid fixtures, and a test then changes
 * the one thing it is about.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { WebStorage } from '../../../tests/app/web-storage'
import { createRecipeCatalog, createRecipeVersion } from '../../../tests/recipes'
import type { NutritionRecipeCatalog, NutritionRecipeVersion } from '../../types/nutrition-recipe'
import {
  clearNutritionRecipeCatalogCache,
  loadNutritionRecipeCatalogCache,
  normalizeNutritionRecipeCatalogForMemory,
  saveNutritionRecipeCatalogCache,
} from './recipe-cache'

const SAVED_AT = '2026-03-11T08:00:00.000Z'

let storage: WebStorage
beforeEach(() => {
  storage = new WebStorage()
  vi.stubGlobal('localStorage', storage)
})
afterEach(() => vi.unstubAllGlobals())

/**
 * Uses the check for memory, which skips the size limits, so a rejection here is about the content
 * of the catalog.
 */
const isAccepted = (catalog: unknown): boolean =>
  normalizeNutritionRecipeCatalogForMemory(catalog, 'coach') !== null

it('stores the catalogs of each user and canteen separately', () => {
  const catalog = createRecipeCatalog(createRecipeVersion())
  // The second id contains a colon, the separator in the storage keys. It is encoded as
  // `coach%3A1`, so clearing everything under `coach:` must not touch it.
  for (const owner of ['coach', 'coach:1']) {
    expect(saveNutritionRecipeCatalogCache(catalog, owner, SAVED_AT)).toBe(true)
    expect(
      saveNutritionRecipeCatalogCache({ ...createRecipeCatalog(), canteenId: 'b', recipes: [] }, owner),
    ).toBe(true)
  }
  const entry = { ownerUserId: 'coach', savedAt: SAVED_AT, catalog }
  expect(loadNutritionRecipeCatalogCache('coach', 'kitchen')).toEqual(entry)
  expect(loadNutritionRecipeCatalogCache('other', 'kitchen')).toBeNull()
  clearNutritionRecipeCatalogCache('coach', 'b')
  // Two owners with two canteens each make four entries. Clearing one canteen leaves three, and
  // clearing the rest of `coach` leaves the two of `coach:1`.
  expect(storage.length).toBe(3)
  clearNutritionRecipeCatalogCache('coach')
  expect(loadNutritionRecipeCatalogCache('coach', 'kitchen')).toBeNull()
  expect(storage.length).toBe(2)
})

it('does not store a catalog with more than 1000 recipes, or if the storage is full', () => {
  const [recipe] = createRecipeCatalog(createRecipeVersion()).recipes
  const recipes = Array.from({ length: 1001 }, (_, index) => {
    const id = `recipe-${index}`
    return { ...recipe, id, versions: [createRecipeVersion({ recipeId: id })] }
  })
  // One recipe above the limit of 1000. Ids are unique and match their versions, so the catalog is
  // accepted for memory and its size alone prevents storing.
  const large = { ...createRecipeCatalog(), recipes }
  expect([isAccepted(large), saveNutritionRecipeCatalogCache(large, 'coach')]).toEqual([true, false])
  storage.isFull = true
  expect(saveNutritionRecipeCatalogCache(createRecipeCatalog(createRecipeVersion()), 'coach')).toBe(false)
})

/**
 * The fixture is a verified version, so a row without these nulls keeps its verifier.
 */
const UNVERIFIED = { verifiedAt: null, verifiedByActorId: null, verifiedByRole: null }
const retiredBy = (retiredByRole: 'coach' | 'canteen') =>
  ({ status: 'retired', retiredAt: SAVED_AT, retiredByActorId: 'someone', retiredByRole }) as const

// Each object in a row overrides the fixture for one version, so `[{}, { id: 'other' }]` is two
// versions that share a version number but not an id.
it.each<[string, boolean, Partial<NutritionRecipeVersion>[]]>([
  ['a verified version', true, [{}]],
  ['a draft', true, [{ ...UNVERIFIED, status: 'draft' }]],
  ['a draft with a verifier', false, [{ status: 'draft' }]],
  ['a verified version without a verifier', false, [{ verifiedByActorId: null }]],
  ['a draft retired by the canteen', true, [{ ...UNVERIFIED, ...retiredBy('canteen') }]],
  ['a verified version retired by the canteen', false, [retiredBy('canteen')]],
  ['a verified version retired by a coach', true, [retiredBy('coach')]],
  ['a retired version without the user who retired it', false, [{ status: 'retired' }]],
  ['two versions with the same number', false, [{}, { id: 'other' }]],
  ['two versions with the same id', false, [{}, { version: 3 }]],
  ['a verified version without allergens', true, [{ allergens: [] }]],
  ['no versions', false, []],
])('accepts a catalog with %s: %s', (_name, isValid, versions) => {
  expect(isAccepted(createRecipeCatalog(...versions.map(createRecipeVersion)))).toBe(isValid)
})

it('rejects a catalog if any field has a wrong type', () => {
  const create = (): NutritionRecipeCatalog => createRecipeCatalog(createRecipeVersion())
  const accepted: string[] = []
  // `read` picks the object whose fields are damaged one at a time. If it finds nothing, no field
  // is tested, so the fixture must keep at least one recipe, version and ingredient.
  const damage = (read: (catalog: NutritionRecipeCatalog) => object | undefined): void => {
    for (const name of Object.keys(read(create()) ?? {})) {
      for (const wrong of [undefined, true, -1, {}, [null]]) {
        // A new catalog for every attempt, because `Object.assign` below changes it in place.
        const catalog = create()
        const record = read(catalog) ?? {}
        // `true` is a valid value for a boolean field, so this pair proves nothing.
        if (typeof Reflect.get(record, name) === typeof wrong && typeof wrong === 'boolean') continue
        Object.assign(record, { [name]: wrong })
        if (isAccepted(catalog)) accepted.push(`${name}: ${JSON.stringify(wrong)}`)
      }
    }
  }
  damage(catalog => catalog)
  damage(catalog => catalog.capabilities)
  damage(catalog => catalog.recipes[0])
  damage(catalog => catalog.recipes[0]?.versions[0])
  damage(catalog => catalog.recipes[0]?.versions[0]?.ingredients[0])
  damage(catalog => catalog.recipes[0]?.versions[0]?.provenance)
  damage(catalog => catalog.recipes[0]?.versions[0]?.provenance.evidenceScope)
  damage(catalog => catalog.recipes[0]?.versions[0]?.nutrientsPer100g)
  // Failures are collected instead of asserted in the loop, so one run lists every field and value
  // that slipped through.
  expect(accepted).toEqual([])
  expect(isAccepted(null)).toBe(false)
})
