import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'libsql'
import { expect, it, onTestFinished } from 'vitest'
import { deleteDataFile, openDatabase, openDataFile } from './database'

it.each([
  ['a text file', writeTextFile, 'cannot be read as data of this server', false],
  ['the database of another program', writeForeignDatabase, 'cannot be read as data of this server', false],
  ['the data of another server version', writeOtherVersion, 'another version of the server', true],
  ['a damaged data file', writeDamaged, 'it is damaged', true],
])('refuses to open %s, and a reset deletes only files of this server', (_case, write, reason, isOwn) => {
  const [pathToOpen, pathToDelete] = [createDataPath(), createDataPath()]
  write(pathToOpen)
  expect(() => openDataFile(pathToOpen)).toThrow(reason)
  write(pathToDelete)
  if (isOwn) deleteDataFile(pathToDelete)
  else expect(() => deleteDataFile(pathToDelete)).toThrow(reason)
  expect(existsSync(pathToDelete)).toBe(!isOwn)
})

it('refuses to open or delete a data file that another server has open', () => {
  const path = createDataPath()
  openDataFile(path)
  expect(() => openDataFile(path)).toThrow('is in use')
  expect(() => deleteDataFile(path)).toThrow('is in use')
})

function createDataPath(): string {
  const folder = mkdtempSync(join(tmpdir(), 'kaldrin-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return join(folder, 'kaldrin.db')
}

function writeTextFile(path: string): void {
  writeFileSync(path, 'Buy milk. '.repeat(500))
}

function writeForeignDatabase(path: string): void {
  const database = new Database(path)
  database.exec('CREATE TABLE photos (name)')
  database.close()
}

function writeDamaged(path: string): void {
  const database = openDatabase(path)
  const insert = database.prepare('INSERT INTO records VALUES (?, ?, NULL, NULL, 1, ?)')
  database.transaction(() => {
    for (let id = 0; id < 500; id += 1) insert.run('note', String(id), 'Buy milk. '.repeat(50))
  })()
  database.close()
  // Overwrites two pages in the middle of the file.
  const bytes = readFileSync(path)
  bytes.fill(0xa5, bytes.length / 2, bytes.length / 2 + 8192)
  writeFileSync(path, bytes)
}

function writeOtherVersion(path: string): void {
  const database = openDatabase(path)
  database.exec('PRAGMA user_version = 99')
  database.close()
}
