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

const MOMENT = '2026-03-11T08:00:00.000Z'

let storage: WebStorage
beforeEach(() => {
  storage = new WebStorage()
  vi.stubGlobal('localStorage', storage)
})
afterEach(() => vi.unstubAllGlobals())

const isAdmitted = (catalog: unknown): boolean =>
  normalizeNutritionRecipeCatalogForMemory(catalog, 'coach') !== null

it('keeps a copy for each user and canteen until it is cleared', () => {
  const catalog = createRecipeCatalog(createRecipeVersion())
  for (const owner of ['coach', 'coach:1']) {
    expect(saveNutritionRecipeCatalogCache(catalog, owner, MOMENT)).toBe(true)
    expect(
      saveNutritionRecipeCatalogCache({ ...createRecipeCatalog(), canteenId: 'b', recipes: [] }, owner),
    ).toBe(true)
  }
  const entry = { ownerUserId: 'coach', savedAt: MOMENT, catalog }
  expect(loadNutritionRecipeCatalogCache('coach', 'kitchen')).toEqual(entry)
  expect(loadNutritionRecipeCatalogCache('other', 'kitchen')).toBeNull()
  clearNutritionRecipeCatalogCache('coach', 'b')
  expect(storage.length).toBe(3)
  clearNutritionRecipeCatalogCache('coach')
  expect(loadNutritionRecipeCatalogCache('coach', 'kitchen')).toBeNull()
  expect(storage.length).toBe(2)
})

it('a catalog too large for the phone, or a full phone, leaves it in memory alone', () => {
  const [recipe] = createRecipeCatalog(createRecipeVersion()).recipes
  const recipes = Array.from({ length: 1001 }, (_, index) => {
    const id = `recipe-${index}`
    return { ...recipe, id, versions: [createRecipeVersion({ recipeId: id })] }
  })
  const large = { ...createRecipeCatalog(), recipes }
  expect([isAdmitted(large), saveNutritionRecipeCatalogCache(large, 'coach')]).toEqual([true, false])
  storage.isFull = true
  expect(saveNutritionRecipeCatalogCache(createRecipeCatalog(createRecipeVersion()), 'coach')).toBe(false)
})

const UNVERIFIED = { verifiedAt: null, verifiedByActorId: null, verifiedByRole: null }
const retiredBy = (retiredByRole: 'coach' | 'canteen') =>
  ({ status: 'retired', retiredAt: MOMENT, retiredByActorId: 'someone', retiredByRole }) as const

it.each<[string, boolean, Partial<NutritionRecipeVersion>[]]>([
  ['a verified version', true, [{}]],
  ['a draft', true, [{ ...UNVERIFIED, status: 'draft' }]],
  ['a draft that somebody has verified', false, [{ status: 'draft' }]],
  ['one verified by nobody', false, [{ verifiedByActorId: null }]],
  ['a draft retired by the kitchen', true, [{ ...UNVERIFIED, ...retiredBy('canteen') }]],
  ['a verified one retired by the kitchen', false, [retiredBy('canteen')]],
  ['a verified one retired by a coach', true, [retiredBy('coach')]],
  ['one retired by nobody', false, [{ status: 'retired' }]],
  ['two versions of one number', false, [{}, { id: 'other' }]],
  ['two versions of one id', false, [{}, { version: 3 }]],
  ['one that was verified under older rules', true, [{ allergens: [] }]],
  ['no versions', false, []],
])('%s lets the catalog in: %s', (_name, isSound, versions) => {
  expect(isAdmitted(createRecipeCatalog(...versions.map(createRecipeVersion)))).toBe(isSound)
})

it('one value of another kind turns the whole catalog away', () => {
  const create = (): NutritionRecipeCatalog => createRecipeCatalog(createRecipeVersion())
  const admitted: string[] = []
  const damage = (read: (catalog: NutritionRecipeCatalog) => object | undefined): void => {
    for (const name of Object.keys(read(create()) ?? {})) {
      for (const wrong of [undefined, true, -1, {}, [null]]) {
        const catalog = create()
        const holder = read(catalog) ?? {}
        if (typeof Reflect.get(holder, name) === typeof wrong && typeof wrong === 'boolean') continue
        Object.assign(holder, { [name]: wrong })
        if (isAdmitted(catalog)) admitted.push(`${name}: ${JSON.stringify(wrong)}`)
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
  expect(admitted).toEqual([])
  expect(isAdmitted(null)).toBe(false)
})
