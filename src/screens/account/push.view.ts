import { getPushState } from '../../integrations/push-notifications'
import { html, type Markup, setMarkup } from '../../lib/markup'
import type { PushPhase, PushState } from '../../types/push'

/** Renders the content of the element `data-push-settings`. */
export function renderPushSettingsContent(state: PushState = getPushState()): Markup {
  return html`<header class="card-head">
      <h3>Уведомления о сообщениях и заданиях</h3>
      <p role="status">${state.message}</p>
    </header>
    <div class="stack" data-push-choice="${state.phase}">${renderPhaseControls(state.phase)}</div>`
}

/**
 * Updates the push settings in place, because screen readers don't announce a status line that was replaced.
 * Returns true if there are new buttons to bind. As long as the phase stays the same, the buttons are kept,
 * so that a tap in progress still works.
 */
export function updatePushSettings(block: Element, { message, phase }: PushState): boolean {
  const status = block.querySelector('[role="status"]')
  const controls = block.querySelector<HTMLElement>('[data-push-choice]')
  if (status && status.textContent !== message) status.textContent = message
  if (!controls || controls.dataset['pushChoice'] === phase) return false

  // While notifications are being enabled there is no button. Keeps the height, so that the content below
  // doesn't move.
  controls.style.minBlockSize = phase === 'enabling' ? `${controls.offsetHeight}px` : ''
  controls.dataset['pushChoice'] = phase
  setMarkup(controls, renderPhaseControls(phase))
  return true
}

function renderPhaseControls(phase: PushPhase): Markup {
  return html`<p class="muted">На экране блокировки — только общее уведомление, без имён, веса и личных показателей.</p>
    ${BUTTONS[phase]}`
}

const ENABLE = html`<button class="primary-action" type="button" data-push-enable>Включить уведомления</button>`

const BUTTONS: Record<PushPhase, Markup | null> = {
  off: ENABLE,
  unsupported: null,
  unavailable: html`<button class="secondary-action" type="button" data-push-refresh>Проверить подключение</button>`,
  enabling: null,
  enabled: html`<button class="secondary-action" type="button" data-push-disable>Выключить уведомления</button>`,
  denied: ENABLE,
  error: ENABLE,
}
