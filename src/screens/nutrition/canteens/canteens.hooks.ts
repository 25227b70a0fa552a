import { onFirst, onSubmit } from '../../../lib/hooks'
import type { MobileApp } from '../../app/mobile-app'

export function bindCanteenHooks(app: MobileApp, root: HTMLElement): void {
  const { canteens } = app.nutrition
  onSubmit(root, 'data-nutrition-canteen-form', form => canteens.createNutritionCanteen(form))
  onSubmit(root, 'data-nutrition-invitation-form', form => canteens.createNutritionCanteenInvitation(form))
  onFirst(root, 'data-copy-nutrition-invitation', 'click', () => canteens.copyNutritionInvitation())
  onFirst(root, 'data-hide-nutrition-invitation', 'click', () => canteens.hideNutritionInvitation())
}
