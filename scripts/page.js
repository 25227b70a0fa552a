import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'

const SOURCES = ['index.html', 'public', 'src', 'phone', 'vite.config.ts', 'package-lock.json']

/**
 * Builds the page into `dist/` and the simulated phone into `dist-phone/` if a source file has changed since
 * the last build.
 */
export async function buildPageWhenStale() {
  // The simulated phone is built last. If it is newer than all source files, the page is up to date too.
  if (getLastChangeTime('dist-phone/phone.js') > Math.max(...SOURCES.map(getLastChangeTime))) return
  console.log('Building the page…')
  await buildPage()
}

/**
 * @param {{ page?: string, phone?: string }} [folders]
 */
export async function buildPage({ page = 'dist', phone = 'dist-phone' } = {}) {
  const { build } = await import('vite')
  await build({ logLevel: 'warn', build: { outDir: page, emptyOutDir: true } })
  await build({
    logLevel: 'warn',
    configFile: false,
    publicDir: false,
    build: {
      outDir: phone,
      emptyOutDir: true,
      lib: { entry: 'phone/main.ts', name: 'phone', formats: ['iife'], fileName: () => 'phone.js' },
    },
  })
}

/**
 * Returns when a file or the content of a folder has last changed, or 0 if it doesn't exist. The time of the
 * folder itself counts too, because it changes when a file is deleted.
 * @param {string} path
 * @returns {number}
 */
function getLastChangeTime(path) {
  const entry = statSync(path, { throwIfNoEntry: false })
  if (!entry) return 0
  if (!entry.isDirectory()) return entry.mtimeMs
  return Math.max(entry.mtimeMs, ...readdirSync(path).map(name => getLastChangeTime(join(path, name))))
}
