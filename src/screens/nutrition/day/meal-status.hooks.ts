/*
 * Passes clicks on the accept, issue and intake buttons to the kitchen and intake actions. Each
 * handler rebuilds its arguments from the button's data attributes and does nothing if one is
 * missing or invalid.
 */
import { onEach } from '../../../lib/hooks'
import { isPersonalNutritionId } from '../../../lib/nutrition/day/personal-plan'
import { parseNutritionMealIntakeStatus } from '../../../lib/nutrition/formats'
import type { MobileApp } from '../../app/mobile-app'

export function bindMealStatusHooks(app: MobileApp, root: HTMLElement): void {
  const { intake, kitchen } = app.nutrition
  onEach(root, 'data-nutrition-accept', 'click', ({ dataset }) => {
    const { nutritionAccept: orderId } = dataset
    const version = readVersion(dataset)
    if (orderId && version > 0) kitchen.acceptNutritionOrder(orderId, version)
  })
  // The event goes along because issueByTap first decides from it whether the tap counts, and
  // issues the meal only then.
  onEach(root, 'data-nutrition-issue', 'click', ({ dataset }, event) => {
    const { nutritionIssue: mealId, nutritionOrder: orderId } = dataset
    const version = readVersion(dataset)
    if (orderId && mealId && version > 0) kitchen.issueByTap(event as MouseEvent, orderId, mealId, version)
  })
  onEach(root, 'data-nutrition-intake', 'click', ({ dataset }) => {
    const { nutritionMeal: mealId, nutritionOrder: orderId } = dataset
    const version = readVersion(dataset)
    const status = parseNutritionMealIntakeStatus(dataset['nutritionIntake'])
    // "!(version > 0)" is also true for NaN, so a malformed version never reaches the action.
    if (!orderId || isPersonalNutritionId(orderId) || !mealId || !(version > 0) || !status) return
    intake.recordNutritionMealIntake(orderId, mealId, version, status)
  })
}

/**
 * Without the attribute the version is 0, which every handler rejects.
 */
function readVersion({ nutritionVersion = '0' }: DOMStringMap): number {
  return Number(nutritionVersion)
}
