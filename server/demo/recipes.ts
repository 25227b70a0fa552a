/*
 * Holds the canteen's recipe catalog for the demo and offers it in two ways: as stored recipe
 * versions and as fields that a menu item copies. saveRecipes writes the versions through
 * `records`, with dates counted back from the server's today. findCatalogRecipe reads only the
 * constant tables, so it works whether or not saveRecipes has run. Both take ids from RECIPE_IDS
 * and allergens from listAllergens, which keeps a menu in step with its recipe.
 */
import { addDays } from '../../src/lib/dates'
import { NUTRITION_RECIPE_NUTRIENT_KEYS } from '../../src/lib/nutrition/nutrients'
import type { NutritionMenuItem } from '../../src/types/nutrition'
import type { NutritionRecipeNutrients, NutritionRecipeVersion } from '../../src/types/nutrition-recipe'
import { createRecipeVersion } from '../nutrition/recipe'
import type { Server } from '../server'
import { toTimestamp } from './calendar'
import { CANTEEN_ID, DEMO_USERS } from './people'

/** An ingredient and its amount in 1 kg of the dish. */
type Ingredient = [name: string, grams: number, allergen?: string]
/** The nutrients in 100 g of the dish. Null if the recipe doesn't contain the value. */
type NutrientValues = [
  kcal: number,
  proteinGrams: number,
  carbohydrateGrams: number,
  fatGrams: number,
  fiberGrams: number | null,
  sodiumMilligrams: number | null,
]
/**
 * The name is also the lookup key of a dish, so it must be unique and match the menu's spelling
 * exactly. The ingredient amounts needn't add up to 1000 g: the baked chicken thigh lists 1225 g
 * for 1 kg of the finished dish.
 */
type Recipe = [name: string, nutrientValues: NutrientValues, ingredients: Ingredient[]]

/**
 * Recipes that need the same amount share these rows, so a change here reaches all of them. A dish
 * with another amount has its own row, such as the omelette with 260 g of milk.
 */
const MILK: Ingredient = ['Молоко 2,5 %', 600, 'молоко']
const CURD: Ingredient = ['Творог 5 %', 700, 'молоко']
const EGG: Ingredient = ['Яйцо куриное', 120, 'яйца']
const OIL: Ingredient = ['Масло подсолнечное', 20]
const ONION: Ingredient = ['Лук репчатый', 60]
const CARROT: Ingredient = ['Морковь', 80]

