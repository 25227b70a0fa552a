/*
 * Builds the markup of the recipe form from the UI state and changes nothing itself. The exported
 * function picks the open editor out of the state and passes it to one helper per section; the
 * helpers for text fields and checkboxes are shared between sections. Each input carries a `data-`
 * attribute that names the editor value it shows, so renaming a field here means renaming it
 * wherever that attribute is read. Where an attribute or a block should be absent, the templates
 * pass false, null or undefined.
 */
import { html, type Markup } from '../../../lib/markup'
import { type NumberRange, numberInput } from '../../../lib/number-fields'
import {
  NUTRITION_RECIPE_NUTRIENT_KEYS,
  NUTRITION_RECIPE_NUTRIENT_MAXIMUMS,
} from '../../../lib/nutrition/nutrients'
import { getLatestNutritionRecipeVersion } from '../../../lib/nutrition/recipes/recipe-editor'
import {
  MAX_RECIPE_GRAMS,
  MAX_RECIPE_INGREDIENTS,
  MAX_RECIPE_NAME_LENGTH,
  MAX_RECIPE_REFERENCE_LENGTH,
} from '../../../lib/nutrition/recipes/recipe-rules'
import {
  NUTRITION_RECIPE_NUTRIENT_LABELS,
  NUTRITION_RECIPE_SOURCE_LABELS,
} from '../../../lib/nutrition/vocabulary'
import type { NutritionRecipeEditor, NutritionRecipeIngredientEditor } from '../../../types/nutrition-recipe'
import type { AppState } from '../../common/state'
import type { NutritionUiState } from '../nutrition-ui'

/**
 * Limits the text of a whole comma-separated list, not the length of one allergen or their number.
 * The dish and its ingredients share it. A browser applies `maxlength` only to what the user
 * types, so a longer value from the state would still be shown.
 */
const MAX_ALLERGENS_LENGTH = 3029

/**
 * Renders the form for a new recipe or a new version. It needs no `data-keep`, because its input is saved in
 * the state at every keystroke.
 */
export function renderNutritionRecipeEditor(
  { isOnline }: Pick<AppState, 'isOnline'>,
  nutritionUi: NutritionUiState,
): Markup | null {
  // A running save disables the outer fieldset, and with it every control inside, including the
  // button that closes the editor. The input therefore can't change while it is being sent.
  const { catalogs, editor, isMutating } = nutritionUi
  if (!editor) return null
  const { canteenId, expectedVersion, mode, recipeId } = editor
  const isNew = mode === 'create'
  // Locks only the save button, so the user can go on typing offline or before the recipes of the
  // canteen are there. The catalog is looked up by the canteen of the editor, which needn't be the
  // one selected on the screen.
  const isLocked = !isOnline || !catalogs.has(canteenId)
  // `expectedVersion` is the version that the edits are based on, so the heading shows the number
  // after it: edits of version 3 are titled as version 4. A new recipe has no id yet and gets an
  // empty `data-recipe-id`.
  return html`<form
    class="card"
    data-nutrition-recipe-editor
    data-canteen-id="${canteenId}"
    data-mode="${mode}"
    data-recipe-id="${recipeId ?? ''}"
    data-expected-version="${expectedVersion}"
  ><fieldset class="stack" ${isMutating && 'disabled'}>
    <header class="card-head">
      <p class="kicker">${isNew ? 'Новая рецептура' : 'Новая версия'}</p>
      <h3>${isNew ? 'Карточка блюда' : `Версия ${expectedVersion + 1}`}</h3>
      <button class="text-action" type="button" data-nutrition-recipe-editor-cancel>Закрыть</button>
    </header>
    ${renderNewerVersion(nutritionUi, editor)}
    <div class="fields">
      ${renderText('Название блюда', 'name', editor.name, MAX_RECIPE_NAME_LENGTH, 'required')}
      <label>Выход блюда, г<input data-recipe-field="yieldGrams" required value="${editor.yieldGrams}" ${numberInput(GRAMS_OF_DISH)}></label>
    </div>
    ${renderIngredients(editor)}
    <section class="stack">
      <h4>Декларация блюда</h4>
      ${renderText('Все аллергены через запятую', 'allergens', editor.allergens, MAX_ALLERGENS_LENGTH)}
      ${renderCheckbox('Аллергены проверены по источнику', 'allergensConfirmed', editor.allergensConfirmed)}
      ${!isNew && html`<p class="muted">Новый состав, выход или новые аллергены нужно сверить с источником ещё раз.</p>`}
    </section>
    ${renderNutrients(editor)}
    ${renderSource(editor)}
    <footer class="save-bar">
      <button class="primary-action" ${isLocked && 'disabled'}>${isNew ? 'Создать черновик' : 'Сохранить новую версию'}</button>
    </footer>
  </fieldset></form>`
}

