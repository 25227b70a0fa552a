/*
 * Checks that spaces and slashes at the ends are removed, "/api/v1" is added unless exactly
 * present, and a lone slash counts as no address.
 */
import { expect, test } from 'vitest'
import { normalizeApiBaseUrl } from './config'

test.each([
  ['  https://team.example// ', 'https://team.example/api/v1'],
  ['https://team.example/api/v1//', 'https://team.example/api/v1'],
  ['https://team.example/api', 'https://team.example/api/api/v1'],
  ['https://team.example/API/V1', 'https://team.example/API/V1/api/v1'],
  [' / ', ''],
])('normalizes the server address %j to %j', (typed, address) => {
  expect(normalizeApiBaseUrl(typed)).toBe(address)
})
