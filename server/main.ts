/*
 * Starts the local demo server or, with `--reset`, deletes its data file and ends. Settings come
 * from environment variables. The `try` block runs as soon as the module loads, so importing this
 * module has the same effect as running it. `start` checks the port, builds the app and listens;
 * the sign-ins are printed once the port is open. Expected failures end the process with one
 * sentence and exit code 1.
 */
import { randomInt } from 'node:crypto'
import { createServer } from 'node:http'
import { getRequestListener } from '@hono/node-server'
import type { UserRole } from '../src/types/session'
import { createServerApp, type ServerApp } from './app'
import { DataFileError, deleteDataFile, RESET_COMMAND } from './database'

/**
 * An empty PORT falls back to 8787 as well. Text such as `abc` becomes NaN, which `start` refuses.
 */
export const port = Number(process.env['PORT'] || 8787)
const dataFile = process.env['KALDRIN_DATA'] || 'data/kaldrin.db'
/** Long enough to see how the app shows a review that is still loading. */
const REVIEW_DELAY_MS = 2500
const configuredPassword = process.env['KALDRIN_DEMO_PASSWORD']

const ROLE_LABELS: [UserRole, string][] = [
  ['coach', 'Coach'],
  ['athlete', 'Athlete'],
  ['canteen', 'Canteen'],
]

try {
  if (process.argv.includes('--reset')) reset()
  else start()
} catch (error) {
  // Only errors about the data file are reduced to their message. Others are thrown again and keep
  // their stack trace.
  if (!(error instanceof DataFileError)) throw error
  exitWithError(error.message)
}

function reset(): void {
  deleteDataFile(dataFile)
  console.log('The demo team is back as it was. `npm start` opens it.')
}

function start(): void {
  if (!Number.isInteger(port) || port < 1 || port > 65_535) {
    exitWithError(`PORT must be a number from 1 to 65535: ${process.env['PORT']}`)
  }
  const app = createServerApp({
    database: dataFile,
    demoPassword: configuredPassword || createPassword(),
    reviewTime: REVIEW_DELAY_MS,
  })
  const server = createServer(getRequestListener(app.fetch))
  // A failure to listen arrives as an event after `start` has returned, so the `try` block above
  // can't catch it.
  server.on('error', (error: NodeJS.ErrnoException) => exitWithError(describeListenError(error)))
  // Accepts connections from this computer only.
  server.listen(port, '127.0.0.1', () => printSignIns(app))
}

function printSignIns({ signIns, isTeamOfToday }: ServerApp): void {
  const lines = ROLE_LABELS.map(([role, label]) => {
    const signIn = signIns.find(candidate => candidate.role === role)
    return `  ${label.padEnd(9)}${signIn?.email}`
  })
  console.log(`
KALDRIN is at http://localhost:${port}

${lines.join('\n')}

  Password for all: ${signIns[0]?.password}${configuredPassword ? '' : ' (made for this start)'}
`)
  if (!isTeamOfToday())
    console.log(
      `The demo team has gone quiet: its last day is over. ${RESET_COMMAND} brings it up to today.\n`,
    )
}

/** Returns a password that is easy to type on a phone: three syllables and four digits. */
function createPassword(): string {
  const syllable = () => `${pickLetter('bdgklmnprstvz')}${pickLetter('aeiou')}`
  // The upper bound is exclusive: the number runs from 1000 to 9999 and so has four digits, as in
  // `bakito-4821`.
  return `${syllable()}${syllable()}${syllable()}-${randomInt(1000, 10_000)}`
}

function pickLetter(letters: string): string {
  return letters.charAt(randomInt(letters.length))
}

function describeListenError(error: NodeJS.ErrnoException): string {
  return error.code === 'EADDRINUSE'
    ? `Port ${port} is in use. Stop the other program or choose another port: PORT=8788 npm start`
    : `The server cannot listen on port ${port}: ${error.message}`
}

function exitWithError(sentence: string): never {
  console.error(sentence)
  process.exit(1)
}
