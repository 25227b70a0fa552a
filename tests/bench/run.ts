import { readdirSync, readFileSync } from 'node:fs'
import { extname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { chromium } from 'playwright-core'
import { build } from 'vite'
import { findChromium } from '../../scripts/chromium.js'
import { buildPage } from '../../scripts/page.js'
import { timeDaySummaries } from './day-summaries'
import { rules } from './rules'
import type { ScreenTime } from './screens'
import { medianTimes } from './timing'

await buildPage()
printScreens(await timeScreensInChromium())
printRules()
printSizes('dist/assets')

async function timeScreensInChromium(): Promise<ScreenTime[]> {
  const executablePath = await findChromium()
  if (!executablePath) throw new Error('The benchmark needs Chromium: `npm test` installs it')
  const browser = await chromium.launch({ executablePath })
  try {
    const page = await browser.newPage()
    await page.evaluate(await bundleScreens())
    return await page.evaluate<ScreenTime[]>('bench.timeScreens()')
  } finally {
    await browser.close()
  }
}

async function bundleScreens(): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, lib: { entry: 'tests/bench/screens.ts', name: 'bench', formats: ['iife'] } },
  })
  const [bundle] = Array.isArray(result) ? result : []
  return bundle?.output[0].code ?? ''
}

function printScreens(times: ScreenTime[]): void {
  console.log('\nScreen: full render / the browser alone')
  for (const { name, render, floor } of times) {
    const ratio = (render / floor).toFixed(2)
    console.log(`  ${name.padEnd(28)} ${milliseconds(render)} / ${milliseconds(floor)}  = ${ratio}`)
  }
}

function printRules(): void {
  console.log('\nRule')
  for (const [name, rule] of Object.entries(rules)) {
    const [time = 0] = medianTimes(rule)
    console.log(`  ${name.padEnd(28)} ${milliseconds(time)}`)
  }
  const { cold, warm } = timeDaySummaries()
  console.log(`  ${'season of day summaries'.padEnd(28)} ${milliseconds(cold)}, again ${milliseconds(warm)}`)
}

function printSizes(folder: string): void {
  console.log('\nBuilt page')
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
