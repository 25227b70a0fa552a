import { randomInt } from 'node:crypto'
import { createServer } from 'node:http'
import { getRequestListener } from '@hono/node-server'
import { createServerApp, type DemoRole, type ServerApp } from './app'
import { DataFileError } from './database'

const port = Number(process.env['PORT'] ?? 8787)
const dataFile = process.env['KALDRIN_DATA'] ?? 'data/kaldrin.db'

const ROLES: [DemoRole, string][] = [
  ['coach', 'Coach'],
  ['athlete', 'Athlete'],
  ['canteen', 'Canteen'],
]

if (!(port >= 0 && port < 65_536)) stop(`PORT must be a number: ${process.env['PORT']}`)

const app = open()
const server = createServer(getRequestListener(app.fetch))
server.on('error', (error: NodeJS.ErrnoException) => stop(describeListenError(error)))
// Only this computer can reach it.
server.listen(port, '127.0.0.1', () => greet(app))

function open(): ServerApp {
  try {
    return createServerApp({
      database: dataFile,
      demoPassword: process.env['KALDRIN_DEMO_PASSWORD'] ?? makePassword(),
    })
  } catch (error) {
    if (error instanceof DataFileError)
      return stop(`${error.message} \`npm run reset\` starts with a new one.`)
    throw error
  }
}

function greet({ signIns, hasPlansAhead }: ServerApp): void {
  const lines = ROLES.map(([role, label]) => {
    const signIn = signIns.find(candidate => candidate.role === role)
    return `  ${label.padEnd(9)}${signIn?.email}`
  })
  console.log(`
KALDRIN is at http://localhost:${port}

${lines.join('\n')}

  Password for all: ${signIns[0]?.password} (made for this start)
`)
  if (!hasPlansAhead())
    console.log('The demo team has run out of plans. `npm run reset` brings it up to date.\n')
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
