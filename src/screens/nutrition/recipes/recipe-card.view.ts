/*
 * Renders a recipe from a canteen's catalog as nested disclosures: the recipe, its versions and,
 * inside the selected version, the composition, a portion calculator and the actions. The selected
 * recipe and version IDs in the nutrition state decide how deep the markup goes. Nothing here
 * changes state: the controls carry data attributes, and a calculated portion comes back through
 * `portionPreview`. A nutrient of null means unknown, which is shown as missing and never treated
 * as zero.
 */
import { formatDateTime } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { memoize } from '../../../lib/memoize'
import { numberInput } from '../../../lib/number-fields'
import { formatNutritionPortion, formatNutritionRecipeNutrient } from '../../../lib/nutrition/formats'
import { NUTRITION_RECIPE_NUTRIENT_KEYS } from '../../../lib/nutrition/nutrients'
import { isNutritionRecipeVersionCurrentlySelectable } from '../../../lib/nutrition/order/catalog-choice'
import {
  getLatestNutritionRecipeVersion,
  getNutritionRecipeVersionWord,
} from '../../../lib/nutrition/recipes/recipe-editor'
import { CALCULATED_PORTION_GRAMS } from '../../../lib/nutrition/recipes/recipe-selection'
import {
  NUTRITION_RECIPE_NUTRIENT_LABELS,
  NUTRITION_RECIPE_SOURCE_LABELS,
} from '../../../lib/nutrition/vocabulary'
import { isCoachRole } from '../../../lib/selection'
import type { NutritionNutrientKey } from '../../../types/nutrition'
import type {
  NutritionRecipe,
  NutritionRecipeCatalog,
  NutritionRecipeIngredient,
  NutritionRecipeNutrients,
  NutritionRecipePortionPreview,
  NutritionRecipeVersion,
} from '../../../types/nutrition-recipe'
import type { AppState } from '../../common/state'
import { renderNutritionRecipeStatus } from '../chips.view'
import type { NutritionUiState } from '../nutrition-ui'

/**
 * The part of the app state that the card needs, so callers don't have to supply a whole
 * `AppState`.
 */
type User = Pick<AppState, 'isOnline' | 'session'>

/**
 * Renders a recipe. Its versions are rendered only if it is open, because a catalog may contain hundreds of
 * recipes.
 */
export function renderNutritionRecipeCard(
  state: User,
  nutritionUi: NutritionUiState,
  recipe: NutritionRecipe,
  catalog: NutritionRecipeCatalog,
): Markup | null {
  // Exactly one recipe can match the selected ID, so the others take the cheap path without their
  // versions.
  if (recipe.id !== nutritionUi.selectedRecipeId) return renderClosedCard(recipe)
  const latest = getLatestNutritionRecipeVersion(recipe)
  return (
    latest &&
    html`<details data-nutrition-recipe="${recipe.id}" open>
      ${renderCardHead(recipe, latest)}
      ${renderVersions(state, nutritionUi, recipe, catalog, latest.version)}
    </details>`
  )
}

/**
 * Memoized by recipe, so the markup may depend on nothing but the recipe. Anything read here from
 * the user or the nutrition state could go stale in the cached card.
 */
const renderClosedCard = memoize((recipe: NutritionRecipe): Markup | null => {
  const latest = getLatestNutritionRecipeVersion(recipe)
  return (
    latest && html`<details data-nutrition-recipe="${recipe.id}">${renderCardHead(recipe, latest)}</details>`
  )
})

function renderCardHead({ versions }: NutritionRecipe, latest: NutritionRecipeVersion): Markup {
  // With a single version, the version number is hidden visually but stays available to screen
  // readers. From two versions on, everyone sees it.
  const count = versions.length
  // A verified status is treated the same way: it is the normal case, so only other statuses take
  // up space on the card.
  const status = renderNutritionRecipeStatus(latest.status)
  return html`<summary><span class="section-name">
    <small class="visually-hidden">Рецептура · ${count} ${getNutritionRecipeVersionWord(count)}</small>
    <strong>${latest.name}</strong>
    <span class="muted"><span class="${count === 1 && 'visually-hidden'}">Последняя версия ${latest.version} ·</span> выход ${formatNutritionPortion(latest.yieldGrams)}</span>
    ${latest.status === 'verified' ? html`<span class="visually-hidden">${status}</span>` : status}
  </span></summary>`
}

function renderVersions(
  state: User,
  nutritionUi: NutritionUiState,
  recipe: NutritionRecipe,
  catalog: NutritionRecipeCatalog,
  latest: number,
): Markup {
  // Copied first, because `sort` works in place and would reorder the recipe held in the state.
  // Versions 1, 3, 2 are listed as 3, 2, 1.
  const versions = [...recipe.versions].sort((left, right) => right.version - left.version)
  return html`<div class="rows">${versions.map(version =>
    renderNutritionRecipeVersion(state, nutritionUi, recipe, version, catalog, latest),
  )}</div>`
}

