import { buildPageWhenStale } from './page.js'
import { installPackages } from './prepare.js'

installPackages()
if (!process.argv.includes('--reset')) await buildPageWhenStale()

// Starts the server. With `--reset` it only deletes its data.
const { tsImport } = await import('tsx/esm/api')
const { port } = await tsImport('../server/main.ts', import.meta.url)

if (process.argv.includes('--dev')) await startHotReload()

async function startHotReload() {
  const { createServer } = await import('vite')
  const server = `http://127.0.0.1:${port}`
  const hotReload = await createServer({
    server: { host: '127.0.0.1', proxy: { '/api': server, '/mobile-config.js': server } },
  })
  await hotReload.listen()
  console.log(`With hot reload: ${hotReload.resolvedUrls?.local[0]}`)
}
