/*
 * Tests how a coach's weeks are merged between tabs, limited in number and protected from damage.
 * Each test gets an empty storage and a clock set to the Wednesday of the week that starts on
 * MONDAY, so that week is not over yet. The helpers build valid weeks and save them for one coach,
 * while the last test also edits the stored text directly.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { WebStorage } from '../../../tests/app/web-storage'
import { createDefaultNutritionCoachDraft } from '../../lib/nutrition/order/order-draft'
import { nutritionWeeklyDraftKey } from '../../lib/nutrition/week/week'
import type { NutritionWeekWorkspace } from '../../types/nutrition-week'
import {
  listNutritionWeekWorkspaces,
  loadNutritionWeekWorkspace,
  MAX_WORKSPACES,
  saveNutritionWeekWorkspace,
} from './week-workspaces'

/**
 * Must match the key prefix in week-workspaces.ts plus the owner that load and save use.
 */
const KEY = 'kaldrin.mobile.nutritionWeeks.v1.coach 1'
const MONDAY = '2026-03-09'
const INTENT = { fingerprint: 'f', idempotencyKey: 'k' }

let storage: WebStorage
beforeEach(() => {
  storage = new WebStorage()
  vi.stubGlobal('localStorage', storage)
  // Only Date is replaced, which decides what counts as a past week. Timers stay real.
  vi.useFakeTimers({ now: new Date('2026-03-11T08:00:00Z'), toFake: ['Date'] })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const load = (athleteId = 'anna') => loadNutritionWeekWorkspace('coach 1', athleteId, 'kitchen', MONDAY)
/**
 * Without known, the week replaces the stored one instead of being merged with it.
 */
const save = (week: NutritionWeekWorkspace, known?: NutritionWeekWorkspace) =>
  saveNutritionWeekWorkspace('coach 1', week, known)

/**
 * The draft keys are derived from the final identity, so a week with another athleteId still
 * passes validation. The restriction notes serve as a marker that shows which save a day came
 * from.
 */
function createWeek(
  days: Record<string, string>,
  identity: Partial<NutritionWeekWorkspace> = {},
): NutritionWeekWorkspace {
  const week = { athleteId: 'anna', canteenId: 'kitchen', startDate: MONDAY, ...identity }
  const drafts = Object.entries(days).map(([date, restrictionNotes]) => {
    const key = nutritionWeeklyDraftKey(week.athleteId, week.canteenId, date)
    const draft = createDefaultNutritionCoachDraft(key, week.athleteId, week.canteenId, date)
    return [date, { ...draft, restrictionNotes }]
  })
  return { ...week, drafts: Object.fromEntries(drafts), mutationIntent: identity.mutationIntent ?? null }
}

it('merges the changes of two tabs, and does not restore a day that one of them has saved', () => {
  const start = createWeek({ [MONDAY]: 'common' })
  save(start)
  const first = createWeek({ [MONDAY]: 'common', '2026-03-10': 'first' })
  const second = createWeek({ [MONDAY]: 'common', '2026-03-12': 'second' })
  save(first, start)
  // The second tab has no 2026-03-10, neither now nor in start. The day is therefore unchanged for
  // this tab, and the stored 'first' stays.
  save(second, start)
  expect(load()).toEqual(createWeek({ [MONDAY]: 'common', '2026-03-10': 'first', '2026-03-12': 'second' }))

  // The first tab drops Monday, which it knew as 'common', so the removal counts as a change. The
  // second tab still holds the same 'common' as before, so the stored state wins and Monday stays
  // away.
  const saved = createWeek({ '2026-03-10': 'first' })
  save(saved, first)
  save(createWeek({ [MONDAY]: 'common', '2026-03-12': 'more' }), second)
  expect(load()).toEqual(createWeek({ '2026-03-10': 'first', '2026-03-12': 'more' }))
})

it('deletes only past weeks to make room, and still stores a week that is being saved on the server', () => {
  const unfinished = Array.from({ length: MAX_WORKSPACES - 1 }, (_, index) =>
    createWeek({ [MONDAY]: 'typed' }, { athleteId: `athlete-${index}` }),
  )
  for (const week of unfinished) save(week)
  // This is the 20th week and the only one that is over. Saving the next week makes 21, so this
  // one is deleted.
  save(createWeek({ '2026-02-09': 'typed' }, { startDate: '2026-02-09' }))
  expect(save(createWeek({ [MONDAY]: 'typed' }))).toBe(true)
  const text = storage.getItem(KEY)
  // All stored weeks are current now, so there is no room for another one.
  const oneTooMany = { athleteId: 'boris' }
  expect(save(createWeek({ [MONDAY]: 'typed' }, oneTooMany))).toBe(false)
  expect(storage.getItem(KEY)).toBe(text)
  // A week with an intent is not counted, so the other 20 are still within the limit.
  expect(save(createWeek({ [MONDAY]: 'typed' }, { ...oneTooMany, mutationIntent: INTENT }))).toBe(true)
  // A week without days or a template intent is removed, which leaves the 19 weeks and 'anna'.
  expect(save(createWeek({}, oneTooMany))).toBe(true)
  expect(listNutritionWeekWorkspaces('coach 1').map(({ athleteId }) => athleteId)).toEqual([
    ...unfinished.map(({ athleteId }) => athleteId),
    'anna',
  ])
})

it('ignores only the week that contains a damaged value, and never overwrites an unreadable record', () => {
  save(createWeek({ [MONDAY]: 'typed' }))
  save(createWeek({ [MONDAY]: 'typed' }, { athleteId: 'boris' }))
  const text = storage.getItem(KEY) ?? ''
  const lostWeeks: string[] = []
  // Replaces one field at a time in the first week, starting from the original text each time so
  // that damage does not add up. JSON.stringify omits undefined, so that value tests a missing
  // field.
  const damage = (read: (week: NutritionWeekWorkspace) => object | undefined): void => {
    for (const name of Object.keys(read(JSON.parse(text).workspaces[0]) ?? {})) {
      for (const wrong of [undefined, null, 7, 'text', [{}], {}]) {
        const record = JSON.parse(text)
        Object.assign(read(record.workspaces[0]) ?? {}, { [name]: wrong })
        storage.setItem(KEY, JSON.stringify(record))
        if (load('boris').drafts[MONDAY]?.restrictionNotes !== 'typed') lostWeeks.push(name)
        // Whether the damaged week was skipped or still accepted, what load returns must be
        // possible to save.
        if (!save(load())) lostWeeks.push(`${name}: ${wrong}`)
      }
    }
  }
  damage(week => week)
  damage(({ drafts }) => drafts[MONDAY])
  damage(({ drafts }) => drafts[MONDAY]?.meals[0])
  damage(({ drafts }) => drafts[MONDAY]?.meals[0]?.items[0])
  expect(lostWeeks).toEqual([])

  // Without its first character the text is not valid JSON: loading gives an empty week, and
  // saving must fail and leave the text alone.
  storage.setItem(KEY, text.slice(1))
  expect([load().drafts, save(createWeek({ [MONDAY]: 'typed' }))]).toEqual([{}, false])
  expect(storage.getItem(KEY)).toBe(text.slice(1))
  expect(loadNutritionWeekWorkspace('coach 2', 'anna', 'kitchen', MONDAY).drafts).toEqual({})
})
