import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'libsql'
import { expect, it, onTestFinished } from 'vitest'
import { openDataFile, removeDataFile } from './database'

it.each([
  ['something else', writeNotes, 'file is not a database'],
  ['the data of another version', writeOtherVersion, 'another version of the server'],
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

function writeOtherVersion(path: string): void {
  const database = new Database(path)
  database.exec('PRAGMA user_version = 99')
  database.close()
}
