/*
 * Builds the coach's card for a daily target. If the current version is published, the card is a
 * summary of its values with the form and the buttons folded away. Otherwise the form is open,
 * followed by the buttons and the comparison. The buttons carry the ids and the expected version
 * as data attributes, which `targets.hooks.ts` reads on a click. It also finds the card, the
 * publish button and the note about unsaved changes by their attributes, so these names must stay
 * the same in both places.
 */
import { formatDate } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { getCurrentNutritionDailyTargetVersion } from '../../../lib/nutrition/targets/daily-targets'
import type {
  NutritionDailyTarget,
  NutritionDailyTargetProjection,
  NutritionDailyTargetVersion,
} from '../../../types/nutrition'
import { disableWhileBusy } from '../../common/busy-controls'
import type { AppState } from '../../common/state'
import { renderNutritionDailyComparison, renderNutritionDailyTargetValues } from './comparison.view'
import { renderNutritionDailyTargetForm } from './target-form.view'

type TargetState = Pick<AppState, 'isBusy' | 'isOnline' | 'selectedDayDate'>

/**
 * Renders the daily target for the coach, with the buttons to publish and withdraw it. The week planner
 * (`isInWeek`) shows it too, but only menus saved on the screen for a single day are linked to the target.
 */
export function renderCoachNutritionDailyTarget(
  state: TargetState,
  projection: NutritionDailyTargetProjection,
  isInWeek = false,
): Markup {
  const { comparison, publishedVersion, target } = projection
  const current = getCurrentNutritionDailyTargetVersion(target)
  // Set only if the published version is not the current one. With version 3 as a draft and
  // version 2 published, this is version 2, and the card says that the athlete still sees it. If
  // version 3 itself is published, this is null.
  const olderPublished = publishedVersion?.version === current?.version ? null : publishedVersion
  // Without a target or a current version there is nothing to publish or withdraw, so the card has
  // no buttons.
  const actions = target && current && renderActions(state, projection, target, current)
  const outcome = comparison
    ? renderNutritionDailyComparison(comparison)
    : html`<p class="muted">После публикации сохраните новую версию рациона${isInWeek && ' на дневном экране'}: она будет явно связана с целью, затем сравнение появится для действующего меню.</p>`
  const date = html`<span class="visually-hidden">на ${formatDate(state.selectedDayDate)}</span>`
  const title = html`<h3 class="visually-hidden">Энергия и макронутриенты</h3>`
  const explanation = 'Значения вводятся вручную и становятся видны спортсмену только после публикации.'
  const status = renderNutritionDailyTargetStatus(current)
  // `comparison` decides where `outcome` goes. A comparison is folded away together with the form,
  // but the hint on how to get one stands below the fold, so that it can be read while the target
  // is collapsed. In the week planner the fold is rendered open.
  if (current?.status === 'published') {
    return html`<article class="${isInWeek ? 'stack' : 'card'}" data-nutrition-daily-target-card>
      ${title}
      <p class="visually-hidden">${explanation}</p>
      <details data-keep="daily-target ${isInWeek ? 'of week' : 'of day'} ${current.id}" ${isInWeek && 'open'}>
        <summary class="daily-target">
          <span><span class="kicker">Цель тренера ${date}</span> ${status}</span>
          ${renderNutritionDailyTargetValues(current.values, 'is-more')}
        </summary>
        <div class="folds">${renderCollapsedForm(state, projection, current, actions)}${comparison && outcome}</div>
      </details>
      ${!comparison && outcome}
    </article>`
  }
  // Reached if there is no current version, or if its status is anything but published. The form
  // starts from the published version only if there is no current one.
  return html`<article class="${isInWeek ? 'stack' : 'card'}" data-nutrition-daily-target-card>
    <header class="card-head">
      <p class="tile is-text"><strong>Цель тренера</strong> ${date}</p>
      ${title}
      <p>${explanation}</p>
      ${status}
    </header>
    ${
      olderPublished &&
      html`<p class="note is-info">Спортсмену видна опубликованная версия ${olderPublished.version}. Новая версия пока остаётся черновиком.</p>`
    }
    ${renderNutritionDailyTargetForm(state, projection, current ?? publishedVersion)}
    ${actions}
    ${outcome}
  </article>`
}

