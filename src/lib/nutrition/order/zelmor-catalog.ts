/*
 * Holds a fixed table of dishes and turns its entries into menu items. Each row passes through
 * `dish`, which adds the source page, the heading of the nutrition values and the notes for the
 * coach, and freezes the result. `createZelmorNutritionMenuItem` finds an entry by its ID and
 * copies what a menu needs, leaving out the nutrition values and notes. The new item doesn't keep
 * the ID of the example, so `describeUncheckedExample` recognises it by `recipeVersion` and finds
 * the notes by name.
 */
import { ZELMOR_MENU_ROOT } from '../../../settings'
import type { NutritionDailyTargetValues, NutritionMenuItem } from '../../../types/nutrition'
import type { NutritionCoachDraftItem } from '../../../types/nutrition-draft'
import { isValidNutritionDraftIdentifier, isValidPortionGrams } from '../draft-text'

/**
 * Example dishes, copied from the delivery menu of Zelmor Food in Trevossa on one day. A coach can add them
 * to a menu and edit them. They are not verified recipes, so no calculation uses their nutrition values.
 */

export const ZELMOR_NUTRITION_BASIS_LABELS = {
  per100g: 'На 100 г по меню',
  perPortion: 'На одну порцию по меню',
  per100ml: 'На 100 мл; не пересчитывать как граммы',
  unspecified: 'База расчёта не указана',
  baseOnly: 'Комбо: состав и база расчёта требуют сверки',
} as const

/**
 * Derived from the labels, so a new basis doesn't compile until `PUBLISHED_BASIS_TEXTS` has an
 * entry for it too.
 */
type Basis = keyof typeof ZELMOR_NUTRITION_BASIS_LABELS

/** The headings above the nutrition values in the vendor's menu. */
const PUBLISHED_BASIS_TEXTS: Record<Basis, string | null> = {
  per100g: 'Хранителна стойност на 100 г',
  perPortion: 'Хранителна стойност на порция',
  per100ml: 'Хранителна стойност на 100 мл',
  unspecified: null,
  baseOnly: 'Хранителна стойност на основното ястие',
}

/**
 * `dish` joins `pageId` to `ZELMOR_MENU_ROOT` without a separator, so the root has to end with
 * whatever must stand before the ID.
 */
const CATEGORIES = {
  breakfast: { label: 'Завтраки и обеденные блюда', pageId: '66d1a07c4be29f3815c0a4e1' },
  combo: { label: 'Комбо с гарнирами', pageId: '66d1a0934be29f3815c0a4f7' },
  sides: { label: 'Гарниры и салаты', pageId: '66d1a0b24be29f3815c0a50d' },
  desserts: { label: 'Десерты и перекусы', pageId: '66d1a0c84be29f3815c0a522' },
} as const

/**
 * These names are in Russian, while the names and ingredients of the dishes are in Bulgarian, so
 * the two can't be compared as text.
 */
type Allergen = 'Яйца' | 'Молоко' | 'Пшеница' | 'Рыба' | 'Горчица' | 'Орехи'

/**
 * Null stands for something that isn't recorded, never for zero or "none". The portion and the
 * nutrition values can refer to different amounts, so `facts` has a meaning only together with
 * `basis`.
 */
export interface ZelmorDishExample {
  readonly id: string
  readonly name: string
  readonly category: string
  /**
   * In grams even if the nutrition values are for 100 ml, as for the lentil soup with 350.
   */
  readonly portionGrams: number
  readonly sourceUrl: string
  readonly observedAt: string
  readonly publishedBasisText: string | null
  readonly publishedIngredients: readonly string[] | null
  /**
   * If this is empty, `dish` adds `NO_ALLERGENS` to the notes.
   */
  readonly publishedAllergens: readonly Allergen[]
  readonly nutrition: {
    readonly basis: Basis
    readonly facts: Readonly<Record<keyof NutritionDailyTargetValues, number | null>>
  }
  readonly reviewNotes: readonly string[]
}

/**
 * The notes are joined with spaces into one text for the coach, so each has to be a full sentence
 * with its own full stop.
 */
const NO_RECIPE = 'Нет технологической карты с массой каждого ингредиента; требуется сверка со столовой.'
const NO_ALLERGENS = 'Аллергены не указаны — это не означает их отсутствие.'
/**
 * For example, the lentil soup has 64 kcal per 100 ml and a portion of 350 g. 64 × 3.5 = 224 kcal
 * would hold only if 1 ml weighed 1 g.
 */
const PER_100_ML = 'Значения даны на 100 мл: не переводите их в порцию, указанную в граммах.'
const NO_BASIS = 'Меню не говорит, к какой массе или порции относятся значения.'
/**
 * The chicken combo lists 231 kcal for the main dish, but 500 g for the whole combo, so 231 × 5
 * would mean nothing.
 */
const OPEN_COMBO = 'Два гарнира комбо не выбраны; не умножайте значения на массу всего комбо.'
const ALSO_IN_COMBO = 'Отдельное блюдо: не путайте его с одноимённым гарниром комбо.'
const ONE_PIECE = '«1 брой» в названии не подтверждает базу расчёта.'
const TOPPINGS = 'Добавки на выбор не выбраны и не учтены.'

