/** Compares two texts by their character codes, which is enough for dates, timestamps and ids in ASCII. */
export function compareText(left: string | null | undefined, right: string | null | undefined): number {
  const first = left ?? ''
  const second = right ?? ''
  return Number(first > second) - Number(first < second)
}

/** Compares names of people and dishes by the Russian alphabet. */
export const compareNames = new Intl.Collator('ru').compare
