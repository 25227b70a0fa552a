import { todayValue } from '../../lib/dates'
import { bindNumberFieldValidation } from '../../lib/number-fields'
import { storeMemoryFormDrafts } from '../../storage/form-drafts'
import { getShownRecipeCanteenId } from '../nutrition/recipes/shown-canteen'
import { trackUsedControls } from './focus-position'
import type { MobileApp } from './mobile-app'

/** Binds the events of the window and the document. The events of controls are bound after each render. */
export function listenToPage(app: MobileApp): void {
  bindNumberFieldValidation(document)
  document.addEventListener('invalid', ({ target }) => openSectionsAroundField(target), { capture: true })
  const saveUnsavedInput = () => {
    app.nutrition.storeTypedMenus()
    storeMemoryFormDrafts()
  }
  window.addEventListener('pagehide', saveUnsavedInput)
  // Also saves when the app is hidden, because a phone may close a hidden app without any further event.
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') saveUnsavedInput()
  })
  window.addEventListener('online', () => resumeOnline(app))
  window.addEventListener('offline', () =>
    app.updateInBackground({ isOnline: false, message: 'Офлайн-режим включён' }),
  )
  window.addEventListener('error', event =>
    app.errorReports.reportClientError('window-error', event.error ?? event.message),
  )
  window.addEventListener('unhandledrejection', event =>
    app.errorReports.reportClientError('unhandled-rejection', event.reason),
  )
  window.addEventListener('popstate', () => app.nestedViews.handlePopState())
  app.pageOwner.listen()
  app.statusLines.start()
  trackUsedControls(app.root)
}

/**
 * Opens the collapsed sections around an invalid field. Otherwise the browser could neither focus the field
 * nor show its validation message.
 */
function openSectionsAroundField(field: EventTarget | null): void {
  let section = field instanceof Element ? field.closest('details') : null
  while (section) {
    section.open = true
    section = section.parentElement?.closest('details') ?? null
  }
}

function resumeOnline(app: MobileApp): void {
  app.updateInBackground({ isOnline: true, message: 'Интернет появился' })
  const { nutritionUi, recipes } = app.nutrition
  const canteenId = getShownRecipeCanteenId(app.state, nutritionUi)
  if (app.state.selectedScreen === 'nutrition' && nutritionUi.section === 'recipes' && canteenId) {
    recipes.refreshNutritionRecipeCatalog(canteenId, true)
  }
  app.queue.tryFlushQueue().finally(() => {
    app.reads.refreshTrainingData({ force: true })
    app.deviceHealth.syncDeviceHealth(todayValue(), { trigger: 'network_restored' })
  })
}
