import { randomUUID } from 'node:crypto'
import { type DatabaseFile, openDatabase } from '../database'
import { Server } from '../server'
import { createDemoTeam } from './team'

const ADDRESS = `file:${randomUUID()}?mode=memory&cache=shared`

/** Kept open: the last connection takes the database with it. */
let template: DatabaseFile | null = null
let madeAt = ''

/**
 * Gives a server in memory its demo team. A test run makes many of them, most at the same minute of its
 * clock: the first team is kept, and copying it takes a sixth of the time of making one.
 */
export function copyDemoTeam(database: DatabaseFile, { now, log, timestamp }: Server): void {
  const minute = timestamp().slice(0, 16)
  if (madeAt !== minute) {
    template ??= openDatabase(ADDRESS)
    template.exec('DELETE FROM records')
    const server = new Server(template, now, log)
    server.records.together(() => createDemoTeam(server))
    madeAt = minute
  }
  database.exec(`ATTACH '${ADDRESS}' AS template`)
  database.exec('INSERT INTO records SELECT * FROM template.records')
  database.exec('DETACH template')
}
