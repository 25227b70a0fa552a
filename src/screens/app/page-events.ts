import { todayValue } from '../../lib/dates'
import { bindNumberFieldValidation } from '../../lib/number-fields'
import { storeMemoryFormDrafts } from '../../storage/form-drafts'
import { getShownRecipeCanteenId } from '../nutrition/recipes/shown-canteen'
import { followControlsInUse } from './focus-position'
import type { MobileApp } from './mobile-app'

/** What happens to the page as a whole; the controls on it are bound after each render. */
export function listenToPage(app: MobileApp): void {
  bindNumberFieldValidation(document)
  document.addEventListener('invalid', ({ target }) => openSectionsAround(target), { capture: true })
  const storeTyped = () => {
    app.nutrition.storeTypedMenus()
    storeMemoryFormDrafts()
  }
  window.addEventListener('pagehide', storeTyped)
  // A phone may end a hidden page without another word.
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') storeTyped()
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
  window.addEventListener('popstate', () => app.nestedViews.followHistory())
  app.pageOwner.listen()
  app.statusLines.start()
  followControlsInUse(app.root)
}

/** A refused field in a closed section could neither take the focus nor say why. */
function openSectionsAround(field: EventTarget | null): void {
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
