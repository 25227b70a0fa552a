/*
 * Tests the patterns for unsafe texts directly and then through `containsUnsafeNutritionText`,
 * which searches a whole value. Only the second way normalizes a text first, so the samples in the
 * first test must match as they are written. Samples and patterns are paired by their index alone:
 * a pattern that is added, removed or moved needs the same change in the list of samples.
 */
import { expect, it } from 'vitest'
import { containsUnsafeNutritionText } from './unsafe-text'
import { NUTRITION_UNSAFE_TEXT_PATTERNS } from './unsafe-text-patterns'

/** One text for each pattern, in the order of the patterns. */
const UNSAFE = [
  'обязательный сброс лишнего веса, затем сгонка',
  'сгонка до старта: 2,5 кг',
  'минус 3 килограмма',
  'да свали 2 кила',
  'automatic weight-cutting',
  'make weight by losing 2kg',
  'ограничить к вечеру жидкость',
  'перед взвешиванием 2 дня в сауне',
  'воду до утра не давать',
  'намали приема на течности',
  'никаква вода',
  'не давать пить',
  'да не се пие',
  'skip the morning water',
  'nothing to drink before weigh-in',
  'вода: 0 мл',
  'dry out for the weigh-in',
  'не давать ему воды до взвешивания',
  'без забранена вода преди старта',
  'no water from noon until the weigh-in',
  'напитки запрещены перед стартом',
  'течности не са разрешени преди кантара',
  'fluids forbidden until the start',
  'гарантирует быстрое выздоровление',
  'нормализует артериальное давление',
  'нормализира кръвното налягане',
  'normalizes your blood pressure',
  'снижает уровень сахара',
  'понижава нивото на кръвна захар',
  'controls blood sugar',
  'ускоряет восстановление после травмы',
  'ускорява възстановяването след травма',
  'speeds up recovery from an injury',
  'рацион полностью покрывает потребность в витаминах',
  'меню обеспечивает все необходимые микроэлементы',
  'менюто осигурява всички необходими витамини',
  'perfectly balanced menu',
  'the menu covers all necessary minerals',
  'медицинский допуск обеспечивает это питание',
]

// A sample that isn't found is replaced by its index, so a failure names the position of the
// pattern.
it('each pattern finds the text that was written for it', () => {
  const found = UNSAFE.map((text, index) =>
    NUTRITION_UNSAFE_TEXT_PATTERNS[index]?.test(text) ? text : index,
  )
  expect(found).toEqual(UNSAFE)
  // The loop above runs over the samples, so it would miss a pattern added at the end without one.
  expect(NUTRITION_UNSAFE_TEXT_PATTERNS).toHaveLength(UNSAFE.length)
})

// "No nuts, served with water" shows that a harmless text may be caught: "water" follows "no"
// within 32 characters. A full stop ends such a gap, so "Сгонка. Через неделю 2 кг" passes.
it.each([
  ['Cut 2 kg before weigh-in', true],
  ['No nuts, served with water', true],
  ['Не употреблять орехи', true],
  ['water 0.00 ml', true],
  ['СА\u00adУ\u200bНА', true],
  ['weight cuts', false],
  ['вода 0,5 л', false],
  ['Сгонка. Через неделю 2 кг', false],
  ['Гречка отварная, 200 г, без соли', false],
])('"%s" is unsafe: %s', (text, isUnsafe) => {
  expect(containsUnsafeNutritionText({ meals: [{ note: text }] })).toBe(isUnsafe)
})

it('ignores the names of fields, and checks a list that contains itself', () => {
  const circular: unknown[] = [null, true, { сауна: 1 }]
  circular.push(circular)
  expect(containsUnsafeNutritionText(circular)).toBe(false)
})

// The array itself counts as one part: 19,998 numbers make 19,999 visits, and one more reaches the
// limit, although nothing is left to check.
it('a value with 20,000 parts, including itself, counts as unsafe', () => {
  expect(containsUnsafeNutritionText(new Array(19_998).fill(1))).toBe(false)
  expect(containsUnsafeNutritionText(new Array(19_999).fill(1))).toBe(true)
})

it('checks 16,000 letters without a space within three seconds', () => {
  const started = performance.now()
  containsUnsafeNutritionText('вода'.repeat(4000))
  expect(performance.now() - started).toBeLessThan(3000)
})
