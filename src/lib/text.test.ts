/*
 * Checks the plural form for a count, the join of a server address with a page path, and an
 * athlete's initials. Each test passes fixed inputs to a function from `./text` and compares the
 * exact string.
 */
import { expect, test } from 'vitest'
import { buildPublicWebUrl, formatAthleteInitials, formatRussianCount } from './text'

test('chooses the Russian word form by the last digits of the count', () => {
  // Fractions meet the same comparisons as whole numbers: 2.5 lies between 2 and 4 and gives
  // "few", while 1.5 is neither 1 nor at least 2 and gives "many".
  const forms = [1, 21, 101, -1, 2, 22, -22, 2.5, 0, 5, 11, 12, 14, 111, 1.5].map(count =>
    formatRussianCount(count, 'one', 'few', 'many'),
  )
  expect(forms.join(' ')).toBe('one one one one few few few few many many many many many many many')
})

test.each([
  [' https://kaldrin.example/api/v1/ ', 'privacy', 'https://kaldrin.example/privacy'],
  ['https://kaldrin.example/team//', '/privacy?lang=ru', 'https://kaldrin.example/team/privacy?lang=ru'],
  ['https://kaldrin.example/API/V1', '/privacy', 'https://kaldrin.example/API/V1/privacy'],
])('the server address %s and the path %s result in the URL %s', (apiBaseUrl, path, url) => {
  // The API suffix is matched in lower case only, so `/API/V1` stays in the result.
  expect(buildPublicWebUrl(apiBaseUrl, path)).toBe(url)
})

test.each([
  ['иванов  Пётр Сергеевич', 'ИП'],
  ['Анна', 'А'],
  ['  ', 'СП'],
])('the initials of "%s" are "%s"', (name, initials) => {
  expect(formatAthleteInitials(name)).toBe(initials)
})
