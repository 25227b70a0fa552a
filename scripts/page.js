import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'

const SOURCES = ['index.html', 'public', 'src', 'phone', 'vite.config.ts', 'package-lock.json']

/** Builds the page into `dist/` and the simulated phone into `dist-phone/` when a source is newer. */
export async function buildPageWhenStale() {
  if (newestChange('dist-phone/phone.js') > Math.max(...SOURCES.map(newestChange))) return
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
 * When a file, or anything in a folder, last changed; a file removed from a folder changes the folder.
 * @param {string} path
 * @returns {number}
 */
function newestChange(path) {
  const entry = statSync(path, { throwIfNoEntry: false })
  if (!entry) return 0
  if (!entry.isDirectory()) return entry.mtimeMs
  return Math.max(entry.mtimeMs, ...readdirSync(path).map(name => newestChange(join(path, name))))
}
