/**
 * Holds the text helpers shared by the day and block analysis: patterns expect lower case and "е"
 * for "ё", so text is normalized before matching.
 */
export function normalizeCoachAiAnalysisText(value: string): string {
  return value.toLowerCase().replaceAll('ё', 'е')
}

const WEIGHT_CUT_SIGNAL = new RegExp(
  [
    'weight[_\\s-]?cut',
    'сгон',
    'весогон',
    'стартов(?:ая|ой)?\\s+масс',
    'ограничени[ея]\\s+(?:вод|соли|соль|углевод)',
    'обезвож',
    'сушк',
    'углевод',
    'гликоген',
    'жкт',
  ].join('|'),
  'iu',
)

export function hasCoachAiExplicitWeightCutSignal(text: string): boolean {
  return WEIGHT_CUT_SIGNAL.test(text)
}

/**
 * Trims before comparing, so "шея " and "шея" become one entry. The first occurrence sets the
 * position.
 */
export function uniqueCoachAiStrings(items: readonly string[]): string[] {
  return [...new Set(items.map(item => item.trim()).filter(Boolean))]
}

const CONTACT_INTENSITY_LABELS = new Map([
  ['high', 'высокий'],
  ['moderate', 'средний'],
  ['low', 'низкий'],
])

/**
 * Null, undefined and unknown values, including "none", give "нет".
 */
export function formatCoachAiContactIntensity(value: string | null | undefined): string {
  return CONTACT_INTENSITY_LABELS.get(value ?? '') ?? 'нет'
}
