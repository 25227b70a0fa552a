/*
 * Builds the collapsible tools card as markup from the app state and the week state, without
 * changing either. Controls carry `data-nutrition-*` attributes, through which other code finds
 * them, for example the template name when a template is saved. Each part works out for itself
 * which controls are locked while the week is loading or saving. The import part adds a preview
 * once a table has been checked, and the button for applying it appears only if there are no
 * errors.
 */
import { html, type Markup } from '../../../lib/markup'
import type { NutritionImportPreview } from '../../../lib/nutrition/week/menu-table'
import { nutritionWeekKey } from '../../../lib/nutrition/week/week'
import { countNamedDishes, getNutritionWeekDayDraft } from '../../../lib/nutrition/week/week-days'
import { disableWhileBusy } from '../../common/busy-controls'
import type { AppState } from '../../common/state'
import type { NutritionWeekUi } from '../nutrition-ui'

/**
 * A header and one row with six tab-separated columns each. The row ends with a tab, so its last
 * column, the allergens, is present but empty.
 */
const EXAMPLE_TABLE = 'День\tПриём\tВремя\tБлюдо\tГраммы\tАллергены\n1\tОбед\t13:00\tРис\t200\t'
/**
 * Limits the list on the screen, not the import: the counts above the list and the applied drafts
 * use all rows.
 */
const MAX_PREVIEW_ROWS = 12

/** Renders the templates and the table import. They follow the menu unless the selected day is still empty. */
export function renderNutritionWeekTools(state: AppState, week: NutritionWeekUi): Markup {
  // Goes into `data-keep`, so the card has a different value for each week and selected day.
  const place = week.workspace && `${nutritionWeekKey(week.workspace)} ${state.selectedDayDate}`
  const draft = getNutritionWeekDayDraft(week, state.selectedDayDate)
  // A draft whose dishes are all unnamed counts as empty, just like a missing draft, and the card
  // then doesn't get the `is-last` class.
  const isDayFilled = draft !== null && countNamedDishes(draft) > 0
  return html`<details class="card ${isDayFilled && 'is-last'}" data-nutrition-week-detail="tools" data-keep="tools ${place}">
    <summary>Шаблоны и импорт</summary>
    <div class="stack">
      ${renderTemplates(state, week)}
      ${renderImport(state, week)}
    </div>
  </details>`
}

function renderTemplates(state: AppState, week: NutritionWeekUi): Markup {
  // Loading and saving lock all controls of this part. The save button also depends on being
  // online, because saving stops without a connection, and the apply button needs the week's
  // server response.
  const isHeld = week.loading || week.saving
  const lock = disableWhileBusy(state.isBusy, isHeld)
  return html`
    <p class="muted">Личные шаблоны хранятся на сервере. Цели, заметки и подтверждения не переносятся. Ограничения берутся из других меню спортсмена.</p>
    <label>Название шаблона <input maxlength="100" placeholder="Например, базовая неделя" value="${week.templateName}" ${lock} data-nutrition-template-name></label>
    <button class="secondary-action" type="button" ${disableWhileBusy(state.isBusy, isHeld, state.isOnline)} data-nutrition-template-save>Сохранить шаблон</button>
    <label>Мои шаблоны <select ${lock} data-nutrition-template-select>
      <option value="">Выберите шаблон</option>
      ${week.templates.map(({ id, name }) => html`<option value="${id}" ${id === week.selectedTemplateId && 'selected'}>${name}</option>`)}
    </select></label>
    <button class="secondary-action" type="button" ${disableWhileBusy(state.isBusy, isHeld || !week.response)} data-nutrition-template-apply>Загрузить в неделю</button>`
}

function renderImport(state: AppState, week: NutritionWeekUi): Markup {
  // Doesn't depend on being online, because the file is read and the table checked on the device.
  const lock = disableWhileBusy(state.isBusy, week.loading || week.saving)
  return html`
    <label>CSV / TSV / JSON <input type="file" accept=".csv,.tsv,.json,text/csv,text/tab-separated-values,application/json" ${lock} data-nutrition-week-file></label>
    <p class="muted">До 250 КБ / 250 строк. Excel: скопируйте ячейки и вставьте ниже; .xlsx не поддерживается. Колонки: День, Приём, Время, Блюдо, Граммы, Аллергены. День: 1–7 или дата недели.</p>
    <details data-keep="table in JSON">
      <summary>Формат JSON</summary>
      <p class="muted">Массив строк с полями day, meal, time, dish, grams, allergens. Те же английские заголовки поддерживаются в таблицах.</p>
    </details>
    <textarea rows="5" maxlength="250000" aria-label="Таблица меню для импорта" placeholder="${EXAMPLE_TABLE}" ${lock} data-nutrition-week-import>${week.importText}</textarea>
    <button class="secondary-action" type="button" ${lock} data-nutrition-import-preview>Проверить импорт</button>
    ${week.importPreview && renderPreview(state, week, week.importPreview)}`
}

function renderPreview(state: AppState, week: NutritionWeekUi, preview: NutritionImportPreview): Markup {
  const { dates, errors, rows, unread } = preview
  // Stricter than the lock of the input fields: a table can be checked before the server response
  // is there, but not applied.
  const isHeld = week.loading || week.saving || !week.response
  // Can be negative, hence the `> 0` check below: 30 rows leave 18 hidden, while 7 rows give -5
  // and no extra line.
  const hidden = rows.length - MAX_PREVIEW_ROWS
  // `typeText` removes this element by its data attribute as soon as the text changes, so the
  // attribute must stay on the outermost element, which also holds the apply button. With errors,
  // only the errors are listed. A column without a heading is named by a fallback text.
  return html`<div class="stack" aria-live="polite" data-nutrition-import-preview-result>${
    errors.length > 0
      ? errors.map(error => html`<p class="note is-error">${error}</p>`)
      : html`
        <p>Дней: ${dates.length} · блюд: ${rows.length}. Рецептуры и аллергены потребуют проверки.</p>
        ${unread.length > 0 && html`<p class="note">Не прочитаны колонки: ${unread.map(name => name || 'без названия').join(', ')}.</p>`}
        <ul class="bullets">${rows.slice(0, MAX_PREVIEW_ROWS).map(({ allergens, day, dish, grams, meal }) => html`<li>${day} · ${meal} · ${dish} · ${grams} г${allergens && ` · Аллергены: ${allergens}`}</li>`)}</ul>
        ${hidden > 0 && html`<p>И ещё ${hidden} строк.</p>`}
        <button class="primary-action" type="button" ${disableWhileBusy(state.isBusy, isHeld)} data-nutrition-import-apply>Применить к черновику</button>`
  }</div>`
}
