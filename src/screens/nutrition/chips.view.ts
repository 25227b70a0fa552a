/*
 * Turns status values into chips: the value becomes a CSS class, and its label becomes the text.
 * What the athlete reported takes precedence over what the canteen issued.
 */
import { html, type Markup } from '../../lib/markup'
import { getNutritionIntakeStatusLabel, getNutritionOrderStatusLabel } from '../../lib/nutrition/formats'
import { NUTRITION_RECIPE_STATUS_LABELS } from '../../lib/nutrition/vocabulary'
import type { NutritionMealProgress } from '../../types/nutrition'

const renderChip = (state: string, label: string): Markup =>
  html`<span class="chip nutrition-status is-${state}">${label}</span>`

export const renderNutritionStatus = (status: string): Markup =>
  renderChip(status, getNutritionOrderStatusLabel(status))

export function renderNutritionRecipeStatus(status: string): Markup {
  // The `Map` finds own entries only, so a status like `constructor` can't return an inherited
  // member. An unknown status gives a chip without text.
  const label = new Map(Object.entries(NUTRITION_RECIPE_STATUS_LABELS)).get(status)
  return renderChip(`recipe-${status}`, label ?? '')
}

/**
 * Renders what the athlete has eaten. Before the athlete has answered, renders whether the canteen has issued
 * the meal.
 */
export function renderNutritionProjectionProgressStatus(
  issueStatus: string,
  intakeStatus: string | null = null,
): Markup {
  if (intakeStatus) return renderChip(intakeStatus, getNutritionIntakeStatusLabel(intakeStatus))
  return issueStatus === 'issued' ? renderChip('issued', 'Выдано') : renderChip('pending', 'Ожидает выдачи')
}

/**
 * A meal without a progress entry counts as pending. A missing intake status falls back to the
 * default `null`.
 */
export const renderNutritionProgressStatus = (progress: NutritionMealProgress | undefined): Markup =>
  renderNutritionProjectionProgressStatus(progress?.issueStatus ?? 'pending', progress?.intakeStatus)
