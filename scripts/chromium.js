import { accessSync, constants, existsSync, readFileSync, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { run, stop } from './prepare.js'

const COMMANDS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
  'chrome.exe',
]
const PLACES = ['/Applications/Google Chrome.app/Contents/MacOS/Google Chrome']

/**
 * The browser for the tests: the one that `CHROMIUM_PATH` names, one on the PATH, or the test tool's own.
 * @returns {Promise<string | null>}
 */
export async function findChromium() {
  const chosen = process.env['CHROMIUM_PATH']
  if (chosen) return isProgram(chosen) ? chosen : stop(`CHROMIUM_PATH names no program: ${chosen}`)

  const folders = (process.env['PATH'] ?? '').split(delimiter)
  const onPath = folders.flatMap(folder => COMMANDS.map(command => join(folder, command)))
  const { chromium } = await import('playwright-core')
  return [...onPath, ...PLACES, chromium.executablePath()].find(isProgram) ?? null
}

/** Debian's package where it can be installed, the test tool's download elsewhere. */
export async function installChromiumWhenMissing() {
  if (await findChromium()) return
  console.log('Installing Chromium for the browser tests…')
  if (isRootOnDebian()) {
    process.env['DEBIAN_FRONTEND'] = 'noninteractive'
    run('apt-get', ['update', '-qq']) &&
      run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium'])
  } else {
    run(process.execPath, ['node_modules/playwright-core/cli.js', 'install', 'chromium'])
  }
  if (!(await findChromium())) {
    stop('The browser tests need Chromium. Install it, or name one in the setting CHROMIUM_PATH.')
  }
}

function isRootOnDebian() {
  const release = '/etc/os-release'
  return process.getuid?.() === 0 && existsSync(release) && /^ID=debian$/m.test(readFileSync(release, 'utf8'))
}

/** @param {string} path */
function isProgram(path) {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}
