/*
 * Connects the date field, athlete list, refresh button and day buttons of the week to the
 * navigation methods of `personalWeek`.
 */
import { onDateSelected, onEach } from '../../../lib/hooks'
import type { MobileApp } from '../../app/mobile-app'

export function bindPersonalWeekHooks(app: MobileApp, root: HTMLElement): void {
  const { personalWeek } = app.nutrition
  // Read at each event, so it is the current date. A null becomes undefined, because a default
  // parameter replaces undefined but not null.
  const getStart = (): string | undefined => app.nutrition.nutritionUi.personalWeek.startDate ?? undefined

  onDateSelected(root, 'data-nutrition-personal-week-start', date =>
    personalWeek.openPersonalNutritionWeek(date),
  )
  onEach<HTMLSelectElement>(root, 'data-nutrition-personal-week-athlete', 'change', ({ value }) =>
    personalWeek.openPersonalNutritionWeek(getStart(), value),
  )
  onEach(root, 'data-nutrition-personal-week-refresh', 'click', () =>
    personalWeek.openPersonalNutritionWeek(getStart()),
  )
  onEach(root, 'data-nutrition-personal-day', 'click', ({ dataset }) =>
    personalWeek.openPersonalNutritionDay(dataset['nutritionPersonalDay'] ?? ''),
  )
}
