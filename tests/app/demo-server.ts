import { randomUUID } from 'node:crypto'
import { copyFileSync, existsSync, mkdtempSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { inject } from 'vitest'
import type { TestProject } from 'vitest/node'
import { createServerApp, type ServerApp } from '../../server/app'

declare module 'vitest' {
  interface ProvidedContext {
    demoFolder: string
  }
}

/** Creates a folder for the demo databases before all tests, and deletes it after them. */
export default function setup(project: TestProject): () => void {
  const folder = mkdtempSync(join(tmpdir(), 'kaldrin-'))
  project.provide('demoFolder', folder)
  return () => rmSync(folder, { recursive: true, force: true })
}

/**
 * Starts a server with its own copy of the demo data for the current time of the test's clock. Creating these
 * data takes long, so tests that start at the same time copy the same database file.
 */
export function openDemoServer(zone = process.env['TZ']): ServerApp {
  const folder = inject('demoFolder')
  const template = join(folder, `${Date.now()} ${zone?.replace('/', ' ')}.db`)
  const now = zone === process.env['TZ'] ? () => new Date() : createClock(zone)
  if (!existsSync(template)) createTemplate(template, now)
  const database = join(folder, `${randomUUID()}.db`)
  copyFileSync(template, database)
  const server = createServerApp({ database, now })
  return {
    ...server,
    close: () => {
      server.close()
      for (const suffix of ['', '-wal', '-shm']) rmSync(database + suffix, { force: true })
    },
  }
}

/**
 * Creates the file under another name first, because other test files may need the same template at the same
 * time.
 */
function createTemplate(template: string, now: () => Date): void {
  const draft = `${template}.${randomUUID()}`
  createServerApp({ database: draft, now }).close()
  renameSync(draft, template)
}

/** Returns a clock with the calendar date of another time zone. The hours stay those of the phone. */
function createClock(timeZone: string | undefined): () => Date {
  const format = new Intl.DateTimeFormat('en-CA', { timeZone })
  return () => {
    const now = new Date()
    const [year = 0, month = 0, day = 0] = format.format(now).split('-').map(Number)
    return Object.assign(now, {
      getFullYear: () => year,
      getMonth: () => month - 1,
      getDate: () => day,
    })
  }
}
