/** Plain character order: the days, moments and ids ordered here are plain ASCII. */
export function compareText(left: string | null | undefined, right: string | null | undefined): number {
  const first = left ?? ''
  const second = right ?? ''
  return Number(first > second) - Number(first < second)
}

/** For names of people and dishes, in the order of the Russian alphabet. */
export const compareNames = new Intl.Collator('ru').compare
