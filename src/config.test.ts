import { expect, test } from 'vitest'
import { normalizeApiBaseUrl } from './config'

test.each([
  ['  https://team.example// ', 'https://team.example/api/v1'],
  ['https://team.example/api/v1//', 'https://team.example/api/v1'],
  ['https://team.example/api', 'https://team.example/api/api/v1'],
  ['https://team.example/API/V1', 'https://team.example/API/V1/api/v1'],
  [' / ', ''],
])('reads the server address %j as %j', (typed, address) => {
  expect(normalizeApiBaseUrl(typed)).toBe(address)
})
