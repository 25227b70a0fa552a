/** One form for every text that is searched for words. What no screen shows must not hide a word from the search. */
export function normalizeNutritionSafetyText(text: string): string {
  const visible = text.normalize('NFKC').replace(/\p{Default_Ignorable_Code_Point}/gu, '')
  return visible.toLowerCase().replace(/\s+/g, ' ').trim()
}
