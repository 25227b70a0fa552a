import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { WebStorage } from '../../../tests/app/web-storage'
import { createDefaultNutritionCoachDraft } from '../../lib/nutrition/order/order-draft'
import type { NutritionCoachDraft, NutritionCoachDraftItem } from '../../types/nutrition-draft'
import { loadNutritionCoachDrafts, saveNutritionCoachDrafts } from './order-drafts'

/**
 * The id "coach 1" contains a space, which is encoded in the key. Tests use the key to change the
 * record without going through the store.
 */
const KEY = 'kaldrin.mobile.nutritionCoachDrafts.v1.coach%201'

let storage: WebStorage
beforeEach(() => {
  storage = new WebStorage()
  vi.stubGlobal('localStorage', storage)
  // Replaces only Date. Timers keep running normally.
  vi.useFakeTimers({ now: new Date('2026-03-11T08:00:00Z'), toFake: ['Date'] })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

type Drafts = Record<string, NutritionCoachDraft>
const load = () => loadNutritionCoachDrafts('coach 1')

/** Advances the clock by a minute, so that every change has a different timestamp. */
function save(drafts: Drafts) {
  vi.advanceTimersByTime(60_000)
  return saveNutritionCoachDrafts(drafts, 'coach 1')
}

/**
 * Two calls with the same key give equal drafts. Tests rely on this when they compare stored
 * drafts with newly created ones.
 */
function createDrafts(...keys: string[]): Drafts {
  const create = (key: string) => createDefaultNutritionCoachDraft(key, 'anna', 'kitchen', '2026-03-11')
  return Object.fromEntries(keys.map(key => [key, create(key)]))
}

/**
 * Changes the first dish of the first meal in a copy, so the drafts passed in can still serve as
 * the earlier state. An unknown key returns them unchanged.
 */
function withDish(drafts: Drafts, key: string, dish: Partial<NutritionCoachDraftItem>): Drafts {
  const draft = structuredClone(drafts[key])
  Object.assign(draft?.meals[0]?.items[0] ?? {}, dish)
  return draft ? { ...drafts, [key]: draft } : drafts
}

it('stores the drafts of each coach separately, and deletes the record if no draft is left', () => {
  // The key "constructor" also exists on every ordinary object by inheritance. A lookup that
  // doesn't tell own keys from inherited ones would find a function instead of a draft.
  const drafts = createDrafts('constructor', 'b')
  expect(save(drafts)).toEqual({ ok: true, storedCount: 2 })
  expect(load()).toEqual(drafts)
  expect(loadNutritionCoachDrafts('coach 2')).toEqual({})
  expect(save({})).toEqual({ ok: true, storedCount: 0 })
  expect(storage.length).toBe(0)
  expect(saveNutritionCoachDrafts(drafts, null)).toMatchObject({ ok: false, reason: 'missing_owner' })
})

it('stores an invalid portion and a missing time as empty texts, and keeps all other input', () => {
  const valid = withDish(createDrafts('a', 'b'), 'a', { name: 'Рис', portionGrams: '200' })
  save(valid)
  const edited = withDish(withDish(valid, 'a', { name: 'Плов', portionGrams: '150 г' }), 'b', { name: 'Чай' })
  const [breakfast] = edited.a?.meals ?? []
  if (breakfast) breakfast.serviceTime = ''
  // The result reports an error for "a", but both drafts are stored. The rest of the coach's input
  // must not be lost because of one portion.
  expect(save(edited)).toEqual({ ok: false, reason: 'invalid_draft', faultyKeys: ['a'], storedCount: 2 })
  // The portion becomes empty and does not return to the earlier 200, which would look like a
  // valid weight for the new dish.
  expect(load()).toEqual(withDish(edited, 'a', { portionGrams: '' }))
})

it('keeps the last valid version of a draft with an unknown restriction', () => {
  const valid = createDrafts('a')
  save(valid)
  // An unknown restriction is not blanked out like a portion. The whole draft stays as it was last
  // stored.
  const edited = { a: { ...valid.a, kitchenRestrictionCodes: ['unknown'] } as NutritionCoachDraft }
  expect(save(edited)).toMatchObject({ ok: false, faultyKeys: ['a'] })
  expect(load()).toEqual(valid)
})

// A decimal comma is accepted, and 5000 is the highest weight. The last text has 33 characters and
// is refused for its length, although its value is 1.
it.each([
  ['', true],
  ['150,5', true],
  ['5000', true],
  ['0.5', false],
  ['5000.5', false],
  [`1${'.'.padEnd(32, '0')}`, false],
])('accepts a portion of "%s" grams: %s', (portionGrams, isValid) => {
  expect(save(withDish(createDrafts('a'), 'a', { portionGrams })).ok).toBe(isValid)
})

it('replaces the draft that was changed longest ago if there are more than 40', () => {
  const keys = Array.from({ length: 40 }, (_, index) => `draft-${index}`)
  let drafts = createDrafts(...keys)
  save(drafts)
  // Gives draft-0 a later time than the other 39, which all share the time of the first save. The
  // oldest change is then no longer that of the first draft, and draft-1 is the one to go.
  drafts = withDish(drafts, 'draft-0', { name: 'Рис' })
  save(drafts)
  expect(save({ ...drafts, ...createDrafts('new') })).toEqual({
    ok: true,
    storedCount: 40,
    evictedKeys: ['draft-1'],
  })
  // The drafts come back in order of their last change, the newest at the end.
  expect(Object.keys(load()).slice(-2)).toEqual(['draft-0', 'new'])
})

it('returns an error and keeps the stored drafts if the storage is full', () => {
  save(createDrafts('a'))
  storage.isFull = true
  // The count is 0 although the draft "a" is still stored, because nothing from this call was
  // written.
  expect(save(createDrafts('b'))).toEqual({ ok: false, reason: 'storage_unavailable', storedCount: 0 })
  expect(load()).toEqual(createDrafts('a'))
})

it('keeps the changes of a second tab, and does not restore a draft that the other tab has deleted', () => {
  const before = createDrafts('a', 'b', 'c')
  save(before)
  // Shows this tab the state with "a", "b" and "c" before the other tab changes it.
  load()
  const editedHere = withDish(before, 'a', { name: 'Рис' })
  // The other tab adds "d", changes "b" and deletes "c". Its record is written directly to
  // storage, so this tab hasn't been told about it.
  const storedByOtherTab = withDish({ ...before, ...createDrafts('d') }, 'b', { name: 'Чай' })
  const record = JSON.parse(storage.getItem(KEY) ?? '')
  delete storedByOtherTab.c
  storage.setItem(KEY, JSON.stringify({ ...record, drafts: storedByOtherTab }))
  // These drafts still contain "c" and the old "b", and they lack "d". Only "a" was changed here,
  // so only "a" may replace what the other tab stored.
  save(editedHere)
  expect(load()).toEqual({ ...storedByOtherTab, a: editedHere.a })
  // The load above has shown "d" to this tab, so leaving it out now counts as a deletion. Before,
  // it only meant that the tab didn't know the draft.
  save({})
  expect(load()).toEqual({})
})

it('ignores only the draft that contains a damaged value', () => {
  // Sets the catalog field so that it is among the fields damaged below.
  const drafts = withDish(createDrafts('a', 'b'), 'a', { catalogRecipeVersionId: 'recipe-v2' })
  save(drafts)
  const text = storage.getItem(KEY) ?? ''
  const lostDrafts: string[] = []
  // Replaces one field at a time with each wrong value and checks that draft "b" is still loaded
  // unchanged. What happens to "a" is not checked.
  const damage = (read: (record: never) => object, path: string): void => {
    for (const name of Object.keys(read(JSON.parse(text) as never))) {
      for (const wrong of [undefined, null, 7, 'text', [], {}]) {
        // Parses the intact text again for each case, so that damage doesn't add up. A value of
        // undefined is left out by JSON.stringify and so tests a missing field.
        const record = JSON.parse(text)
        Object.assign(read(record as never), { [name]: wrong })
        storage.setItem(KEY, JSON.stringify(record))
        if (JSON.stringify(load().b) !== JSON.stringify(drafts.b))
          lostDrafts.push(`${path}.${name}: ${wrong}`)
      }
    }
  }
  damage((record: { drafts: { a: object } }) => record.drafts.a, 'draft')
  damage((record: { drafts: Drafts }) => record.drafts.a?.meals[0] ?? {}, 'meal')
  damage((record: { drafts: Drafts }) => record.drafts.a?.meals[0]?.items[0] ?? {}, 'dish')
  // This also damages the time of "b" itself, which must not cost the draft.
  damage((record: { updatedAtByKey: object }) => record.updatedAtByKey, 'time')
  // Compares the collected list once at the end, so a failure names every field and value that
  // lost the draft.
  expect(lostDrafts).toEqual([])
  // A record with another version number is ignored as a whole, even though its drafts are intact.
  storage.setItem(KEY, text.replace('"version":1', '"version":2'))
  expect(load()).toEqual({})
})
