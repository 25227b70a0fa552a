/*
 * Starts from a version that can be sent and checks that damage in one place blocks it. The table
 * breaks single rules by hand. The last test walks through the fields recursively, puts in wrong
 * values and collects those that went unnoticed, so a failure lists the path of each.
 */
import { expect, it } from 'vitest'
import { createOrderVersion } from '../../../../tests/order-version'
import type { NutritionOrderVersion } from '../../../types/nutrition'
import { isNutritionVersionReadyToSend } from './version-ready'

it('a complete and confirmed menu can be sent', () => {
  expect(isNutritionVersionReadyToSend(createOrderVersion())).toBe(true)
})

it.each<[string, (version: NutritionOrderVersion) => unknown]>([
  ['the status "sent"', version => Object.assign(version, { status: 'sent' })],
  ['no time of the confirmation', version => Object.assign(version.confirmations, { confirmedAt: null })],
  ['an unknown restriction', version => version.kitchenRestrictionCodes.push('halal')],
  ['an unsafe note', version => version.restrictionNotes.push('Сауна')],
  ['a forbidden allergen', version => version.menu.meals[0]?.items[0]?.allergens.push('пшеница')],
  ['a meal without dishes', version => version.menu.meals[0]?.items.splice(0)],
])('a menu with %s cannot be sent', (_name, spoil) => {
  const version = createOrderVersion()
  spoil(version)
  expect(isNutritionVersionReadyToSend(version)).toBe(false)
})

it('a menu cannot be sent if a required field is missing or has the wrong type', () => {
  const ignoredErrors: string[] = []
  const optional = ['id', 'kind', 'note', 'restrictionNotes', 'version']
  /** Replaces every field in `holder`, at any depth, by wrong values. */
  const testWrongValues = (holder: object, path: string, version: () => NutritionOrderVersion): void => {
    for (const [name, value] of Object.entries(holder)) {
      for (const wrong of [undefined, null, 7, 'text', {}, [null]]) {
        // Skips a value of the same type, such as 'text' for a name. `typeof` is "object" for an
        // array too, so {} and [null] are still tried on arrays, but null is not.
        if (typeof wrong === typeof value && (wrong === null || !Array.isArray(value))) continue
        Object.assign(holder, { [name]: wrong })
        // Passes a new object each time: the check is memoized and `version` is changed in place,
        // so a remembered result could hide the change.
        const isReady = isNutritionVersionReadyToSend({ ...version() })
        if (isReady && !optional.includes(name))
          ignoredErrors.push(`${path}.${name}: ${JSON.stringify(wrong)}`)
      }
      // Restores the field before going deeper, so that only one field is wrong at a time.
      Object.assign(holder, { [name]: value })
      if (typeof value === 'object' && value !== null) testWrongValues(value, `${path}.${name}`, version)
    }
  }
  const version = createOrderVersion({ restrictionNotes: [] })
  testWrongValues(version, 'version', () => version)
  expect(ignoredErrors).toEqual([])
})
