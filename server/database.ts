import { accessSync, closeSync, constants, existsSync, mkdirSync, openSync, rmSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'libsql'

export type DatabaseConnection = Database.Database

/** Thrown if the data file can't be used. The message is printed in the terminal. */
export class DataFileError extends Error {
  override readonly name = 'DataFileError'
}

/**
 * The command that error messages recommend. Mentions `KALDRIN_DATA` if this variable is set, because the
 * command would otherwise reset the default file.
 */
export const RESET_COMMAND = `\`npm run reset\`${process.env['KALDRIN_DATA'] ? ' with the same KALDRIN_DATA' : ''}`

/**
 * Increase this number when the shape of stored records changes. The server refuses files of other versions
 * and doesn't convert them.
 */
const SCHEMA_VERSION = 3

/**
 * Records are stored as JSON in `body`. The other columns are needed for queries: the athlete, the calendar
 * day, and the number of times that the record was written.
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
    endpoint TEXT NOT NULL,
    idempotency_key TEXT NOT NULL,
    answered_at TEXT NOT NULL,
    body TEXT NOT NULL,
    PRIMARY KEY (account_id, endpoint, idempotency_key)
  );
  CREATE INDEX replies_by_time ON replies (answered_at);
`

/**
 * A query that fails if the file contains tables of another program: `json()` throws, because "table …" isn't
 * valid JSON. It never returns a row, because a row that isn't fetched would keep the file open, and some
 * systems can't delete an open file.
 */
const FAIL_FOR_FOREIGN_TABLES = `
  SELECT json('table ' || name) FROM sqlite_master
  WHERE (SELECT count(*) FROM sqlite_master WHERE name IN ('records', 'accounts', 'sessions', 'replies')) < 4
`

/**
 * Opens a database in memory and creates its tables. If the address contains `cache=shared`, several
 * connections can use the same database.
 */
export function openDatabase(address = ':memory:'): DatabaseConnection {
  const database = new Database(address)
  createTables(database)
  return database
}

/**
 * Opens the data file and locks it until the connection is closed. A second server with the same file would
 * replace the passwords of all accounts.
 */
export function openDataFile(path: string): DatabaseConnection {
  requireWritable(path)
  requireOwnFile(path)
  try {
    const database = new Database(path)
    database.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL')
    createTables(database)
    requireUndamaged(database)
    return database
  } catch (error) {
    if (isLocked(error)) throw createLockedError(path)
    throw new DataFileError(
      `${path} cannot be used: ${getErrorMessage(error)}. ${RESET_COMMAND} starts anew.`,
    )
  }
}

/** Deletes the data file. The next start creates a new one with a new demo team. */
export function deleteDataFile(path: string): void {
  if (existsSync(path)) requireOwnFile(path)
  for (const suffix of ['', '-wal', '-shm']) rmSync(path + suffix, { force: true })
}

/**
 * Throws if another program has created the file, so that neither a start nor a reset changes its data.
 * Accepts a file without tables.
 */
function requireOwnFile(path: string): void {
  try {
    const database = new Database(path)
    database.exec(FAIL_FOR_FOREIGN_TABLES)
    database.close()
  } catch (error) {
    if (isLocked(error)) throw createLockedError(path)
    throw new DataFileError(
      `${path} cannot be read as data of this server. Name another file in KALDRIN_DATA, or remove this one yourself.`,
    )
  }
}

/**
 * Throws if the file is damaged. Otherwise this would only be noticed when a request reads the damaged part.
 */
function requireUndamaged(database: DatabaseConnection): void {
  const { quick_check: finding } = database.prepare('PRAGMA quick_check(1)').get() as { quick_check: string }
  if (finding !== 'ok') throw new Error('it is damaged')
}

/**
 * Creates the file if it is missing. Throws if the file or its folder is read-only: the database creates its
 * journal in the folder, and it would only notice a read-only file at the first write.
 */
function requireWritable(path: string): void {
  try {
    mkdirSync(dirname(path), { recursive: true })
    accessSync(dirname(path), constants.W_OK)
    closeSync(openSync(path, 'a'))
  } catch (error) {
    throw new DataFileError(`The data cannot be stored: ${getErrorMessage(error)}.`)
  }
}

/** Creates the tables in an empty database. Throws if another version of the server has created them. */
function createTables(database: DatabaseConnection): void {
  const { user_version: version } = database.prepare('PRAGMA user_version').get() as { user_version: number }
  if (version === SCHEMA_VERSION) return
  if (version > 0) throw new Error('another version of the server has written it')
  database.transaction(() => {
    database.exec(SCHEMA)
    database.exec(`PRAGMA user_version = ${SCHEMA_VERSION}`)
  })()
}

function createLockedError(path: string): DataFileError {
  return new DataFileError(`${path} is in use: a server is running with this data. Stop it first.`)
}

function isLocked(error: unknown): boolean {
  return error instanceof Database.SqliteError && error.code === 'SQLITE_BUSY'
}

function getErrorMessage(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
