/*
 * Moves a recipe between its saved versions, the text fields of a form and the draft for the
 * server. An editor starts empty or from a saved version, is read back from the form, and becomes
 * a draft that the recipe rules check; the path of the first issue is then translated into a
 * Russian message. Amounts stay texts until the draft is made, so unfinished input isn't lost. The
 * expected version travels along unchanged, unless the editor is rebased on a version saved in the
 * meantime.
 */
import type {
  NutritionRecipe,
  NutritionRecipeDraft,
  NutritionRecipeEditor,
  NutritionRecipeIngredientEditor,
  NutritionRecipeVersion,
} from '../../../types/nutrition-recipe'
import { parseNumber } from '../../forms'
import { isoToLocalDateTime, localDateTimeToIso } from '../../reported-time'
import { formatRussianCount } from '../../text'
import { splitNutritionDraftList, toOneLine } from '../draft-text'
import { createNutritionMutationId } from '../mutations'
import { createRecordByNutrient, NUTRITION_RECIPE_NUTRIENT_KEYS } from '../nutrients'
import { isChecked, listWithAttribute, readControlValue } from '../order/draft-form'
import { containsUnsafeNutritionText } from '../safety/unsafe-text'
import { normalizeLocalComparableText } from '../type-guards'
import { isNutritionRecipeSourceType, NUTRITION_RECIPE_NUTRIENT_LABELS } from '../vocabulary'
import { validateNutritionRecipeDraft } from './recipe-rules'

/**
 * Versions may come in any order: 1, 4, 2 gives version 4. The list is copied first because `sort`
 * would reorder the array of the recipe itself. Returns null for a recipe without versions.
 */
export function getLatestNutritionRecipeVersion({
  versions,
}: Pick<NutritionRecipe, 'versions'>): NutritionRecipeVersion | null {
  return [...versions].sort((left, right) => right.version - left.version)[0] ?? null
}

export function getNutritionRecipeVersionWord(count: number): string {
  return formatRussianCount(count, 'версия', 'версии', 'версий')
}

/**
 * The id is cut to 100 characters because the recipe rules reject a longer one. It must be unique
 * within the recipe, so each new row needs its own call.
 */
export function createEmptyNutritionRecipeIngredientEditor(): NutritionRecipeIngredientEditor {
  return {
    allergens: '',
    amountGrams: '',
    id: createNutritionMutationId('ingredient').slice(0, 100),
    name: '',
  }
}

/**
 * Expected version 0 means that no version exists yet. Everything that needs evidence starts
 * unchecked, and one blank ingredient row is ready because a recipe without ingredients is
 * invalid.
 */
export function createEmptyNutritionRecipeEditor(canteenId: string): NutritionRecipeEditor {
  return {
    canteenId,
    mode: 'create',
    recipeId: null,
    expectedVersion: 0,
    name: '',
    yieldGrams: '',
    allergens: '',
    allergensConfirmed: false,
    ingredients: [createEmptyNutritionRecipeIngredientEditor()],
    nutrientsPer100g: createRecordByNutrient(() => ''),
    sourceName: '',
    sourceReference: '',
    sourceType: 'canteen_recipe',
    checkedAt: toNutritionRecipeDateTimeInput(new Date().toISOString()),
    evidenceIngredients: false,
    evidenceAllergens: false,
    evidenceNutrientKeys: [],
  }
}

/**
 * Takes the content from the given version but the expected version from the newest one. If a user
 * edits version 2 while version 4 exists, the editor expects 4, and the change becomes its
 * successor. An unknown nutrient (null) turns into an empty text, whereas 0 stays "0". The
 * evidence keys are copied, so a change in the editor doesn't reach the saved version.
 */
