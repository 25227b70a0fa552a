// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { toFragment } from '../../lib/markup'
import { renderValueWithUnit } from './value-tile.view'

// The cases cover a unit directly after the digit, a unit after a space, and a sign that isn't a
// letter and so isn't marked.
it.each([
  ['28/мин', '/мин'],
  ['5:30 /км', '/км'],
  ['97%', undefined],
])('keeps the text %s unchanged, and marks only its unit', (text, unit) => {
  const figure = toFragment(renderValueWithUnit(text))
  expect(figure.textContent).toBe(text)
  expect(figure.querySelector('.unit')?.textContent).toBe(unit)
})
