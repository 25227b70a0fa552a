/*
 * Keeps the recipes of a canteen as numbered versions: each change of content adds a draft, and
 * verifying or retiring changes the status of one version. A handler first finds out whether the
 * user may use the catalog, then loads the recipe, and compares the version the user has seen
 * before it saves. No separate recipe record is written, so the recipe is read back through
 * `listRecipes` after each save. A verified version can be turned into a portion, a snapshot that
 * the client receives and that isn't stored here.
 */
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
import { type AuthenticatedEnv, requireCoach, requireOwnCanteenId } from '../../access'
import { Refusal } from '../../http-error'
import { type Input, readInput } from '../../input'
import { createRecipeVersion, getCoachRole, listRecipes, readRecipeContent } from '../../nutrition/recipe'
import { type Records, requireCurrentVersion } from '../../records'
import type { Server } from '../../server'

const CATALOG = '/nutrition/canteens/:canteenId/recipes'
const VERSION = `${CATALOG}/:recipeId/versions/:versionId`

/**
 * The recipe catalog of a canteen. Canteen staff and coaches write recipes. Only coaches can verify and
 * retire them.
 */
export function nutritionRecipeRoutes({
  records,
  respondIdempotently,
  timestamp,
}: Server): Hono<AuthenticatedEnv> {
  const routes = new Hono<AuthenticatedEnv>()
  // Must be called after the save. It loads the recipe again, so the response contains the new or
  // changed version.
  const buildResponse = (c: Context<AuthenticatedEnv>, canteenId: string, recipeId: string) => ({
    recipe: requireRecipe(records, canteenId, recipeId),
    capabilities: getCapabilities(c.get('user')),
  })

  routes.get(CATALOG, c => {
    const canteenId = requireCatalogAccess(c, records)
    const recipes = listRecipes(records, canteenId)
    return c.json({ canteenId, recipes, capabilities: getCapabilities(c.get('user')) })
  })

  routes.post(CATALOG, async c => {
    const canteenId = requireCatalogAccess(c, records)
    const input = await readInput(c)
    return respondIdempotently(c, () => {
      const recipeId = createId('recipe')
      const versionKey = { recipeId, canteenId, version: 1 }
      const version = createRecipeVersion(versionKey, readRecipeContent(input), c.get('user'), timestamp())
      records.save('nutrition-recipe-version', version)
      return buildResponse(c, canteenId, recipeId)
    })
  })

  routes.post(`${CATALOG}/:recipeId/versions`, async c => {
    const canteenId = requireCatalogAccess(c, records)
    const input = await readInput(c)
    return respondIdempotently(c, () => {
      const recipe = requireUnchangedRecipe(c, records, canteenId, input)
      const draft = input.inputOrNull('draft')
      if (!draft) throw new Refusal(400, 'draft is required')
      // Continues from the highest number: a recipe with versions 1 and 2 gets version 3.
      // `requireUnchangedRecipe` has just made sure that the user has seen version 2.
      const versionKey = { recipeId: recipe.id, canteenId, version: getLatestVersion(recipe) + 1 }
      const version = createRecipeVersion(versionKey, readRecipeContent(draft), c.get('user'), timestamp())
      records.save('nutrition-recipe-version', version)
      return buildResponse(c, canteenId, recipe.id)
    })
  })

  // Both actions need the same checks in the same order and differ only in the function that
  // changes the version. `as const` keeps each pair a tuple, so `change` is typed as a function
  // and not as a string or function.
  for (const [action, change] of [
    ['verify', withVerification],
    ['retire', withRetirement],
  ] as const) {
    routes.post(`${VERSION}/${action}`, async c => {
      // Comes first, because `requireCatalogAccess` would also let canteen staff through.
      const coach = requireCoach(c)
      const canteenId = requireCatalogAccess(c, records)
      const input = await readInput(c)
      return respondIdempotently(c, () => {
        // The version in the path may be an older one, but `expectedVersion` is still compared
        // with the newest version of the recipe.
        const recipe = requireUnchangedRecipe(c, records, canteenId, input)
        const version = requireRecipeVersion(recipe, c.req.param('versionId'))
        records.save('nutrition-recipe-version', change(version, coach, timestamp()))
        return buildResponse(c, canteenId, recipe.id)
      })
    })
  }

  routes.post(`${VERSION}/calculate-portion`, async c => {
    const canteenId = requireCatalogAccess(c, records)
    const input = await readInput(c)
    // Nothing is saved here, so the route needs neither `expectedVersion` nor
    // `respondIdempotently`.
    const recipe = requireRecipe(records, canteenId, c.req.param('recipeId'))
    const version = requireRecipeVersion(recipe, c.req.param('versionId'))
    return c.json({ selection: buildPortionSelection(version, input.number('portionGrams', 0.01, 5000)) })
  })

  return routes
}

/**
 * Returns the canteen ID from the URL path. Coaches may use the catalog of every canteen, canteen staff only
 * their own.
 */
