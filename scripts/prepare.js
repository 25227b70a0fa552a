import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const MIN_NODE_VERSION = [20, 19]

// All scripts run in the project folder, wherever they were started.
process.chdir(fileURLToPath(new URL('..', import.meta.url)))

/**
 * Installs missing packages. Ends the process with a message if Node.js is too old or the installation fails.
 */
export function installPackages() {
  if (!isNodeVersionSupported()) {
    exitWithError(
      `This needs Node.js ${MIN_NODE_VERSION.join('.')} or later; this is ${process.versions.node}.`,
    )
  }
  if (arePackagesMissing()) {
    console.log('Installing packages…')
    const isInstalled = runCommand('npm', [
      'install',
      '--include=dev',
      '--no-audit',
      '--no-fund',
      '--loglevel=silent',
      // Shortens the retries. Without a network, npm would otherwise try for minutes.
      '--fetch-retry-mintimeout=500',
      '--fetch-retry-maxtimeout=2000',
    ])
    if (!isInstalled)
      exitWithError(
        'The packages could not be installed. Is the npm registry in reach? `npm install` tells more.',
      )
  }
}

/**
 * Runs a command in the project folder and shows its output. Returns true if it succeeded.
 * @param {string} command
 * @param {string[]} args
 */
export function runCommand(command, args) {
  return spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' }).status === 0
}

/**
 * Prints the message and ends the process.
 * @param {string} message
 * @returns {never}
 */
export function exitWithError(message) {
  console.error(message)
  process.exit(1)
}

function isNodeVersionSupported() {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  const [minMajor = 0, minMinor = 0] = MIN_NODE_VERSION
  return major > minMajor || (major === minMajor && minor >= minMinor)
}

/**
 * Compares the versions in `package-lock.json` with the installed ones, which npm lists in another lock file.
 * Ignores optional packages, because those for other platforms aren't installed.
 */
function arePackagesMissing() {
  const installedLockFile = 'node_modules/.package-lock.json'
  if (!existsSync(installedLockFile)) return true
  const installed = readPackages(installedLockFile)
  return Object.entries(readPackages('package-lock.json')).some(
    ([path, wanted]) => path !== '' && !wanted.optional && installed[path]?.version !== wanted.version,
  )
}

/**
 * @param {string} lockFile
 * @returns {Record<string, { version?: string, optional?: boolean }>}
 */
function readPackages(lockFile) {
  return JSON.parse(readFileSync(lockFile, 'utf8')).packages
}
