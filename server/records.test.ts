/*
 * Tests version checks and idempotent writes, with a new database for each test and a clock that
 * the test controls.
 */
import { expect, it } from 'vitest'
import { openDatabase } from './database'
import { Records } from './records'

const NOON = new Date('2026-03-11T12:00:00Z')
const canteen = (name: string) => ({ id: 'canteen', name })

it('refuses to save a record if a newer version is stored', () => {
  const records = new Records(openDatabase(), () => NOON)
  // Version 0 stands for a record that isn't stored yet. Each save adds 1, so the third call,
  // which still expects 1, meets version 2.
  records.saveIfUnchanged('canteen', canteen('first'), 0)
  records.saveIfUnchanged('canteen', canteen('second'), 1)
  expect(() => records.saveIfUnchanged('canteen', canteen('based on the first'), 1)).toThrow(
    expect.objectContaining({ status: 409 }),
  )
  expect(records.find('canteen', 'canteen')).toEqual(canteen('second'))
})

it('undoes a failed write and accepts its idempotency key again', () => {
  const records = new Records(openDatabase(), () => NOON)
  const write = (fails: boolean) =>
    records.runIdempotently({ accountId: 'user', endpoint: 'POST /canteens', key: 'key' }, () => {
      const saved = records.save('canteen', canteen('new'))
      if (fails) throw new Error('failed')
      return saved
    })
  expect(() => write(true)).toThrow('failed')
  // The record was saved before the error, so an empty list shows that the transaction was rolled
  // back.
  expect(records.list('canteen')).toEqual([])
  expect(write(false)).toEqual(canteen('new'))
})

it('returns the first response for a repeated key, at the same endpoint and for 30 days', () => {
  let now = NOON
  const records = new Records(openDatabase(), () => now)
  const write = (name: string, endpoint = 'POST /canteens') =>
    records.runIdempotently({ accountId: 'user', endpoint, key: 'key' }, () => canteen(name))
  write('first')
  // The key is the same, but another endpoint has its own responses, so this write runs.
  expect(write('other', 'POST /kitchens')).toEqual(canteen('other'))
  // The response was stored on 11 March at 12:00, so 30 days end on 10 April at 12:00. The two
  // times lie one hour before and after that.
  now = new Date('2026-04-10T11:00:00Z')
  expect(write('repeated')).toEqual(canteen('first'))
  now = new Date('2026-04-10T13:00:00Z')
  expect(write('after 30 days')).toEqual(canteen('after 30 days'))
})
