/*
 * Checks which dish names and allergens conflict with a restriction, in Russian, Bulgarian and
 * English. The names go in pairs where possible: a forbidden word, and a similar text that must
 * not be reported.
 */
import { expect, it } from 'vitest'
import { hasNutritionRestrictionConflict } from './restriction-conflicts'
import { createConflictPattern } from './restriction-words'

// A claim excuses only itself: bread "без глютена" passes, but with "из пшеницы" after it the
// wheat still counts. Double, non-breaking and invisible characters inside a name must not hide a
// word, and "ham" must not be found in "Hamburger".
it.each([
  ['gluten_free', 'Хлеб пшеничный', true],
  ['gluten_free', 'Безглютеновый хлеб', false],
  ['gluten_free', 'Хлеб без  глютена', false],
  ['gluten_free', 'Gluten-free bread', false],
  ['gluten_free', 'Хлеб без глютена из пшеницы', true],
  ['egg_free', 'Яичница', true],
  ['egg_free', 'Omelette', true],
  ['dairy_free', 'Каша на oat milk', false],
  ['dairy_free', 'Каша (молочная)', true],
  ['tree_nut_free', 'Walnut-free salad', false],
  ['tree_nut_free', 'Tree\u00a0nuts', true],
  ['pork_free', 'Ham toast', true],
  ['pork_free', 'Hamburger, champagne jelly', false],
  ['shellfish_free', 'Салата с морски  дарове', true],
  ['vegetarian', 'Густой суп', true],
  ['vegetarian', 'Суп без мяса', false],
  ['vegetarian', 'Meat-free lasagne', false],
  ['halal', 'Свинина', false],
  ['pork_free', 'Сви\u00adни\u200bна', true],
])('the restriction %s forbids "%s": %s', (code, name, expected) => {
  expect(hasNutritionRestrictionConflict([code], name)).toBe(expected)
})

it('finds a forbidden ingredient among the allergens, except for vegetarian food', () => {
  expect(hasNutritionRestrictionConflict(['soy_free'], 'Соус', ['Арахис', 'соевый лецитин'])).toBe(true)
  expect(hasNutritionRestrictionConflict(['vegetarian'], 'Соус', ['рыба'])).toBe(false)
})

it('a pattern without whole words finds only words that start with a stem', () => {
  // An empty list of words must not add an empty alternative to the pattern, which would match any
  // name.
  const pattern = createConflictPattern({ words: [], stems: ['рыб'] })
  const found = ['суп с рыбой', 'грибы, рис'].filter(name => pattern?.test(name))
  expect(found).toEqual(['суп с рыбой'])
})
