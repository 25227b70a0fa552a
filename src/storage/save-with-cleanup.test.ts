/*
 * Fills a storage completely, then saves drafts of growing size with `saveWithPriority` to see
 * what is deleted for each one. Every part is a padded text that starts with its name, so a search
 * for the names in the stored values shows which parts are left.
 */
import { expect, it } from 'vitest'
import { WebStorage } from '../../tests/app/web-storage'
import { DIRECT_WATCH_RAW_CACHE_KEY } from './direct-watch-files'
import { NUTRITION_RECIPE_CATALOG_CACHE_KEY_PREFIX } from './nutrition/recipe-cache'
import { QUEUE_KEY } from './queued-action'
import { saveWithPriority } from './save-with-cleanup'
import { SNAPSHOT_KEY } from './stored-snapshot'

const SIZE = 1000
const fill = (name: string) => name.padEnd(SIZE, '.')

/** Returns a full storage. Each of its parts has the same size. */
function fillStorage(): WebStorage {
  const storage = new WebStorage()
  const rawPayload = { note: fill('samples of the health store') }
  // Each entry meets a different rule: the first loses its samples, the second is removed whole
  // because of the provider in its `body`, and the third has neither a `kind` nor a provider, so
  // no step touches it.
  const queue = [
    { kind: 'device-workouts', body: { workouts: [{ provider: 'apple-health', samples: [rawPayload] }] } },
    { body: { provider: 'direct-watch', day: fill('day of the watch') } },
    { body: { notes: fill('report') } },
  ]
  // The plan is a text without a `day`, so `keepNextPlans` throws and the plan stays until the
  // whole snapshot is removed.
  const snapshot = {
    coachAiReviews: [fill('reviews')],
    deviceWorkouts: [fill('workouts of watches')],
    assignedPlans: [fill('plans')],
  }
  storage.setItem(`${NUTRITION_RECIPE_CATALOG_CACHE_KEY_PREFIX}u1`, fill('recipes'))
  storage.setItem(DIRECT_WATCH_RAW_CACHE_KEY, fill('files of the watch'))
  storage.setItem(QUEUE_KEY, JSON.stringify(queue))
  storage.setItem(SNAPSHOT_KEY, JSON.stringify(snapshot))
  storage.room = readAll(storage).length
  return storage
}

const readAll = (storage: WebStorage) =>
  Array.from({ length: storage.length }, (_, index) => storage.getItem(storage.key(index) ?? '')).join('')

it('deletes only as much as a draft needs if the storage is full, and never a queued report', () => {
  // In the order in which the parts are deleted. The report must stay.
  const names = [
    'recipes',
    'files of the watch',
    'samples of the health store',
    'day of the watch',
    'reviews',
    'workouts of watches',
    'plans',
    'report',
  ]
  // With `count` 3, the draft has 2,500 characters: two deleted parts are not enough, three are.
  // The spare half part leaves room for the JSON around the texts.
  for (let count = 1; count < names.length; count += 1) {
    const storage = fillStorage()
    // The draft is half a part smaller than the parts that must be deleted for it.
    expect(saveWithPriority('draft', 'x'.repeat((count - 0.5) * SIZE), storage)).toBe(true)
    expect(names.filter(name => readAll(storage).includes(name))).toEqual(names.slice(count))
  }
  // This draft needs the room of all eight parts, but the report keeps its own, so saving fails
  // even after the last step.
  expect(saveWithPriority('draft', 'x'.repeat(names.length * SIZE), fillStorage())).toBe(false)
})
