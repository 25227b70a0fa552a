// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { toFragment } from '../../lib/markup'
import { renderFigure } from './figure-tile.view'

it.each([
  ['28/мин', '/мин'],
  ['5:30 /км', '/км'],
  ['97%', undefined],
])('writes %s as it is, whatever part of it is small', (text, unit) => {
  const figure = toFragment(renderFigure(text))
  expect(figure.textContent).toBe(text)
  // The pattern needs a letter after the last digit, so "97%" gets no `.unit` element and the
  // optional chain gives undefined.
  expect(figure.querySelector('.unit')?.textContent).toBe(unit)
})
