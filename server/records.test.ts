import { expect, it } from 'vitest'
import { openDatabase } from './database'
import { Records } from './records'

const NOON = new Date('2026-03-11T12:00:00Z')
const canteen = (name: string) => ({ id: 'canteen', name })

it('keeps the newer record when someone writes from an older one', () => {
  const records = new Records(openDatabase(), () => NOON)
  records.saveVersion('canteen', canteen('first'), 0)
  records.saveVersion('canteen', canteen('second'), 1)
  expect(() => records.saveVersion('canteen', canteen('from the first'), 1)).toThrow(
    expect.objectContaining({ status: 409 }),
  )
  expect(records.find('canteen', 'canteen')).toEqual(canteen('second'))
})

it('takes back everything of a write that is refused, its key included', () => {
  const records = new Records(openDatabase(), () => NOON)
  const write = (isRefused: boolean) =>
    records.once({ accountId: 'user', endpoint: 'POST /canteens', key: 'key' }, () => {
      const saved = records.save('canteen', canteen('new'))
      if (isRefused) throw new Error('refused')
      return saved
    })
  expect(() => write(true)).toThrow('refused')
  expect(records.list('canteen')).toEqual([])
  expect(write(false)).toEqual(canteen('new'))
})

it('answers a repeat under the same key as the first time, at the same endpoint and for a month', () => {
  let now = NOON
  const records = new Records(openDatabase(), () => now)
  const write = (name: string, endpoint = 'POST /canteens') =>
    records.once({ accountId: 'user', endpoint, key: 'key' }, () => canteen(name))
  write('first')
  expect(write('other', 'POST /kitchens')).toEqual(canteen('other'))
  now = new Date('2026-04-10T11:00:00Z')
  expect(write('repeated')).toEqual(canteen('first'))
  now = new Date('2026-04-10T13:00:00Z')
  expect(write('a month later')).toEqual(canteen('a month later'))
})
