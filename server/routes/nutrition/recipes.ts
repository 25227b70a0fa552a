import { type Context, Hono } from 'hono'
import { createId } from '../../../src/lib/ids'
import { calculateNutritionPortion } from '../../../src/lib/nutrition/nutrients'
import {
  findUndeclaredAllergens,
  getNutritionRecipeVerificationIssues,
} from '../../../src/lib/nutrition/recipes/recipe-rules'
import { containsUnsafeNutritionText } from '../../../src/lib/nutrition/safety/unsafe-text'
import type {
  NutritionRecipe,
  NutritionRecipeCatalog,
  NutritionRecipeSelectionSnapshot,
  NutritionRecipeVersion,
} from '../../../src/types/nutrition-recipe'
import type { MobileUser } from '../../../src/types/session'
import { requireCoach, requireKitchen, type SignedIn } from '../../access'
import { type Input, readInput } from '../../input'
import { createRecipeVersion, getCoachRole, listRecipes, readRecipeContent } from '../../nutrition/recipe'
import { expectVersion, type Records } from '../../records'
import { Refusal } from '../../refusal'
import type { Server } from '../../server'

const CATALOG = '/nutrition/canteens/:canteenId/recipes'
const VERSION = `${CATALOG}/:recipeId/versions/:versionId`

/** The recipes of a canteen: cooks and coaches write them, coaches vouch for them and withdraw them. */
export function nutritionRecipeRoutes({ records, once, timestamp }: Server): Hono<SignedIn> {
  const routes = new Hono<SignedIn>()
  const answer = (c: Context<SignedIn>, canteenId: string, recipeId: string) => ({
    recipe: findRecipe(records, canteenId, recipeId),
    capabilities: getCapabilities(c.get('user')),
  })

  routes.get(CATALOG, c => {
    const canteenId = requireCatalog(c, records)
    const recipes = listRecipes(records, canteenId)
    return c.json({ canteenId, recipes, capabilities: getCapabilities(c.get('user')) })
  })

  routes.post(CATALOG, async c => {
    const canteenId = requireCatalog(c, records)
    const input = await readInput(c)
    return once(c, () => {
      const recipeId = createId('recipe')
      const name = { recipeId, canteenId, version: 1 }
      const version = createRecipeVersion(name, readRecipeContent(input), c.get('user'), timestamp())
      records.save('nutrition-recipe-version', version)
      return answer(c, canteenId, recipeId)
    })
  })

  routes.post(`${CATALOG}/:recipeId/versions`, async c => {
    const canteenId = requireCatalog(c, records)
    const input = await readInput(c)
    return once(c, () => {
      const recipe = findExpectedRecipe(c, records, canteenId, input)
      const draft = input.inputOrNull('draft')
      if (!draft) throw new Refusal(400, 'draft is required')
      const name = { recipeId: recipe.id, canteenId, version: getLatestVersion(recipe) + 1 }
      const version = createRecipeVersion(name, readRecipeContent(draft), c.get('user'), timestamp())
      records.save('nutrition-recipe-version', version)
      return answer(c, canteenId, recipe.id)
    })
  })

  for (const [action, change] of [
    ['verify', verifyVersion],
    ['retire', retireVersion],
  ] as const) {
    routes.post(`${VERSION}/${action}`, async c => {
      const coach = requireCoach(c)
      const canteenId = requireCatalog(c, records)
      const input = await readInput(c)
      return once(c, () => {
        const recipe = findExpectedRecipe(c, records, canteenId, input)
        const version = findRecipeVersion(recipe, c.req.param('versionId'))
        records.save('nutrition-recipe-version', change(version, coach, timestamp()))
        return answer(c, canteenId, recipe.id)
      })
    })
  }

  routes.post(`${VERSION}/calculate-portion`, async c => {
    const canteenId = requireCatalog(c, records)
    const input = await readInput(c)
    const recipe = findRecipe(records, canteenId, c.req.param('recipeId'))
    const version = findRecipeVersion(recipe, c.req.param('versionId'))
    return c.json({ selection: selectPortion(version, input.number('portionGrams', 0.01, 5000)) })
  })

  return routes
}

