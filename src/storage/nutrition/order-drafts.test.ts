import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { WebStorage } from '../../../tests/app/web-storage'
import { createDefaultNutritionCoachDraft } from '../../lib/nutrition/order/order-draft'
import type { NutritionCoachDraft, NutritionCoachDraftItem } from '../../types/nutrition-draft'
import { loadNutritionCoachDrafts, saveNutritionCoachDrafts } from './order-drafts'

const KEY = 'kaldrin.mobile.nutritionCoachDrafts.v1.coach%201'

let storage: WebStorage
beforeEach(() => {
  storage = new WebStorage()
  vi.stubGlobal('localStorage', storage)
  vi.useFakeTimers({ now: new Date('2026-03-11T08:00:00Z'), toFake: ['Date'] })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

type Drafts = Record<string, NutritionCoachDraft>
const load = () => loadNutritionCoachDrafts('coach 1')

/** A minute later, so that every change has a time of its own. */
function save(drafts: Drafts) {
  vi.advanceTimersByTime(60_000)
  return saveNutritionCoachDrafts(drafts, 'coach 1')
}

function createDrafts(...keys: string[]): Drafts {
  const create = (key: string) => createDefaultNutritionCoachDraft(key, 'anna', 'kitchen', '2026-03-11')
  return Object.fromEntries(keys.map(key => [key, create(key)]))
}

function withDish(drafts: Drafts, key: string, dish: Partial<NutritionCoachDraftItem>): Drafts {
  const draft = structuredClone(drafts[key])
  Object.assign(draft?.meals[0]?.items[0] ?? {}, dish)
  return draft ? { ...drafts, [key]: draft } : drafts
}

it('keeps the menus of each coach until none is left', () => {
  const drafts = createDrafts('constructor', 'b')
  expect(save(drafts)).toEqual({ ok: true, storedCount: 2 })
  expect(load()).toEqual(drafts)
  expect(loadNutritionCoachDrafts('coach 2')).toEqual({})
  expect(save({})).toEqual({ ok: true, storedCount: 0 })
  expect(storage.length).toBe(0)
  expect(saveNutritionCoachDrafts(drafts, null)).toMatchObject({ ok: false, reason: 'missing_owner' })
})

it('a wrong portion and a cleared time cost nothing else, and never bring a former figure back', () => {
  const sound = withDish(createDrafts('a', 'b'), 'a', { name: 'Рис', portionGrams: '200' })
  save(sound)
  const typed = withDish(withDish(sound, 'a', { name: 'Плов', portionGrams: '150 г' }), 'b', { name: 'Чай' })
  const [breakfast] = typed.a?.meals ?? []
  if (breakfast) breakfast.serviceTime = ''
  expect(save(typed)).toEqual({ ok: false, reason: 'invalid_draft', faultyKeys: ['a'], storedCount: 2 })
  expect(load()).toEqual(withDish(typed, 'a', { portionGrams: '' }))
})

it('a menu that names a restriction nobody knows keeps its last sound copy', () => {
  const sound = createDrafts('a')
  save(sound)
  const typed = { a: { ...sound.a, kitchenRestrictionCodes: ['unknown'] } as NutritionCoachDraft }
  expect(save(typed)).toMatchObject({ ok: false, faultyKeys: ['a'] })
  expect(load()).toEqual(sound)
})

it.each([
  ['', true],
  ['150,5', true],
  ['5000', true],
  ['0.5', false],
  ['5000.5', false],
  [`1${'.'.padEnd(32, '0')}`, false],
])('grams "%s" are kept: %s', (portionGrams, isKept) => {
  expect(save(withDish(createDrafts('a'), 'a', { portionGrams })).ok).toBe(isKept)
})

it('the forty-first menu takes the place of the one left alone for longest', () => {
  const keys = Array.from({ length: 40 }, (_, index) => `draft-${index}`)
  let drafts = createDrafts(...keys)
  save(drafts)
  drafts = withDish(drafts, 'draft-0', { name: 'Рис' })
  save(drafts)
  expect(save({ ...drafts, ...createDrafts('new') })).toEqual({
    ok: true,
    storedCount: 40,
    evictedKeys: ['draft-1'],
  })
  expect(Object.keys(load()).slice(-2)).toEqual(['draft-0', 'new'])
})

it('a full phone says so and keeps what it had', () => {
  save(createDrafts('a'))
  storage.isFull = true
  expect(save(createDrafts('b'))).toEqual({ ok: false, reason: 'storage_unavailable', storedCount: 0 })
  expect(load()).toEqual(createDrafts('a'))
})

it('two pages of one coach keep what the other has typed and bring back nothing that it has finished', () => {
  const before = createDrafts('a', 'b', 'c')
  save(before)
  load()
  const here = withDish(before, 'a', { name: 'Рис' })
  const there = withDish({ ...before, ...createDrafts('d') }, 'b', { name: 'Чай' })
  const record = JSON.parse(storage.getItem(KEY) ?? '')
  delete there.c
  storage.setItem(KEY, JSON.stringify({ ...record, drafts: there }))
  save(here)
  expect(load()).toEqual({ ...there, a: here.a })
  save({})
  expect(load()).toEqual({})
})

it('a damaged value costs at most the menu that it stands in', () => {
  const drafts = withDish(createDrafts('a', 'b'), 'a', { catalogRecipeVersionId: 'recipe-v2' })
  save(drafts)
  const text = storage.getItem(KEY) ?? ''
  const complaints: string[] = []
  const damage = (read: (record: never) => object, path: string): void => {
    for (const name of Object.keys(read(JSON.parse(text) as never))) {
      for (const wrong of [undefined, null, 7, 'text', [], {}]) {
        const record = JSON.parse(text)
        Object.assign(read(record as never), { [name]: wrong })
        storage.setItem(KEY, JSON.stringify(record))
        if (JSON.stringify(load().b) !== JSON.stringify(drafts.b))
          complaints.push(`${path}.${name}: ${wrong}`)
      }
    }
  }
  damage((record: { drafts: { a: object } }) => record.drafts.a, 'draft')
  damage((record: { drafts: Drafts }) => record.drafts.a?.meals[0] ?? {}, 'meal')
  damage((record: { drafts: Drafts }) => record.drafts.a?.meals[0]?.items[0] ?? {}, 'dish')
  damage((record: { updatedAtByKey: object }) => record.updatedAtByKey, 'time')
  expect(complaints).toEqual([])
  storage.setItem(KEY, text.replace('"version":1', '"version":2'))
  expect(load()).toEqual({})
})
