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
import { mapNutritionNutrients, NUTRITION_RECIPE_NUTRIENT_KEYS } from '../nutrients'
import { findAll, isTicked, readValue } from '../order/draft-form'
import { containsUnsafeNutritionText } from '../safety/unsafe-text'
import { normalizeLocalComparableText } from '../shapes'
import { isNutritionRecipeSourceType, NUTRITION_RECIPE_NUTRIENT_LABELS } from '../vocabulary'
import { validateNutritionRecipeDraft } from './recipe-rules'

/** Of equal numbers the first. */
export function getLatestNutritionRecipeVersion({
  versions,
}: Pick<NutritionRecipe, 'versions'>): NutritionRecipeVersion | null {
  return [...versions].sort((left, right) => right.version - left.version)[0] ?? null
}

export function getNutritionRecipeVersionWord(count: number): string {
  return formatRussianCount(count, 'версия', 'версии', 'версий')
}

export function createEmptyNutritionRecipeIngredientEditor(): NutritionRecipeIngredientEditor {
  return {
    allergens: '',
    amountGrams: '',
    id: createNutritionMutationId('ingredient').slice(0, 100),
    name: '',
  }
}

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
    nutrientsPer100g: mapNutritionNutrients(() => ''),
    sourceName: '',
    sourceReference: '',
    sourceType: 'canteen_recipe',
    checkedAt: toNutritionRecipeDateTimeInput(new Date().toISOString()),
    evidenceIngredients: false,
    evidenceAllergens: false,
    evidenceNutrientKeys: [],
  }
}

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
    allergens: writeAllergens(version.allergens),
    allergensConfirmed: version.allergensConfirmed,
    ingredients: version.ingredients.map(({ allergens, amountGrams, id, name }) => ({
      allergens: writeAllergens(allergens),
      amountGrams: String(amountGrams),
      id,
      name,
    })),
    nutrientsPer100g: mapNutritionNutrients(key => String(nutrientsPer100g[key] ?? '')),
    sourceName: provenance.sourceName,
    sourceReference: provenance.sourceReference ?? '',
    sourceType: provenance.sourceType,
    checkedAt: toNutritionRecipeDateTimeInput(provenance.checkedAt),
    evidenceIngredients: evidenceScope.ingredients,
    evidenceAllergens: evidenceScope.allergens,
    evidenceNutrientKeys: [...evidenceScope.nutrientKeys],
  }
}

const writeAllergens = (allergens: readonly string[]): string => toOneLine(allergens.join(', '), ', ')

/** As a date-time field writes it, in the time of this phone. */
export function toNutritionRecipeDateTimeInput(value: unknown): string {
  return isoToLocalDateTime(value).slice(0, 'YYYY-MM-DDTHH:MM'.length)
}

/** Reads the editor back from the page; null for a form that does not say what it is about. */
export function captureNutritionRecipeEditor(form: HTMLElement): NutritionRecipeEditor | null {
  const { canteenId, expectedVersion: versionText, mode, recipeId } = form.dataset
  const expectedVersion = Number(versionText ?? 0)
  const sourceType = readText(form, 'sourceType')
  if (!canteenId || (mode !== 'create' && mode !== 'revise')) return null
  if (!Number.isInteger(expectedVersion) || expectedVersion < 0) return null
  if (!isNutritionRecipeSourceType(sourceType)) return null
  return {
    canteenId,
    mode,
    recipeId: recipeId || null,
    expectedVersion,
    name: readText(form, 'name'),
    yieldGrams: readText(form, 'yieldGrams'),
    allergens: readText(form, 'allergens'),
    allergensConfirmed: isTicked(form, '[data-recipe-field="allergensConfirmed"]'),
    ingredients: findAll(form, 'data-nutrition-recipe-ingredient').flatMap(captureIngredient),
    nutrientsPer100g: mapNutritionNutrients(key => readValue(form, `[data-recipe-nutrient="${key}"]`).trim()),
    sourceName: readText(form, 'sourceName'),
    sourceReference: readText(form, 'sourceReference'),
    sourceType,
    checkedAt: readText(form, 'checkedAt'),
    evidenceIngredients: isTicked(form, '[data-recipe-field="evidenceIngredients"]'),
    evidenceAllergens: isTicked(form, '[data-recipe-field="evidenceAllergens"]'),
    evidenceNutrientKeys: NUTRITION_RECIPE_NUTRIENT_KEYS.filter(key =>
      isTicked(form, `[data-recipe-evidence-nutrient="${key}"]`),
    ),
  }
}

/** Another composition of a known dish: what its source was once seen to prove has to be looked at again. */
export function withdrawRecipeEvidence(form: HTMLElement): void {
  if (form.dataset.mode !== 'revise') return
  const boxes = form.querySelectorAll<HTMLInputElement>(
    '[data-recipe-field="allergensConfirmed"], [data-recipe-field^="evidence"], [data-recipe-evidence-nutrient]',
  )
  for (const box of boxes) box.checked = false
}

/**
 * What is typed as the version after one that somebody else has written meanwhile: no allergen goes that they have
 * declared, and the source has to be looked at again.
 */
export function continueRecipeOver(
  editor: NutritionRecipeEditor,
  { allergens, ingredients, version }: NutritionRecipeVersion,
): NutritionRecipeEditor {
  const declared = [...allergens, ...ingredients.flatMap(ingredient => ingredient.allergens)]
  const names = splitNutritionDraftList(`${writeAllergens(declared)}, ${editor.allergens}`, ',')
  const byName = new Map(names.map(name => [normalizeLocalComparableText(name), name]))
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

function captureIngredient(row: HTMLElement): NutritionRecipeIngredientEditor[] {
  const { ingredientId: id } = row.dataset
  const read = (field: string): string => readValue(row, `[data-ingredient-field="${field}"]`).trim()
  return id
    ? [{ allergens: read('allergens'), amountGrams: read('amountGrams'), id, name: read('name') }]
    : []
}

function readText(form: HTMLElement, field: string): string {
  return readValue(form, `[data-recipe-field="${field}"]`).trim()
}

type NutritionRecipeReading = { ok: true; draft: NutritionRecipeDraft } | { ok: false; error: string }

/** What is sent for the editor, or the first thing that has to be put right. */
export function nutritionRecipeEditorToDraft(editor: NutritionRecipeEditor): NutritionRecipeReading {
  const draft = readDraft(editor)
  const [issue] = validateNutritionRecipeDraft(draft)
  if (issue) return { ok: false, error: describeIssue(issue) }
  const error =
    'Текст рецептуры содержит небезопасное медицинское обещание, ограничение воды или автоматическую сгонку веса.'
  return containsUnsafeNutritionText(draft) ? { ok: false, error } : { ok: true, draft }
}

/** The order of the fields counts: by it a repeated write is known for the same. */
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
    nutrientsPer100g: mapNutritionNutrients(key => {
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

/** What is no number is refused with the rest. */
function readAmount(text: string): number {
  return parseNumber(text) ?? Number.NaN
}

const ISSUES: readonly [issue: RegExp, error: string][] = [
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

function describeIssue(issue: string): string {
  const nutrient = NUTRITION_RECIPE_NUTRIENT_KEYS.find(key => issue === `nutrientsPer100g.${key}`)
  if (nutrient) {
    return `${NUTRITION_RECIPE_NUTRIENT_LABELS[nutrient]}: укажите неотрицательное число с точностью до 0,001 или оставьте поле пустым.`
  }
  return ISSUES.find(([pattern]) => pattern.test(issue))?.[1] ?? 'Форма рецептуры повреждена.'
}
