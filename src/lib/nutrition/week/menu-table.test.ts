/*
 * Follows a table from file bytes or pasted text to the meals of a day. Most tests pass a whole
 * table to parseNutritionTable and compare rows, errors and unread columns, because it returns its
 * failures as texts. Building a draft and reading a file throw instead, so those tests expect
 * exceptions. All tables are read against the week that begins at START, where day 1 is 28
 * December and day 3 is 30 December.
 */
import { expect, it } from 'vitest'
import { createDefaultNutritionCoachDraft } from '../order/order-draft'
import {
  checkNutritionTable,
  nutritionDraftFromTable,
  parseNutritionTable,
  readNutritionTableFile,
} from './menu-table'

const START = '2026-12-28'
const HEADER = 'День,Приём,Время,Блюдо,Граммы'
/**
 * The pattern skips the middle of the message but fixes its end, so a test fails if any other
 * column is reported too.
 */
const describeInvalidRow = (columns: string) =>
  new RegExp(`^Строка 1: проверьте день .* не поддерживаются\\. ${columns}\\.$`)

it('reads the same row from copied cells, from CSV and from JSON', () => {
  const row = {
    day: '2026-12-30',
    meal: 'Обед',
    time: '13:00',
    dish: 'Рис; "басмати"',
    grams: '150.5',
    allergens: '',
  }
  const expected = { rows: [row], errors: [], dates: ['2026-12-30'], unread: [] }
  // The same row as tabs, as semicolons with a byte order mark, and as JSON after a space. The
  // first table mixes Russian and English names, spells "Прием" without ё and ends with a row of
  // empty cells, which is dropped. The JSON has numbers for the day and the grams.
  const tables = [
    'day\tПрием\ttime\tdish\tgrams\n3\tОбед\t13:00\t"Рис;\n""басмати"""\t150,5\n\t\t\t\t\n',
    '\ufeffДень;Приём;Время;Блюдо;Граммы;Повар\r\n2026-12-30; Обед ;13:00;"Рис;\n""басмати""";150,5;Ли\r\n',
    ` [{"day":3,"meal":"Обед","time":"13:00","dish":${JSON.stringify('Рис;\n"басмати"')},"grams":150.5}]`,
  ]
  expect(tables.map(text => parseNutritionTable(text, START))).toEqual([
    expected,
    { ...expected, unread: ['повар'] },
    expected,
  ])
})

/**
 * The quotes around "Оливье" stay, because a space follows them. Those around "яйца\nрыба" go,
 * because a tab follows and they enclose the whole cell. The last row has no allergens, but must
 * keep an empty cell for them to match the six names of the header.
 */
const COPIED_CELLS = [
  'День\tПриём\tВремя\tБлюдо\tГраммы\tАллергены\t\t',
  '28.12.2026\tЗавтрак\t8:00\tСалат "Цезарь"\t150\tрыба\t\t',
  '1\tЗавтрак\t8:00\t"Оливье" с рыбой\t150\t"яйца\nрыба"\t\t',
  '2026-12-29\tОбед\t13:00\tРис\t200\t\t\t',
]

it('reads Russian dates, short times and quotes in copied cells, and ignores empty columns at the end', () => {
  expect(parseNutritionTable(COPIED_CELLS.join('\r\n'), START)).toMatchObject({
    rows: [
      { day: '2026-12-28', time: '08:00', dish: 'Салат "Цезарь"', allergens: 'рыба' },
      { dish: '"Оливье" с рыбой', allergens: 'яйца, рыба' },
      { day: '2026-12-29', time: '13:00', dish: 'Рис', allergens: '' },
    ],
    errors: [],
  })
})

it('rejects a table with text in a column without a name, because it may be an allergen', () => {
  // Without the name, the header is trimmed to five cells, while rows with allergens keep six.
  const nameless = COPIED_CELLS.map(line => line.replace('Аллергены', ''))
  expect(parseNutritionTable(nameless.join('\n'), START).errors).toEqual([
    'Число ячеек не совпадает с заголовком.',
  ])
})

