/*
 * Guards the path against ids with a slash, which would otherwise split into two segments.
 */
import { expect, it } from 'vitest'
import { write } from '../../tests/queued-writes'

it('encodes the id of a coach entry in the path of its acknowledgement', () => {
  const { endpoint } = write('coach-response-acknowledgement', { coachDiaryEntryId: 'a/b' })
  expect(endpoint).toBe('/diary/a%2Fb/acknowledgement')
})
