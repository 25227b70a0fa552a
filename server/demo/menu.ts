/*
 * Builds the meals of one day from a fixed set of dishes. The day number picks one of three
 * variants of each meal, the portion factor scales the grams, and the restriction codes decide
 * which dishes give way to their substitutes. Orders, personal plans and the weekly template all
 * take their meals from here, so an edit to a dish changes all three.
 */
import { getNutritionRestrictionWarnings } from '../../src/lib/nutrition/safety/restriction-warnings'
import type { NutritionMeal, NutritionMealKind, NutritionMenuItem } from '../../src/types/nutrition'
import { findCatalogRecipe } from './recipes'

/**
 * A substitute has no weight of its own and takes the grams of the dish it replaces. To give a
 * dish a substitute, list its allergens first, even if the list is empty, because the position in
 * the tuple matters.
 */
type Dish = [name: string, grams: number, allergens?: string[], instead?: Substitute]
/** The dish for athletes who may not eat the original one. */
type Substitute = [name: string, allergens?: string[]]

interface MealTemplate {
  kind: NutritionMealKind
  label: string
  serviceTime: string
  note?: string
  /** The canteen offers these variants in turn, one each day. */
  variants: [Dish[], Dish[], Dish[]]
}

/**
 * Each kind of meal may appear once, because meal ids consist of the order id and the kind. The
 * number of variants must match the remainder by 3 in `createMeals`.
 */
const MEALS: MealTemplate[] = [
  {
    kind: 'breakfast',
    label: 'Завтрак',
    serviceTime: '08:30',
    variants: [
      [
        ['Овсяная каша с бананом', 320, ['молоко', 'глютен'], ['Овсяная каша на воде', ['глютен']]],
        ['Омлет из трёх яиц', 180, ['яйца', 'молоко'], ['Яйца варёные', ['яйца']]],
        ['Чай с лимоном', 250],
      ],
      [
        ['Гречка с яйцом пашот', 330, ['яйца']],
        ['Сырники с ягодами', 200, ['молоко', 'яйца', 'глютен'], ['Тыква печёная с ягодами']],
        ['Какао', 250, ['молоко'], ['Чай']],
      ],
      [
        ['Рисовая каша с курагой', 320, ['молоко'], ['Рис с курагой']],
        ['Тост с индейкой и сыром', 170, ['глютен', 'молоко'], ['Тост с индейкой', ['глютен']]],
        ['Чай', 250],
      ],
    ],
  },
  {
    kind: 'lunch',
    label: 'Обед',
    serviceTime: '13:30',
    note: 'После утренней тренировки, не позже чем через час',
    variants: [
      [
        ['Суп с фрикадельками', 300],
        ['Куриное бедро, запечённое с розмарином', 180],
        ['Рис басмати', 220],
        ['Салат из свежих овощей', 150],
      ],
      [
        ['Борщ со сметаной', 300, ['молоко'], ['Борщ']],
        ['Говядина тушёная', 170],
        ['Гречка', 220],
        ['Винегрет', 150],
      ],
      [
        ['Уха', 300, ['рыба'], ['Суп куриный']],
        ['Индейка на гриле', 180],
        ['Паста с томатами', 240, ['глютен']],
        ['Салат с зеленью', 150],
      ],
    ],
  },
  {
    kind: 'afternoon_snack',
    label: 'Перекус перед ковром',
    serviceTime: '16:15',
    variants: [
      [
        ['Банан', 130],
        ['Йогурт питьевой', 250, ['молоко'], ['Кисель ягодный']],
      ],
      [
        ['Рисовые хлебцы с мёдом', 80],
        ['Яблоко', 180],
      ],
      [
        ['Финики и орехи', 70, ['орехи']],
        ['Кефир', 250, ['молоко'], ['Компот']],
      ],
    ],
  },
  {
    kind: 'dinner',
    label: 'Ужин',
    serviceTime: '19:45',
    variants: [
      [
        ['Треска, запечённая с овощами', 230, ['рыба'], ['Куриная грудка с овощами']],
        ['Картофельное пюре', 220, ['молоко'], ['Картофель отварной']],
        ['Творог с мёдом', 150, ['молоко'], ['Яблоко печёное с мёдом']],
      ],
      [
        ['Котлеты из индейки на пару', 200, ['яйца']],
        ['Булгур с овощами', 230, ['глютен']],
        ['Кефир', 250, ['молоко'], ['Компот']],
      ],
      [
        ['Плов с курицей', 350],
        ['Салат из капусты', 150],
        ['Творожная запеканка', 160, ['молоко', 'яйца'], ['Груша']],
      ],
    ],
  },
]

/**
 * Creates the menu of one day. The portions depend on the athlete's weight. Dishes that the athlete may not
 * eat are replaced.
 */
export function createMeals(
  orderId: string,
  dayNumber: number,
  portion: number,
  restrictionCodes: readonly string[],
): NutritionMeal[] {
  // Day numbers can be negative, and a JavaScript remainder keeps the sign, so `Math.abs` is
  // needed to get an index from 0 to 2. Day -4 gets variant 1, for example, and days -1 and 1 get
  // the same one.
  return MEALS.map(({ kind, label, serviceTime, note, variants }) => ({
    id: `${orderId}-${kind}`,
    kind,
    label,
    serviceTime,
    note: note ?? null,
    items: (variants[Math.abs(dayNumber) % 3] ?? variants[0]).map((dish, index): NutritionMenuItem => {
      // The name and allergens come from the chosen dish, but the grams below come from the
      // original.
      const [name, allergens = []] = chooseDish(dish, restrictionCodes)
      // Portions are rounded to 10 g: 180 g with a factor of 0.9 is 162 g, which becomes 160 g.
      // The recipe fields are spread last, and a dish that the catalog doesn't know refers to the
      // recipe book of the base instead.
      return {
        id: `${orderId}-${kind}-${index + 1}`,
        name,
        portionGrams: Math.round((dish[1] * portion) / 10) * 10,
        allergens,
        allergensConfirmed: true,
        recipeConfirmed: true,
        note: null,
        ...(findCatalogRecipe(name) ?? {
          recipeReference: 'Сборник рецептур базы «Олимп»',
          recipeVersion: '2',
        }),
      }
    }),
  }))
}

function chooseDish(
  [name, , allergens = [], instead]: Dish,
  restrictionCodes: readonly string[],
): Substitute {
  // Both the name and the allergens can raise a warning. A dish with a warning but no substitute
  // stays on the menu, so give a substitute to each new dish that a restriction may affect. The
  // substitute isn't checked here. The test of the saved orders does that.
  const isDoubtful = getNutritionRestrictionWarnings(restrictionCodes, name, allergens).length > 0
  return isDoubtful && instead ? instead : [name, allergens]
}