it('replaces a line break within a cell, so that the allergens stay separate', () => {
  const table = `${HEADER},Аллергены\n1,Обед,13:00,"Суп\r\nрыбный",200,"яйца\nрыба"`
  expect(parseNutritionTable(table, START).rows).toMatchObject([
    { dish: 'Суп рыбный', allergens: 'яйца, рыба' },
  ])
})

it('joins all columns with allergens, and names other columns with text that it does not import', () => {
  const table = (names: string, cells: string): string => `${HEADER},${names}\n1,Обед,13:00,Уха,200,${cells}`
  const read = (text: string) => {
    const { errors, rows, unread } = parseNutritionTable(text, START)
    return [errors, rows.map(({ allergens }) => allergens), unread]
  }
  expect(read(table('Аллерген', 'рыба'))).toEqual([[], ['рыба'], []])
  // One "л" is enough, since the pattern looks only for "лерг".
  expect(read(table('Алергени', 'риба'))).toEqual([[], ['риба'], []])
  // The name of the second column starts with a Latin letter.
  expect(read(table('Аллергия,Aллер\u00adгены', 'рыба,соя'))).toEqual([[], ['рыба, соя'], []])
  expect(read(table('Содержит аллергены,Аллергены', '"рыба\nмолоко",яйца'))).toEqual([
    [],
    ['рыба, молоко, яйца'],
    [],
  ])
  // The empty second column of allergens adds no stray comma. "соя" stands under an empty name, so
  // that name is reported; the price column has no text and isn't.
  expect(read(table('Аллергены,Аллергены сверены,,Цена', 'рыба,,соя,'))).toEqual([[], ['рыба'], ['']])
  const json = [
    { day: 1, meal: 'Обед', time: '13:00', dish: 'Уха', grams: 200, Аллергены: 'рыба', состав: 'сом' },
  ]
  expect(read(JSON.stringify(json))).toEqual([[], ['рыба'], ['состав']])
})

// "День" and "day" count as a repeated column because both become "day". The header and 251 rows
// make 252, which stops parseDelimited before the rows are counted again. "я" takes two bytes in
// UTF-8, so 125,001 of them make 250,002 bytes, above the limit of 250,000.
it.each<[string, string, string | RegExp]>([
  ['no text', '', 'Нужны колонки: day, meal, time, dish, grams; allergens — необязательно.'],
  ['a repeated column', `${HEADER},day\n`, 'Названия колонок не должны повторяться.'],
  ['a header only', HEADER, 'Импортируйте от 1 до 250 строк.'],
  ['a missing cell', `${HEADER}\n1,Обед`, 'Число ячеек не совпадает с заголовком.'],
  ['a quote inside a cell', `${HEADER}\n1,Обед,13:00,Рис "басмати",200`, 'Некорректные кавычки в CSV.'],
  ['a missing quote at the end', `${HEADER}\n1,Обед,13:00,"Рис,200`, 'Незакрытые кавычки в CSV.'],
  [
    '251 rows and a line break at the end',
    `${HEADER}\n${'1,О,13:00,Р,2\n'.repeat(251)}`,
    'Максимум 250 строк.',
  ],
  ['more than 250 KB', 'я'.repeat(125_001), 'Файл слишком большой: максимум 250 КБ.'],
  ['day 8', `${HEADER}\n8,Обед,13:00,Рис,200`, describeInvalidRow('Колонка: День')],
  ['half a gram', `${HEADER}\n1,Обед,13:00,Рис,0.5`, describeInvalidRow('Колонка: Граммы')],
  ['thousandths of a gram', `${HEADER}\n1,Обед,13:00,Рис,200.125`, describeInvalidRow('Колонка: Граммы')],
  [
    'a space between the digits of a number',
    `${HEADER}\n1,Обед,13:00,Рис,2 450`,
    describeInvalidRow('Колонка: Граммы'),
  ],
  [
    'a formula and an invalid time',
    `${HEADER}\n1,Обед,25:00,=A1,200`,
    describeInvalidRow('Колонки: Время, Блюдо'),
  ],
  ['characters that could not be decoded', `${HEADER}\n1,Обед,13:00,\ufffd\ufffd,200`, /кодировке UTF-8/],
  ['an entry that is not an object', '[5]', 'Строка 1: ожидается объект.'],
  ['allergens that are null', '[{"allergens":null}]', /должны содержать текст/],
  [
    'a second column of allergens that is null',
    '[{"allergens":"рыба","Аллергены":null}]',
    /должны содержать текст/,
  ],
  ['incomplete JSON', '[', /JSON/],
  [
    'an unsafe dish',
    `${HEADER}\n1,Обед,13:00,Сауна,200`,
    /^28\.12: Обед, «Сауна»\. .* небезопасные инструкции/,
  ],
])('a table with %s cannot be imported', (_name, text, error) => {
  // Each table must give exactly one error. checkNutritionTable is called because the unsafe dish
  // passes the parser and fails only in the check after it.
  expect(checkNutritionTable(text, START).errors).toEqual([
    typeof error === 'string' ? error : expect.stringMatching(error),
  ])
})

