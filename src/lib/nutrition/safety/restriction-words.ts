import { mapNutritionRestrictions, type NutritionKitchenRestrictionCode } from '../vocabulary'

/** What names a forbidden ingredient, and what only says that a dish is free of it. */
interface RestrictionWords {
  /** Whole words of the ingredient; a blank stands for any white space. */
  words: string[]
  /** Beginnings of its words. */
  stems: string[]
  /** "gluten" for "gluten-free". */
  freeOf: string[]
  /** "глютен" for "без глютена". */
  without: string[]
  otherClaims?: string[]
}

const RESTRICTION_WORDS: Record<NutritionKitchenRestrictionCode, RestrictionWords> = {
  dairy_free: {
    words: ['milk', 'dairy', 'casein', 'мляко'],
    stems: ['молок', 'молочн', 'млечн', 'казеин'],
    freeOf: ['dairy', 'milk'],
    without: ['молок', 'мляко', 'млечн'],
    otherClaims: ['безмолочн', 'oat milk', 'almond milk', 'coconut milk', 'rice milk'],
  },
  egg_free: {
    words: ['egg', 'eggs', 'omelet', 'omelette'],
    stems: ['яйц', 'яиц', 'яичн', 'яйч', 'омлет'],
    freeOf: ['egg'],
    without: ['яйц', 'яиц'],
    otherClaims: ['безяичн'],
  },
  fish_free: { words: ['fish'], stems: ['рыб', 'риб'], freeOf: ['fish'], without: ['рыб', 'риб'] },
  gluten_free: {
    words: ['gluten', 'wheat', 'barley', 'rye', 'рожь'],
    stems: ['глютен', 'глутен', 'пшениц', 'пшенич', 'ячмен', 'ечемик', 'ръж'],
    freeOf: ['gluten'],
    without: ['глютен', 'глутен'],
  },
  lactose_free: { words: ['lactose'], stems: ['лактоз'], freeOf: ['lactose'], without: ['лактоз'] },
  peanut_free: {
    words: ['peanut', 'peanuts'],
    stems: ['арахис', 'фъстък', 'фъстъц', 'фъстъч'],
    freeOf: ['peanut'],
    without: ['арахис', 'фъстък', 'фъстъц'],
  },
  pork_free: {
    words: ['pork', 'ham', 'bacon', 'lard', 'prosciutto', 'pancetta', 'сало'],
    stems: ['свинин', 'свинск', 'бекон', 'ветчин', 'шунк', 'сланин'],
    freeOf: ['pork', 'ham', 'bacon'],
    without: ['свинин', 'свинск', 'бекон', 'ветчин', 'сало', 'шунк', 'сланин'],
  },
  sesame_free: {
    words: ['sesame'],
    stems: ['кунжут', 'сусам'],
    freeOf: ['sesame'],
    without: ['кунжут', 'сусам'],
  },
  shellfish_free: {
    words: [
      'shellfish',
      'crustacean',
      'crustaceans',
      'mollusc',
      'molluscs',
      'seafood',
      'морски даров',
      'морски дарове',
    ],
    stems: ['морепродукт', 'ракообраз'],
    freeOf: ['shellfish', 'seafood'],
    without: ['морепродукт', 'ракообраз', 'морски даров'],
  },
  soy_free: {
    words: ['soy', 'soya', 'соя', 'сое', 'сои'],
    stems: ['соев'],
    freeOf: ['soy', 'soya'],
    without: ['соя', 'сое', 'сои'],
  },
  tree_nut_free: {
    words: [
      'tree nut',
      'tree nuts',
      'treenut',
      'treenuts',
      'almond',
      'almonds',
      'hazelnut',
      'hazelnuts',
      'walnut',
      'walnuts',
      'cashew',
      'cashews',
      'кашу',
    ],
    stems: ['орех', 'ядк', 'бадем', 'лешник'],
    freeOf: ['tree[-\\s]?nut', 'nut'],
    without: ['орех', 'ядк', 'бадем', 'лешник', 'кашу'],
  },
  // What is not vegetarian is known by the words for meat and fish.
  vegetarian: {
    words: [],
    stems: [],
    freeOf: ['meat'],
    without: ['мяс', 'мес'],
    otherClaims: ['vegetarian', 'vegan'],
  },
}

export const NUTRITION_RESTRICTION_CONFLICT_PATTERNS = mapNutritionRestrictions(code =>
  createConflictPattern(RESTRICTION_WORDS[code]),
)

/** Returns a pattern that finds the forbidden ingredient in a text, or null if the restriction lists no words for it. */
export function createConflictPattern({
  words,
  stems,
}: Pick<RestrictionWords, 'words' | 'stems'>): RegExp | null {
  return words.length + stems.length > 0 ? matchWords(words, stems) : null
}

/** Free-of claims, found anywhere, also inside a longer word. */
export const NUTRITION_RESTRICTION_FREE_CLAIM_PATTERNS = mapNutritionRestrictions(code => {
  const { freeOf, without, otherClaims = [] } = RESTRICTION_WORDS[code]
  const claims = [`(?:${anyOf(freeOf)})[-\\s]?free`, `без[-\\s]*(?:${anyOf(without)})`, ...otherClaims]
  return new RegExp(anyOf(claims), 'giu')
})

export const NUTRITION_NON_VEGETARIAN_PATTERN = matchWords(
  [
    'meat',
    'chicken',
    'beef',
    'veal',
    'pork',
    'ham',
    'bacon',
    'turkey',
    'lamb',
    'duck',
    'goose',
    'venison',
    'fish',
    'seafood',
    'сало',
    'месо',
    'морски даров',
    'морски дарове',
  ],
  [
    ...['мяс', 'куриц', 'говяд', 'телят', 'свинин', 'бекон', 'ветчин', 'индей', 'баранин', 'утин', 'утк'],
    ...['гус', 'оленин', 'крол', 'рыб', 'морепродукт', 'месн', 'пилеш', 'телеш', 'свинск', 'шунк'],
    ...['сланин', 'пуеш', 'агнеш', 'патеш', 'дивеч', 'заеш', 'риб'],
  ],
)

/**
 * `\b` knows no Cyrillic and old web views no look-behind: the character before belongs to the match. Every text that
 * is searched is in lower case; a pattern that ignored case as well would take three times as long to prepare.
 */
function matchWords(words: readonly string[], stems: readonly string[]): RegExp {
  // Without whole words, an empty group would match between two characters that are no letters.
  const wholeWord = words.length > 0 ? [`(?:${anyOf(words)})(?![\\p{L}\\p{N}])`] : []
  return new RegExp(`(?:^|[^\\p{L}\\p{N}])(?:${anyOf([...wholeWord, ...stems])})`, 'u')
}

function anyOf(parts: readonly string[]): string {
  return parts.join('|').replaceAll(' ', '\\s+')
}
