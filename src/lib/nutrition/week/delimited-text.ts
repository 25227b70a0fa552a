const MOST_ROWS = 251

/**
 * The cells of a table as spreadsheets copy and save it. Throws what to tell the coach about a text that is none.
 */
export function parseDelimited(text: string): string[][] {
  const delimiter = findDelimiter(text)
  const rows: string[][] = []
  let row: string[] = []
  let cell = ''
  let isQuoted = false
  const endCell = (): void => {
    row.push(cell)
    cell = ''
  }
  const endRow = (): void => {
    endCell()
    rows.push(row)
    row = []
  }
  for (let index = 0; index < text.length; index += 1) {
    const character = text.charAt(index)
    const next = text.charAt(index + 1)
    const copied = character === '"' && delimiter === '\t' && cell === '' ? readCopiedCell(text, index) : null
    if (copied) {
      cell = copied.replace(/^"|"$/g, '').replaceAll('""', '"')
      index += copied.length - 1
    } else if (character === '"' && delimiter !== '\t') {
      if (isQuoted && next === '"') {
        cell += '"'
        index += 1
      } else {
        if (!isQuoted && cell !== '') throw new Error('Некорректные кавычки в CSV.')
        isQuoted = !isQuoted
      }
    } else if (isQuoted) cell += character
    else if (character === delimiter) endCell()
    else if (character === '\n' || character === '\r') {
      if (character === '\r' && next === '\n') index += 1
      endRow()
    } else cell += character
    if (rows.length > MOST_ROWS) throw new Error('Максимум 250 строк.')
  }
  if (isQuoted) throw new Error('Незакрытые кавычки в CSV.')
  endRow()
  return rows
}

const COPIED_CELL = /"(?:[^"\t]|"")*"(?=[\t\r\n]|$)/y

/** Spreadsheets quote a copied cell only when it holds a line break. Any other quote is a letter: `Салат "Цезарь"`. */
function readCopiedCell(text: string, index: number): string | null {
  COPIED_CELL.lastIndex = index
  return COPIED_CELL.exec(text)?.[0] ?? null
}

/** The header decides: a cell below it may hold any of them. */
function findDelimiter(text: string): string {
  const [header = ''] = text.split('\n', 1)
  return ['\t', ';'].find(sign => header.includes(sign)) ?? ','
}