/**
 * The compiler can't notice two swapped numbers. The omelette's [342, 21.4, 6.2, 25.8] means 342
 * kcal, 21.4 g of protein, 6.2 g of carbohydrates and 25.8 g of fat.
 */
type PublishedNutrients = [energyKcal: number, proteinG: number, carbohydrateG: number, fatG: number]

/**
 * Builds one entry of the table. The ID gets a prefix here, so a lookup needs the prefixed form
 * and not the short one in the table.
 */
function dish(
  id: string,
  name: string,
  category: keyof typeof CATEGORIES,
  portionGrams: number,
  [energyKcal, proteinG, carbohydrateG, fatG]: PublishedNutrients,
  basis: Basis,
  publishedAllergens: Allergen[],
  publishedIngredients: string[] | null,
  additionalNotes: string[] = [],
): ZelmorDishExample {
  const { label, pageId } = CATEGORIES[category]
  // The rows have no fibre or sodium. Null keeps them unknown, whereas 0 would claim that the dish
  // contains none.
  const facts = { energyKcal, proteinG, carbohydrateG, fatG, fiberG: null, sodiumMg: null }
  // `Object.freeze` works on one level only, so the nested lists and objects are frozen
  // separately. All menus share these entries, and a change to one would show up in later dishes.
  return Object.freeze({
    id: `zelmor-${id}`,
    name,
    category: label,
    portionGrams,
    sourceUrl: ZELMOR_MENU_ROOT + pageId,
    observedAt: '2026-09-08',
    publishedBasisText: PUBLISHED_BASIS_TEXTS[basis],
    publishedIngredients: publishedIngredients && Object.freeze(publishedIngredients),
    publishedAllergens: Object.freeze(publishedAllergens),
    nutrition: Object.freeze({ basis, facts: Object.freeze(facts) }),
    reviewNotes: Object.freeze([
      NO_RECIPE,
      ...(publishedAllergens.length === 0 ? [NO_ALLERGENS] : []),
      ...additionalNotes,
    ]),
  })
}

// biome-ignore format: a line for every dish reads like the menu
export const ZELMOR_TREVOSSA_DISH_EXAMPLES: readonly ZelmorDishExample[] = Object.freeze([
  dish('cheese-omelette', 'Омлет със сирене и чушки', 'breakfast', 220, [342, 21.4, 6.2, 25.8], 'perPortion', ['Яйца', 'Молоко'], ['яйца', 'краве сирене', 'червени чушки', 'масло']),
  dish('oatmeal-berries', 'Овесена каша с горски плодове', 'breakfast', 300, [318, 11.4, 49, 8.2], 'perPortion', ['Молоко'], ['овесени ядки', 'прясно мляко', 'боровинки', 'малини', 'мед']),
  dish('cheese-banitsa', 'Домашна баница със сирене – 1 брой', 'breakfast', 150, [287, 9.8, 28.5, 14.9], 'unspecified', ['Пшеница', 'Яйца', 'Молоко'], ['кори за баница', 'краве сирене', 'яйца', 'кисело мляко'], [NO_BASIS, ONE_PIECE]),
  dish('red-lentil-soup', 'Крем супа от червена леща', 'breakfast', 350, [64, 3.6, 9.1, 1.4], 'per100ml', [], ['червена леща', 'моркови', 'лук', 'домати', 'кимион'], [PER_100_ML]),
  dish('chicken-noodle-soup', 'Пилешка супа с фиде', 'breakfast', 350, [196, 17.2, 15.8, 7.1], 'perPortion', ['Пшеница', 'Яйца'], ['пилешко месо', 'фиде', 'моркови', 'целина', 'магданоз']),
  dish('turkey-rice', 'Пуешко филе на скара с ориз', 'breakfast', 380, [486, 42.5, 51.3, 11.6], 'perPortion', [], ['пуешко филе', 'бял ориз', 'зехтин', 'подправки']),
  dish('veal-potatoes', 'Телешко варено с картофи', 'breakfast', 400, [452, 36.9, 34.7, 18.2], 'perPortion', ['Горчица'], ['телешко месо', 'картофи', 'моркови', 'сос с горчица']),
  dish('salmon-broccoli', 'Сьомга на фурна с броколи', 'breakfast', 320, [438, 34.1, 9.6, 29.3], 'perPortion', ['Рыба'], ['филе от сьомга', 'броколи', 'лимон', 'зехтин']),
  dish('chicken-combo', 'Комбо пилешко филе с две гарнитури', 'combo', 500, [231, 43.8, 1.2, 5.7], 'baseOnly', [], null, [OPEN_COMBO]),
  dish('moussaka-combo', 'Комбо домашна мусака с две гарнитури', 'combo', 480, [394, 19.5, 27.6, 22.9], 'baseOnly', ['Яйца', 'Молоко'], ['картофи', 'кайма', 'яйца', 'кисело мляко'], [OPEN_COMBO]),
  dish('vegetable-bulgur', 'Булгур със зеленчуци', 'sides', 180, [128, 3.9, 22.7, 2.5], 'per100g', ['Пшеница'], ['булгур', 'тиквички', 'моркови', 'лук'], [ALSO_IN_COMBO]),
  dish('mashed-potatoes', 'Картофено пюре', 'sides', 200, [106, 2.1, 15.3, 4], 'per100g', ['Молоко'], ['картофи', 'прясно мляко', 'масло'], [ALSO_IN_COMBO]),
  dish('shopska-salad', 'Шопска салата', 'sides', 250, [78, 3.7, 4.1, 5.2], 'per100g', ['Молоко'], ['домати', 'краставици', 'чушки', 'лук', 'краве сирене']),
  dish('roasted-pepper-salad', 'Салата от печени чушки', 'sides', 180, [92, 1.8, 8.4, 5.6], 'unspecified', [], null, [NO_BASIS]),
  dish('yoghurt-honey-walnuts', 'Кисело мляко с мед и орехи', 'desserts', 200, [264, 9.7, 24.8, 14.1], 'perPortion', ['Молоко', 'Орехи'], ['кисело мляко', 'мед', 'орехи']),
  dish('date-ball', 'Енергийна топка с фурми – 1 брой', 'desserts', 65, [243, 5.9, 31.2, 10.8], 'unspecified', ['Орехи'], ['фурми', 'бадеми', 'какао'], [NO_BASIS, ONE_PIECE]),
  dish('fruit-pancake', 'Палачинка с пресни плодове', 'desserts', 160, [276, 7.4, 42.9, 8.3], 'unspecified', ['Пшеница', 'Яйца', 'Молоко'], null, [NO_BASIS, TOPPINGS]),
  dish('creme-caramel', 'Крем карамел', 'desserts', 150, [139, 4.6, 21.8, 3.7], 'per100g', ['Яйца', 'Молоко'], ['прясно мляко', 'яйца', 'захар', 'ванилия']),
])