function requireCatalogAccess(c: Context<AuthenticatedEnv>, records: Records): string {
  const canteenId = c.req.param('canteenId') ?? ''
  const isCook = c.get('user').role === 'canteen'
  // For canteen staff this is a comparison of IDs. For others it is the coach that `requireCoach`
  // returns, which counts as true.
  const isAllowed = isCook ? requireOwnCanteenId(c, records) === canteenId : requireCoach(c)
  // A foreign canteen and an unknown one give the same 404.
  if (!isAllowed || !records.find('canteen', canteenId)) throw new Refusal(404, 'Canteen was not found')
  return canteenId
}

/**
 * Tells the client which actions to offer. The routes don't rely on it and call `requireCoach`
 * themselves.
 */
function getCapabilities({ role }: MobileUser): NutritionRecipeCatalog['capabilities'] {
  const isCoach = role !== 'canteen'
  return { canCreateDraft: true, canVerify: isCoach, canRetire: isCoach }
}

/**
 * Searches only the recipes of this canteen, so the ID of a recipe from another one gives a 404.
 */
function requireRecipe(records: Records, canteenId: string, recipeId = ''): NutritionRecipe {
  const recipe = listRecipes(records, canteenId).find(({ id }) => id === recipeId)
  if (!recipe) throw new Refusal(404, 'Recipe was not found')
  return recipe
}

/** Returns the recipe from the URL path. Throws a 409 if it has a newer version than the user has loaded. */
function requireUnchangedRecipe(
  c: Context,
  records: Records,
  canteenId: string,
  input: Input,
): NutritionRecipe {
  const recipe = requireRecipe(records, canteenId, c.req.param('recipeId'))
  requireCurrentVersion(getLatestVersion(recipe), input.integer('expectedVersion', 1, 1_000_000))
  return recipe
}

/**
 * Needs at least one version, because `Math.max()` without arguments is -Infinity. Creating a
 * recipe saves version 1 right away.
 */
function getLatestVersion({ versions }: NutritionRecipe): number {
  return Math.max(...versions.map(({ version }) => version))
}

/**
 * Looks only inside the given recipe, so a version ID that belongs to another recipe isn't
 * accepted.
 */
function requireRecipeVersion({ versions }: NutritionRecipe, versionId: string): NutritionRecipeVersion {
  const version = versions.find(({ id }) => id === versionId)
  if (!version) throw new Refusal(404, 'Version was not found in this recipe')
  return version
}

/** Returns the version as verified by the coach. Throws if it is not a complete draft. */
function withVerification(
  version: NutritionRecipeVersion,
  coach: MobileUser,
  verifiedAt: string,
): NutritionRecipeVersion {
  if (version.status !== 'draft') throw new Refusal(409, 'Проверить можно только черновик рецептуры.')
  const undeclared = findUndeclaredAllergens(version)
  // Checked before the general rules, so the coach reads which allergens are missing and not just
  // that something is incomplete.
  if (undeclared.length > 0) {
    const names = undeclared.join(', ')
    throw new Refusal(400, `В поле «Все аллергены» нет того, что есть в ингредиентах: ${names}.`)
  }
  if (getNutritionRecipeVerificationIssues(version).length > 0 || containsUnsafeNutritionText(version)) {
    throw new Refusal(400, 'Источник должен подтверждать состав, аллергены и все указанные значения.')
  }
  const audit = { verifiedByUserId: coach.id, verifiedByActorId: coach.id, verifiedAt }
  // Returns a copy and leaves the given version unchanged. The caller saves it under the same ID,
  // which replaces the draft.
  return { ...version, status: 'verified', verifiedByRole: getCoachRole(coach), ...audit }
}

/**
 * Returns the version as retired by the coach. Drafts can be retired as well as verified versions,
 * but a second retirement is refused, which keeps the first date and coach.
 */
function withRetirement(
  version: NutritionRecipeVersion,
  coach: MobileUser,
  retiredAt: string,
): NutritionRecipeVersion {
  if (version.status === 'retired') throw new Refusal(409, 'Эта версия рецептуры больше не используется.')
  const audit = { retiredByUserId: coach.id, retiredByActorId: coach.id, retiredAt }
  return { ...version, status: 'retired', retiredByRole: getCoachRole(coach), ...audit }
}

/**
 * Copies what a menu needs to know about the recipe, together with the nutrients of the portion.
 * It includes who verified the version and when, so the selection can be understood without the
 * catalog.
 */
function buildPortionSelection(
  version: NutritionRecipeVersion,
  portionGrams: number,
): NutritionRecipeSelectionSnapshot {
  const { status, verifiedAt, verifiedByActorId, verifiedByRole } = version
  // Checking the three audit fields as well lets TypeScript treat them as present in the snapshot
  // below.
  if (status !== 'verified' || !verifiedAt || !verifiedByActorId || !verifiedByRole) {
    throw new Refusal(409, 'Порция рассчитывается только по проверенной рецептуре.')
  }
  const { name, yieldGrams, ingredients, allergens, nutrientsPer100g, provenance } = version
  // The portion is rounded to hundredths of a gram: 150.456 × 100 = 15045.6 becomes 15046, then
  // 150.46. The smallest allowed portion, 0.01 g, therefore doesn't turn into 0.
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
