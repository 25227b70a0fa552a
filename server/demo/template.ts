import { randomUUID } from 'node:crypto'
import { type DatabaseFile, openDatabase } from '../database'
import { Server } from '../server'
import { createDemoTeam } from './team'

const ADDRESS = `file:${randomUUID()}?mode=memory&cache=shared`

let template: { minute: string; database: DatabaseFile } | null = null

/**
 * Gives a server in memory its demo team. A test run makes many of them, most at the same minute of its
 * clock: the first team is kept, and copying it takes a sixth of the time of making one.
 */
export function copyDemoTeam(database: DatabaseFile, { now, log, timestamp }: Server): void {
  const minute = timestamp().slice(0, 16)
  if (template?.minute !== minute) {
    template?.database.close()
    template = { minute, database: openDatabase(ADDRESS) }
    const server = new Server(template.database, now, log)
    server.records.together(() => createDemoTeam(server))
  }
  database.exec(`ATTACH '${ADDRESS}' AS template`)
  database.exec('INSERT INTO records SELECT * FROM template.records')
  database.exec('DETACH template')
}
