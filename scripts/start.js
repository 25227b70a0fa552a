import { rmSync } from 'node:fs'
import { buildPageWhenStale } from './page.js'
import { prepare, stop } from './prepare.js'

process.env['PORT'] ??= '8787'
process.env['KALDRIN_DATA'] ??= 'data/kaldrin.db'
const { PORT: port, KALDRIN_DATA: dataFile } = process.env

prepare()
if (process.argv.includes('--reset')) {
  await forgetData()
} else {
  await buildPageWhenStale()
  await startServer()
  if (process.argv.includes('--dev')) await startHotReload()
}

/** The demo team is made anew when the server finds no data. */
async function forgetData() {
  const isRunning = await fetch(`http://127.0.0.1:${port}`).then(
    () => true,
    () => false,
  )
  if (isRunning) stop('The server is running. Stop it, then reset the data.')
  for (const suffix of ['', '-wal', '-shm']) rmSync(dataFile + suffix, { force: true })
  console.log('The demo team is back as it was. `npm start` opens it.')
}

async function startServer() {
  const { tsImport } = await import('tsx/esm/api')
  await tsImport('../server/main.ts', import.meta.url)
}

async function startHotReload() {
  const { createServer } = await import('vite')
  const hotReload = await createServer()
  await hotReload.listen()
  console.log(`With hot reload: ${hotReload.resolvedUrls?.local[0]}`)
}
