/*
 * Checks in a real browser that the texts inside the readiness charts don't overlap on a screen
 * 360 pixels wide. Each case opens the page as the coach, replaces the entries in the server's
 * readiness response and reloads, so that the page draws the altered data. `findOverlappingTexts`
 * then compares the rectangles of the rendered texts, and an empty list means success. One browser
 * run serves all cases.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ReadinessEntry } from '../../src/types/readiness'
import { BrowserRun, findBarriers, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

/** The widest values that a chart can show. If all entries have them, their labels are at the same height. */
const EQUAL_VALUES = { score: 100, restingHr: 58, bodyWeight: 100.4 }

test.each<[name: string, count: number, values: Partial<ReadinessEntry>]>([
  ['30 entries', 30, {}],
  ['one entry', 1, {}],
  ['two entries', 2, {}],
  ['seven entries', 7, {}],
  ['20 equal entries', 20, EQUAL_VALUES],
  ['15 equal entries', 15, EQUAL_VALUES],
])('readiness charts of %s show no overlapping texts', async (_name, count, values) => {
  const { page } = await run.visit({ as: 'coach' })
  await page.setViewportSize({ width: 360, height: 800 })
  // Matches URLs that end in `/readiness` or go on with a query. A longer path such as
  // `/readiness/x` is left alone.
  await page.route(/\/readiness(\?|$)/, async route => {
    const response = await route.fetch()
    const { entries }: { entries: ReadinessEntry[] } = await response.json()
    // The swapped operands sort in descending order, so the slice keeps the newest entries: a
    // `count` of 1 leaves only the latest one.
    const latest = entries.sort((one, other) => other.entryDate.localeCompare(one.entryDate)).slice(0, count)
    await route.fulfill({ response, json: { entries: latest.map(entry => ({ ...entry, ...values })) } })
  })
  // The local data still has all entries of the demo team.
  await page.evaluate(() => localStorage.removeItem('kaldrin.mobile.snapshot'))
  await page.reload()

  await page.getByRole('button', { name: 'Атлет', exact: true }).click()
  // This text shows that the page works with the expected number of entries before the charts are
  // measured.
  await page.getByText(`· ${count} замер`).first().waitFor()
  await page.getByText('Настроить графики').click()
  await settled(page)

  expect(await findOverlappingTexts(page)).toEqual([])
  expect(await findBarriers(page)).toEqual([])
})

function findOverlappingTexts(page: Page): Promise<string[]> {
  return page.locator('.metric-chart svg').evaluateAll(charts =>
    charts.flatMap(chart => {
      // The rectangle of a text is higher than its digits.
      const texts = [...chart.querySelectorAll('text')].map(text => {
        const { left, right, top, bottom } = text.getBoundingClientRect()
        // A box from 10 to 24 is compared as 12 to 22, so boxes that share up to four pixels of
        // height don't count as overlapping.
        return { text: text.textContent, left, right, top: top + 2, bottom: bottom - 2 }
      })
      // Compares each text only with those after it, so that a pair is reported once and no text
      // is compared with itself.
      return texts.flatMap((one, index) =>
        texts
          .slice(index + 1)
          .filter(
            other =>
              one.left < other.right &&
              other.left < one.right &&
              one.top < other.bottom &&
              other.top < one.bottom,
          )
          .map(other => `${chart.getAttribute('aria-label')}: ${one.text} and ${other.text}`),
      )
    }),
  )
}
