const MAX_ROWS = 251

/**
 * Parses a table that was copied from a spreadsheet or saved as CSV. Throws an error with a message for the
 * user if the text is not a valid table.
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
    if (rows.length > MAX_ROWS) throw new Error('Максимум 250 строк.')
  }
  if (isQuoted) throw new Error('Незакрытые кавычки в CSV.')
  endRow()
  return rows
}

const COPIED_CELL = /"(?:[^"\t]|"")*"(?=[\t\r\n]|$)/y

/**
 * Returns the quoted cell at this position, with its quotes, or null. Spreadsheets put quotes around a copied
 * cell only if it contains a line break. Other quotes are part of the text: `Салат "Цезарь"`.
 */
function readCopiedCell(text: string, index: number): string | null {
  COPIED_CELL.lastIndex = index
  return COPIED_CELL.exec(text)?.[0] ?? null
}

/** Detects the delimiter in the header, because the cells below may contain all of these characters. */
function findDelimiter(text: string): string {
  const [header = ''] = text.split('\n', 1)
  return ['\t', ';'].find(sign => header.includes(sign)) ?? ','
}
