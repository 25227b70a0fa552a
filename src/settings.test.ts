import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { API_ORIGINS } from './settings'

test('the page may connect to the server that its configuration names', () => {
  const configuration = readFileSync('public/mobile-config.js', 'utf8')
  const [, address = ''] = /apiBaseUrl: '(.+)'/.exec(configuration) ?? []

  expect(API_ORIGINS).toContain(new URL(address).origin)
})
