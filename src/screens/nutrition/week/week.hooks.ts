/*
 * Connects the controls under `root` to the week actions of the app, finding them by their data
 * attributes. Choosing a date, a canteen or an athlete and pressing refresh all lead to
 * `openNutritionWeek`, which takes the date, the canteen and the athlete in this order; undefined
 * stands for a value that the control doesn't supply. Typed text is passed on at every input
 * event, while the buttons that depend on a list read it at the moment of the click.
 */
import { onDateSelected, onEach, onFirst } from '../../../lib/hooks'
import type { MobileApp } from '../../app/mobile-app'

export function bindWeekHooks(app: MobileApp, root: HTMLElement): void {
  const { week } = app.nutrition
  const onPress = (hook: string, press: () => void): void => onFirst(root, hook, 'click', press)
  const onChoice = (hook: string, choose: (value: string) => void): void =>
    onFirst<HTMLSelectElement>(root, hook, 'change', ({ value }) => choose(value))
  // Returns an empty string if the list is not on the screen, so the actions that use it can
  // receive '' instead of an id or a date.
  const readChoice = (hook: string): string => root.querySelector<HTMLSelectElement>(`[${hook}]`)?.value ?? ''

  // Keeps the athlete of the open week, because another one may have been selected on a different screen.
  const getAthlete = (): string | undefined => app.nutrition.nutritionUi.week.workspace?.athleteId
  onDateSelected(root, 'data-nutrition-week-start', date =>
    week.opening.openNutritionWeek(date, undefined, getAthlete()),
  )
  onChoice('data-nutrition-week-athlete', id => week.opening.openNutritionWeek(undefined, undefined, id))
  onChoice('data-nutrition-week-canteen', id => week.opening.openNutritionWeek(undefined, id, getAthlete()))
  onPress('data-nutrition-week-refresh', () =>
    week.opening.openNutritionWeek(undefined, undefined, getAthlete()),
  )
  onPress('data-nutrition-week-save', () => week.saves.saveNutritionWeek())

  // There is one button per day, so all of them are bound. The browser exposes
  // `data-nutrition-week-day="2026-03-11"` as `dataset.nutritionWeekDay`.
  onEach(root, 'data-nutrition-week-day', 'click', ({ dataset }) =>
    week.days.selectDay(dataset['nutritionWeekDay'] ?? ''),
  )
  onPress('data-nutrition-week-copy', () => week.days.copyNutritionWeekForward())
  onPress('data-nutrition-week-copy-day', () =>
    week.days.copyDay(readChoice('data-nutrition-week-copy-target')),
  )
  onPress('data-nutrition-week-open-day', () => week.days.openDayForSending())
  onPress('data-nutrition-week-discard-day', () => week.days.discardDay())
  onPress('data-nutrition-week-keep-day', () => week.days.rebaseDay())
  onPress('data-nutrition-week-move-day', () => week.days.moveDayToDayScreen())

  onFirst<HTMLInputElement>(root, 'data-nutrition-template-name', 'input', ({ value }) =>
    week.changeWeek({ templateName: value }),
  )
  // Only remembers the choice. The week's menus are not touched until the apply button below is
  // pressed.
  onChoice('data-nutrition-template-select', id => week.changeWeek({ selectedTemplateId: id }))
  onPress('data-nutrition-template-save', () => week.saves.saveNutritionWeekTemplate())
  onPress('data-nutrition-template-apply', () =>
    week.days.applyTemplate(readChoice('data-nutrition-template-select')),
  )

  // Clearing the file selection also fires `change`; `readFile` then receives undefined.
  onFirst<HTMLInputElement>(root, 'data-nutrition-week-file', 'change', ({ files }) =>
    week.table.readFile(files?.[0]),
  )
  onFirst<HTMLTextAreaElement>(root, 'data-nutrition-week-import', 'input', ({ value }) =>
    week.table.typeText(value),
  )
  onPress('data-nutrition-import-preview', () => week.table.check())
  onPress('data-nutrition-import-apply', () => week.table.apply())
}
