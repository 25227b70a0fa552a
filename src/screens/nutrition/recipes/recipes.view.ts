/*
 * Renders the recipe screen for one canteen from the app state, the nutrition UI state and the
 * loaded day. It first picks the canteen, then looks up that canteen's catalog and decides which
 * controls are locked, and finally puts together the picker, messages, editor and list. If there
 * is no canteen or no catalog, an explanation takes the place of the missing part. Nothing is
 * changed or loaded here.
 */
import { formatDateTime } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { listNutritionCanteens } from '../../../lib/nutrition/day/personal-plan'
import type { NutritionDay } from '../../../types/nutrition'
import { renderEmpty } from '../../common/empty.view'
import type { AppState } from '../../common/state'
import { renderNoNutritionDay } from '../day/empty-day.view'
import type { NutritionRecipeCatalogView, NutritionUiState } from '../nutrition-ui'
import { renderTitlePicker } from '../title-picker.view'
import { renderZelmorNutritionExamples } from '../zelmor-examples.view'
import { isReadOnlyCatalog, renderNutritionRecipeCard } from './recipe-card.view'
import { renderNutritionRecipeEditor } from './recipe-editor.view'

/** Renders the recipes of one canteen. Without a connection they are read-only. */
export function renderNutritionRecipeCatalogScreen(
  state: AppState,
  nutritionUi: NutritionUiState,
  nutrition: NutritionDay | null,
): Markup {
  const { isOnline } = state
  const canteens = listNutritionCanteens(nutrition?.facilities)
  // A selected canteen may be missing from the current day, in which case the first one is shown.
  // `getShownRecipeCanteenId` follows the same rule; if the two differed, other code could work
  // with a canteen that isn't on the screen.
  const canteen = canteens.find(({ id }) => id === nutritionUi.selectedCanteenId) ?? canteens[0]
  // True if the list of canteens may not be loaded yet. It belongs to the data of the day.
  const isUnread = nutritionUi.isLoadingDay || (isOnline && !nutrition)
  // Has to come before the next check. Online with `nutrition` null, for example after a failed
  // request, an empty list doesn't prove that no canteen is assigned.
  if (!canteen && isUnread) return renderNoNutritionDay(state, nutritionUi)
  if (!canteen) {
    return renderEmpty(
      'Столовая не назначена',
      isOnline
        ? 'Сначала создайте или подключите столовую в разделе рационов.'
        : 'Подключитесь к серверу, чтобы получить список доступных столовых.',
    )
  }
  const { editor, error, isMutating, loadingCanteenId, message } = nutritionUi
  const view = nutritionUi.catalogs.get(canteen.id)
  const isLoading = loadingCanteenId === canteen.id
  // A running change locks the controls for any canteen, but loading only for the canteen
  // concerned: with `loadingCanteenId` "other", "kitchen" stays usable.
  const isBusy = isMutating || isLoading
  // Locks the button for new recipes. The refresh button depends only on `isBusy` and the
  // connection, so a read-only copy can still be replaced by a fresh catalog while online.
  const isLocked = isBusy || isReadOnlyCatalog(isOnline, nutritionUi, canteen.id)
  // The editor is rendered only for its own canteen. Its input stays in the UI state while another
  // canteen is shown, and reappears on return.
  return html`<section class="chip-line" aria-label="Каталог рецептур">
      ${renderTitlePicker(
        'Столовая',
        canteen.name,
        html`data-nutrition-recipe-canteen ${isMutating && 'disabled'}`,
        html`${canteens.map(
          ({ id, name }) => html`<option value="${id}" ${id === canteen.id && 'selected'}>${name}</option>`,
        )}`,
      )}
      <p class="${isOnline && view?.source === 'network' ? 'visually-hidden' : 'muted is-last'}">${view && describeSource(view)}</p>
      <button class="text-action" type="button" data-nutrition-recipes-refresh="${canteen.id}" ${(isBusy || !isOnline) && 'disabled'}>${isLoading ? 'Загрузка…' : 'Обновить каталог'}</button>
    </section>
    ${error && html`<p class="status-error recipe-line" role="alert">${error}</p>`}
    ${message && html`<p class="status-message recipe-line" role="status" data-nutrition-recipe-read-only>${message}</p>`}
    ${
      !isOnline &&
      html`<p class="note" role="status" data-nutrition-recipe-read-only>Офлайн: сохранённый каталог доступен только для чтения. Проверка и расчёт порции выполняются только сервером.</p>`
    }
    ${
      view?.catalog.capabilities.canCreateDraft &&
      html`<button class="${view.catalog.recipes.length > 0 ? 'secondary-action' : 'primary-action'}" type="button" data-nutrition-recipe-new="${canteen.id}" ${isLocked && 'disabled'}>Новая рецептура</button>`
    }
    ${renderZelmorNutritionExamples()}
    ${editor?.canteenId === canteen.id && renderNutritionRecipeEditor(state, nutritionUi)}
    ${view ? renderCatalog(state, nutritionUi, view) : renderNoCatalog(isOnline, isBusy)}`
}

const describeSource = ({ savedAt, source }: NutritionRecipeCatalogView): string =>
  `${source === 'network' ? 'Данные сервера' : 'Сохранённая копия'} · ${formatDateTime(savedAt)}`

function renderNoCatalog(isOnline: boolean, isBusy: boolean): Markup {
  return renderEmpty(
    isBusy ? 'Загружаю каталог' : 'Каталог ещё не загружен',
    isOnline ? 'Нажмите «Обновить каталог».' : 'Для этой столовой нет сохранённой копии.',
  )
}

function renderCatalog(
  state: AppState,
  nutritionUi: NutritionUiState,
  { catalog }: NutritionRecipeCatalogView,
): Markup {
  // A loaded catalog without recipes differs from a catalog that isn't loaded, which
  // `renderNoCatalog` handles.
  if (catalog.recipes.length === 0) {
    return renderEmpty('Каталог пуст', 'Создайте первую технологическую карту блюда.')
  }
  return html`<div class="card rows" data-nutrition-recipe-list>${catalog.recipes.map(recipe =>
    renderNutritionRecipeCard(state, nutritionUi, recipe, catalog),
  )}</div>`
}
