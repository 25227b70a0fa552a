/*
 * Checks that the server address configured in `public/mobile-config.js` belongs to an allowed
 * origin, whatever path follows it.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { API_ORIGINS } from './settings'

test('the list of allowed servers contains the one in mobile-config.js', () => {
  const configuration = readFileSync('public/mobile-config.js', 'utf8')
  const [, address = ''] = /apiBaseUrl: '(.+)'/.exec(configuration) ?? []

  expect(API_ORIGINS).toContain(new URL(address).origin)
})