/** Renders the form and the actions of a published target collapsed, because the coach's next step is the menu. */
function renderCollapsedForm(
  state: TargetState,
  projection: NutritionDailyTargetProjection,
  version: NutritionDailyTargetVersion,
  actions: Markup | null,
): Markup {
  // The buttons follow the form instead of being part of it, so the hooks look for them through
  // the surrounding card. The version's id gives the section a new name for each version.
  return html`<details data-keep="daily-target change ${version.id}">
    <summary>Изменить цель</summary>
    ${renderNutritionDailyTargetForm(state, projection, version)}
    ${actions}
  </details>`
}

/**
 * A status without an entry here is shown as cancelled by `renderNutritionDailyTargetStatus`, so a
 * new status needs its own entry.
 */
const STATUSES = new Map([
  ['draft', { label: 'Черновик', tone: '' }],
  ['published', { label: 'Опубликовано', tone: 'is-good' }],
  ['superseded', { label: 'Заменено', tone: '' }],
])

/**
 * Renders the status with the version number, such as «Черновик · v3» for a draft of version 3.
 * Null means that there is no version yet.
 */
export function renderNutritionDailyTargetStatus(version: NutritionDailyTargetVersion | null): Markup {
  if (!version) return html`<span class="chip">Не создано</span>`
  const { label, tone } = STATUSES.get(version.status) ?? { label: 'Отменено', tone: '' }
  return html`<span class="chip ${tone}">${label} · v${version.version}</span>`
}

/**
 * Renders the buttons that publish or withdraw the target. `targets.hooks.ts` disables publishing while the
 * form has unsaved changes.
 */
function renderActions(
  { isBusy, isOnline }: TargetState,
  { capabilities, publishedVersion }: NutritionDailyTargetProjection,
  target: NutritionDailyTarget,
  current: NutritionDailyTargetVersion,
): Markup | null {
  const { canCancel, canPublish } = capabilities
  const older = publishedVersion?.version === current.version ? null : publishedVersion
  // A draft and an older published version can have buttons at the same time. With draft 3,
  // published version 2 and both permissions, the coach can publish 3, cancel 3 or withdraw 2. If
  // the current version is the published one, `older` is null, so there is only one button to
  // withdraw it.
  const buttons = [
    current.status === 'draft' &&
      canPublish &&
      renderAction('publish', target, current, 'Опубликовать цель спортсмену'),
    current.status === 'draft' &&
      canCancel &&
      renderAction('cancel', target, current, 'Отменить черновик цели'),
    current.status === 'published' && canCancel && renderWithdrawButton(target, current),
    older && canCancel && renderWithdrawButton(target, older),
  ].filter(Boolean)
  // Also leaves out the note about unsaved changes. `updatePublishButton` then returns early, and
  // the save button keeps the class it was rendered with.
  if (buttons.length === 0) return null
  return html`<fieldset class="stack" ${disableWhileBusy(isBusy, false, isOnline)}>
    <p class="note" role="status" data-nutrition-daily-target-unsaved hidden>Сначала сохраните черновик цели.</p>
    <div class="actions">${buttons}</div>
  </fieldset>`
}

/**
 * Withdrawing uses the same `cancel` action as discarding a draft. The version's id decides which
 * of the two is meant.
 */
function renderWithdrawButton(target: NutritionDailyTarget, version: NutritionDailyTargetVersion): Markup {
  return renderAction('cancel', target, version, 'Снять опубликованную цель')
}

function renderAction(
  action: 'publish' | 'cancel',
  target: NutritionDailyTarget,
  version: NutritionDailyTargetVersion,
  label: string,
): Markup {
  // The expected version is that of the whole target, not of the version that the button acts on.
  // Withdrawing version 2 while `target.currentVersion` is 3 sends the id of version 2 together
  // with the number 3.
  return html`<button
    class="${action === 'publish' ? 'primary-action' : 'secondary-action'}"
    type="button"
    data-nutrition-daily-target-action="${action}"
    data-nutrition-daily-target-id="${target.id}"
    data-nutrition-daily-target-version-id="${version.id}"
    data-nutrition-daily-target-expected-version="${target.currentVersion}"
  >${label}</button>`
}
