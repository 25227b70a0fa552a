import { getPushState } from '../../integrations/push-notifications'
import { html, type Markup, setMarkup } from '../../lib/markup'
import type { PushPhase, PushState } from '../../types/push'

/** The content of the block `data-push-settings`. */
export function renderPushSettingsContent(state: PushState = getPushState()): Markup {
  return html`<header class="card-head">
      <h3>Уведомления о сообщениях и заданиях</h3>
      <p role="status">${state.message}</p>
    </header>
    <div class="stack" data-push-choice="${state.phase}">${renderChoice(state.phase)}</div>`
}

/**
 * Changes the block in place, since a status line that is drawn anew is not read out. Answers whether there is
 * a new button to bind: as long as the choice is the same, the present one stays under the finger.
 */
export function updatePushSettings(block: Element, { message, phase }: PushState): boolean {
  const status = block.querySelector('[role="status"]')
  const choice = block.querySelector<HTMLElement>('[data-push-choice]')
  if (status && status.textContent !== message) status.textContent = message
  if (!choice || choice.dataset['pushChoice'] === phase) return false

  // For the moment without a button, what stands below keeps its place.
  choice.style.minBlockSize = phase === 'enabling' ? `${choice.offsetHeight}px` : ''
  choice.dataset['pushChoice'] = phase
  setMarkup(choice, renderChoice(phase))
  return true
}

function renderChoice(phase: PushPhase): Markup {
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
