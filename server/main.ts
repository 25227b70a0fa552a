import { randomInt } from 'node:crypto'
import { createServer } from 'node:http'
import { getRequestListener } from '@hono/node-server'
import type { UserRole } from '../src/types/session'
import { createServerApp, type ServerApp } from './app'
import { DataFileError, RESET, removeDataFile } from './database'

export const port = Number(process.env['PORT'] || 8787)
const dataFile = process.env['KALDRIN_DATA'] || 'data/kaldrin.db'
/** Long enough to see what the coach sees meanwhile. */
const REVIEW_MS = 2500
const chosenPassword = process.env['KALDRIN_DEMO_PASSWORD']

const ROLES: [UserRole, string][] = [
  ['coach', 'Coach'],
  ['athlete', 'Athlete'],
  ['canteen', 'Canteen'],
]

try {
  if (process.argv.includes('--reset')) reset()
  else start()
} catch (error) {
  if (!(error instanceof DataFileError)) throw error
  stop(error.message)
}

function reset(): void {
  removeDataFile(dataFile)
  console.log('The demo team is back as it was. `npm start` opens it.')
}

function start(): void {
  if (!Number.isInteger(port) || port < 1 || port > 65_535) {
    stop(`PORT must be a number from 1 to 65535: ${process.env['PORT']}`)
  }
  const app = createServerApp({
    database: dataFile,
    demoPassword: chosenPassword || makePassword(),
    reviewTime: REVIEW_MS,
  })
  const server = createServer(getRequestListener(app.fetch))
  server.on('error', (error: NodeJS.ErrnoException) => stop(describeListenError(error)))
  // Only this computer can reach it.
  server.listen(port, '127.0.0.1', () => greet(app))
}

function greet({ signIns, isTeamOfToday }: ServerApp): void {
  const lines = ROLES.map(([role, label]) => {
    const signIn = signIns.find(candidate => candidate.role === role)
    return `  ${label.padEnd(9)}${signIn?.email}`
  })
  console.log(`
KALDRIN is at http://localhost:${port}

${lines.join('\n')}

  Password for all: ${signIns[0]?.password}${chosenPassword ? '' : ' (made for this start)'}
`)
  if (!isTeamOfToday())
    console.log(`The demo team has gone quiet: its last day is over. ${RESET} brings it up to today.\n`)
}

/** Easy to type on a phone: three syllables and four digits. */
function makePassword(): string {
  const syllable = () => `${pick('bdgklmnprstvz')}${pick('aeiou')}`
  return `${syllable()}${syllable()}${syllable()}-${randomInt(1000, 10_000)}`
}

function pick(letters: string): string {
  return letters.charAt(randomInt(letters.length))
}

function describeListenError(error: NodeJS.ErrnoException): string {
  return error.code === 'EADDRINUSE'
    ? `Port ${port} is in use. Stop the other program or choose another port: PORT=8788 npm start`
    : `The server cannot listen on port ${port}: ${error.message}`
}

function stop(sentence: string): never {
  console.error(sentence)
  process.exit(1)
}
