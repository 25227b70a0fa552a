import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'libsql'
import { expect, it, onTestFinished } from 'vitest'
import { openDatabase, openDataFile, removeDataFile } from './database'

it.each([
  ['something else', writeNotes, 'file is not a database'],
  ['the data of another version', writeOtherVersion, 'another version of the server'],
  ['data that is damaged in the middle', writeDamaged, 'it is damaged'],
])('does not open %s and says why', (_case, write, reason) => {
  const path = inNewFolder()
  write(path)
  expect(() => openDataFile(path)).toThrow(reason)
})

it('leaves the data to the server that has it open', () => {
  const path = inNewFolder()
  openDataFile(path)
  expect(() => openDataFile(path)).toThrow('is in use')
  expect(() => removeDataFile(path)).toThrow('is in use')
})

function inNewFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'kaldrin-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return join(folder, 'kaldrin.db')
}

function writeNotes(path: string): void {
  writeFileSync(path, 'Buy milk. '.repeat(500))
}

function writeDamaged(path: string): void {
  const database = openDatabase(path)
  const insert = database.prepare('INSERT INTO records VALUES (?, ?, NULL, NULL, 1, ?)')
  for (let id = 0; id < 500; id += 1) insert.run('note', String(id), 'Buy milk. '.repeat(50))
  database.close()
  const bytes = readFileSync(path)
  bytes.fill(0xa5, bytes.length / 2, bytes.length / 2 + 8192)
  writeFileSync(path, bytes)
}

function writeOtherVersion(path: string): void {
  const database = new Database(path)
  database.exec('PRAGMA user_version = 99')
  database.close()
}