/**
 * `expectedVersion` is the number of the recipe's latest version. It is compared with this
 * version's number to decide whether a new version may be started from here.
 */
export function renderNutritionRecipeVersion(
  state: User,
  nutritionUi: NutritionUiState,
  recipe: NutritionRecipe,
  version: NutritionRecipeVersion,
  catalog: NutritionRecipeCatalog,
  expectedVersion: number,
): Markup {
  // The summary is rendered for every version, but the body only for the selected one. Opening
  // another version therefore needs a change of `selectedVersionId` and a new render.
  const isOpen = version.id === nutritionUi.selectedVersionId
  const isComplete = findMissingNutrients(version.nutrientsPer100g).length === 0
  return html`<details data-nutrition-recipe-version="${version.id}" ${isOpen && 'open'}>
    <summary><span class="section-name">
      <strong>Версия ${version.version}</strong>
      ${renderNutritionRecipeStatus(version.status)}
      <small>${formatDateTime(version.createdAt)} · ${isComplete ? 'Все поля заполнены' : 'Данные неполные'}</small>
    </span></summary>
    ${
      isOpen &&
      html`<div class="stack">
        ${renderContent(version)}
        ${isNutritionRecipeVersionCurrentlySelectable(version) && renderPortionTool(state, nutritionUi, version)}
        ${renderActions(state, nutritionUi, recipe, version, catalog, version.version === expectedVersion)}
      </div>`
    }
  </details>`
}

function renderContent(version: NutritionRecipeVersion): Markup {
  const { allergens, allergensConfirmed, ingredients, nutrientsPer100g, provenance, status, yieldGrams } =
    version
  // Names the gaps below the tiles. The note is left out when every nutrient has a value.
  const missing = findMissingNutrients(nutrientsPer100g)
  return html`<section>
      <h3>Состав на выход ${formatNutritionPortion(yieldGrams)}</h3>
      <dl class="rows">${ingredients.map(renderIngredient)}</dl>
    </section>
    <section class="stack">
      <h3>Пищевая ценность на 100 г</h3>
      ${renderNutrients(nutrientsPer100g)}
      ${
        missing.length > 0 &&
        html`<p class="note" data-nutrition-recipe-incomplete>Неполные исходные данные: ${formatNutrientNames(missing)}. Неизвестные значения сохранены как null.</p>`
      }
    </section>
    <ul class="recipe-allergens">
      <li><strong>Аллергены:</strong> ${allergens.join(', ') || 'не заявлены'}</li>
      <li class="${allergensConfirmed && status === 'verified' && 'visually-hidden'}"><strong>Проверка аллергенов:</strong> ${allergensConfirmed ? 'отмечена' : 'не отмечена'}</li>
    </ul>
    <ul class="muted">
      <li>Источник: ${NUTRITION_RECIPE_SOURCE_LABELS[provenance.sourceType]} · ${provenance.sourceName}</li>
      ${provenance.sourceReference && html`<li>Ссылка / документ: ${provenance.sourceReference}</li>`}
      <li>Проверен источник: ${formatDateTime(provenance.checkedAt)}</li>
    </ul>`
}

function renderIngredient({ allergens, amountGrams, name }: NutritionRecipeIngredient): Markup {
  return html`<div class="row">
    <dt>${name}${allergens.length > 0 && html`<br><small>Аллергены: ${allergens.join(', ')}</small>`}</dt>
    <dd>${formatNutritionPortion(amountGrams)}</dd>
  </div>`
}

/**
 * Serves both the values per 100 g and those of a calculated portion. The tiles follow the order
 * of `NUTRITION_RECIPE_NUTRIENT_KEYS`, and an unknown value keeps its tile, marked as missing, so
 * that it isn't overlooked.
 */
function renderNutrients(nutrients: NutritionRecipeNutrients): Markup {
  return html`<div class="tiles">${NUTRITION_RECIPE_NUTRIENT_KEYS.map(key => {
    const value = nutrients[key]
    return html`<p class="tile${value === null && ' is-missing'}">${NUTRITION_RECIPE_NUTRIENT_LABELS[key]}<strong>${formatNutritionRecipeNutrient(value)}</strong></p>`
  })}</div>`
}

