import { expect, test } from 'vitest'
import { normalizeClientError } from './client-error'

test.each([
  [new Error('Authorization: bearer abc.d-e/f=='), 'Authorization: Bearer [REDACTED]'],
  ['no account anna.k@team.example here', 'no account [EMAIL] here'],
  ['GET /feed?token=a1&page=2 password=b', 'GET /feed?token=[REDACTED]&page=2 password=[REDACTED]'],
  [
    '/?nutritionInvitation=a&invitationToken=b',
    '/?nutritionInvitation=[REDACTED]&invitationToken=[REDACTED]',
  ],
  ['?monkey=banana', '?monkey=banana'],
  [{ token: 'a1' }, 'Unknown client error'],
])('reports %j as %j', (thrown, message) => {
  expect(normalizeClientError(thrown).message).toBe(message)
})

test('a secret at the limit of the text does not survive in part', () => {
  const { message } = normalizeClientError(`${'x'.repeat(500)} token=${'1'.repeat(40)}`)
  expect(message).toHaveLength(512)
  expect(message).not.toContain('1')
})
