import {
  NUTRITION_RECIPE_CALCULATION_VERSION,
  NUTRITION_RECIPE_NUTRIENT_KEYS,
} from '../../src/lib/nutrition/nutrients'
import { validateNutritionRecipeDraft } from '../../src/lib/nutrition/recipes/recipe-rules'
import { NUTRITION_RECIPE_SOURCE_LABELS } from '../../src/lib/nutrition/vocabulary'
import type { NutritionMenuItem, NutritionOrderVersion } from '../../src/types/nutrition'
import type {
  NutritionRecipe,
  NutritionRecipeContent,
  NutritionRecipeIngredient,
  NutritionRecipeNutrients,
  NutritionRecipeProvenance,
  NutritionRecipeSourceType,
  NutritionRecipeVersion,
} from '../../src/types/nutrition-recipe'
import type { MobileUser } from '../../src/types/session'
import type { Input } from '../input'
import type { Records } from '../records'
import { Refusal } from '../refusal'

type Menu = NutritionOrderVersion['menu']

const SOURCE_TYPES = Object.keys(NUTRITION_RECIPE_SOURCE_LABELS) as NutritionRecipeSourceType[]

/** All recipes of a canteen, the oldest first, each with its versions in their order. */
export function listRecipes(records: Records, canteenId: string): NutritionRecipe[] {
  const recipes = new Map<string, NutritionRecipe>()
  const versions = records
    .list('nutrition-recipe-version')
    .filter(version => version.canteenId === canteenId)
    .sort((left, right) => left.version - right.version)
  for (const version of versions) {
    const { recipeId: id, createdAt } = version
    const recipe = recipes.get(id) ?? { id, canteenId, versions: [], createdAt }
    recipe.versions.push(version)
    recipes.set(id, recipe)
  }
  return [...recipes.values()].sort((left, right) => left.createdAt.localeCompare(right.createdAt))
}

/** What a recipe says never changes; whoever changes it writes the next version. */
export function createRecipeVersion(
  { recipeId, canteenId, version }: Pick<NutritionRecipeVersion, 'recipeId' | 'canteenId' | 'version'>,
  content: NutritionRecipeContent & { allergensConfirmed: boolean },
  author: MobileUser,
  createdAt: string,
): NutritionRecipeVersion {
  return {
    id: `${recipeId}-v${version}`,
    recipeId,
    canteenId,
    version,
    status: 'draft',
    calculationVersion: NUTRITION_RECIPE_CALCULATION_VERSION,
    ...content,
    createdByUserId: author.id,
    createdByRole: author.role === 'canteen' ? 'canteen' : getCoachRole(author),
    createdAt,
    verifiedByUserId: null,
    verifiedByActorId: null,
    verifiedByRole: null,
    verifiedAt: null,
    retiredByUserId: null,
    retiredByActorId: null,
    retiredByRole: null,
    retiredAt: null,
  }
}

export function getCoachRole({ role }: MobileUser): 'admin' | 'coach' {
  return role === 'admin' ? 'admin' : 'coach'
}

export function readRecipeContent(input: Input): NutritionRecipeContent & { allergensConfirmed: boolean } {
  const content = {
    name: input.text('name'),
    yieldGrams: input.number('yieldGrams', 1, 100_000),
    ingredients: input.inputs('ingredients').map(readIngredient),
    allergens: input.texts('allergens'),
    allergensConfirmed: input.flag('allergensConfirmed'),
    nutrientsPer100g: readNutrients(requireInput(input, 'nutrientsPer100g')),
    provenance: readProvenance(requireInput(input, 'provenance')),
  }
  const [fault] = validateNutritionRecipeDraft(content)
  if (fault) throw new Refusal(400, `${fault} cannot be used`)
  return content
}

/** A dish from the catalog is what its recipe says, whatever the phone sent along. */
export function resolveCatalogDishes(records: Records, canteenId: string, menu: Menu): Menu {
  const resolve = (dish: NutritionMenuItem): NutritionMenuItem => {
    if (!dish.catalogRecipeVersionId) return dish
    const recipe = records.find('nutrition-recipe-version', dish.catalogRecipeVersionId)
    if (recipe?.canteenId !== canteenId || recipe.status === 'draft') {
      throw new Refusal(
        400,
        'Проверенной рецептуры блюда нет в каталоге этой столовой. Выберите блюдо заново.',
      )
    }
    const { name, allergens, recipeId, version } = recipe
    return { ...dish, name, allergens, recipeReference: `catalog:${recipeId}`, recipeVersion: `v${version}` }
  }
  return { meals: menu.meals.map(meal => ({ ...meal, items: meal.items.map(resolve) })) }
}

/** Nothing is cooked by a recipe that a coach has withdrawn. */
export function refuseRetiredRecipes(records: Records, { meals }: Menu): void {
  const retired = meals
    .flatMap(meal => meal.items)
    .find(
      ({ catalogRecipeVersionId: id }) =>
        id && records.find('nutrition-recipe-version', id)?.status !== 'verified',
    )
  if (retired) throw new Refusal(409, `Рецептура выведена из использования: «${retired.name}».`)
}

function readIngredient(ingredient: Input): NutritionRecipeIngredient {
  return {
    id: ingredient.text('id'),
    name: ingredient.text('name'),
    amountGrams: ingredient.number('amountGrams', 0.01, 100_000),
    allergens: ingredient.texts('allergens'),
  }
}

function readNutrients(nutrients: Input): NutritionRecipeNutrients {
  const values = NUTRITION_RECIPE_NUTRIENT_KEYS.map(key => [key, nutrients.numberOrNull(key, 0, 1_000_000)])
  return Object.fromEntries(values) as NutritionRecipeNutrients
}

function readProvenance(provenance: Input): NutritionRecipeProvenance {
  const evidence = requireInput(provenance, 'evidenceScope')
  const proven = evidence.texts('nutrientKeys')
  return {
    sourceType: provenance.oneOf('sourceType', SOURCE_TYPES),
    sourceName: provenance.text('sourceName'),
    sourceReference: provenance.note('sourceReference') || null,
    checkedAt: provenance.moment('checkedAt'),
    evidenceScope: {
      ingredients: evidence.flag('ingredients'),
      allergens: evidence.flag('allergens'),
      nutrientKeys: NUTRITION_RECIPE_NUTRIENT_KEYS.filter(key => proven.includes(key)),
    },
  }
}

function requireInput(input: Input, name: string): Input {
  const part = input.inputOrNull(name)
  if (!part) throw new Refusal(400, `${name} is required`)
  return part
}
