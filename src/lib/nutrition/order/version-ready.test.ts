import { expect, it } from 'vitest'
import { createOrderVersion } from '../../../../tests/order-version'
import type { NutritionOrderVersion } from '../../../types/nutrition'
import { isNutritionVersionReadyToSend } from './version-ready'

it('a confirmed menu without conflicts may be sent', () => {
  expect(isNutritionVersionReadyToSend(createOrderVersion())).toBe(true)
})

it.each<[string, (version: NutritionOrderVersion) => unknown]>([
  ['a sent one', version => Object.assign(version, { status: 'sent' })],
  ['one that names no moment', version => Object.assign(version.confirmations, { confirmedAt: null })],
  ['an unknown restriction', version => version.kitchenRestrictionCodes.push('halal')],
  ['an unsafe note', version => version.restrictionNotes.push('Сауна')],
  ['a forbidden allergen', version => version.menu.meals[0]?.items[0]?.allergens.push('пшеница')],
  ['a meal without dishes', version => version.menu.meals[0]?.items.splice(0)],
])('%s may not', (_name, spoil) => {
  const version = createOrderVersion()
  spoil(version)
  expect(isNutritionVersionReadyToSend(version)).toBe(false)
})

it('what is missing or of another kind is no permission', () => {
  const complaints: string[] = []
  const optional = ['id', 'kind', 'note', 'restrictionNotes', 'version']
  const spoil = (holder: object, path: string, version: () => NutritionOrderVersion): void => {
    for (const [name, value] of Object.entries(holder)) {
      for (const wrong of [undefined, null, 7, 'text', {}, [null]]) {
        if (typeof wrong === typeof value && (wrong === null || !Array.isArray(value))) continue
        Object.assign(holder, { [name]: wrong })
        const isReady = isNutritionVersionReadyToSend({ ...version() })
        if (isReady && !optional.includes(name)) complaints.push(`${path}.${name}: ${JSON.stringify(wrong)}`)
      }
      Object.assign(holder, { [name]: value })
      if (typeof value === 'object' && value !== null) spoil(value, `${path}.${name}`, version)
    }
  }
  const version = createOrderVersion({ restrictionNotes: [] })
  spoil(version, 'version', () => version)
  expect(complaints).toEqual([])
})
