import { expect, it } from 'vitest'
import {
  formatPersonalNutritionMealCount,
  isPersonalNutritionId,
  personalNutritionNote,
  publishedPersonalNutrition,
  readNutritionPlanWeek,
} from './personal-plan'

const NOTICE =
  'Самостоятельные приёмы пищи из плана тренера. Эти блюда на кухню не отправлены; кухонные блюда и их выдача показаны отдельным заказом. Подпись «Ожидает выдачи» здесь относится к старому интерфейсу. Изменяйте единый план на сайте KALDRIN.'
const SHOWN = 'Самостоятельные приёмы пищи. Блюда, переданные на кухню, показаны отдельно с их выдачей.'

it.each([
  [NOTICE, SHOWN],
  [`${NOTICE}\n\nПейте воду`, `${SHOWN}\n\nПейте воду`],
  [`${NOTICE}\nПейте воду`, `${NOTICE}\nПейте воду`],
  [`Важно. ${NOTICE}`, `Важно. ${NOTICE}`],
  ['', ''],
  [null, null],
])('the note %j reads %j', (note, shown) => {
  expect(personalNutritionNote(note)).toBe(shown)
})

it('tells a personal plan from what a kitchen cooks, and one in force from one withdrawn', () => {
  const ids = ['athlete-plan:', 'Athlete-plan:1', 'my athlete-plan:1', null]
  expect(ids.map(isPersonalNutritionId)).toEqual([true, false, false, false])
  const published = { menu: { meals: [] } }
  expect(publishedPersonalNutrition({ published, archivedAt: null })).toBe(published)
  expect(publishedPersonalNutrition({ published, archivedAt: '2026-03-11' })).toBeNull()
  expect(publishedPersonalNutrition(null)).toBeNull()
  expect([0, 1, 2, 11, 22].map(formatPersonalNutritionMealCount)).toEqual([
    '0 приёмов',
    '1 приём',
    '2 приёма',
    '11 приёмов',
    '22 приёма',
  ])
})

it.each(['athleteId', 'startDate', 'role'])(
  'a personal week with another %s is not the one asked for',
  field => {
    const asked = { athleteId: 'anna', startDate: '2026-03-09', role: 'coach' }
    expect(readNutritionPlanWeek({ ...asked, days: [] }, asked)).toEqual({ ...asked, days: [] })
    expect(readNutritionPlanWeek({ ...asked, days: [], [field]: 'another' }, asked)).toBeNull()
  },
)
