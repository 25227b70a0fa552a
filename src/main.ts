const PLACEHOLDER = panel('<p>Открываю защищённые данные приложения...</p>')
const FAILURE_PANEL = panel(
  '<p class="error-copy">Не удалось открыть защищённое хранилище приложения. Перезапустите приложение.</p>',
)

const root = document.querySelector<HTMLElement>('#app')
if (!root) throw new Error('Mobile app root was not found')

root.innerHTML = PLACEHOLDER
waitForInitialPaint().catch(() => {
  root.innerHTML = FAILURE_PANEL
})

/** The second frame begins when the first is on the screen: the placeholder shows before the store opens. */
function waitForInitialPaint(): Promise<void> {
  return new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(() => resolve())))
}

function panel(paragraph: string): string {
  return `<main class="mobile-shell mobile-shell-auth">
    <section class="login-panel"><h1>KALDRIN QEV</h1>${paragraph}</section>
  </main>`
}