const VERIFIED_RECIPES: Recipe[] = [
  [
    'Овсяная каша с бананом',
    [112, 3.9, 18.4, 2.7, 1.8, 45],
    [['Хлопья овсяные', 140, 'глютен'], MILK, ['Банан', 240]],
  ],
  [
    'Овсяная каша на воде',
    [71, 2.4, 12.1, 1.3, 1.7, 4],
    [
      ['Хлопья овсяные', 190, 'глютен'],
      ['Вода', 810],
    ],
  ],
  [
    'Омлет из трёх яиц',
    [154, 10.2, 1.9, 11.6, 0, 180],
    [['Яйцо куриное', 720, 'яйца'], ['Молоко 2,5 %', 260, 'молоко'], OIL],
  ],
  [
    'Чай с лимоном',
    [2, 0, 0.4, 0, null, 1],
    [
      ['Чай чёрный', 5],
      ['Лимон', 20],
      ['Вода', 975],
    ],
  ],
  [
    'Гречка с яйцом пашот',
    [128, 6.1, 18.7, 3.4, 2.4, 70],
    [
      ['Крупа гречневая', 290],
      ['Яйцо куриное', 200, 'яйца'],
    ],
  ],
  [
    'Сырники с ягодами',
    [186, 13.1, 18.9, 6.4, 0.9, 95],
    [CURD, EGG, ['Мука пшеничная', 90, 'глютен'], ['Ягоды', 90]],
  ],
  [
    'Какао',
    [68, 2.9, 9.1, 2.4, 0.4, 42],
    [
      ['Какао-порошок', 15],
      ['Молоко 2,5 %', 900, 'молоко'],
      ['Сахар', 45],
    ],
  ],
  ['Рисовая каша с курагой', [118, 3.1, 21.9, 2.1, 0.8, 40], [['Рис круглый', 150], MILK, ['Курага', 80]]],
  [
    'Тост с индейкой и сыром',
    [231, 17.2, 21.4, 8.3, 1.6, 520],
    [
      ['Хлеб пшеничный', 430, 'глютен'],
      ['Индейка', 400],
      ['Сыр', 170, 'молоко'],
    ],
  ],
  [
    'Суп с фрикадельками',
    [58, 4.3, 4.6, 2.4, 0.7, 260],
    [['Говядина', 180], ['Картофель', 200], CARROT, ONION],
  ],
  ['Суп куриный', [46, 4.4, 4.1, 1.3, 0.6, 250], [['Курица', 170], ['Картофель', 180], CARROT, ONION]],
  [
    'Борщ со сметаной',
    [57, 2.9, 5.3, 2.7, 1.2, 270],
    [
      ['Говядина', 90],
      ['Свёкла', 160],
      ['Капуста', 120],
      ['Сметана', 40, 'молоко'],
    ],
  ],
  ['Борщ', [49, 2.9, 5.1, 1.9, 1.2, 265], [['Говядина', 90], ['Свёкла', 170], ['Капуста', 130], CARROT]],
  ['Уха', [43, 5.2, 3.6, 0.9, 0.4, 240], [['Судак', 230, 'рыба'], ['Картофель', 170], CARROT, ONION]],
  [
    'Куриное бедро, запечённое с розмарином',
    [189, 22.8, 0.6, 10.6, 0.1, 310],
    [['Бедро куриное', 1200], ['Розмарин', 5], OIL],
  ],
  ['Говядина тушёная', [176, 21.3, 3.1, 8.8, 0.6, 330], [['Говядина', 1150], ONION, CARROT, OIL]],
  ['Индейка на гриле', [148, 28.1, 0.3, 3.7, null, 290], [['Филе индейки', 1250], OIL]],
  [
    'Рис басмати',
    [131, 2.8, 28.4, 0.4, 0.5, 150],
    [
      ['Рис басмати', 380],
      ['Вода', 760],
    ],
  ],
  [
    'Гречка',
    [112, 4.1, 21.6, 1.2, 2.7, 140],
    [
      ['Крупа гречневая', 370],
      ['Вода', 740],
    ],
  ],
  [
    'Паста с томатами',
    [139, 4.7, 25.3, 2.3, 1.9, 210],
    [['Макаронные изделия', 360, 'глютен'], ['Томаты', 280], OIL],
  ],
  [
    'Булгур с овощами',
    [116, 3.6, 20.8, 2.3, 4.1, 170],
    [['Булгур', 280, 'глютен'], ['Перец сладкий', 120], CARROT, OIL],
  ],
  ['Плов с курицей', [171, 9.8, 21.2, 5.4, 0.9, 320], [['Рис', 300], ['Курица', 380], CARROT, ONION, OIL]],
  [
    'Картофельное пюре',
    [97, 2.2, 14.6, 3.4, 1.4, 190],
    [
      ['Картофель', 830],
      ['Молоко 2,5 %', 150, 'молоко'],
      ['Масло сливочное', 30, 'молоко'],
    ],
  ],
  ['Картофель отварной', [82, 2, 17.4, 0.4, 1.8, 160], [['Картофель', 1000]]],
  ['Салат из свежих овощей', [49, 1, 4.1, 3.2, 1.4, 120], [['Огурцы', 480], ['Томаты', 480], OIL]],
  ['Салат с зеленью', [44, 1.4, 3.2, 2.9, 1.7, 110], [['Салат листовой', 600], ['Огурцы', 350], OIL]],
  ['Салат из капусты', [57, 1.6, 5.9, 3.1, 2.1, 180], [['Капуста', 850], CARROT, OIL]],
  [
    'Винегрет',
    [84, 1.6, 9.4, 4.4, 2.3, 290],
    [['Свёкла', 300], ['Картофель', 250], ['Огурцы солёные', 200], OIL],
  ],
  [
    'Треска, запечённая с овощами',
    [88, 13.6, 3.2, 2.3, 0.9, 260],
    [['Филе трески', 750, 'рыба'], ['Кабачки', 250], CARROT, OIL],
  ],
  [
    'Куриная грудка с овощами',
    [108, 17.9, 3.1, 2.6, 0.9, 250],
    [['Филе куриное', 750], ['Кабачки', 250], CARROT, OIL],
  ],
  ['Котлеты из индейки на пару', [142, 18.6, 4.2, 5.7, 0.3, 340], [['Филе индейки', 850], EGG, ONION]],
  ['Творожная запеканка', [168, 14.2, 15.8, 5.1, 0.2, 90], [CURD, EGG, ['Мука рисовая', 80], ['Сахар', 60]]],
  [
    'Творог с мёдом',
    [143, 15.4, 10.9, 4.6, 0, 40],
    [
      ['Творог 5 %', 920, 'молоко'],
      ['Мёд', 80],
    ],
  ],
]
/** A recipe that the canteen has written and no coach has verified yet. */
const DRAFT_RECIPE: Recipe = [
  'Суп-пюре из тыквы',
  [41, 1.1, 6.2, 1.4, null, null],
  [
    ['Тыква', 600],
    ['Сливки', 60, 'молоко'],
  ],
]
/**
 * Saved with the fields of both a verified and a retired recipe. It's missing from RECIPE_IDS, so
 * findCatalogRecipe returns null for it.
 */
const RETIRED_RECIPE: Recipe = [
  'Сосиски отварные',
  [247, 11.2, 2.1, 21.6, 0, 810],
  [['Сосиски молочные', 1000, 'молоко']],
]

/**
 * The number in an id is the recipe's position in the list, beginning with 1. Inserting or moving
 * a recipe therefore changes the ids of others, while adding one at the end leaves the existing
 * ids alone.
 */
const RECIPE_IDS = new Map(VERIFIED_RECIPES.map(([name], index) => [name, `recipe-olimp-${index + 1}`]))

