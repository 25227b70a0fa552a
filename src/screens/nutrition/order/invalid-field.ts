import { validateNumberFields } from '../../../lib/number-fields'
import type {
  NutritionDraftError,
  NutritionFieldLocation,
} from '../../../lib/nutrition/order/draft-validation'
import { scrollToCenterAndFocus } from '../../common/scroll-to'

/**
 * Returns the error with its location, such as "Обед, «Уха». Блюдо конфликтует с …" (lunch, fish soup: the
 * dish conflicts with …).
 */
export function describeNutritionDraftError({ place, text }: NutritionDraftError): string {
  return place?.name ? `${place.name}. ${text}` : text
}

/**
 * Scrolls to the field with the validation error and shows the browser's message. For a dish from the
 * catalog, this is the list of recipes, because its other fields are read-only.
 */
export function scrollToInvalidField(
  root: HTMLElement,
  draftKey: string,
  place: NutritionFieldLocation | null | undefined,
): void {
  const forms = [...root.querySelectorAll<HTMLFormElement>('form[data-nutrition-draft-form]')]
  const form = forms.find(({ dataset }) => dataset['nutritionDraftForm'] === draftKey)
  const named = place && form?.querySelector<HTMLInputElement>(getFieldSelector(place))
  const dish = named?.readOnly && named.closest('[data-nutrition-draft-item]')
  const field = dish ? dish.querySelector<HTMLSelectElement>('[data-nutrition-catalog-recipe]') : named
  if (!form || !field) return
  scrollToCenterAndFocus(field)
  validateNumberFields(form)
  field.reportValidity()
}

function getFieldSelector({ field, itemId, mealId }: NutritionFieldLocation): string {
  if (itemId) return `[data-nutrition-item-id="${CSS.escape(itemId)}"] [data-nutrition-item-field="${field}"]`
  if (mealId) return `[data-nutrition-meal-id="${CSS.escape(mealId)}"] [data-nutrition-meal-field="${field}"]`
  return `[data-nutrition-${field}]`
}
