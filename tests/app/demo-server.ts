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

/** Once for a whole run: a folder for the demo teams, gone when the run is over. */
export default function setup(project: TestProject): () => void {
  const folder = mkdtempSync(join(tmpdir(), 'kaldrin-'))
  project.provide('demoFolder', folder)
  return () => rmSync(folder, { recursive: true, force: true })
}

/**
 * A server with a demo team of its own, on the clock of the test, in the phone's zone unless another is named. A season
 * takes long to make, so each starting time has one that all tests copy.
 */
export function openDemoServer(zone = process.env['TZ']): ServerApp {
  const folder = inject('demoFolder')
  const season = join(folder, `${Date.now()} ${zone?.replace('/', ' ')}.db`)
  const now = zone === process.env['TZ'] ? () => new Date() : createClock(zone)
  if (!existsSync(season)) makeSeason(season, now)
  const database = join(folder, `${randomUUID()}.db`)
  copyFileSync(season, database)
  const server = createServerApp({ database, now })
  return {
    ...server,
    close: () => {
      server.close()
      for (const suffix of ['', '-wal', '-shm']) rmSync(database + suffix, { force: true })
    },
  }
}

/** Another test file may make the same season at the same time: the finished file appears at once. */
function makeSeason(season: string, now: () => Date): void {
  const draft = `${season}.${randomUUID()}`
  createServerApp({ database: draft, now }).close()
  renameSync(draft, season)
}

/** The present, with the calendar day of another zone than the phone's. */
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
