/** Takes the screenshots for the picture in the README. Run it with `npx tsx docs/picture.ts`. */
import type { Page } from 'playwright-core'
import { buildPageWhenStale } from '../scripts/page.js'
import type { DemoUser } from '../tests/demo-session'
import { LocalSite } from '../tests/local-site'

/** At this time most athletes of the demo team have trained and reported. */
const EVENING = new Date('2026-03-11T20:30:00')

/**
 * Each entry becomes one image of the picture, from left to right in this order. `as` is the
 * signed-in user, `screen` the `data-screen` value of the button to click, and `open` prepares
 * that screen further before the screenshot.
 */
const SCREENSHOTS: { as: DemoUser; screen: string; open?: (page: Page) => Promise<void> }[] = [
  { as: 'ruslan@kaldrin.example', screen: 'dashboard' },
  { as: 'athlete', screen: 'results', open: fillInDiary },
  { as: 'coach', screen: 'plans', open: openTrainingSession },
]

await buildPageWhenStale()
const site = await LocalSite.start(EVENING)
const shots: string[] = []
for (const { as, screen, open } of SCREENSHOTS) {
  const page = await site.openTab({ as, healthConsent: 'granted' })
  await page.goto('/')
  await page.waitForLoadState('networkidle')
  await page.locator(`.bottom-nav [data-screen=${screen}]`).click()
  await open?.(page)
  // Finishes or cancels running animations, so that the image doesn't catch a half-finished
  // transition.
  const shot = await page.screenshot({ animations: 'disabled' })
  // Embeds the image in the markup itself, so the combined page has no image files to load.
  shots.push(`<img src="data:image/png;base64,${shot.toString('base64')}">`)
}

const picture = await site.openTab()
// Fits the layout exactly: 3 × 390 for the images, 2 × 20 for the gaps and 2 × 40 for the padding
// make 1290, and 844 + 2 × 40 make 924. A fourth entry needs a wider viewport, because the
// screenshot shows only the viewport.
await picture.setViewportSize({ width: 1290, height: 924 })
await picture.setContent(`<style>
  body { margin: 0; padding: 40px; display: flex; gap: 20px; background: #dfe6e9 }
  img { width: 390px; height: 844px; border-radius: 28px }
</style>${shots.join('')}`)
await picture.screenshot({ path: 'docs/screens.png' })
await site.stop()

async function fillInDiary(page: Page): Promise<void> {
  await page.locator('[data-execution-session-key] > summary').first().click()
  const diary = page.locator('[data-athlete-session-diary]')
  for (const answer of ['С изменениями', 'Силовая часть', 'Рабочий темп', 'Усталость']) {
    await diary.getByRole('button', { name: answer, exact: true }).click()
  }
  await diary
    .getByRole('textbox', { name: 'Что важно знать тренеру?' })
    .fill('Присед шёл легко, на полотенцах не хватило хвата.')
  // `nth` counts from 0, so this scrolls to the third fieldset of the diary.
  await diary
    .locator('fieldset')
    .nth(2)
    .evaluate(question => question.scrollIntoView())
}

async function openTrainingSession(page: Page): Promise<void> {
  const session = page.locator('[data-mobile-plan-session]').first()
  await session.locator('summary').first().click()
  await session.evaluate(card => card.scrollIntoView())
}
