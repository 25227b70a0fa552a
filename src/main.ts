/*
 * Shows a placeholder, waits for it to be painted, opens the protected store and hands the root
 * element to bootstrapMobileApp. The order matters, because the app starts only once the store is
 * open. A failure on this path ends in one of two fixed panels.
 */
import { html, type Markup, setMarkup } from './lib/markup'
import { bootstrapMobileApp } from './screens/app/start-up'
import { initializeProtectedLocalStore } from './storage/local-store'

const PLACEHOLDER = panel(html`<p>Открываю защищённые данные приложения...</p>`)
const CLOSED_STORE_PANEL = panel(html`<p class="error-copy">
  Не удалось открыть защищённое хранилище приложения. Перезапустите приложение.
</p>`)
const FAILURE_PANEL = panel(html`<p class="error-copy">
  Не удалось показать сохранённые данные. Неотправленные записи остались на телефоне. Подключитесь к интернету и перезапустите приложение.
</p>`)

const root = document.querySelector<HTMLElement>('#app')
if (!root) throw new Error('Mobile app root was not found')

setMarkup(root, PLACEHOLDER)
// A failed opening goes to the second handler. An error from bootstrapMobileApp skips that one and
// reaches the catch, so each gets its own message.
waitForInitialPaint()
  .then(initializeProtectedLocalStore)
  .then(
    () => bootstrapMobileApp(root),
    () => setMarkup(root, CLOSED_STORE_PANEL),
  )
  .catch(() => setMarkup(root, FAILURE_PANEL))

/**
 * Resolves in the second frame. The first frame is then visible, so the placeholder is shown while the store
 * opens.
 */
function waitForInitialPaint(): Promise<void> {
  return new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(() => resolve())))
}

/**
 * Has to stay a hoisted declaration, since the constants above call it first.
 */
function panel(paragraph: Markup): Markup {
  return html`<main class="mobile-shell mobile-shell-auth">
    <section class="login-panel"><h1>KALDRIN QEV</h1>${paragraph}</section>
  </main>`
}
