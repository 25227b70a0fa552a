/** The collapsible setup section of the watch panel, which also contains the buttons for manual syncs. */

import { formatDateTime } from '../../lib/dates'
import { formatDeviceWorkoutDuration } from '../../lib/device-health/device-health-values'
import {
  formatDirectWatchCoordinatorReason,
  formatDirectWatchCoordinatorState,
} from '../../lib/direct-watch/coordinator-texts'
import { getDirectWatchHistorySyncProgress } from '../../lib/direct-watch/history'
import { DIRECT_WATCH_NOTHING_NEW_MESSAGE } from '../../lib/direct-watch/results'
import type { DirectWatchSyncCoordinatorStatus } from '../../lib/direct-watch/service-records'
import {
  formatDirectWatchServiceRuntime,
  formatDirectWatchUserError,
  isDirectWatchLinked,
  isDirectWatchServiceRunning,
} from '../../lib/direct-watch/status'
import { formatDirectWatchWeatherSource } from '../../lib/direct-watch/weather-place'
import { html, type Markup } from '../../lib/markup'
import type { DirectWatchConfig } from '../../types/device-health'
import { disableDuringDeviceRead, disableWhileBusy } from '../common/busy-controls'
import type { AppState } from '../common/state'
import { renderWatchSyncDevicePicker } from './device-picker.view'
import { renderFacts } from './facts.view'
import { renderKeyForm, renderWeatherForm } from './setup-forms.view'

/**
 * Puts the setup together from sections that each decide for themselves whether they are shown. An
 * open question about the owner (`wearerAskedAt`) takes precedence over an earlier answer
 * (`ownSince`), so after the question is reopened, its buttons replace the note about the answer.
 * Without a linked watch, the manual sync buttons are visually hidden and disabled, while the
 * search for a watch stays available.
 */
export function renderWatchSetup(state: AppState, config: DirectWatchConfig, date: string): Markup {
  // These two come from the state in memory, whereas `config` is handed in by the caller, so the
  // sections below all use the same copy of it.
  const { serviceStatus, syncCoordinatorStatus } = state.directWatchDiagnostic
  return html`<details class="card" data-keep="watch-setup">
    <summary aria-label="Настройка часов">Настройка</summary>
    <div class="stack watch-setup">
      ${config.wearerAskedAt ? renderOwnerQuestion(state, config) : config.ownSince && renderOwnerAnswer(state, config.ownSince)}
      <div class="actions ${!isDirectWatchLinked(config) && 'visually-hidden'}">
        <button class="secondary-action" type="button" data-direct-watch-sync="${config.deviceId}" data-direct-watch-sync-date="${date}" ${disableWithoutLinkedWatch(state, config)}>Обновить данные</button>
        <button class="secondary-action" type="button" data-direct-watch-service-sync="${config.deviceId}" ${disableWithoutLinkedWatch(state, config)}>Обновить погоду</button>
      </div>
      ${renderHistory(state, config)}
      ${renderWatchActivitySyncDiagnostic(config)}
      ${isDirectWatchLinked(config) && renderWatchCoordinatorStatus(syncCoordinatorStatus)}
      ${renderFacts([
        ['Город погоды', formatDirectWatchWeatherSource(config)],
        ['Автообновление', formatDirectWatchServiceRuntime(config, serviceStatus)],
        ['Что отправляем', 'температура, влажность, ветер, прогноз'],
      ])}
      ${renderWeatherForm(state, config, 'watch')}
      ${renderKeyForm(state, config, 'watch')}
      <div class="actions">
        <button class="secondary-action" type="button" data-direct-watch-scan ${disableDuringDeviceRead(state)}>Найти часы</button>
        <button class="secondary-action" type="button" data-keep="watch-service-status" data-direct-watch-service-status ${disableWhileBusy(state.isBusy)}>Проверить состояние</button>
        <button class="secondary-action" type="button" data-direct-watch-service-stop ${disableWhileBusy(state.isBusy, !isDirectWatchServiceRunning(config, serviceStatus))}>Остановить автообновление</button>
      </div>
      ${renderWatchSyncDevicePicker(state, config)}
      <p class="muted"><strong>Прямое подключение</strong> Здесь можно заменить часы, обновить город, проверить статус и остановить фоновую синхронизацию.</p>
    </div>
  </details>`
}

