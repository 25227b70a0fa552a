import { hasFormChanges } from '../common/element-state'
import { capturePlanSessionActions } from '../training/plans/plans-ui-capture'
import type { MobileApp } from './mobile-app'

/**
 * Copies the input of the plans screen to its state, then returns a sentence about the input that a sign-out
 * would delete, or null if there is none. The queue and the drafts of daily forms are never deleted. Set
 * `isFoodKept` if menus, weeks and recipes aren't deleted either.
 */
export function describeUnsavedWork(app: MobileApp, isFoodKept: boolean): string | null {
  if (app.renderedPlansUi) capturePlanSessionActions(app.root, app.renderedPlansUi)
  const watchForms = app.root.querySelectorAll<HTMLFormElement>('form[data-keep^="watch-"]')
  const unsaved = [
    ...(isFoodKept ? [] : app.nutrition.listUnsavedWork()),
    app.hasUnsavedPlanReason() && 'причина отмены или возврата тренировки',
    app.menstrualJournal.hasUnsavedInput() && 'запись в журнале',
    [...watchForms].some(hasFormChanges) && 'настройки часов',
  ].filter(Boolean)
  return unsaved.length > 0 ? `Не сохранено на сервере: ${unsaved.join(', ')}.` : null
}