/**
 * The first part of `recipeVersion` for example dishes. The second part is the date on which the menu was
 * copied.
 */
const EXAMPLE_VERSION_PREFIX = 'Пример меню Zelmor · '

/**
 * Creates a dish from an example, with the ID `itemId`. The coach has to confirm its recipe and allergens.
 */
export function createZelmorNutritionMenuItem(
  exampleId: string,
  itemId: string,
  portionGrams?: number,
): NutritionMenuItem {
  const example = ZELMOR_TREVOSSA_DISH_EXAMPLES.find(({ id }) => id === exampleId)
  if (!example) throw new Error('Пример блюда Zelmor не найден.')
  if (!isValidNutritionDraftIdentifier(itemId)) throw new Error('Некорректный идентификатор блюда.')
  // Only a missing portion is replaced by that of the example. A portion of 0 stays and is then
  // rejected.
  const grams = portionGrams ?? example.portionGrams
  if (!isValidPortionGrams(grams) || !isWholeNumberOfHundredths(grams)) {
    throw new Error('Укажите порцию от 1 до 5000 г с точностью до 0,01 г.')
  }
  // The allergens are copied because the example's list is frozen, and the new dish needs a list
  // that can be edited. `recipeVersion` has to begin with the prefix, or the dish would get no
  // warning later.
  return {
    id: itemId,
    name: example.name,
    portionGrams: grams,
    recipeReference: example.sourceUrl,
    recipeVersion: `${EXAMPLE_VERSION_PREFIX}${example.observedAt.slice(0, 10)}`,
    recipeConfirmed: false,
    allergens: [...example.publishedAllergens],
    allergensConfirmed: false,
    note: null,
  }
}

/**
 * Returns what the coach still has to check for a dish from an example, or null. This text is not part of the
 * dish's note, which the athlete sees.
 */
export function describeUncheckedExample(dish: NutritionCoachDraftItem): string | null {
  const isChecked = dish.recipeConfirmed && dish.allergensConfirmed
  // The date after the prefix is ignored, so dishes from a menu copied on another day still match.
  // A dish whose version text no longer begins with the prefix gets no warning.
  if (isChecked || !dish.recipeVersion.startsWith(EXAMPLE_VERSION_PREFIX)) return null
  // This relies on the names in the table being different. A renamed dish finds no example and
  // gets only the general sentence.
  const example = ZELMOR_TREVOSSA_DISH_EXAMPLES.find(({ name }) => name === dish.name)
  const notes = example?.reviewNotes ?? []
  return [
    'Предварительный пример Zelmor. Сверить состав, аллергены и порцию со столовой; БЖУ не включены в расчёт.',
    ...notes,
  ].join(' ')
}

/**
 * True if the value has at most two decimals. The product can miss a whole number by a rounding
 * error, so a tiny difference is allowed: 1.1 * 100 is 110.00000000000001 and passes, while
 * 100.005 * 100 is about 10000.5, half a unit away, and fails.
 */
function isWholeNumberOfHundredths(value: number): boolean {
  // For NaN or an infinite value the difference is NaN, so the comparison is false.
  return Math.abs(value * 100 - Math.round(value * 100)) <= 1e-7
}
