import {
  MOBILE_NUTRITION_MAX_ITEM_NAME_LENGTH,
  MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL,
  MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH,
  MOBILE_NUTRITION_MAX_MEALS,
  type NutritionMealKind,
} from '../../../types/nutrition'
import type { NutritionCoachDraft, NutritionCoachDraftMeal } from '../../../types/nutrition-draft'
import { formatShortDate } from '../../dates'
import { isRecord } from '../../guards'
import { isNutritionServiceTime, isValidPortionGrams, toOneLine } from '../draft-text'
import { createEmptyNutritionCoachItem } from '../order/order-draft'
import { normalizeNutritionSafetyText } from '../safety/safety-text'
import { containsUnsafeNutritionText } from '../safety/unsafe-text'
import { copyNutritionDay } from './copy-day'
import { parseDelimited } from './delimited-text'
import { nutritionWeekDates } from './week'

export const NUTRITION_IMPORT_MAX_BYTES = 250_000
/** The recipe reference of an imported dish, until the coach replaces it. */
export const IMPORTED_RECIPE = 'Импорт таблицы — требуется сверка'
const MAX_ROWS = 250

export interface NutritionImportRow {
  day: string
  meal: string
  time: string
  dish: string
  grams: string
  allergens: string
}

/** The content of a table that a coach wants to import. It can be imported only if there are no errors. */
export interface NutritionImportPreview {
  rows: NutritionImportRow[]
  errors: string[]
  dates: string[]
  /** The names of columns that contain text, but are not imported. */
  unread: string[]
}

type Column = keyof NutritionImportRow

const REQUIRED_COLUMNS: readonly Column[] = ['day', 'meal', 'time', 'dish', 'grams']
const COLUMNS: readonly Column[] = [...REQUIRED_COLUMNS, 'allergens']
const COLUMN_NAMES = new Map<string, Column>([
  ['день', 'day'],
  ['приём', 'meal'],
  ['прием', 'meal'],
  ['время', 'time'],
  ['блюдо', 'dish'],
  ['граммы', 'grams'],
])
/**
 * Finds the columns with allergens, such as "Содержит аллергены" (contains allergens) or "Алергени" in
 * Bulgarian. A table may have several.
 */
const ALLERGENS_NAME = /лерг|lerg/i
const COLUMN_LABELS: Record<Column, string> = {
  day: 'День',
  meal: 'Приём',
  time: 'Время',
  dish: 'Блюдо',
  grams: 'Граммы',
  allergens: 'Аллергены',
}
const MEAL_KINDS = new Map<string, NutritionMealKind>([
  ['breakfast', 'breakfast'],
  ['завтрак', 'breakfast'],
  ['lunch', 'lunch'],
  ['обед', 'lunch'],
  ['dinner', 'dinner'],
  ['ужин', 'dinner'],
  ['snack', 'afternoon_snack'],
  ['перекус', 'afternoon_snack'],
])

/** Parses a table and also checks it for unsafe text. Doesn't change the week. */
export function checkNutritionTable(text: string, startDate: string): NutritionImportPreview {
  const preview = parseNutritionTable(text, startDate)
  const row = preview.rows.find(candidate => containsUnsafeNutritionText(candidate))
  if (!row) return preview
  const error = `${formatShortDate(row.day)}: ${row.meal}, «${row.dish}». Таблица содержит небезопасные инструкции или личные контактные данные. Исправьте их перед импортом.`
  return { ...preview, errors: [...preview.errors, error] }
}

export function parseNutritionTable(text: string, startDate: string): NutritionImportPreview {
  try {
    if (new TextEncoder().encode(text).length > NUTRITION_IMPORT_MAX_BYTES) {
      throw new Error('Файл слишком большой: максимум 250 КБ.')
    }
    const week = nutritionWeekDates(startDate)
    const records = readRecords(text.trimStart().startsWith('[') ? text.trimStart() : text)
    if (records.length < 1 || records.length > MAX_ROWS) throw new Error('Импортируйте от 1 до 250 строк.')
    const results = records.map(record => readRow(record, week))
    const rows = results.filter(result => typeof result !== 'string')
    const errors = results.flatMap((result, index) =>
      typeof result === 'string' ? [`Строка ${index + 1}: ${result}`] : [],
    )
    const dates = [...new Set(rows.map(({ day }) => day))].sort()
    return { rows, errors, dates, unread: findUnreadColumns(records) }
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error)
    return { rows: [], errors: [message], dates: [], unread: [] }
  }
}