export function createNutritionRecipeEditorFromVersion(
  recipe: NutritionRecipe,
  version: NutritionRecipeVersion,
): NutritionRecipeEditor {
  const { nutrientsPer100g, provenance } = version
  const { evidenceScope } = provenance
  return {
    canteenId: recipe.canteenId,
    mode: 'revise',
    recipeId: recipe.id,
    expectedVersion: getLatestNutritionRecipeVersion(recipe)?.version ?? version.version,
    name: version.name,
    yieldGrams: String(version.yieldGrams),
    allergens: formatAllergens(version.allergens),
    allergensConfirmed: version.allergensConfirmed,
    ingredients: version.ingredients.map(({ allergens, amountGrams, id, name }) => ({
      allergens: formatAllergens(allergens),
      amountGrams: String(amountGrams),
      id,
      name,
    })),
    nutrientsPer100g: createRecordByNutrient(key => String(nutrientsPer100g[key] ?? '')),
    sourceName: provenance.sourceName,
    sourceReference: provenance.sourceReference ?? '',
    sourceType: provenance.sourceType,
    checkedAt: toNutritionRecipeDateTimeInput(provenance.checkedAt),
    evidenceIngredients: evidenceScope.ingredients,
    evidenceAllergens: evidenceScope.allergens,
    evidenceNutrientKeys: [...evidenceScope.nutrientKeys],
  }
}

/**
 * Joins with the comma at which `readDraft` and `rebaseRecipe` split the text again, so the
 * separators have to change together.
 */
const formatAllergens = (allergens: readonly string[]): string => toOneLine(allergens.join(', '), ', ')

/**
 * Formats a timestamp for a field with date and time, in the time zone of the device. Returns an empty text
 * for an invalid timestamp.
 */
export function toNutritionRecipeDateTimeInput(value: unknown): string {
  // The length of the pattern is 16, which cuts off the seconds: "2026-03-01T08:00:00" becomes
  // "2026-03-01T08:00".
  return isoToLocalDateTime(value).slice(0, 'YYYY-MM-DDTHH:MM'.length)
}

/**
 * Reads the recipe from the form of the editor. Returns null if the form doesn't say to which canteen and
 * recipe version it belongs, or has an unknown kind of source.
 */
export function captureNutritionRecipeEditor(form: HTMLElement): NutritionRecipeEditor | null {
  const { canteenId, expectedVersion: versionText, mode, recipeId } = form.dataset
  // A missing attribute counts as version 0, as for a new recipe. Text that isn't a number becomes
  // NaN, which the integer check below rejects.
  const expectedVersion = Number(versionText ?? 0)
  const sourceType = readText(form, 'sourceType')
  if (!canteenId || (mode !== 'create' && mode !== 'revise')) return null
  if (!Number.isInteger(expectedVersion) || expectedVersion < 0) return null
  if (!isNutritionRecipeSourceType(sourceType)) return null
  // An empty `recipeId` attribute becomes null, as in an empty editor. Texts are taken over
  // without validation, because the form must be readable while it is still incomplete;
  // `nutritionRecipeEditorToDraft` checks them later.
  return {
    canteenId,
    mode,
    recipeId: recipeId || null,
    expectedVersion,
    name: readText(form, 'name'),
    yieldGrams: readText(form, 'yieldGrams'),
    allergens: readText(form, 'allergens'),
    allergensConfirmed: isChecked(form, '[data-recipe-field="allergensConfirmed"]'),
    ingredients: listWithAttribute(form, 'data-nutrition-recipe-ingredient').flatMap(captureIngredient),
    nutrientsPer100g: createRecordByNutrient(key =>
      readControlValue(form, `[data-recipe-nutrient="${key}"]`).trim(),
    ),
    sourceName: readText(form, 'sourceName'),
    sourceReference: readText(form, 'sourceReference'),
    sourceType,
    checkedAt: readText(form, 'checkedAt'),
    evidenceIngredients: isChecked(form, '[data-recipe-field="evidenceIngredients"]'),
    evidenceAllergens: isChecked(form, '[data-recipe-field="evidenceAllergens"]'),
    evidenceNutrientKeys: NUTRITION_RECIPE_NUTRIENT_KEYS.filter(key =>
      isChecked(form, `[data-recipe-evidence-nutrient="${key}"]`),
    ),
  }
}

