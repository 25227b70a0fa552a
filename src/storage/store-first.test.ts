/*
 * Checks in which order stored data is given up for a draft when the storage is full.
 * `fillStorage` builds a store of eight parts of about equal size, and the test saves ever longer
 * drafts, reading back which parts are left.
 */
import { expect, it } from 'vitest'
import { WebStorage } from '../../tests/app/web-storage'
import { DIRECT_WATCH_RAW_CACHE_KEY } from './direct-watch-files'
import { NUTRITION_RECIPE_CATALOG_CACHE_KEY_PREFIX } from './nutrition/store-records'
import { QUEUE_KEY } from './queued-action'
import { saveWithPriority } from './store-first'
import { SNAPSHOT_KEY } from './stored-snapshot'

const SIZE = 1000
/**
 * The name stays readable at the start of the padding, so a search for it tells whether the part
 * survived. The search is case-sensitive: the key `assignedPlans` does not count as 'plans'.
 */
const fill = (name: string) => name.padEnd(SIZE, '.')

/** A phone without room for anything more; each of its parts is of the same size. */
function fillStorage(): WebStorage {
  const storage = new WebStorage()
  const rawPayload = { note: fill('points of the store') }
  const waiting = [
    { kind: 'device-workouts', body: { workouts: [{ provider: 'apple-health', samples: [rawPayload] }] } },
    { body: { provider: 'direct-watch', day: fill('day of the watch') } },
    { body: { notes: fill('report') } },
  ]
  const copy = {
    coachAiReviews: [fill('reviews')],
    deviceWorkouts: [fill('trainings')],
    assignedPlans: [fill('plans')],
  }
  storage.setItem(`${NUTRITION_RECIPE_CATALOG_CACHE_KEY_PREFIX}u1`, fill('recipes'))
  storage.setItem(DIRECT_WATCH_RAW_CACHE_KEY, fill('files of the watch'))
  storage.setItem(QUEUE_KEY, JSON.stringify(waiting))
  storage.setItem(SNAPSHOT_KEY, JSON.stringify(copy))
  storage.room = readAll(storage).length
  return storage
}

const readAll = (storage: WebStorage) =>
  Array.from({ length: storage.length }, (_, index) => storage.getItem(storage.key(index) ?? '')).join('')

it('stores a draft on a full phone in place of no more than it must, and never of a report', () => {
  // The order matters: it is the order in which the parts must disappear.
  const names = [
    'recipes',
    'files of the watch',
    'points of the store',
    'day of the watch',
    'reviews',
    'trainings',
    'plans',
    'report',
  ]
  // The half makes the number of lost parts exact: a draft of 1,500 characters needs two parts of
  // 1,000 gone, as one is too few.
  for (let count = 1; count < names.length; count += 1) {
    const storage = fillStorage()
    expect(saveWithPriority('draft', 'x'.repeat((count - 0.5) * SIZE), storage)).toBe(true)
    expect(names.filter(name => readAll(storage).includes(name))).toEqual(names.slice(count))
  }
  // Even with the other seven parts gone, 8,000 characters don't fit beside the report.
  expect(saveWithPriority('draft', 'x'.repeat(names.length * SIZE), fillStorage())).toBe(false)
})