function findUnreadColumns(records: readonly unknown[]): string[] {
  const filled = records.flatMap(record =>
    Object.entries(isRecord(record) ? record : {}).flatMap(([name, value]) =>
      String(value ?? '').trim() === '' ? [] : [name],
    ),
  )
  const isRead = (name: string): boolean =>
    ALLERGENS_NAME.test(name) || REQUIRED_COLUMNS.some(column => column === name)
  return [...new Set(filled)].filter(name => !isRead(name))
}

function readRecords(text: string): unknown[] {
  if (text.startsWith('[')) return JSON.parse(text)
  const [header = [], ...rows] = parseDelimited(text)
  const names = trimEmptyCells(header, 0).map(readColumnName)
  if (!REQUIRED_COLUMNS.every(column => names.includes(column))) {
    throw new Error('Нужны колонки: day, meal, time, dish, grams; allergens — необязательно.')
  }
  if (new Set(names).size < names.length) throw new Error('Названия колонок не должны повторяться.')
  const filled = rows
    .filter(cells => cells.some(cell => cell.trim() !== ''))
    .map(cells => trimEmptyCells(cells, names.length))
  if (filled.some(cells => cells.length !== names.length)) {
    throw new Error('Число ячеек не совпадает с заголовком.')
  }
  return filled.map(cells => Object.fromEntries(names.map((name, index) => [name, cells[index]])))
}

/**
 * Removes empty cells at the end of a row that is longer than `minLength`. A selection in a spreadsheet is
 * often wider than the table.
 */
function trimEmptyCells(cells: readonly string[], minLength: number): string[] {
  const kept = [...cells]
  while (kept.length > minLength && kept.at(-1)?.trim() === '') kept.pop()
  return kept
}

function readColumnName(cell: string): string {
  const name = normalizeNutritionSafetyText(cell)
  return COLUMN_NAMES.get(name) ?? name
}

/** Returns the row, or an error message. */
function readRow(record: unknown, dates: readonly string[]): NutritionImportRow | string {
  if (!isRecord(record)) return 'ожидается объект.'
  const allergens = Object.keys(record).filter(name => ALLERGENS_NAME.test(name))
  const isReadable = [...REQUIRED_COLUMNS, ...allergens].every(column => {
    const value = record[column]
    const mayBeNumber = column === 'day' || column === 'grams'
    return value === undefined || typeof value === 'string' || (mayBeNumber && typeof value === 'number')
  })
  if (!isReadable) return 'ячейки должны содержать текст; день и граммы могут быть числами.'

  const read = (column: string, lineBreak = ' '): string =>
    toOneLine(String(record[column] ?? '').trim(), lineBreak)
  const row = {
    day: readDay(read('day'), dates),
    meal: read('meal'),
    time: read('time').replace(/^\d:/, '0$&'),
    dish: read('dish'),
    grams: read('grams').replace(',', '.'),
    allergens: allergens
      .map(column => read(column, ', '))
      .filter(text => text !== '')
      .join(', '),
  }
  if (Object.values(row).some(text => text.includes(REPLACEMENT_CHARACTER))) {
    return 'буквы не прочитаны. Сохраните таблицу в кодировке UTF-8.'
  }
  const invalidLabels = COLUMNS.filter(column => !isValidCell(row, column, dates)).map(
    column => COLUMN_LABELS[column],
  )
  if (invalidLabels.length === 0) return row
  return `проверьте день 1–7, название, время ЧЧ:ММ и порцию 1–5000 г; формулы не поддерживаются. ${invalidLabels.length > 1 ? 'Колонки' : 'Колонка'}: ${invalidLabels.join(', ')}.`
}

