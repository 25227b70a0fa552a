import { hasFormChanges } from '../common/element-state'
import { capturePlanSessionActions } from '../training/plans/plans-view-memory'
import type { MobileApp } from './mobile-app'

/**
 * What a sign-out would take from its user for good, in words for the question before it; null when that is nothing.
 * Drafts of the daily forms and the queue stay on the phone. `isFoodKept`: so do menus, weeks and recipes.
 */
export function describeUnsavedWork(app: MobileApp, isFoodKept: boolean): string | null {
  if (app.renderedPlansUi) capturePlanSessionActions(app.root, app.renderedPlansUi)
  const watchForms = app.root.querySelectorAll<HTMLFormElement>('form[data-keep^="watch-"]')
  const unsaved = [
    ...(isFoodKept ? [] : app.nutrition.listUnsavedWork()),
    app.hasTypedPlanReason() && 'причина отмены или возврата тренировки',
    app.menstrualJournal.hasUnsavedInput() && 'запись в журнале',
    [...watchForms].some(hasFormChanges) && 'настройки часов',
  ].filter(Boolean)
  return unsaved.length > 0 ? `Не сохранено на сервере: ${unsaved.join(', ')}.` : null
}
