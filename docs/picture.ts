/** Takes the picture of the README anew: `npx tsx docs/picture.ts` */
import { buildPageWhenStale } from '../scripts/page.js'
import type { DemoUser } from '../tests/demo-session'
import { LocalSite } from '../tests/local-site'

const PHONES: { as: DemoUser; screen: string }[] = [
  { as: 'athlete', screen: 'dashboard' },
  { as: 'athlete', screen: 'readiness' },
  { as: 'coach', screen: 'dashboard' },
]

await buildPageWhenStale()
const site = await LocalSite.start()
const shots: string[] = []
for (const { as, screen } of PHONES) {
  const page = await site.openTab({ as, healthConsent: 'granted' })
  await page.goto('/')
  await page.locator(`.bottom-nav [data-screen=${screen}]`).click()
  await page.waitForLoadState('networkidle')
  const shot = await page.screenshot()
  shots.push(`<img src="data:image/png;base64,${shot.toString('base64')}">`)
}

const picture = await site.openTab()
await picture.setViewportSize({ width: 1290, height: 924 })
await picture.setContent(`<style>
  body { margin: 0; padding: 40px; display: flex; gap: 20px; background: #dfe6e9 }
  img { width: 390px; height: 844px; border-radius: 28px }
</style>${shots.join('')}`)
await picture.screenshot({ path: 'docs/screens.png' })
await site.stop()