/**
 * Unchecks the checkboxes for what the source of the recipe proves (the evidence). Call this after a change
 * of the ingredients, because the user has to check the source again. Does nothing for a new recipe.
 */
export function uncheckRecipeEvidence(form: HTMLElement): void {
  if (form.dataset.mode !== 'revise') return
  // The prefix match `^="evidence"` covers the checkboxes for ingredients and allergens. Those for
  // nutrients have an attribute of their own and need the third selector.
  const checkboxes = form.querySelectorAll<HTMLInputElement>(
    '[data-recipe-field="allergensConfirmed"], [data-recipe-field^="evidence"], [data-recipe-evidence-nutrient]',
  )
  // Setting `checked` in a script fires no change event, so listeners for user input don't run
  // here.
  for (const checkbox of checkboxes) checkbox.checked = false
}

/**
 * Makes the edited recipe the next version after one that another user has saved in the meantime. Adds the
 * allergens of that version, and unchecks the evidence, because the user has to check the source again.
 */
export function rebaseRecipe(
  editor: NutritionRecipeEditor,
  { allergens, ingredients, version }: NutritionRecipeVersion,
): NutritionRecipeEditor {
  // The allergens of the saved ingredients are included too, because the editor keeps its own
  // ingredients and would otherwise lose an allergen that was named only there.
  const declared = [...allergens, ...ingredients.flatMap(ingredient => ingredient.allergens)]
  const names = splitNutritionDraftList(`${formatAllergens(declared)}, ${editor.allergens}`, ',')
  // Names that compare as equal are merged. A map keeps the position of the first entry but the
  // value of the last, so the spelling from the editor, which comes later in the list, wins.
  const byName = new Map(names.map(name => [normalizeLocalComparableText(name), name]))
  // Name, yield, ingredients, nutrients and source stay as the user edited them; nothing but the
  // allergens is merged from the saved version.
  return {
    ...editor,
    expectedVersion: version,
    allergens: [...byName.values()].join(', '),
    allergensConfirmed: false,
    evidenceIngredients: false,
    evidenceAllergens: false,
    evidenceNutrientKeys: [],
  }
}

/**
 * Returns a list of one or no ingredient for the `flatMap` of the caller, so a row without an id
 * is left out instead of producing an entry that can't be identified.
 */
function captureIngredient(row: HTMLElement): NutritionRecipeIngredientEditor[] {
  const { ingredientId: id } = row.dataset
  const read = (field: string): string => readControlValue(row, `[data-ingredient-field="${field}"]`).trim()
  return id
    ? [{ allergens: read('allergens'), amountGrams: read('amountGrams'), id, name: read('name') }]
    : []
}

function readText(form: HTMLElement, field: string): string {
  return readControlValue(form, `[data-recipe-field="${field}"]`).trim()
}

/**
 * The field `ok` tells the two cases apart, so the draft is accessible only after a check for
 * success.
 */
type RecipeDraftResult = { ok: true; draft: NutritionRecipeDraft } | { ok: false; error: string }

/** Returns the recipe as the server expects it, or an error message for the first invalid field. */
export function nutritionRecipeEditorToDraft(editor: NutritionRecipeEditor): RecipeDraftResult {
  const draft = readDraft(editor)
  // The rules list issues in a fixed order, so a recipe with a bad name and a bad yield reports
  // the name first. The user sees one message at a time.
  const [issue] = validateNutritionRecipeDraft(draft)
  if (issue) return { ok: false, error: describeIssue(issue) }
  const error =
    'Текст рецептуры содержит небезопасное медицинское обещание, ограничение воды или автоматическую сгонку веса.'
  // The search for unsafe text runs last and covers the whole draft, not a single field, so its
  // message can't name the place.
  return containsUnsafeNutritionText(draft) ? { ok: false, error } : { ok: true, draft }
}

