import { beforeEach, expect, it, vi } from 'vitest'
import type { NutritionOrder } from '../../../types/nutrition'
import { createDefaultNutritionCoachDraft, createNutritionCoachDraftFromOrder } from '../order/order-draft'
import { nutritionWeeklyDraftKey } from '../week/week'
import type { KnownRestrictions, RestrictionOccurrence } from './known-restrictions'
import { describeNewRestrictions, listSendingQuestions } from './sending-questions'

const [MONDAY, WEDNESDAY, FRIDAY] = ['2026-03-09', '2026-03-11', '2026-03-13'] as const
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

const mark = (date: string, code = 'fish_free'): RestrictionOccurrence => ({
  code,
  date,
  versionId: `${date} 1`,
})
const know = (change: Partial<KnownRestrictions>): KnownRestrictions => ({
  ...{ athleteId: 'anna', startDate: MONDAY, answers: [], gaps: [], marks: [], places: [], state: 'read' },
  ...change,
})
const type = (key: string, serviceDate: string, code: string) => ({
  ...createDefaultNutritionCoachDraft(key, 'anna', 'kitchen', serviceDate),
  kitchenRestrictionCodes: [code],
})
const PLANNED = nutritionWeeklyDraftKey('anna', 'kitchen', WEDNESDAY)

beforeEach(() => void vi.setSystemTime(`${WEDNESDAY}T08:00:00`))

it.each<[string, Partial<KnownRestrictions>, ReturnType<typeof type>[], RegExp[], number]>([
  ['what it has itself', { marks: [mark(MONDAY, 'soy_free')] }, [], [], 0],
  [
    'a day before',
    { marks: [mark(MONDAY)] },
    [],
    [/«Треска» и не отмечено «Без рыбы».*09\.03.*закончилось\?/],
    1,
  ],
  ['days around', { marks: [mark(MONDAY), mark(FRIDAY)] }, [], [/отмечено 13\.03.*только в отмеченные/], 2],
  ['two of them', { marks: [mark(MONDAY), mark(MONDAY, 'egg_free')] }, [], [/Без рыбы/, /Без яиц/], 2],
  ['the same day at another kitchen', { marks: [mark(WEDNESDAY)] }, [], [/Всё равно отправить/], 0],
  [
    'an unsaved menu',
    {},
    [type('friday', FRIDAY, 'fish_free')],
    [/«Без рыбы» \(13\.03\), в этом рационе — нет.*Всё равно/],
    0,
  ],
  [
    'two unsaved menus at once',
    {},
    [type('friday', FRIDAY, 'fish_free'), type('saturday', '2026-03-14', 'egg_free')],
    [/«Без рыбы» \(13\.03\), «Без яиц» \(14\.03\), в этом рационе — нет\. В нём есть «Треска»\. Всё равно/],
    0,
  ],
  [
    'an unsaved change of a menu that has it already',
    { marks: [mark(FRIDAY)] },
    [type('friday', FRIDAY, 'fish_free')],
    [/отмечено 13\.03.*только в отмеченные/],
    1,
  ],
  ['an unsaved menu of a day that is over', {}, [type('new', '2026-03-10', 'fish_free')], [/закончилось/], 1],
  ['the planner', {}, [type(PLANNED, WEDNESDAY, 'soy_free')], [/несохранённые правки этого дня\. /], 0],
  [
    'no planner whose save has arrived',
    {},
    [{ ...createNutritionCoachDraftFromOrder(ORDER), key: PLANNED }],
    [],
    0,
  ],
  [
    'nobody knows what',
    { marks: [mark(MONDAY)], state: 'unread' },
    [],
    [/не удалось.*Без рыбы.*Всё равно/],
    0,
  ],
])('asks about %s', (_name, known, typed, texts, answers) => {
  const questions = listSendingQuestions(ORDER, know(known), typed, undefined)
  expect(questions.map(({ text }) => text)).toEqual(texts.map(text => expect.stringMatching(text)))
  const given = questions.flatMap(question => question.answers)
  expect(given).toHaveLength(answers)
  // Who has answered is asked again only about what cannot be answered for good.
  const left = listSendingQuestions(ORDER, know({ ...known, answers: given }), typed, undefined)
  expect(left).toHaveLength(answers > 0 ? 0 : texts.length)
})

it.each<[string, Partial<KnownRestrictions>, boolean]>([
  ['stands on no other menu', {}, true],
  [
    'stands on another one that is not saved',
    { marks: [{ ...mark(FRIDAY, 'soy_free'), versionId: null }] },
    true,
  ],
  [
    'was over',
    { marks: [mark(MONDAY, 'soy_free')], answers: [JSON.stringify(['soy_free', 'after', `${MONDAY} 1`])] },
    true,
  ],
  ['stands on another one', { marks: [mark(MONDAY, 'soy_free')] }, false],
])('names the days that were planned before a restriction that %s', (_name, known, isNew) => {
  const places = [MONDAY, WEDNESDAY, FRIDAY].map(date => ({ canteenId: 'kitchen', date }))
  expect(describeNewRestrictions(ORDER, know({ ...known, places }))).toBe(
    isNew ? '«Без сои» отмечено только в нём: проверьте меню на 13.03.' : null,
  )
})