/**
 * The yield of a dish starts at 1 g, while an ingredient may weigh less: 0.5 g is out of range
 * here but allowed below. Both constants stand after the function that uses them, which works as
 * long as nothing renders while the module is still loading.
 */
const GRAMS_OF_DISH: NumberRange = { min: 1, max: MAX_RECIPE_GRAMS, step: 0.01 }
/**
 * Zero is excluded, so an ingredient that is no longer used has to be removed instead of being set
 * to 0 g.
 */
const GRAMS_OF_INGREDIENT: NumberRange = { min: 0.01, max: MAX_RECIPE_GRAMS, step: 0.01 }

/**
 * Renders a hint if the recipe has got a newer version since the editor was opened. The server refuses the
 * save until the user has rebased the changes.
 */
function renderNewerVersion(
  { catalogs }: NutritionUiState,
  { canteenId, expectedVersion, recipeId }: NutritionRecipeEditor,
): Markup | null {
  // A new recipe has no id and matches nothing in the catalog, so it never gets the hint.
  const recipe = catalogs.get(canteenId)?.catalog.recipes.find(({ id }) => id === recipeId)
  const newest = recipe && getLatestNutritionRecipeVersion(recipe)?.version
  // The first check covers a catalog that isn't loaded, an unknown recipe and a recipe without
  // versions. With edits based on version 3, a catalog that also ends at 3 shows nothing, and one
  // that has reached 4 shows the hint.
  if (!newest || newest <= expectedVersion) return null
  return html`<div class="note is-warning">
    <p>В каталоге уже есть версия ${newest}. Сверьте её состав и аллергены со своими правками.</p>
    <button class="secondary-action" type="button" data-nutrition-recipe-continue>Сохранить мои правки поверх версии ${newest}</button>
  </div>`
}

/**
 * Keeps the number of ingredients between one and the maximum by disabling buttons: the last
 * remaining row can't be removed, and a full list can't be extended.
 */
function renderIngredients({ ingredients }: NutritionRecipeEditor): Markup {
  const isFull = ingredients.length >= MAX_RECIPE_INGREDIENTS
  return html`<section class="stack">
    <header class="card-head">
      <p class="kicker">Состав</p>
      <h4>Ингредиенты</h4>
    </header>
    ${ingredients.map(ingredient => renderIngredient(ingredient, ingredients.length === 1))}
    <button class="secondary-action" type="button" data-nutrition-recipe-add-ingredient ${isFull && 'disabled'}>Добавить</button>
  </section>`
}

function renderIngredient(
  { allergens, amountGrams, id, name }: NutritionRecipeIngredientEditor,
  isOnly: boolean,
): Markup {
  // The id ties the row, its input names and its remove button together. Rows are not told apart
  // by position or by the name of the ingredient, so removing the first of three leaves the others
  // with the same names, and two rows may both say "salt".
  return html`<div class="dish-editor stack" data-nutrition-recipe-ingredient data-ingredient-id="${id}">
    <div class="fields has-figure">
      <label>Ингредиент<input name="${id} name" data-ingredient-field="name" maxlength="${MAX_RECIPE_NAME_LENGTH}" required value="${name}"></label>
      <label>Граммы<input name="${id} grams" data-ingredient-field="amountGrams" required value="${amountGrams}" ${numberInput(GRAMS_OF_INGREDIENT)}></label>
    </div>
    <div class="fields has-figure">
      <label>Аллергены через запятую<input name="${id} allergens" data-ingredient-field="allergens" maxlength="${MAX_ALLERGENS_LENGTH}" value="${allergens}"></label>
      <button class="text-action is-danger" type="button" data-nutrition-recipe-remove-ingredient="${id}" ${isOnly && 'disabled'}>Удалить</button>
    </div>
  </div>`
}