/**
 * Renders the question whether only the athlete has worn the watch. If the athlete has already answered it
 * for an earlier time, the question is only about the time since then.
 */
function renderOwnerQuestion({ isBusy }: AppState, { ownSince, wearerAskedAt }: DirectWatchConfig): Markup {
  // Two different times mean that the athlete's records are settled up to `ownSince`, and the text
  // asks about the time after it, such as "С 11 мар., 08:00". If both times are equal or there is
  // no earlier answer, the question covers everything up to now.
  const time = ownSince && ownSince !== wearerAskedAt ? `С ${formatDateTime(ownSince)}` : 'До сих пор'
  return html`<section class="note is-warning">
    <span class="kicker">Записи на часах</span>
    <strong>${time} эти часы носили только вы?</strong>
    <p>На часах могут быть шаги, сон и тренировки другого спортсмена. До ответа часы не читаются.</p>
    <div class="actions">
      <button class="secondary-action" type="button" data-direct-watch-worn="yes" ${disableWhileBusy(isBusy)}>Да, записи мои</button>
      <button class="secondary-action" type="button" data-direct-watch-worn="no" ${disableWhileBusy(isBusy)}>Нет, начать с подключения</button>
    </div>
  </section>`
}

/**
 * Shows from which time on the records are read. A button reopens the question about the owner, because the
 * older records are still on the watch.
 */
function renderOwnerAnswer({ isBusy }: AppState, ownSince: string): Markup {
  // The time is a separate parameter because the caller has already checked that it is set, which
  // the type of the config alone doesn't tell.
  return html`<section class="note">
    <span class="kicker">Записи на часах</span>
    <strong>Читаем записи с ${formatDateTime(ownSince)}</strong>
    <div class="actions">
      <button class="secondary-action" type="button" data-direct-watch-worn-again ${disableWhileBusy(isBusy)}>Часы и раньше носили вы?</button>
    </div>
  </section>`
}

/**
 * Returns the `disabled` attribute for a button that reads the watch, if no watch with its key is linked or
 * another device read is running.
 */
function disableWithoutLinkedWatch(state: AppState, config: DirectWatchConfig): Markup {
  // The missing link is checked first: it disables the button whether or not a read is running.
  // Only with a linked watch does the running read decide.
  return isDirectWatchLinked(config) ? disableDuringDeviceRead(state) : html`disabled`
}

/**
 * Shows how far the first sync of the stored history has come. The texts, the percentage and the
 * colour come from one call, so they describe the same state of the config.
 */
function renderHistory(state: AppState, config: DirectWatchConfig): Markup {
  const { buttonLabel, detail, label, percent, statusKind } = getDirectWatchHistorySyncProgress(config)
  // Without a linked watch, only screen readers get this section, because its button is disabled. The outcome
  // of an earlier history sync stays visible.
  const isUnavailable = !isDirectWatchLinked(config) && !config.lastHistorySyncStatus
  // The meter gets its percentage through a CSS variable and is hidden from screen readers, so the
  // label and the detail have to tell them about the progress.
  return html`<section class="stack watch-history is-${statusKind} ${isUnavailable && 'visually-hidden'}">
    <header class="card-head">
      <span class="kicker">История данных</span>
      <h3>Первичная синхронизация</h3>
      <span class="chip is-${statusKind}">${label}</span>
      <p>${detail}</p>
    </header>
    <span class="meter" style="--value: ${percent}" aria-hidden="true"></span>
    <button class="secondary-action" type="button" data-direct-watch-history-sync="${config.deviceId}" ${disableWithoutLinkedWatch(state, config)}>${buttonLabel}</button>
  </section>`
}