/** A coach works with every canteen, a cook with his own. */
function requireCatalog(c: Context<SignedIn>, records: Records): string {
  const canteenId = c.req.param('canteenId') ?? ''
  const isCook = c.get('user').role === 'canteen'
  const isOpen = isCook ? requireKitchen(c, records) === canteenId : requireCoach(c)
  if (!isOpen || !records.find('canteen', canteenId)) throw new Refusal(404, 'Canteen was not found')
  return canteenId
}

function getCapabilities({ role }: MobileUser): NutritionRecipeCatalog['capabilities'] {
  const isCoach = role !== 'canteen'
  return { canCreateDraft: true, canVerify: isCoach, canRetire: isCoach }
}

function findRecipe(records: Records, canteenId: string, recipeId = ''): NutritionRecipe {
  const recipe = listRecipes(records, canteenId).find(({ id }) => id === recipeId)
  if (!recipe) throw new Refusal(404, 'Recipe was not found')
  return recipe
}

/** The recipe of the path, unless somebody has written a newer version since the user saw it. */
function findExpectedRecipe(c: Context, records: Records, canteenId: string, input: Input): NutritionRecipe {
  const recipe = findRecipe(records, canteenId, c.req.param('recipeId'))
  expectVersion(getLatestVersion(recipe), input.whole('expectedVersion', 1, 1_000_000))
  return recipe
}

function getLatestVersion({ versions }: NutritionRecipe): number {
  return Math.max(...versions.map(({ version }) => version))
}

function findRecipeVersion({ versions }: NutritionRecipe, versionId: string): NutritionRecipeVersion {
  const version = versions.find(({ id }) => id === versionId)
  if (!version) throw new Refusal(404, 'Version was not found in this recipe')
  return version
}

function verifyVersion(
  version: NutritionRecipeVersion,
  coach: MobileUser,
  verifiedAt: string,
): NutritionRecipeVersion {
  if (version.status !== 'draft') throw new Refusal(409, 'Проверить можно только черновик рецептуры.')
  const undeclared = findUndeclaredAllergens(version)
  if (undeclared.length > 0) {
    const names = undeclared.join(', ')
    throw new Refusal(400, `В поле «Все аллергены» нет того, что есть в ингредиентах: ${names}.`)
  }
  if (getNutritionRecipeVerificationIssues(version).length > 0 || containsUnsafeNutritionText(version)) {
    throw new Refusal(400, 'Источник должен подтверждать состав, аллергены и все указанные значения.')
  }
  const mark = { verifiedByUserId: coach.id, verifiedByActorId: coach.id, verifiedAt }
  return { ...version, status: 'verified', verifiedByRole: getCoachRole(coach), ...mark }
}

function retireVersion(
  version: NutritionRecipeVersion,
  coach: MobileUser,
  retiredAt: string,
): NutritionRecipeVersion {
  if (version.status === 'retired') throw new Refusal(409, 'Эта версия рецептуры больше не используется.')
  const mark = { retiredByUserId: coach.id, retiredByActorId: coach.id, retiredAt }
  return { ...version, status: 'retired', retiredByRole: getCoachRole(coach), ...mark }
}

function selectPortion(
  version: NutritionRecipeVersion,
  portionGrams: number,
): NutritionRecipeSelectionSnapshot {
  const { status, verifiedAt, verifiedByActorId, verifiedByRole } = version
  if (status !== 'verified' || !verifiedAt || !verifiedByActorId || !verifiedByRole) {
    throw new Refusal(409, 'Порция рассчитывается только по проверенной рецептуре.')
  }
  const { name, yieldGrams, ingredients, allergens, nutrientsPer100g, provenance } = version
  return {
    recipeId: version.recipeId,
    recipeVersionId: version.id,
    recipeVersion: version.version,
    statusAtSelection: status,
    verifiedAt,
    verifiedByActorId,
    verifiedByRole,
    calculationVersion: version.calculationVersion,
    name,
    yieldGrams,
    ingredients,
    allergens,
    nutrientsPer100g,
    provenance,
    portion: calculateNutritionPortion(nutrientsPer100g, Math.round(portionGrams * 100) / 100),
  }
}