/**
 * Returns the date for "3" (the third day of the week) and for "30.12.2026". Returns any other text
 * unchanged.
 */
function readDay(text: string, dates: readonly string[]): string {
  const [, day = '', month = '', year] = /^(\d\d?)\.(\d\d?)\.(\d{4})$/.exec(text) ?? []
  if (year) return [year, month.padStart(2, '0'), day.padStart(2, '0')].join('-')
  return /^[1-7]$/.test(text) ? (dates[Number(text) - 1] ?? text) : text
}

/** The decoder writes this character in place of one that it can't read. */
const REPLACEMENT_CHARACTER = '\ufffd'
const GRAMS = /^[0-9]+(\.[0-9]{1,2})?$/
const FORMULA = /^[=+@]/
const MAX_CELL_LENGTHS = {
  meal: MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH,
  dish: MOBILE_NUTRITION_MAX_ITEM_NAME_LENGTH,
  allergens: 1000,
}

function isValidCell(row: NutritionImportRow, column: Column, dates: readonly string[]): boolean {
  const { [column]: text } = row
  if (FORMULA.test(text)) return false
  if (column === 'day') return dates.includes(text)
  if (column === 'time') return isNutritionServiceTime(text)
  if (column === 'grams') return GRAMS.test(text) && isValidPortionGrams(Number(text))
  return text.length <= MAX_CELL_LENGTHS[column] && (text !== '' || column === 'allergens')
}

/**
 * Returns `destination` with its meals from the table. The coach has to confirm them. Throws an error with a
 * message for the user if there are too many meals or dishes.
 */
export function nutritionDraftFromTable(
  rows: readonly NutritionImportRow[],
  destination: NutritionCoachDraft,
  createId: () => string,
): NutritionCoachDraft {
  const meals: NutritionCoachDraftMeal[] = []
  for (const row of rows.filter(({ day }) => day === destination.serviceDate)) {
    let meal = meals.find(({ label, serviceTime }) => label === row.meal && serviceTime === row.time)
    if (!meal) {
      const kind = MEAL_KINDS.get(row.meal.toLowerCase()) ?? 'custom'
      meal = { id: '', items: [], kind, label: row.meal, note: '', serviceTime: row.time }
      meals.push(meal)
    }
    meal.items.push({
      ...createEmptyNutritionCoachItem(''),
      allergens: row.allergens,
      name: row.dish,
      portionGrams: row.grams,
      recipeReference: IMPORTED_RECIPE,
      recipeVersion: 'preliminary',
    })
  }
  const isTooLong = meals.some(({ items }) => items.length > MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL)
  if (meals.length > MOBILE_NUTRITION_MAX_MEALS || isTooLong) {
    throw new Error('Максимум 12 приёмов пищи в день и 30 блюд в одном приёме.')
  }
  return copyNutritionDay({ canteenId: destination.canteenId, meals }, destination, createId)
}

/**
 * Reads the text of a file. Throws an error with a message for the user if the file has the wrong type or
 * size.
 */
export async function readNutritionTableFile(
  file: Pick<File, 'arrayBuffer' | 'name' | 'size'>,
): Promise<string> {
  if (file.size > NUTRITION_IMPORT_MAX_BYTES || !/\.(csv|tsv|json)$/i.test(file.name)) {
    throw new Error(
      'Выберите CSV, TSV или JSON до 250 КБ. Для Excel используйте вставку ячеек; .xlsx не поддерживается.',
    )
  }
  let bytes: ArrayBuffer
  try {
    bytes = await file.arrayBuffer()
  } catch {
    throw new Error('Файл не удалось прочитать.')
  }
  return decodeTable(bytes)
}

/** Decodes a text in UTF-8 or, if this fails, in Windows-1251, which Russian spreadsheets use by default. */
function decodeTable(bytes: ArrayBuffer): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('windows-1251').decode(bytes)
  }
}
