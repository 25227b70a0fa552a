/*
 * Renders the editor for one dish of a coach's menu: the choice of recipe, the fields, the
 * warnings and the two confirmations. A dish is either typed by hand or linked to a version from
 * the catalog of its canteen, and this link decides which fields are locked. The catalog may not
 * be loaded, and each part handles that case. The warnings and the short description are exported
 * separately and build on the same list of allergens, so they can't disagree about it.
 */
import { html, type Markup } from '../../../lib/markup'
import { numberInput } from '../../../lib/number-fields'
import {
  NUTRITION_PORTION_GRAMS,
  splitNutritionDraftList,
  toOneLine,
} from '../../../lib/nutrition/draft-text'
import { getVerifiedNutritionRecipeVersions } from '../../../lib/nutrition/order/catalog-choice'
import { isNutritionDishIncomplete } from '../../../lib/nutrition/order/order-draft'
import { describeUncheckedExample } from '../../../lib/nutrition/order/zelmor-catalog'
import { listNewAllergens } from '../../../lib/nutrition/recipes/new-allergens'
import { getNutritionRestrictionWarnings } from '../../../lib/nutrition/safety/restriction-warnings'
import {
  MOBILE_NUTRITION_MAX_ALLERGEN_INPUT_LENGTH,
  MOBILE_NUTRITION_MAX_ITEM_NAME_LENGTH,
  MOBILE_NUTRITION_MAX_RECIPE_REFERENCE_LENGTH,
  MOBILE_NUTRITION_MAX_RECIPE_VERSION_LENGTH,
  MOBILE_NUTRITION_MAX_TEXT_LENGTH,
} from '../../../types/nutrition'
import type { NutritionCoachDraftItem } from '../../../types/nutrition-draft'
import type { NutritionRecipeCatalog } from '../../../types/nutrition-recipe'
import type { NutritionUiState } from '../nutrition-ui'

/**
 * Renders the fields of a dish. The section with the recipe and allergens is open while a required field in
 * it is empty.
 */
export function renderNutritionCoachItemEditor(
  item: NutritionCoachDraftItem,
  mealId: string,
  canRemoveItem: boolean,
  canteenId: string,
  nutritionUi: Pick<NutritionUiState, 'catalogs'>,
  kitchenRestrictionCodes: readonly string[] = [],
): Markup {
  // The link to a version in the catalog, not the text of the reference, tells the two kinds of
  // dish apart.
  const isFromCatalog = Boolean(item.catalogRecipeVersionId)
  // A dish from the catalog is never incomplete, because its recipe has filled in all fields.
  const isIncomplete = !isFromCatalog && isNutritionDishIncomplete(item)
  // Locks the name, reference, version and allergens, which come from the recipe. The portion and
  // the note stay editable. Unlike a disabled field, a read-only one can still be focused and is
  // still part of the submitted form.
  const readonly = isFromCatalog && html`readonly`
  // Undefined until the catalog of this canteen is loaded. The list of recipes then offers a
  // button that loads it.
  const catalog = nutritionUi.catalogs.get(canteenId)?.catalog
  // Rendered before the markup, because the number of warnings decides whether their container is
  // hidden. The container itself is there even without warnings.
  const warnings = renderNutritionDishWarnings(item, kitchenRestrictionCodes, catalog)
  return html`<div class="dish-editor stack" data-nutrition-draft-item data-nutrition-item-id="${item.id}">
    <div class="dish-name stack">
      ${renderCatalogChoice(item, canteenId, catalog)}
      <label><span class="${item.name && 'visually-hidden'}">Блюдо</span><input data-nutrition-item-field="name" value="${toOneLine(item.name)}" maxlength="${MOBILE_NUTRITION_MAX_ITEM_NAME_LENGTH}" required ${readonly}></label>
    </div>
    <div class="folds">
      <label>Граммы<input data-nutrition-item-field="portionGrams" value="${item.portionGrams}" ${numberInput({ ...NUTRITION_PORTION_GRAMS, step: 'any' })} required></label>
      <details data-keep="dish ${item.id} ${String(isIncomplete)}" data-nutrition-item-details ${isIncomplete && 'open'}>
        <summary><span>Рецептура и аллергены <small class="muted" data-nutrition-item-recipe>${describeNutritionDishRecipe(item, catalog)}</small></span></summary>
        <div class="stack">
          <div class="fields has-figure">
            <label>Рецептура / источник<input data-nutrition-item-field="recipeReference" value="${item.recipeReference}" maxlength="${MOBILE_NUTRITION_MAX_RECIPE_REFERENCE_LENGTH}" required ${readonly}></label>
            <label>Версия рецептуры<input data-nutrition-item-field="recipeVersion" value="${item.recipeVersion}" maxlength="${MOBILE_NUTRITION_MAX_RECIPE_VERSION_LENGTH}" required ${readonly}></label>
          </div>
          <label>Аллергены через запятую<input data-nutrition-item-field="allergens" value="${toOneLine(item.allergens, ', ')}" maxlength="${MOBILE_NUTRITION_MAX_ALLERGEN_INPUT_LENGTH}" ${readonly}></label>
          <label>Личное примечание спортсмену — столовая не видит<input data-nutrition-item-field="note" value="${item.note}" maxlength="${MOBILE_NUTRITION_MAX_TEXT_LENGTH}"></label>
          <button class="text-action is-danger" type="button" data-nutrition-remove-item="${item.id}" data-nutrition-meal="${mealId}" ${!canRemoveItem && 'disabled'}>Удалить блюдо</button>
        </div>
      </details>
    </div>
    <div class="note is-warning" role="status" data-nutrition-item-warnings ${warnings.length === 0 && 'hidden'}>${warnings}</div>
    <div class="checks">
      ${renderNutritionItemCheckbox('recipeConfirmed', 'Эта рецептура проверена', item)}
      ${renderNutritionItemCheckbox('allergensConfirmed', 'Аллергены этого блюда проверены', item)}
    </div>
  </div>`
}

