import { expect, it } from 'vitest'
import { openDatabase } from './database'
import { Records } from './records'

const canteen = (name: string) => ({ id: 'canteen', name })

it('keeps the newer record when someone writes from an older one', () => {
  const records = new Records(openDatabase())
  records.saveVersion('canteen', canteen('first'), 0)
  records.saveVersion('canteen', canteen('second'), 1)
  expect(() => records.saveVersion('canteen', canteen('from the first'), 1)).toThrow(
    expect.objectContaining({ status: 409 }),
  )
  expect(records.find('canteen', 'canteen')).toEqual(canteen('second'))
})

it('takes back everything of a write that is refused, its key included', () => {
  const records = new Records(openDatabase())
  const write = (isRefused: boolean) =>
    records.once('user', 'key', () => {
      const saved = records.save('canteen', canteen('new'))
      if (isRefused) throw new Error('refused')
      return saved
    })
  expect(() => write(true)).toThrow('refused')
  expect(records.list('canteen')).toEqual([])
  expect(write(false)).toEqual(canteen('new'))
})
