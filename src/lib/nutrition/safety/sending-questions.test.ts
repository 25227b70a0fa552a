/*
 * Checks what the coach is asked before a saved menu goes to the canteen, and the hint about
 * restrictions that only this menu has. The cases vary the known restrictions and the unsaved
 * menus around one fixed order. The first table also feeds the returned answers back in, to show
 * which questions stay silent afterwards.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { NutritionOrder } from '../../../types/nutrition'
import { createDefaultNutritionCoachDraft, createNutritionCoachDraftFromOrder } from '../order/order-draft'
import { nutritionWeeklyDraftKey } from '../week/week'
import type { KnownRestrictions, RestrictionOccurrence } from './known-restrictions'
import { describeNewRestrictions, listSendingQuestions } from './sending-questions'

/**
 * The order is for Wednesday, which is also the faked current day, so Monday is past and Friday is
 * still to come.
 */
const [MONDAY, WEDNESDAY, FRIDAY] = ['2026-03-09', '2026-03-11', '2026-03-13'] as const
/**
 * Has soy_free but not fish_free, although its dish is cod. A fish_free mark elsewhere is
 * therefore missing here, and the question can name «Треска».
 */
const ORDER = {
  id: 'wednesday',
  athleteId: 'anna',
  canteenId: 'kitchen',
  serviceDate: WEDNESDAY,
  currentVersion: 1,
  versions: [
    { version: 1, kitchenRestrictionCodes: ['soy_free'], menu: { meals: [{ items: [{ name: 'Треска' }] }] } },
  ],
} as unknown as NutritionOrder

/**
 * The version id is not null, so the occurrence counts as saved. It doesn't start with "wednesday
 * ", so it belongs to another menu than the order.
 */
const createOccurrence = (date: string, code = 'fish_free'): RestrictionOccurrence => ({
  code,
  date,
  versionId: `${date} 1`,
})
const createKnownRestrictions = (change: Partial<KnownRestrictions>): KnownRestrictions => ({
  ...{ athleteId: 'anna', startDate: MONDAY, answers: [], gaps: [], marks: [], places: [], state: 'read' },
  ...change,
})
const createUnsavedMenu = (key: string, serviceDate: string, code: string) => ({
  ...createDefaultNutritionCoachDraft(key, 'anna', 'kitchen', serviceDate),
  kitchenRestrictionCodes: [code],
})
/**
 * An unsaved menu with this key is treated as a change in the week planner, not as another menu.
 */
const PLANNED = nutritionWeeklyDraftKey('anna', 'kitchen', WEDNESDAY)

// The hint drops days before today, so its result would otherwise depend on the real clock.
beforeEach(() => void vi.setSystemTime(`${WEDNESDAY}T08:00:00`))

