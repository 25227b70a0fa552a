/*
 * Connects the buttons of the day's orders to their actions. The IDs and the version are read from
 * the data attributes of the pressed button, and an incomplete set is dropped without a message.
 * Two more buttons change nothing on the server: they only move the focus and the scroll position
 * to an order or to the list of codes.
 */
import { onEach } from '../../../lib/hooks'
import { parseNutritionMealIntakeStatus } from '../../../lib/nutrition/formats'
import { isPersonalNutritionId } from '../../../lib/nutrition/personal-plan'
import type { MobileApp } from '../../app/mobile-app'

export function bindMealMarkHooks(app: MobileApp, root: HTMLElement): void {
  const { intake, kitchen } = app.nutrition
  onEach(root, 'data-nutrition-accept', 'click', ({ dataset }) => {
    const { nutritionAccept: orderId } = dataset
    const version = readVersion(dataset)
    if (orderId && version > 0) kitchen.acceptNutritionOrder(orderId, version)
  })
  onEach(root, 'data-nutrition-issue', 'click', ({ dataset }) => {
    const { nutritionIssue: mealId, nutritionOrder: orderId } = dataset
    const version = readVersion(dataset)
    if (orderId && mealId && version > 0) kitchen.issueNutritionMeal(orderId, mealId, version)
  })
  onEach(root, 'data-nutrition-intake', 'click', ({ dataset }) => {
    const { nutritionMeal: mealId, nutritionOrder: orderId } = dataset
    const version = readVersion(dataset)
    const status = parseNutritionMealIntakeStatus(dataset['nutritionIntake'])
    // The negated comparison also stops NaN, which "version <= 0" would let through. Personal
    // plans stop here too, so no intake is sent for them.
    if (!orderId || isPersonalNutritionId(orderId) || !mealId || !(version > 0) || !status) return
    intake.recordNutritionMealIntake(orderId, mealId, version, status)
  })
  onEach(root, 'data-nutrition-show-order', 'click', ({ dataset }) =>
    showOrder(root, dataset['nutritionShowOrder']),
  )
  onEach(root, 'data-nutrition-show-codes', 'click', button => {
    const canteen = button.closest('[data-nutrition-canteen-facility]')
    const codes = canteen?.querySelector<HTMLDetailsElement>('[data-nutrition-code-list]')
    // The search stays within the canteen of the pressed button, so the list of another canteen
    // never opens instead.
    if (!codes) return
    codes.open = true
    goTo(codes.querySelector('summary'))
  })
}

/**
 * A missing attribute becomes 0 and text that isn't a number becomes NaN. Both fail the callers'
 * check for a version above 0.
 */
function readVersion({ nutritionVersion = '0' }: DOMStringMap): number {
  return Number(nutritionVersion)
}

function showOrder(root: HTMLElement, name: string | undefined): void {
  const cards = root.querySelectorAll<HTMLElement>('[data-nutrition-canteen-order]')
  // Compares the values in code, so the name needs no escaping for a selector. Without a match,
  // goTo gets undefined and does nothing.
  const card = [...cards].find(({ dataset }) => dataset['nutritionCanteenOrder'] === name)
  goTo(card)
}

/** The focus goes along: on the pressed button it would hold back every refresh. */
function goTo(place: HTMLElement | null | undefined): void {
  // Focusing would scroll by itself, so this is turned off and scrollIntoView alone decides the
  // position.
  place?.focus({ preventScroll: true })
  place?.scrollIntoView()
}