/**
 * Converts the texts of the form to the fields of the request. Keep the order of the fields: a repeated
 * request gets the same idempotency key only if its JSON text is the same.
 */
function readDraft(editor: NutritionRecipeEditor): NutritionRecipeDraft {
  const { evidenceAllergens, evidenceIngredients, evidenceNutrientKeys, nutrientsPer100g } = editor
  return {
    allergens: splitNutritionDraftList(editor.allergens, ','),
    allergensConfirmed: editor.allergensConfirmed,
    ingredients: editor.ingredients.map(({ allergens, amountGrams, id, name }) => ({
      allergens: splitNutritionDraftList(allergens, ','),
      amountGrams: readAmount(amountGrams),
      id,
      name: name.trim(),
    })),
    name: editor.name.trim(),
    nutrientsPer100g: createRecordByNutrient(key => {
      // A blank field means an unknown nutrient and becomes null. This has to be decided before
      // the number is read, because "0" is a real amount and invalid text must remain an error.
      const text = nutrientsPer100g[key].trim()
      return text ? readAmount(text) : null
    }),
    provenance: {
      checkedAt: localDateTimeToIso(editor.checkedAt) ?? '',
      evidenceScope: {
        allergens: evidenceAllergens,
        ingredients: evidenceIngredients,
        nutrientKeys: evidenceNutrientKeys,
      },
      sourceName: editor.sourceName.trim(),
      sourceReference: editor.sourceReference.trim() || null,
      sourceType: editor.sourceType,
    },
    yieldGrams: readAmount(editor.yieldGrams),
  }
}

/** Returns NaN for an invalid number, which `validateNutritionRecipeDraft` rejects. */
function readAmount(text: string): number {
  // NaN is used instead of null because null is a valid nutrient value. With null, a mistyped
  // amount such as "1,2x" would be saved silently as unknown.
  return parseNumber(text) ?? Number.NaN
}

/**
 * The first matching pattern wins, so the specific ingredient patterns must stay above
 * `/^ingredients/`. That one catches the rest: `ingredients`, `ingredients.2` and
 * `ingredients.2.id`. The source patterns are anchored only at the end because their paths begin
 * with `provenance.`.
 */
const ISSUE_MESSAGES: readonly [issue: RegExp, error: string][] = [
  [/^name$/, 'Укажите название блюда до 160 символов.'],
  [/^yieldGrams$/, 'Выход блюда должен быть от 1 до 100000 г с точностью до 0,01 г.'],
  [
    /^ingredients\.\d+\.(name|amountGrams)$/,
    'Для каждого ингредиента укажите название и точное количество в граммах.',
  ],
  [/^ingredients\.\d+\.allergens$/, 'В одном ингредиенте допускается до 30 уникальных аллергенов.'],
  [/^ingredients/, 'Добавьте от 1 до 100 ингредиентов с уникальными идентификаторами.'],
  [/^allergens$/, 'В декларации блюда допускается до 30 уникальных аллергенов.'],
  [/sourceName$/, 'Укажите название источника данных до 160 символов.'],
  [/sourceReference$/, 'Ссылка или номер источника должны быть не длиннее 500 символов.'],
  [/checkedAt$/, 'Укажите дату и время проверки источника.'],
]

/**
 * Nutrients are handled first because their message contains the label of the field. Issues
 * without a pattern, such as `shape`, `provenance.sourceType` or `provenance.evidenceScope`, can't
 * be tied to one simple correction and get the general message about a damaged form.
 */
function describeIssue(issue: string): string {
  const nutrient = NUTRITION_RECIPE_NUTRIENT_KEYS.find(key => issue === `nutrientsPer100g.${key}`)
  if (nutrient) {
    return `${NUTRITION_RECIPE_NUTRIENT_LABELS[nutrient]}: укажите неотрицательное число с точностью до 0,001 или оставьте поле пустым.`
  }
  return ISSUE_MESSAGES.find(([pattern]) => pattern.test(issue))?.[1] ?? 'Форма рецептуры повреждена.'
}
