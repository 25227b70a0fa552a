import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'libsql'

export type DatabaseFile = Database.Database

/** Raised when the data file cannot be used; the message is one sentence for the person at the terminal. */
export class DataFileError extends Error {
  override readonly name = 'DataFileError'
}

const SCHEMA_VERSION = 1

/**
 * Records are JSON documents. Only what a query asks for has a column of its own: whose record it is, the
 * calendar day it belongs to, and how often it was written.
 */
const SCHEMA = `
  CREATE TABLE records (
    kind TEXT NOT NULL,
    id TEXT NOT NULL,
    athlete_id TEXT,
    day TEXT,
    version INTEGER NOT NULL,
    body TEXT NOT NULL,
    PRIMARY KEY (kind, id)
  );
  CREATE INDEX records_by_athlete ON records (kind, athlete_id, day);
  CREATE TABLE accounts (
    id TEXT PRIMARY KEY,
    email TEXT NOT NULL UNIQUE COLLATE NOCASE,
    password TEXT NOT NULL,
    user TEXT NOT NULL
  );
  CREATE TABLE sessions (
    token_hash TEXT PRIMARY KEY,
    account_id TEXT NOT NULL,
    expires_at TEXT NOT NULL
  );
  CREATE TABLE replies (
    account_id TEXT NOT NULL,
    idempotency_key TEXT NOT NULL,
    body TEXT NOT NULL,
    PRIMARY KEY (account_id, idempotency_key)
  );
`

export function openDatabase(path: string): DatabaseFile {
  try {
    if (path !== ':memory:') mkdirSync(dirname(path), { recursive: true })
    const database = new Database(path)
    if (path !== ':memory:') database.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL')
    const version = readSchemaVersion(database)
    if (version > SCHEMA_VERSION) throw new Error('it was written by a newer version of the server')
    if (version === 0) {
      database.transaction(() => {
        database.exec(SCHEMA)
        database.exec(`PRAGMA user_version = ${SCHEMA_VERSION}`)
      })()
    }
    return database
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error)
    throw new DataFileError(`The data file ${path} cannot be used: ${reason}.`)
  }
}

function readSchemaVersion(database: DatabaseFile): number {
  const row = database.prepare('PRAGMA user_version').get() as { user_version: number }
  return row.user_version
}
