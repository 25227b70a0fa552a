/*
 * Checks that `normalizeClientError` replaces secrets and email addresses in messages, and that
 * shortening a long text is quick and leaves no part of either.
 */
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

// Searched whole, this text would make the email pattern rescan the rest from every x, which takes
// quadratic time.
test('shortens a long text without spaces in less than a second', () => {
  const start = performance.now()
  expect(normalizeClientError('x'.repeat(200_000)).message).toBe('x'.repeat(512))
  expect(performance.now() - start).toBeLessThan(1000)
})

test('leaves no part of an email address that is cut off after a long secret', () => {
  // The search stops at 1536 characters and the address starts at length + 10, so these lengths
  // move the cut through it: 1520 would leave "anna.k", which no pattern matches.
  for (let length = 1400; length < 1600; length += 1) {
    const { message } = normalizeClientError(
      `token=${'1'.repeat(length)} of anna.kim@kaldrin.example, signed in`,
    )
    expect(message).not.toContain('anna')
  }
})

test('leaves no part of a secret that is cut off at the maximum length', () => {
  const { message } = normalizeClientError(`${'x'.repeat(500)} token=${'1'.repeat(40)}`)
  // Redaction gives 500 + 1 + 16 = 517 characters, so the limit must apply afterwards.
  expect(message).toHaveLength(512)
  expect(message).not.toContain('1')
})
