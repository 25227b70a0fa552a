import { accessSync, closeSync, constants, existsSync, mkdirSync, openSync, rmSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'libsql'

export type DatabaseFile = Database.Database

/** Raised when the data file cannot be used; the message is for the person at the terminal. */
export class DataFileError extends Error {
  override readonly name = 'DataFileError'
}

/** As a message names it: without the variable it would reset another file. */
export const RESET = `\`npm run reset\`${process.env['KALDRIN_DATA'] ? ' with the same KALDRIN_DATA' : ''}`

/** Raise it when stored records change their shape: nothing converts the data of a demo team. */
const SCHEMA_VERSION = 3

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
    endpoint TEXT NOT NULL,
    idempotency_key TEXT NOT NULL,
    answered_at TEXT NOT NULL,
    body TEXT NOT NULL,
    PRIMARY KEY (account_id, endpoint, idempotency_key)
  );
  CREATE INDEX replies_by_time ON replies (answered_at);
`

/**
 * An error for a file that has tables, but not those of every version of the server: its names are no JSON. A query with
 * an answer would keep the file open, and some systems remove no open file.
 */
const REFUSE_OTHERS = `
  SELECT json('table ' || name) FROM sqlite_master
  WHERE (SELECT count(*) FROM sqlite_master WHERE name IN ('records', 'accounts', 'sessions', 'replies')) < 4
`

/** A database in memory; under an address of its own, several connections can share it. */
export function openDatabase(address = ':memory:'): DatabaseFile {
  const database = new Database(address)
  createTables(database)
  return database
}

/** The file stays locked until it is closed: a second server would give the accounts new passwords. */
export function openDataFile(path: string): DatabaseFile {
  requireWritable(path)
  requireOwn(path)
  try {
    const database = new Database(path)
    database.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL')
    createTables(database)
    requireWhole(database)
    return database
  } catch (error) {
    if (isLocked(error)) throw createLockedError(path)
    throw new DataFileError(`${path} cannot be used: ${getReason(error)}. ${RESET} starts anew.`)
  }
}

/** The next server finds nothing and makes a new demo team. */
export function removeDataFile(path: string): void {
  if (existsSync(path)) requireOwn(path)
  for (const suffix of ['', '-wal', '-shm']) rmSync(path + suffix, { force: true })
}

/** Neither a start nor a reset touches what somebody else has made; a file without any table is nobody's. */
function requireOwn(path: string): void {
  try {
    const database = new Database(path)
    database.exec(REFUSE_OTHERS)
    database.close()
  } catch (error) {
    if (isLocked(error)) throw createLockedError(path)
    throw new DataFileError(
      `${path} cannot be read as data of this server. Name another file in KALDRIN_DATA, or remove this one yourself.`,
    )
  }
}

/** A damaged page would come to light only when a request needs it. */
function requireWhole(database: DatabaseFile): void {
  const { quick_check: finding } = database.prepare('PRAGMA quick_check(1)').get() as { quick_check: string }
  if (finding !== 'ok') throw new Error('it is damaged')
}

/**
 * The database itself would open a file that may only be read, and fail at the first write; it also needs room for
 * its journal beside the file.
 */
function requireWritable(path: string): void {
  try {
    mkdirSync(dirname(path), { recursive: true })
    accessSync(dirname(path), constants.W_OK)
    closeSync(openSync(path, 'a'))
  } catch (error) {
    throw new DataFileError(`The data cannot be stored: ${getReason(error)}.`)
  }
}

function createTables(database: DatabaseFile): void {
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

function getReason(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
