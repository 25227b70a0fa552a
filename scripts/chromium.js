import { accessSync, constants, existsSync, readFileSync, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { exitWithError, runCommand } from './prepare.js'

const COMMANDS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
  'chrome.exe',
]
const MACOS_PATHS = ['/Applications/Google Chrome.app/Contents/MacOS/Google Chrome']

/**
 * Returns the path of the browser for the tests, or null if there is none. Searches in the folders of `PATH`,
 * in the usual place on macOS and among the downloads of Playwright. If `CHROMIUM_PATH` is set, uses only
 * this path, and ends the process if there is no program.
 * @returns {Promise<string | null>}
 */
export async function findChromium() {
  const configuredPath = process.env['CHROMIUM_PATH']
  if (configuredPath)
    return isProgram(configuredPath)
      ? configuredPath
      : exitWithError(`CHROMIUM_PATH names no program: ${configuredPath}`)

  const folders = (process.env['PATH'] ?? '').split(delimiter)
  const pathCandidates = folders.flatMap(folder => COMMANDS.map(command => join(folder, command)))
  const { chromium } = await import('playwright-core')
  return [...pathCandidates, ...MACOS_PATHS, chromium.executablePath()].find(isProgram) ?? null
}

/**
 * Installs Chromium if no browser is found: as a package if the user is root on Debian, otherwise with
 * Playwright.
 */
export async function installChromiumWhenMissing() {
  if (await findChromium()) return
  console.log('Installing Chromium for the browser tests…')
  if (isRootOnDebian()) {
    process.env['DEBIAN_FRONTEND'] = 'noninteractive'
    runCommand('apt-get', ['update', '-qq']) &&
      runCommand('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium'])
  } else {
    runCommand(process.execPath, ['node_modules/playwright-core/cli.js', 'install', 'chromium'])
  }
  if (!(await findChromium())) {
    exitWithError('The browser tests need Chromium. Install it, or name one in the setting CHROMIUM_PATH.')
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
