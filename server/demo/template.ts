import { randomUUID } from 'node:crypto'
import { type DatabaseConnection, openDatabase } from '../database'
import { Server } from '../server'
import { createDemoTeam } from './team'

const TEMPLATE_ADDRESS = `file:${randomUUID()}?mode=memory&cache=shared`

/**
 * A connection to the database from which the demo team is copied. It stays open, because a database in
 * memory is deleted when its last connection is closed.
 */
let templateDatabase: DatabaseConnection | null = null
let templateMinute = ''

/**
 * Adds the demo team to a new database. Tests create many servers, most of them with a clock at the same
 * minute. Creates the team only once for each minute and then copies it, which is six times faster.
 */
export function copyDemoTeam(database: DatabaseConnection, { now, log, timestamp }: Server): void {
  const currentMinute = timestamp().slice(0, 16)
  if (templateMinute !== currentMinute) {
    templateDatabase ??= openDatabase(TEMPLATE_ADDRESS)
    templateDatabase.exec('DELETE FROM records')
    const server = new Server(templateDatabase, now, log)
    server.records.runInTransaction(() => createDemoTeam(server))
    templateMinute = currentMinute
  }
  database.exec(`ATTACH '${TEMPLATE_ADDRESS}' AS template`)
  database.exec('INSERT INTO records SELECT * FROM template.records')
  database.exec('DETACH template')
}