it('a day gets its meals from the table and keeps its restrictions and notes', () => {
  // Rice and tea share a label and a time, so they form one meal. The soup at 15:00 starts a
  // second one, and the row of day 2 is left out.
  const table = `${HEADER},Аллергены\n1,Обед,13:00,Рис,200,\n1,Обед,13:00,Чай,250,мёд\n1,Обед,15:00,Суп,300,\n2,Ужин,19:00,Плов,300,`
  const { rows } = parseNutritionTable(table, START)
  const day = createDefaultNutritionCoachDraft('key', 'anna', 'kitchen', START)
  const destination = {
    ...day,
    kitchenRestrictionCodes: ['soy_free'],
    recipesConfirmed: true,
    restrictionNotes: 'Соус отдельно',
  }
  let count = 0
  // Ids are given to a meal first and then to its dishes: the first lunch takes item-1, its dishes
  // item-2 and item-3, and the second lunch item-4.
  const draft = nutritionDraftFromTable(rows, destination, () => `item-${++count}`)
  // Two empty objects match any two meals, but no other number of them.
  expect(draft).toMatchObject({ ...destination, meals: [{}, {}], recipesConfirmed: false })
  expect(draft.meals.map(({ items, kind }) => [kind, items.map(({ id, name }) => `${id} ${name}`)])).toEqual([
    ['lunch', ['item-2 Рис', 'item-3 Чай']],
    ['lunch', ['item-5 Суп']],
  ])
  expect(draft.meals[0]?.items[1]).toMatchObject({
    allergens: 'мёд',
    portionGrams: '250',
    recipeReference: 'Импорт таблицы — требуется сверка',
    recipeVersion: 'preliminary',
  })
})

it('rejects a table with 31 dishes in one meal', () => {
  // Equal rows aren't merged, so they make 31 dishes in a single meal, one above the limit.
  const { rows } = parseNutritionTable(`${HEADER}${'\n1,Обед,13:00,Рис,200'.repeat(31)}`, START)
  const day = createDefaultNutritionCoachDraft('key', 'anna', 'kitchen', START)
  expect(() => nutritionDraftFromTable(rows, day, () => 'id')).toThrow('30 блюд в одном приёме')
})

/**
 * The default name has an extension in capitals, which must be accepted as well.
 */
const read = (bytes: Uint8Array, name = 'Меню.CSV') =>
  readNutritionTableFile(new File([bytes as Uint8Array<ArrayBuffer>], name))

it('reads a file in UTF-8 and in Windows-1251', async () => {
  expect(await read(new TextEncoder().encode('\ufeffРис'))).toBe('Рис')
  // These bytes are invalid in UTF-8, because 0xd0 needs a continuation byte and 0xe8 isn't one.
  // The strict decoder throws, and the second one reads them.
  expect(await read(new Uint8Array([0xd0, 0xe8, 0xf1]))).toBe('Рис')
})

it('rejects an Excel file and a file above 250 KB', async () => {
  // One byte is within the size limit, so only the extension can cause this error; the next file
  // has a valid name and is one byte too large.
  await expect(read(new Uint8Array(1), 'menu.xlsx')).rejects.toThrow('.xlsx не поддерживается')
  await expect(read(new Uint8Array(250_001))).rejects.toThrow('до 250 КБ')
})