/**
 * The list of keys decides which fields appear and in what order, and each key needs a label and a
 * maximum. The fields are not `required`, because an empty one means that the value is unknown.
 * That differs from 0, which is a known amount and within the range.
 */
function renderNutrients({ nutrientsPer100g }: NutritionRecipeEditor): Markup {
  return html`<section class="stack">
    <h4>На 100 г · пустое поле сохраняется как неизвестное (null)</h4>
    <div class="fields">${NUTRITION_RECIPE_NUTRIENT_KEYS.map(key => {
      const range = { min: 0, max: NUTRITION_RECIPE_NUTRIENT_MAXIMUMS[key], step: 0.001 }
      return html`<label>${NUTRITION_RECIPE_NUTRIENT_LABELS[key]}<input data-recipe-nutrient="${key}" value="${nutrientsPer100g[key]}" ${numberInput(range)}></label>`
    })}</div>
  </section>`
}

function renderSource(editor: NutritionRecipeEditor): Markup {
  // `datetime-local` accepts only a local date and time without a zone, such as
  // `2024-05-01T09:30`. The browser shows any other value as an empty field, and `required` then
  // blocks the form. The boxes for nutrients depend only on `evidenceNutrientKeys`, so one can be
  // ticked although its nutrient has no value.
  return html`<section class="stack">
    <h4>Источник и область подтверждения</h4>
    <label>Тип источника<select data-recipe-field="sourceType">${Object.entries(
      NUTRITION_RECIPE_SOURCE_LABELS,
    ).map(
      ([type, label]) =>
        html`<option value="${type}" ${type === editor.sourceType && 'selected'}>${label}</option>`,
    )}</select></label>
    ${renderText('Название источника', 'sourceName', editor.sourceName, MAX_RECIPE_NAME_LENGTH, 'required')}
    ${renderText('Ссылка или номер документа', 'sourceReference', editor.sourceReference, MAX_RECIPE_REFERENCE_LENGTH)}
    <label>Проверено<input type="datetime-local" data-recipe-field="checkedAt" required value="${editor.checkedAt}"></label>
    ${renderCheckbox('Источник подтверждает состав', 'evidenceIngredients', editor.evidenceIngredients)}
    ${renderCheckbox('Источник подтверждает аллергены', 'evidenceAllergens', editor.evidenceAllergens)}
    <fieldset>
      <legend class="muted">Источник подтверждает значения</legend>
      <div class="checks">${NUTRITION_RECIPE_NUTRIENT_KEYS.map(
        key =>
          html`<label class="check"><input type="checkbox" data-recipe-evidence-nutrient="${key}" ${editor.evidenceNutrientKeys.includes(key) && 'checked'}>${NUTRITION_RECIPE_NUTRIENT_LABELS[key]}</label>`,
      )}</div>
    </fieldset>
  </section>`
}

/**
 * Lists the fields that `renderText` may render, so a misspelt name fails to compile. The yield
 * and the date of the check are not among them, because they need other input attributes.
 */
type TextField = 'allergens' | 'name' | 'sourceName' | 'sourceReference'

/**
 * `required` is the attribute itself and not a boolean: it goes into the tag as it is, and leaving
 * it out makes the field optional.
 */
function renderText(
  label: string,
  field: TextField,
  value: string,
  maxLength: number,
  required?: 'required',
): Markup {
  return html`<label class="is-wide">${label}<input data-recipe-field="${field}" maxlength="${maxLength}" ${required} value="${value}"></label>`
}

function renderCheckbox(
  label: string,
  field: 'allergensConfirmed' | 'evidenceAllergens' | 'evidenceIngredients',
  isChecked: boolean,
): Markup {
  return html`<label class="check"><input type="checkbox" data-recipe-field="${field}" ${isChecked && 'checked'}>${label}</label>`
}
