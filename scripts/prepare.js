import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const OLDEST_NODE = [20, 19]

process.chdir(fileURLToPath(new URL('..', import.meta.url)))

/** Leaves the project ready to run, or ends with one sentence that says what is in the way. */
export function prepare() {
  if (!isNodeRecent()) {
    stop(`This needs Node.js ${OLDEST_NODE.join('.')} or later; this is ${process.versions.node}.`)
  }
  if (arePackagesMissing()) {
    console.log('Installing packages…')
    const isInstalled = run('npm', [
      'install',
      '--include=dev',
      '--no-audit',
      '--no-fund',
      '--loglevel=silent',
      // Without a network npm would try again for minutes.
      '--fetch-retry-mintimeout=500',
      '--fetch-retry-maxtimeout=2000',
    ])
    if (!isInstalled)
      stop('The packages could not be installed. Is the npm registry in reach? `npm install` tells more.')
  }
}

/**
 * Runs a command in the project's folder, shows its output and tells whether it succeeded.
 * @param {string} command
 * @param {string[]} args
 */
export function run(command, args) {
  return spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' }).status === 0
}

/**
 * @param {string} sentence
 * @returns {never}
 */
export function stop(sentence) {
  console.error(sentence)
  process.exit(1)
}

function isNodeRecent() {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  const [oldestMajor = 0, oldestMinor = 0] = OLDEST_NODE
  return major > oldestMajor || (major === oldestMajor && minor >= oldestMinor)
}

/** npm notes what it installed; packages for other platforms are optional and stay out of it. */
function arePackagesMissing() {
  const installedLock = 'node_modules/.package-lock.json'
  if (!existsSync(installedLock)) return true
  const installed = readPackages(installedLock)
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
