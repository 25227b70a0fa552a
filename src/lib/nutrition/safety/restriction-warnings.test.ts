/*
 * Checks which dish names cause a warning for the cook to look at. The table runs one restriction
 * at a time against names that must be noticed and similar names that must not.
 */
import { expect, it } from 'vitest'
import { getNutritionRestrictionWarnings } from './restriction-warnings'

// "Икра овощная с сельдью" loses "икра овощная" as a harmless text, but "сельдью" still matches
// the stem "сельд…". "halal" is not a known restriction code, so it is filtered out and even pork
// gives no warning.
it.each([
  ['fish_free', ['Треска', 'Лосось на пару', 'Сёмга', 'Уха', 'Рыбные котлеты'], ['Ухо', 'Чай', 'Сок']],
  [
    'fish_free',
    [
      'Салат с сельдью',
      'Печень тресковая',
      'Блины с икрой',
      'Икра овощная с сельдью',
      'Салат овощной икра',
      'Блины икра грибы',
    ],
    ['Сельдерей', 'Салат из сельдерея', 'Икра кабачковая', 'Икра из баклажанов', 'Тост с овощной икрой'],
  ],
  ['shellfish_free', ['Креветки', 'Салат с кальмарами'], ['Рис']],
  ['tree_nut_free', ['Миндаль', 'Каша с кешью'], ['Тыква']],
  [
    'dairy_free',
    ['Творожная запеканка', 'Сыр', 'Кефир', 'Суп без молока со сметаной', 'Каша без молока творог'],
    ['Сырые овощи', 'Безмолочный йогурт', 'Мороженая клюква'],
  ],
  [
    'lactose_free',
    ['Молоко', 'Омлет на безлактозном молоке с сыром'],
    ['Безлактозное молоко', 'Кефир без лактозы'],
  ],
  [
    'gluten_free',
    ['Ржаной хлеб', 'Ржаной хлеб без глютена'],
    ['Безглютеновый хлеб', 'Хлеб без глютена', 'Gluten-free bread'],
  ],
  ['pork_free', ['Свиная котлета', 'Сосиски'], ['Говядина тушёная']],
  ['vegetarian', ['Куриное бедро', 'Треска'], ['Вегетарианские котлеты', 'Гречка']],
  ['halal', [], ['Свинина']],
])('with %s a person looks at %o, not at %o', (code, suspicious, plain) => {
  const warned = [...suspicious, ...plain].filter(
    name => getNutritionRestrictionWarnings([code], name).length,
  )
  // The filter keeps the order, so this fails both for a missed suspicious name and for a plain
  // name that was warned about.
  expect(warned).toEqual(suspicious)
})

it('names what to look at, declared allergens included', () => {
  expect(
    getNutritionRestrictionWarnings(['fish_free', 'shellfish_free'], 'Треска', ['моллюски', 'яйца']),
  ).toEqual(['Проверьте вручную: «Треска» — Без рыбы', 'Проверьте вручную: «моллюски» — Без морепродуктов'])
})
