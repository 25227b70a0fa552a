import { onEach } from '../../lib/hooks'
import type { MobileApp } from '../app/mobile-app'

const KEY = 'data-execution-session-key'

/** The state alone decides which session card is open: the browser's own way of opening one is held back. */
export function bindSessionCardHooks(app: MobileApp, root: HTMLElement): void {
  onEach<HTMLDetailsElement>(root, KEY, 'click', (card, event) => {
    const { target } = event
    const isHead = target instanceof Element && target.closest('summary')?.parentElement === card
    if (!isHead) return
    event.preventDefault()
    toggleCard(app, card)
  })
  onEach(root, 'data-execution-edit-session', 'click', button =>
    app.update({ executionEditSessionKey: button.getAttribute('data-execution-edit-session') }),
  )
}

/** Another card may close above this one; its head stays under the finger all the same. */
function toggleCard(app: MobileApp, card: HTMLDetailsElement): void {
  const key = card.getAttribute(KEY)
  const { top } = card.getBoundingClientRect()
  app.update({ executionOpenSessionKey: card.open ? null : key })

  const cards = [...app.root.querySelectorAll(`[${KEY}]`)]
  const drawn = cards.find(candidate => candidate.getAttribute(KEY) === key)
  if (!drawn) return
  drawn.querySelector('summary')?.focus({ preventScroll: true })
  window.scrollBy({ top: drawn.getBoundingClientRect().top - top, behavior: 'instant' })
}