/** Shows the outcome of the last device read. */
export function renderWatchActivitySyncDiagnostic(config: DirectWatchConfig): Markup | null {
  // Works only with what the config has stored about the last read, so it needs no connection to
  // the watch.
  const {
    lastActivitySyncAt,
    lastActivitySyncDiagnostic: message,
    lastActivitySyncWorkoutCount: count,
  } = config
  // The message decides whether there is a note at all. A stored time or count without a message
  // shows nothing.
  if (!message) return null
  // A read that found nothing new counts as a success here, even if it was stored as a warning.
  // This check must come before the stored status, otherwise such a read would ask the athlete to
  // check the workouts. A missing status counts as a warning.
  const status =
    message === DIRECT_WATCH_NOTHING_NEW_MESSAGE ? 'ok' : (config.lastActivitySyncStatus ?? 'warning')
  // The count is compared with null so that zero stays in the list as "тренировок 0". A plain
  // truth test would drop it.
  const facts = [
    lastActivitySyncAt && formatDateTime(lastActivitySyncAt),
    count !== null && `тренировок ${count}`,
  ].filter(Boolean)
  // A successful outcome stays in the markup for screen readers but takes no space on the screen.
  // Only errors pass through the formatter, which turns a message such as "Auth" into "Часы не
  // прошли авторизацию."; other messages are shown as stored.
  return html`<section class="note is-${status} ${status === 'ok' && 'visually-hidden'}">
    <span class="kicker">Последнее чтение данных</span>
    <strong>${DEVICE_READ_TITLES[status]}</strong>
    <p>${status === 'error' ? formatDirectWatchUserError(message) : message}</p>
    ${facts.length > 0 && html`<small>${facts.join(' · ')}</small>`}
  </section>`
}

/**
 * The keys are the possible values of `status` above, which also form the class `is-ok`,
 * `is-error` or `is-warning`. A new status needs a title here.
 */
const DEVICE_READ_TITLES = {
  ok: 'Данные считаны',
  error: 'Ошибка чтения данных',
  warning: 'Нужна проверка тренировки',
}

/** Shows the state of the background sync, and what delays it. */
export function renderWatchCoordinatorStatus(status: DirectWatchSyncCoordinatorStatus | null): Markup | null {
  // The empty object lets a null status go through the same check as a status with no relevant
  // fields.
  const {
    currentState,
    lastBlockedReason,
    lastSuccessfulAt,
    nextAllowedReason,
    pendingRequestId,
    retryAfterMs,
  } = status ?? {}
  // The time of the last success isn't enough for a note, and neither is a retry delay: there must
  // be a state, a queued request or a reason.
  if (!currentState && !pendingRequestId && !nextAllowedReason && !lastBlockedReason) return null
  // A busy Bluetooth connection gets the same tone as an error, because the sync can't go on in
  // either case.
  const hasFailed = currentState === 'error' || currentState === 'bluetooth-busy'
  // The order matters: a failure with a retry delay stays an error, and the delay alone makes a
  // warning. With only `nextAllowedReason` set, the tone is "ok", so the note is visually hidden.
  const tone = hasFailed ? 'error' : pendingRequestId || retryAfterMs ? 'warning' : 'ok'
  // The facts keep this order in the text, and missing ones leave no separator behind. The delay
  // is converted from milliseconds to minutes: 90 000 becomes 1.5, which is shown as "через 2
  // мин".
  const facts = [
    pendingRequestId && 'обновление уже в очереди',
    lastBlockedReason && formatDirectWatchCoordinatorReason(lastBlockedReason),
    retryAfterMs && retryAfterMs > 0 && `через ${formatDeviceWorkoutDuration(retryAfterMs / 60_000)}`,
    lastSuccessfulAt && `последний успех ${formatDateTime(lastSuccessfulAt)}`,
  ].filter(Boolean)
  // `status` can't be null at this point, because the check above has returned for it. The `&&` is
  // there for the type checker. If no fact is left, the sentence about the schedule fills the
  // paragraph.
  return html`<section class="note is-${tone} ${tone === 'ok' && 'visually-hidden'}">
    <span class="kicker">Автосинхронизация</span>
    <strong>${status && getCoordinatorTitle(status)}</strong>
    <p>${facts.join(' · ') || 'Ждём следующий запуск по расписанию.'}</p>
  </section>`
}

/**
 * Picks the title by priority: the current state, then a queued request, then a planned start. The
 * last title remains for a status that has only a `lastBlockedReason`. For example, a request that
 * is queued and also blocked by the interval is titled "Запрос в очереди", and the reason appears
 * among the facts.
 */
function getCoordinatorTitle(status: DirectWatchSyncCoordinatorStatus): string {
  const { currentState, currentStateMessage, nextAllowedReason, pendingRequestId } = status
  if (currentState) return formatDirectWatchCoordinatorState(currentState, currentStateMessage)
  if (pendingRequestId) return 'Запрос в очереди'
  return nextAllowedReason ? 'Следующее автообновление' : 'Последний автозапуск'
}