function renderPortionTool(
  { isOnline }: User,
  nutritionUi: NutritionUiState,
  { canteenId, id, recipeId }: NutritionRecipeVersion,
): Markup {
  const { isMutating, portionPreview } = nutritionUi
  // The state holds one preview for all versions. One that was calculated for another version is
  // ignored, and the field then starts at 100 g again.
  const preview = portionPreview?.recipeVersionId === id ? portionPreview : null
  // Blocks the field and the button during a calculation or while a recipe is being written.
  const isLocked = isMutating || preview?.isLoading
  return html`<section class="stack">
    <div class="fields">
      <label>Порция, г<input
        value="${preview?.portionGrams ?? '100'}"
        data-nutrition-recipe-portion
        ${numberInput({ ...CALCULATED_PORTION_GRAMS, step: 0.01 })}
        ${(isLocked || isReadOnlyCatalog(isOnline, nutritionUi, canteenId)) && 'disabled'}
      ></label>
      <button
        class="secondary-action"
        type="button"
        data-nutrition-recipe-calculate
        data-recipe-id="${recipeId}"
        data-version-id="${id}"
        ${(isLocked || !isOnline) && 'disabled'}
      >${preview?.isLoading ? 'Расчёт…' : 'Рассчитать на сервере'}</button>
    </div>
    <div aria-live="polite">${preview && renderNutritionRecipePortionPreview(preview)}</div>
  </section>`
}

/**
 * An error takes precedence over a selection. With neither, as before the first result, nothing is
 * rendered.
 */
export function renderNutritionRecipePortionPreview({
  error,
  selection,
}: NutritionRecipePortionPreview): Markup | null {
  if (error) {
    return html`<p class="status-error" role="alert" data-nutrition-recipe-portion-preview>${error}</p>`
  }
  if (!selection) return null
  // Completeness and the missing nutrients are taken from the calculated portion, not worked out
  // again from its values.
  const { completeness, missingNutrients, nutrients, portionGrams } = selection.portion
  return html`<section class="stack" data-nutrition-recipe-portion-preview>
    <h3>Расчёт сервера · ${formatNutritionPortion(portionGrams)}</h3>
    ${renderNutrients(nutrients)}
    <p class="muted">${
      completeness === 'complete'
        ? 'Расчёт содержит все поддерживаемые показатели.'
        : `Расчёт неполный: ${formatNutrientNames(missingNutrients)}.`
    }</p>
  </section>`
}

function renderActions(
  { isOnline, session }: User,
  nutritionUi: NutritionUiState,
  recipe: NutritionRecipe,
  version: NutritionRecipeVersion,
  { canteenId, capabilities }: NutritionRecipeCatalog,
  isLatest: boolean,
): Markup {
  const isCoach = isCoachRole(session.user?.role)
  // Locking disables the buttons but doesn't hide them. Which buttons exist depends on the role,
  // the capabilities and the version's status.
  const isLocked = nutritionUi.isMutating || isReadOnlyCatalog(isOnline, nutritionUi, canteenId)
  // Shared by the three buttons below. For a coach with all capabilities, a latest version in
  // draft offers all three, whereas an older verified one offers only retiring.
  const target = html`type="button" data-version-id="${version.id}" ${isLocked && 'disabled'}`
  return html`<div class="actions">
    ${
      isCoach &&
      capabilities.canVerify &&
      version.status === 'draft' &&
      html`<button class="primary-action" data-nutrition-recipe-verify="${recipe.id}" ${target}>Проверить</button>`
    }
    ${
      capabilities.canCreateDraft &&
      isLatest &&
      html`<button class="secondary-action" data-nutrition-recipe-revise="${recipe.id}" ${target}>Новая версия</button>`
    }
    ${
      isCoach &&
      capabilities.canRetire &&
      version.status !== 'retired' &&
      html`<button class="secondary-action is-danger" data-nutrition-recipe-retire="${recipe.id}" ${target}>Вывести версию</button>`
    }
  </div>`
}

/** True without a connection, and until the server has confirmed the stored catalog. */
export function isReadOnlyCatalog(
  isOnline: boolean,
  { catalogs }: Pick<NutritionUiState, 'catalogs'>,
  canteenId: string,
): boolean {
  // A canteen without a loaded catalog gives undefined here, which is not 'cache', so online it
  // doesn't count as read-only.
  return !isOnline || catalogs.get(canteenId)?.source === 'cache'
}

/**
 * Compares with null strictly, so a nutrient of 0 is a known value. For example, protein 0 and fat
 * null report only fat.
 */
function findMissingNutrients(nutrients: NutritionRecipeNutrients): NutritionNutrientKey[] {
  return NUTRITION_RECIPE_NUTRIENT_KEYS.filter(key => nutrients[key] === null)
}

/**
 * Keeps the order of the given keys and returns an empty text for an empty list, so callers check
 * for gaps first.
 */
function formatNutrientNames(keys: readonly NutritionNutrientKey[]): string {
  return keys.map(key => NUTRITION_RECIPE_NUTRIENT_LABELS[key]).join(', ')
}
