import type { NutritionMeal } from '../../../types/nutrition'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import { parseNutritionPortion } from '../draft-text'
import { formatNutritionInputNumber } from '../order/order-draft'
import { readNutritionMeal, readRecords } from '../order/order-version'
import { copyNutritionDay } from './copy-day'
import { countNamedDishes, getNutritionWeekDayDraft, type OpenNutritionWeek } from './week-days'

/** Returns the menus of the days that have dishes, without the athlete and the dates. */
export function createNutritionTemplateDays(week: OpenNutritionWeek, dates: readonly string[]) {
  return dates.flatMap((date, dayOffset) => {
    const draft = getNutritionWeekDayDraft(week, date)
    const isFilled = draft && countNamedDishes(draft) > 0
    return isFilled ? [{ dayOffset, menu: nutritionDraftTemplateMenu(draft) }] : []
  })
}

/**
 * Returns only the meals and dishes of a menu, without notes and confirmations. Includes dishes whose name or
 * portion is still missing.
 */
export function nutritionDraftTemplateMenu({ meals }: Pick<NutritionCoachDraft, 'meals'>) {
  return {
    meals: meals.map(({ items, kind, label, serviceTime }, mealIndex) => ({
      id: `meal-${mealIndex + 1}`,
      kind,
      label,
      serviceTime,
      note: null,
      items: items.map((item, itemIndex) => ({
        id: `item-${mealIndex + 1}-${itemIndex + 1}`,
        name: item.name,
        portionGrams: parseNutritionPortion(item.portionGrams) ?? 0,
        allergens: item.allergens
          .split(/[,;\r\n]/)
          .map(allergen => allergen.trim())
          .filter(Boolean),
        allergensConfirmed: false,
        recipeConfirmed: false,
        note: null,
        recipeReference: item.recipeReference,
        recipeVersion: item.recipeVersion,
        catalogRecipeVersionId: item.catalogRecipeVersionId ?? null,
      })),
    })),
  }
}

/** Returns `destination` with the meals of a template. */
export function nutritionDraftFromTemplate(
  menu: { meals: readonly NutritionMeal[] },
  destination: NutritionCoachDraft,
  createId: () => string,
): NutritionCoachDraft {
  const meals = readRecords(menu.meals)
    .map(readNutritionMeal)
    .map(meal => ({
      ...meal,
      note: '',
      items: meal.items.map(item => ({
        ...item,
        allergens: item.allergens.join(', '),
        note: '',
        // In a template, 0 stands for a missing portion.
        portionGrams: item.portionGrams > 0 ? formatNutritionInputNumber(item.portionGrams) : '',
      })),
    }))
  return copyNutritionDay({ canteenId: destination.canteenId, meals }, destination, createId)
}
