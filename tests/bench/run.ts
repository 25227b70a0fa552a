/*
 * Runs the whole benchmark and prints its results to the console. It builds the page, measures
 * taps and starts, then screens, both in a browser against a local site, then measures plain
 * functions in this process, and finally lists file sizes. The steps run one after another, so
 * they don't compete for the processor, and an error in one stops the rest.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { extname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Route } from 'playwright-core'
import { build } from 'vite'
import { buildPage } from '../../scripts/page.js'
import { LocalSite, type VisitOptions } from '../local-site'
import { timeDaySummaries } from './day-summaries'
import { type InteractionTime, timeEmptyPage, timeStartAndTaps } from './interactions'
import { rules } from './rules'
import { medianTimes, type ScreenTime } from './timing'

// The build has to come first, because the sizes at the end are read from `dist/assets`.
await buildPage()
printInteractions(await timeInteractionsInChromium())
printScreens(await timeScreensInChromium())
printRules()
printSizes('dist/assets')

async function timeInteractionsInChromium(): Promise<InteractionTime[]> {
  const site = await LocalSite.start()
  try {
    const times = await timeEmptyPage(site)
    // Each role is awaited before the next one starts, so that two pages are never measured at
    // once.
    for (const as of ['athlete', 'coach'] as const) times.push(...(await timeStartAndTaps(site, as)))
    return times
  } finally {
    await site.stop()
  }
}

async function timeScreensInChromium(): Promise<ScreenTime[]> {
  const site = await LocalSite.start()
  const bundledCode = await bundleScreens()
  // Each call opens a new tab, so a measurement starts without the objects that an earlier one
  // left in its page.
  const run = async (expression: string, options?: VisitOptions) => {
    const page = await site.openTab(options)
    // Loads the styles of the page, but not the app: the benchmark starts its own app.
    await page.route('**/assets/*.js', route => route.fulfill({ contentType: 'text/javascript', body: '' }))
    // Matches only the document itself. Its headers decide whether the page is isolated.
    await page.route(({ pathname }) => pathname === '/', serveIsolated)
    await page.goto('/')
    // Running the bundle defines the global `bench`, which the expression needs. `evaluate` then
    // waits for the promise of the expression and returns its value.
    await page.evaluate(bundledCode)
    return page.evaluate<ScreenTime[]>(expression)
  }
  try {
    const times = await run('bench.timeScreens()')
    for (const as of ['athlete', 'coach', 'canteen'] as const) {
      times.push(...(await run('bench.timeDemoScreens()', { as })))
    }
    return times
  } finally {
    await site.stop()
  }
}

/**
 * Adds headers that isolate the page from other sites. Only then do browsers provide a clock that is more
 * precise than a tenth of a millisecond.
 */
async function serveIsolated(route: Route): Promise<void> {
  const response = await route.fetch()
  const isolation = {
    'cross-origin-opener-policy': 'same-origin',
    'cross-origin-embedder-policy': 'require-corp',
  }
  // The isolation headers come last, so they replace headers of the same name in the response.
  await route.fulfill({ response, headers: { ...response.headers(), ...isolation } })
}

async function bundleScreens(): Promise<string> {
  // The bundle stays in memory and is not written to disk. The `iife` format assigns the exports
  // of the entry to a global with the given name, `bench`.
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, lib: { entry: 'tests/bench/screens.ts', name: 'bench', formats: ['iife'] } },
  })
  // Vite returns an array for a library build. For any other result the code is an empty string.
  const [bundle] = Array.isArray(result) ? result : []
  return bundle?.output[0].code ?? ''
}

function printInteractions(times: InteractionTime[]): void {
  console.log('\nOn a phone four times slower')
  for (const { name, milliseconds } of times)
    console.log(`  ${name.padEnd(34)} ${milliseconds.toFixed(0)} ms`)
}

function printScreens(times: ScreenTime[]): void {
  console.log('\nScreen: full render / the browser alone')
  for (const { name, render, browserTime } of times) {
    // A render of 6 ms against 4 ms for the browser gives 1.50: the app's own work adds half of
    // the browser's time.
    const ratio = (render / browserTime).toFixed(2)
    console.log(`  ${name.padEnd(28)} ${milliseconds(render)} / ${milliseconds(browserTime)}  = ${ratio}`)
  }
}

function printRules(): void {
  console.log('\nRule')
  for (const [name, rule] of Object.entries(rules)) {
    // Each rule is measured on its own, so the result has one median.
    const [time = 0] = medianTimes(rule)
    console.log(`  ${name.padEnd(28)} ${milliseconds(time)}`)
  }
  const { cold, warm } = timeDaySummaries()
  console.log(`  ${'a day of 60 athletes'.padEnd(28)} ${milliseconds(cold)}, again ${milliseconds(warm)}`)
}

function printSizes(folder: string): void {
  console.log('\nBuilt page')
  // Lists only scripts and styles that are directly in the folder.
  for (const name of readdirSync(folder).filter(name => ['.js', '.css'].includes(extname(name)))) {
    const content = readFileSync(join(folder, name))
    console.log(`  ${name.padEnd(28)} ${kilobytes(content)}, ${kilobytes(gzipSync(content))} compressed`)
  }
}

function milliseconds(value: number): string {
  return `${value.toFixed(3)} ms`
}

function kilobytes(content: Uint8Array): string {
  return `${(content.length / 1024).toFixed(1)} kB`
}
