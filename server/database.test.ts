import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'libsql'
import { expect, it, onTestFinished } from 'vitest'
import { openDatabase, openDataFile, removeDataFile } from './database'

it.each([
  ['notes', writeNotes, 'cannot be read as data of this server', false],
  ['the data of another program', writePhotos, 'cannot be read as data of this server', false],
  ['the data of another version', writeOtherVersion, 'another version of the server', true],
  ['data that is damaged in the middle', writeDamaged, 'it is damaged', true],
])('does not open %s, says why, and resets only its own', (_case, write, reason, isOwn) => {
  const [opened, reset] = [inNewFolder(), inNewFolder()]
  write(opened)
  expect(() => openDataFile(opened)).toThrow(reason)
  write(reset)
  if (isOwn) removeDataFile(reset)
  else expect(() => removeDataFile(reset)).toThrow(reason)
  expect(existsSync(reset)).toBe(!isOwn)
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

function writePhotos(path: string): void {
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
  const bytes = readFileSync(path)
  bytes.fill(0xa5, bytes.length / 2, bytes.length / 2 + 8192)
  writeFileSync(path, bytes)
}

function writeOtherVersion(path: string): void {
  const database = openDatabase(path)
  database.exec('PRAGMA user_version = 99')
  database.close()
}