type CatalogRecipeFields = Pick<
  NutritionMenuItem,
  'allergens' | 'catalogRecipeVersionId' | 'recipeReference' | 'recipeVersion'
>

/**
 * Returns the fields that a menu copies from the recipe of a dish, or null if the catalog has no recipe for
 * it.
 */
export function findCatalogRecipe(dish: string): CatalogRecipeFields | null {
  const id = RECIPE_IDS.get(dish)
  const recipe = VERIFIED_RECIPES.find(([name]) => name === dish)
  // Both lookups read the same list, so they succeed or fail together. Drafts and retired recipes
  // end here too.
  if (!id || !recipe) return null
  return {
    allergens: listAllergens(recipe),
    catalogRecipeVersionId: `${id}-v1`,
    recipeReference: `catalog:${id}`,
    recipeVersion: 'v1',
  }
}

function listAllergens([, , ingredients]: Recipe): string[] {
  // An ingredient without an allergen adds nothing, because flatMap flattens the empty array away.
  // The set keeps each allergen once, in order of first appearance: mashed potatoes contain milk
  // and butter but list 'молоко' a single time.
  return [...new Set(ingredients.flatMap(([, , allergen]) => allergen ?? []))]
}

export function saveRecipes({ records, today }: Server): void {
  // The other times derive from this day and keep the order of the work: checked at 09:00, version
  // made at 10:00, verified at 17:00, and retired at noon nine days later, which is 31 days ago.
  const day = addDays(today(), -40)
  // The result follows the order of the ids, so the coach must stay first. The ids contain the
  // staff logins from people.ts; renaming one there makes the check below throw before anything is
  // saved.
  const [coach, cook] = ['user-trener', 'user-stolovaya'].map(id => DEMO_USERS.find(user => user.id === id))
  if (!coach || !cook) throw new Error('The demo team has no coach or no cook')

  const create = (recipe: Recipe, recipeId: string): NutritionRecipeVersion => {
    // Version 1 corresponds to the fixed `v1` in findCatalogRecipe, so the two have to change
    // together.
    const name = { recipeId, canteenId: CANTEEN_ID, version: 1 }
    return createRecipeVersion(
      name,
      createRecipeContent(recipe, toTimestamp(day, '09:00')),
      cook,
      toTimestamp(day, '10:00'),
    )
  }
  const verified = {
    status: 'verified',
    verifiedByUserId: coach.id,
    verifiedByActorId: coach.id,
    verifiedByRole: 'coach',
    verifiedAt: toTimestamp(day, '17:00'),
  } as const
  const retired = {
    status: 'retired',
    retiredByUserId: coach.id,
    retiredByActorId: coach.id,
    retiredByRole: 'coach',
    retiredAt: toTimestamp(addDays(day, 9), '12:00'),
  } as const
  for (const recipe of VERIFIED_RECIPES) {
    // `verified` is spread after the new version so that its status wins. Each name here is a key
    // of RECIPE_IDS, so the fallback after `??` is never reached.
    records.save('nutrition-recipe-version', {
      ...create(recipe, RECIPE_IDS.get(recipe[0]) ?? ''),
      ...verified,
    })
  }
  records.save('nutrition-recipe-version', create(DRAFT_RECIPE, 'recipe-olimp-proposed'))
  const withdrawn = create(RETIRED_RECIPE, 'recipe-olimp-withdrawn')
  // `retired` comes last because both objects set `status`. The verification fields stay in the
  // record, so it still shows who verified the recipe and when.
  records.save('nutrition-recipe-version', { ...withdrawn, ...verified, ...retired })
}

function createRecipeContent(recipe: Recipe, checkedAt: string) {
  const [name, nutrientValues, ingredients] = recipe
  // Pairs keys and values by position, so NutrientValues must keep the order of
  // NUTRITION_RECIPE_NUTRIENT_KEYS. Null differs from 0: the fifth value of the tea is null, so
  // that key is saved as null and left out of `nutrientKeys` below, while its zero protein counts
  // as a known value.
  const nutrients = NUTRITION_RECIPE_NUTRIENT_KEYS.map((key, index) => [key, nutrientValues[index] ?? null])
  return {
    name,
    yieldGrams: 1000,
    ingredients: ingredients.map(([ingredient, amountGrams, allergen], index) => ({
      id: `ingredient-${index + 1}`,
      name: ingredient,
      amountGrams,
      allergens: allergen ? [allergen] : [],
    })),
    allergens: listAllergens(recipe),
    allergensConfirmed: true,
    nutrientsPer100g: Object.fromEntries(nutrients) as NutritionRecipeNutrients,
    provenance: {
      sourceType: 'canteen_recipe' as const,
      sourceName: 'Сборник рецептур базы «Олимп»',
      sourceReference: null,
      checkedAt,
      evidenceScope: {
        ingredients: true,
        allergens: true,
        nutrientKeys: NUTRITION_RECIPE_NUTRIENT_KEYS.filter((_, index) => nutrientValues[index] !== null),
      },
    },
  }
}