// The columns are the case name, the known restrictions, the unsaved menus, one pattern per
// expected question in order, and the total number of answers to store. With fish_free on Monday
// and Friday, one question carries two answers, one per mark, and shows 13.03 as the next date
// from Wednesday on. Zero answers means that the question is asked again each time.
it.each<[string, Partial<KnownRestrictions>, ReturnType<typeof createUnsavedMenu>[], RegExp[], number]>([
  [
    'nothing if the menu has the restriction itself',
    { marks: [createOccurrence(MONDAY, 'soy_free')] },
    [],
    [],
    0,
  ],
  [
    'the end of a restriction that an earlier day has',
    { marks: [createOccurrence(MONDAY)] },
    [],
    [/«Треска» и не отмечено «Без рыбы».*09\.03.*закончилось\?/],
    1,
  ],
  [
    'the days of a restriction that days before and after have',
    { marks: [createOccurrence(MONDAY), createOccurrence(FRIDAY)] },
    [],
    [/отмечено 13\.03.*только в отмеченные/],
    2,
  ],
  [
    'each of two restrictions separately',
    { marks: [createOccurrence(MONDAY), createOccurrence(MONDAY, 'egg_free')] },
    [],
    [/Без рыбы/, /Без яиц/],
    2,
  ],
  [
    'a restriction in the menu of another canteen for the same day',
    { marks: [createOccurrence(WEDNESDAY)] },
    [],
    [/Всё равно отправить/],
    0,
  ],
  [
    'a restriction in an unsaved menu',
    {},
    [createUnsavedMenu('friday', FRIDAY, 'fish_free')],
    [/«Без рыбы» \(13\.03\), в этом рационе — нет.*Всё равно/],
    0,
  ],
  [
    'the restrictions of two unsaved menus together',
    {},
    [
      createUnsavedMenu('friday', FRIDAY, 'fish_free'),
      createUnsavedMenu('saturday', '2026-03-14', 'egg_free'),
    ],
    [/«Без рыбы» \(13\.03\), «Без яиц» \(14\.03\), в этом рационе — нет\. В нём есть «Треска»\. Всё равно/],
    0,
  ],
  [
    'a restriction only once if a menu and its unsaved change have it',
    { marks: [createOccurrence(FRIDAY)] },
    [createUnsavedMenu('friday', FRIDAY, 'fish_free')],
    [/отмечено 13\.03.*только в отмеченные/],
    1,
  ],
  [
    'the end of a restriction in an unsaved menu with a past date',
    {},
    [createUnsavedMenu('new', '2026-03-10', 'fish_free')],
    [/закончилось/],
    1,
  ],
  [
    'unsaved changes in the week planner',
    {},
    [createUnsavedMenu(PLANNED, WEDNESDAY, 'soy_free')],
    [/несохранённые правки этого дня\. /],
    0,
  ],
  [
    'nothing if the menu in the week planner equals the saved one',
    {},
    [{ ...createNutritionCoachDraftFromOrder(ORDER), key: PLANNED }],
    [],
    0,
  ],
  [
    'restrictions that could not be loaded completely',
    { marks: [createOccurrence(MONDAY)], state: 'unread' },
    [],
    [/не удалось.*Без рыбы.*Всё равно/],
    0,
  ],
])('asks about %s', (_name, known, unsavedMenus, texts, answerCount) => {
  const questions = listSendingQuestions(ORDER, createKnownRestrictions(known), unsavedMenus, undefined)
  expect(questions.map(({ text }) => text)).toEqual(texts.map(text => expect.stringMatching(text)))
  const answers = questions.flatMap(question => question.answers)
  expect(answers).toHaveLength(answerCount)
  // After the answers were stored, only questions without a stored answer are asked again.
  const remaining = listSendingQuestions(
    ORDER,
    createKnownRestrictions({ ...known, answers }),
    unsavedMenus,
    undefined,
  )
  // Expects either no question or all of them, so a case must not mix questions that have answers
  // with questions that have none.
  expect(remaining).toHaveLength(answerCount > 0 ? 0 : texts.length)
})

// A mark with a null version id comes from an unsaved menu and doesn't count as another menu. The
// stored answer ends Monday's soy_free, so that mark doesn't count either.
it.each<[string, Partial<KnownRestrictions>, boolean]>([
  ['names the days to check if no other menu has the restriction', {}, true],
  [
    'names the days to check if only an unsaved menu has the restriction',
    { marks: [{ ...createOccurrence(FRIDAY, 'soy_free'), versionId: null }] },
    true,
  ],
  [
    'names the days to check if the restriction has ended in the other menu',
    {
      marks: [createOccurrence(MONDAY, 'soy_free')],
      answers: [JSON.stringify(['soy_free', 'after', `${MONDAY} 1`])],
    },
    true,
  ],
  [
    'names no days if another saved menu has the restriction',
    { marks: [createOccurrence(MONDAY, 'soy_free')] },
    false,
  ],
])('%s', (_name, known, isNew) => {
  // The places are the same in each case, so null in the last one comes from the other menu's
  // restriction and not from a lack of days.
  const places = [MONDAY, WEDNESDAY, FRIDAY].map(date => ({ canteenId: 'kitchen', date }))
  // Monday is over, and the menu itself is for Wednesday.
  expect(describeNewRestrictions(ORDER, createKnownRestrictions({ ...known, places }))).toBe(
    isNew ? '«Без сои» отмечено только в нём: проверьте меню на 13.03.' : null,
  )
})
