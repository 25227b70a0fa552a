/**
 * Prepares a text for the search for forbidden words. Removes invisible characters, because one inside a word
 * would hide the word from the search.
 */
export function normalizeNutritionSafetyText(text: string): string {
  const visible = text.normalize('NFKC').replace(/\p{Default_Ignorable_Code_Point}/gu, '')
  return visible.toLowerCase().replace(/\s+/g, ' ').trim()
}
