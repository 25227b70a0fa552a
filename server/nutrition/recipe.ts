/*
 * Manages the recipes of a canteen's catalog and ties the dishes of a menu to them. Each record is
 * one version of a recipe; `listRecipes` groups the versions into recipes when it reads them. New
 * content passes through `readRecipeContent` before `createRecipeVersion` makes a draft of it,
 * which the caller has to save. For menus there are two checks: `withCatalogRecipes` copies recipe
 * data into the dishes and refuses drafts, and `requireVerifiedRecipes` also refuses retired
 * recipes.
 */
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
import { Refusal } from '../http-error'
import type { Input } from '../input'
import type { Records } from '../records'

type Menu = NutritionOrderVersion['menu']

const SOURCE_TYPES = Object.keys(NUTRITION_RECIPE_SOURCE_LABELS) as NutritionRecipeSourceType[]

/** Returns all recipes of a canteen with their versions. The oldest recipes and versions come first. */
export function listRecipes(records: Records, canteenId: string): NutritionRecipe[] {
  const recipes = new Map<string, NutritionRecipe>()
  // The sort decides more than the order of the versions: the first version seen of each recipe
  // also supplies the recipe's `createdAt` below.
  const versions = records
    .list('nutrition-recipe-version')
    .filter(version => version.canteenId === canteenId)
    .sort((left, right) => left.version - right.version)
  for (const version of versions) {
    const { recipeId: id, createdAt } = version
    // Only the first version creates the entry. For versions 1 and 2 of a recipe, the second pass
    // finds the entry and appends to it, so the date of version 1 remains.
    const recipe = recipes.get(id) ?? { id, canteenId, versions: [], createdAt }
    recipe.versions.push(version)
    recipes.set(id, recipe)
  }
  return [...recipes.values()].sort((left, right) => left.createdAt.localeCompare(right.createdAt))
}

/**
 * Returns a draft of a recipe version. The content of a version never changes: each edit creates the next
 * version.
 */
export function createRecipeVersion(
  { recipeId, canteenId, version }: Pick<NutritionRecipeVersion, 'recipeId' | 'canteenId' | 'version'>,
  content: NutritionRecipeContent & { allergensConfirmed: boolean },
  author: MobileUser,
  createdAt: string,
): NutritionRecipeVersion {
  // The ID follows from the recipe and the number: version 2 of `r1` is `r1-v2`. The caller must
  // therefore pass a number that is not taken yet.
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
  // Any role other than admin gives `coach`, including `canteen`. That is why
  // `createRecipeVersion` tests for the canteen before it calls this.
  return role === 'admin' ? 'admin' : 'coach'
}

export function readRecipeContent(input: Input): NutritionRecipeContent & { allergensConfirmed: boolean } {
  const content = {
    name: input.text('name'),
    yieldGrams: input.number('yieldGrams', 1, 100_000),
    ingredients: input.inputList('ingredients').map(readIngredient),
    allergens: input.textList('allergens'),
    allergensConfirmed: input.boolean('allergensConfirmed'),
    nutrientsPer100g: readNutrients(requireInput(input, 'nutrientsPer100g')),
    provenance: readProvenance(requireInput(input, 'provenance')),
  }
  // The fields are well-formed at this point; this checks the rules for a recipe as a whole. Only
  // the first invalid field is reported, and an empty result leaves `invalidField` undefined.
  const [invalidField] = validateNutritionRecipeDraft(content)
  if (invalidField) throw new Refusal(400, `${invalidField} cannot be used`)
  return content
}

/**
 * Replaces the name and the allergens of catalog dishes by those of their recipe, whatever the client has
 * sent. Throws a 400 if the canteen has no such recipe, or only a draft.
 */
export function withCatalogRecipes(records: Records, canteenId: string, menu: Menu): Menu {
  const withRecipe = (dish: NutritionMenuItem): NutritionMenuItem => {
    // A dish without a catalog recipe keeps the name and allergens that were sent.
    if (!dish.catalogRecipeVersionId) return dish
    const recipe = records.find('nutrition-recipe-version', dish.catalogRecipeVersionId)
    // An unknown ID gives undefined here, which differs from the canteen's ID and is refused like
    // a recipe of another canteen. A retired recipe passes, so a draft of a menu can still contain
    // it.
    if (recipe?.canteenId !== canteenId || recipe.status === 'draft') {
      throw new Refusal(
        400,
        'Проверенной рецептуры блюда нет в каталоге этой столовой. Выберите блюдо заново.',
      )
    }
    const { name, allergens, recipeId, version } = recipe
    // Version 2 of recipe `r1` gives the reference `catalog:r1` and the version `v2`. The portion,
    // the note and the confirmations stay as they were sent.
    return { ...dish, name, allergens, recipeReference: `catalog:${recipeId}`, recipeVersion: `v${version}` }
  }
  return { meals: menu.meals.map(meal => ({ ...meal, items: meal.items.map(withRecipe) })) }
}

/** Throws a 409 if a dish uses a recipe that is no longer verified, because it was retired. */
export function requireVerifiedRecipes(records: Records, { meals }: Menu): void {
  // Looks up the current status, because a recipe can be retired after the menu was written.
  // Dishes without a catalog recipe are skipped, a recipe that can't be found counts as not
  // verified, and the message names the first dish concerned.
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
    allergens: ingredient.textList('allergens'),
  }
}

function readNutrients(nutrients: Input): NutritionRecipeNutrients {
  // Null is kept as "unknown", which differs from 0: `sumNutrients` counts it as an unknown
  // source. The result has an entry for every nutrient key.
  const values = NUTRITION_RECIPE_NUTRIENT_KEYS.map(key => [key, nutrients.numberOrNull(key, 0, 1_000_000)])
  return Object.fromEntries(values) as NutritionRecipeNutrients
}

function readProvenance(provenance: Input): NutritionRecipeProvenance {
  const evidence = requireInput(provenance, 'evidenceScope')
  // These are free texts. Filtering the known keys by them, and not the other way round, drops
  // unknown names and duplicates and gives the keys a fixed order.
  const provenKeys = evidence.textList('nutrientKeys')
  return {
    sourceType: provenance.oneOf('sourceType', SOURCE_TYPES),
    sourceName: provenance.text('sourceName'),
    sourceReference: provenance.optionalText('sourceReference') || null,
    checkedAt: provenance.timestamp('checkedAt'),
    evidenceScope: {
      ingredients: evidence.boolean('ingredients'),
      allergens: evidence.boolean('allergens'),
      nutrientKeys: NUTRITION_RECIPE_NUTRIENT_KEYS.filter(key => provenKeys.includes(key)),
    },
  }
}

/**
 * Refuses a missing part with its name, so that the readers above can rely on getting an input.
 */
function requireInput(input: Input, name: string): Input {
  const part = input.inputOrNull(name)
  if (!part) throw new Refusal(400, `${name} is required`)
  return part
}