/** Renders one line for each warning about the dish, for example if it may contradict a restriction. */
export function renderNutritionDishWarnings(
  item: NutritionCoachDraftItem,
  kitchenRestrictionCodes: readonly string[],
  catalog: NutritionRecipeCatalog | undefined,
): Markup[] {
  // Includes allergens that the catalog adds to those in the draft, so a restriction is also
  // compared with those.
  const allergens = listAllergens(item, catalog)
  const warnings = getNutritionRestrictionWarnings(kitchenRestrictionCodes, item.name, allergens)
  // An empty or missing text produces no line, so the length of the result is the number of
  // warnings that are really shown.
  return [...warnings, describeUncheckedExample(item)].flatMap(text =>
    text ? [html`<span>${text}</span>`] : [],
  )
}

/**
 * Renders the list of recipes: as a small arrow in the field with the name of the dish, or as a labeled field
 * if there is no name yet.
 */
function renderCatalogChoice(
  { catalogRecipeVersionId: selectedId, id, name }: NutritionCoachDraftItem,
  canteenId: string,
  catalog: NutritionRecipeCatalog | undefined,
): Markup {
  // Without a catalog there are no choices, so a version selected earlier counts as unavailable.
  // For "buckwheat-v2" and no catalog, the list is shown as a labeled field with an extra option
  // for that version. Without this option the select would fall back to manual input, although the
  // dish is still linked.
  const choices = catalog ? getVerifiedNutritionRecipeVersions(catalog) : []
  const isUnavailable = selectedId && !choices.some(({ version }) => version.id === selectedId)
  // The small arrow has no visible label, so it is used only if the name identifies the dish and
  // there is no problem to explain.
  const isInName = name !== '' && !isUnavailable
  // The empty value stands for manual input. The option for an unavailable version is selected but
  // disabled, so it can be kept but not chosen again. Inside the loop, "name" is the name of the
  // recipe and hides the name of the dish.
  return html`<label class="${!isUnavailable && 'picker'} ${isInName && 'is-in-field'}"><span class="${isInName && 'visually-hidden'}">Проверенная рецептура каталога</span><select data-nutrition-catalog-recipe>
      <option value="">Ручной ввод / прежняя рецептура</option>
      ${isUnavailable && html`<option value="${selectedId}" selected disabled>Выбранная версия сейчас недоступна — обновите каталог</option>`}
      ${choices.map(({ version: { id: versionId, name, version } }) => html`<option value="${versionId}" ${versionId === selectedId && 'selected'}>${name} · версия ${version}</option>`)}
    </select>${catalog && html`<small class="visually-hidden">В список входят только версии со статусом «Проверено».</small>`}</label>
    ${!catalog && html`<button class="text-action" type="button" data-keep="catalog for ${id}" data-nutrition-recipe-load-for-canteen="${canteenId}">Загрузить каталог столовой</button>`}`
}

/**
 * Renders a confirmation. A dish from the catalog is confirmed automatically, so its checkbox is disabled. In
 * a new version of an order all confirmations are removed, and the coach has to check them again.
 */
function renderNutritionItemCheckbox(
  field: 'allergensConfirmed' | 'recipeConfirmed',
  label: string,
  item: NutritionCoachDraftItem,
): Markup {
  // Both parts are needed. If a confirmation of a dish from the catalog is removed, for example
  // after a new restriction, its checkbox must be usable again.
  const isLocked = item.catalogRecipeVersionId && item[field]
  return html`<label class="check"><input type="checkbox" data-nutrition-item-field="${field}" ${item[field] && 'checked'} ${isLocked && 'disabled'}> ${label}</label>`
}

/** Describes the recipe and the allergens, which stay visible while the section is collapsed. */
export function describeNutritionDishRecipe(
  item: NutritionCoachDraftItem,
  catalog: NutritionRecipeCatalog | undefined,
): string {
  const { recipeReference, recipeVersion } = item
  const allergens = listAllergens(item, catalog).join(', ')
  // A version alone does not count as filled in: without a reference and allergens the text is "Не
  // заполнено".
  if (!recipeReference && !allergens) return 'Не заполнено'
  // Version "v2" with the allergen "молоко" gives "v2 · молоко", and without allergens "v2 ·
  // аллергены не указаны". An empty version is left out together with its separator.
  return [recipeVersion, allergens || 'аллергены не указаны'].filter(Boolean).join(' · ')
}

/**
 * Joins the allergens typed in the draft with those that the catalog adds for the same recipe. The
 * typed ones come first.
 */
function listAllergens(
  { allergens, recipeReference, recipeVersion }: NutritionCoachDraftItem,
  catalog: NutritionRecipeCatalog | undefined,
): string[] {
  const declared = splitNutritionDraftList(allergens, ',')
  // The lookup receives the list that is already split, along with the reference and version that
  // identify the recipe. The draft itself is not changed, so the input field still shows only its
  // own allergens.
  return [...declared, ...listNewAllergens(catalog, { allergens: declared, recipeReference, recipeVersion })]
}
