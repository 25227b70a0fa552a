/*
 * Checks how personal plans are recognized, read and shown: the replacement of old server notices,
 * the ID prefix, the archive rule, Russian plurals and the match between a response and its
 * request. Each test calls one exported function with literal data, so the tests share no state
 * and can run in any order.
 */
import { expect, it } from 'vitest'
import {
  formatPersonalNutritionMealCount,
  isPersonalNutritionId,
  personalNutritionNote,
  publishedPersonalNutrition,
  readNutritionPlanWeek,
} from './personal-plan'

/**
 * Must equal one of the notices in `LEGACY_NOTICES` character for character, because the lookup
 * compares exact text.
 */
const LEGACY_NOTICE =
  'Самостоятельные приёмы пищи из плана тренера. Эти блюда на кухню не отправлены; кухонные блюда и их выдача показаны отдельным заказом. Подпись «Ожидает выдачи» здесь относится к старому интерфейсу. Изменяйте единый план на сайте KALDRIN.'
const REPLACEMENT = 'Самостоятельные приёмы пищи. Блюда, переданные на кухню, показаны отдельно с их выдачей.'

// A notice counts only if it is the whole note or is followed by an empty line. The text after it,
// including both line breaks, is kept.
it.each([
  ['replaces the notice of an older server', LEGACY_NOTICE, REPLACEMENT],
  [
    'replaces the notice before a note of the coach',
    `${LEGACY_NOTICE}\n\nПейте воду`,
    `${REPLACEMENT}\n\nПейте воду`,
  ],
  [
    'keeps a notice without an empty line after it',
    `${LEGACY_NOTICE}\nПейте воду`,
    `${LEGACY_NOTICE}\nПейте воду`,
  ],
  ['keeps a notice after another text', `Важно. ${LEGACY_NOTICE}`, `Важно. ${LEGACY_NOTICE}`],
  ['keeps an empty note', '', ''],
  ['keeps a missing note', null, null],
])('%s', (_name, note, expected) => {
  expect(personalNutritionNote(note)).toBe(expected)
})

it('recognizes a personal plan by the prefix of its ID', () => {
  // The prefix alone is enough, but it is case-sensitive and must be at the very start.
  const ids = ['athlete-plan:', 'Athlete-plan:1', 'my athlete-plan:1', null]
  expect(ids.map(isPersonalNutritionId)).toEqual([true, false, false, false])
})

it('returns the published menu of a personal plan unless the plan was archived', () => {
  const published = { menu: { meals: [] } }
  expect(publishedPersonalNutrition({ published, archivedAt: null })).toBe(published)
  expect(publishedPersonalNutrition({ published, archivedAt: '2026-03-11' })).toBeNull()
  expect(publishedPersonalNutrition(null)).toBeNull()
})

it('uses the Russian word form for the number of meals', () => {
  // 11 takes the form for many although it ends in 1, while 22 takes the same form as 2.
  expect([0, 1, 2, 11, 22].map(formatPersonalNutritionMealCount)).toEqual([
    '0 приёмов',
    '1 приём',
    '2 приёма',
    '11 приёмов',
    '22 приёма',
  ])
})

it.each(['athleteId', 'startDate', 'role'])('rejects a response with another %s than requested', field => {
  const requested = { athleteId: 'anna', startDate: '2026-03-09', role: 'coach' }
  expect(readNutritionPlanWeek({ ...requested, days: [] }, requested)).toEqual({ ...requested, days: [] })
  // The computed field comes last, so it overrides the requested value and exactly one field
  // differs.
  expect(readNutritionPlanWeek({ ...requested, days: [], [field]: 'another' }, requested)).toBeNull()
})
