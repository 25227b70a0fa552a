import { createRecordByRestriction, type NutritionKitchenRestrictionCode } from '../vocabulary'

/** Words that show that a dish contains a forbidden ingredient, and claims that the dish is free of it. */
interface RestrictionWords {
  /** Whole words for the ingredient. A space matches any white space. */
  words: string[]
  /** Beginnings of words for the ingredient. */
  stems: string[]
  /** English words before "-free", such as "gluten" in "gluten-free". */
  freeOf: string[]
  /** Russian and Bulgarian words after "без" (without), such as "глютен" in "без глютена". */
  without: string[]
  /** Other claims, and products that only sound like the ingredient, such as "oat milk". */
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
  // Lists no words for meat and fish, because `NUTRITION_NON_VEGETARIAN_PATTERN` finds them.
  vegetarian: {
    words: [],
    stems: [],
    freeOf: ['meat'],
    without: ['мяс', 'мес'],
    otherClaims: ['vegetarian', 'vegan'],
  },
}

export const NUTRITION_RESTRICTION_CONFLICT_PATTERNS = createRecordByRestriction(code =>
  createConflictPattern(RESTRICTION_WORDS[code]),
)

/** Returns a pattern that finds the forbidden ingredient in a text, or null if the restriction lists no words for it. */
export function createConflictPattern({
  words,
  stems,
}: Pick<RestrictionWords, 'words' | 'stems'>): RegExp | null {
  return words.length + stems.length > 0 ? createWordPattern(words, stems) : null
}

/** Finds claims that a dish is free of an ingredient, also inside a longer word. */
export const NUTRITION_RESTRICTION_FREE_CLAIM_PATTERNS = createRecordByRestriction(code => {
  const { freeOf, without, otherClaims = [] } = RESTRICTION_WORDS[code]
  const claims = [
    `(?:${joinAlternatives(freeOf)})[-\\s]?free`,
    `без[-\\s]*(?:${joinAlternatives(without)})`,
    ...otherClaims,
  ]
  return new RegExp(joinAlternatives(claims), 'giu')
})

export const NUTRITION_NON_VEGETARIAN_PATTERN = createWordPattern(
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
 * Returns a pattern for whole words and beginnings of words. A match includes the character before the word,
 * because `\b` doesn't support Cyrillic and old web views don't support look-behind. The pattern expects a
 * text in lower case: ignoring the case would make it three times as slow to create.
 */
function createWordPattern(words: readonly string[], stems: readonly string[]): RegExp {
  // Without whole words, the group is left out. An empty group would match between any two characters that
  // are not letters.
  const wholeWord = words.length > 0 ? [`(?:${joinAlternatives(words)})(?![\\p{L}\\p{N}])`] : []
  return new RegExp(`(?:^|[^\\p{L}\\p{N}])(?:${joinAlternatives([...wholeWord, ...stems])})`, 'u')
}

function joinAlternatives(parts: readonly string[]): string {
  return parts.join('|').replaceAll(' ', '\\s+')
}
