import type { NutritionMeal } from '../../../types/nutrition'
import {
  createRecordByRestriction,
  isNutritionKitchenRestrictionCode,
  NUTRITION_KITCHEN_RESTRICTION_CODES,
  NUTRITION_KITCHEN_RESTRICTION_LABELS,
  type NutritionKitchenRestrictionCode,
} from '../vocabulary'
import { hasNutritionRestrictionConflict } from './restriction-conflicts'
import { NUTRITION_RESTRICTION_FREE_CLAIM_PATTERNS } from './restriction-words'
import { normalizeNutritionSafetyText } from './safety-text'

/** Lists of words for food, separated by spaces. "треск…" stands for every word that starts with "треск". */
const FISH =
  'морепродукт… мимоз… треск… лосос… семг… сьомг… форел… пъстърв… тунец тунц… сельд… селед… салак… шуба шубой форшмак… скумбри… скумри… ставрид… минта… путассу мойв… корюшк… судак… щук… щуч… карп карпа шаран… сазан… лещ леща налим… хамс… тюльк… вобл… окун… хек… палтус… камбал… горбуш… кета кеты кету кижуч… нерк… наваг… пикш… осетр… стерляд… севрюг… белуг… угорь угря муксун… омул… хариус… голец гольца сиг сига пангасиус… кефал… зубатк… терпуг… мерлуз… барабул… ципур… лаврак… паламуд… балык… сардин… сайр… килек кильк… анчоус… шпрот… дорад… сибас… тилапи… сом сома икра икры икрой уха уху ухи ухе ухой сурими крабов… суши ролл роллы сашими моря морето морски хайвер… цаца сафрид… херинг… калкан… seafood cod salmon trout tuna herring mackerel pike perch hake haddock pollock tilapia catfish bass eel halibut sardine… anchov… sprat… carp sturgeon flounder plaice sole bream seabass swordfish fishcake… roe sushi sashimi caviar surimi'
const VEGETABLE = '(?:кабачков|баклажан|овощ|гриб|свек|морков|тыкв)'
/**
 * Harmless texts that contain a word of the lists: "сельдерей" (celery) starts like "сельдь" (herring),
 * "икра" means caviar, but also a vegetable spread, and "без орехов" means "without nuts".
 */
const HARMLESS_TEXTS = new RegExp(
  [
    `сельдере\\p{L}*|икр\\p{L}+ (?:из ${VEGETABLE}\\p{L}*|${VEGETABLE}\\p{L}*(?:ая|ой|ую))|${VEGETABLE}\\p{L}*(?:ая икра|ой икр(?:ы|е|ой)|ую икру)`,
    'без (?:лактоз|злак|овса|клейковин|лешниц|меланж|желтк|морепродукт|морски дарове|млечн|орех|сезам|ядк)\\p{L}*',
    '(?:lactose|nut|seafood)[- ]free',
  ].join('|'),
  'gu',
)
/**
 * Nuts and seeds that the warnings for peanuts ignore, although their names contain "орех" (nut) or "ядки"
 * (kernels).
 */
const OTHER_NUTS = new RegExp(
  [
    '(?:грецк|кедров|кокосов|лесн|мускатн)\\p{L}* орех\\p{L}*',
    '(?:бадем|кедров|овес|слънчоглед|тиквен)\\p{L}* ядк\\p{L}*',
    '(?:brazil|cashew|macadamia|pecan|pine|tiger|tree)[- ]nuts?',
  ].join('|'),
  'gu',
)
const SHELLFISH =
  'паэл… кревет… краб… кальмар… миди… моллюск… осьминог… каракатиц… рапан… устриц… устричн… гребешк… гребешо… лангуст… омар омара омары рак раки раков раковые раковых скарид… калмар… октопод… моря морето мекотел… раци стрид… сепия сепии shrimp… prawn… crab… squid… mussel… octopus oyster… clam… lobster… scallop… mollusk… crustacea crayfish langoust… scampi calamari cuttlefish'
const PORK =
  'свин… буженин… шпик… корейк… карбонад… грудинк… окорок… рульк… колбас… сосис… сардел… салями хамон… пепперони шкварк… шпикач… фарш… пельмен… паштет… желатин… холодец холодц… салам салама чоризо прошут… панчет… кайма кебапче… карначе… луканк… суджук… надениц… кренвирш… пастет… sausage… salami pepperoni gelatin… chorizo frankfurter… mince'
const MILK =
  'кисломолоч… творог… творож… сулугуни бешамел… сыр сыра сыры сыре сыром сырн… брынз… кефир… йогурт… сметан… сливк… сливоч… ряженк… простокваш… айран… сгущен… сгущенк… сыворот… моцарел… пармезан… рикотт… маскарпоне фета фетой пицц… хачапури таратор… шопск… снежанк… мороженое мороженым пломбир… какао латте капучино сирене кашкавал… извара млечен айрян сладолед… суроватк… краве пица пици cheese… cream butter buttermilk ghee yogurt… yoghurt… kefir whey mozzarella parmesan ricotta mascarpone feta pizza… milkshake… latte cappuccino'

/**
 * For each restriction, words for food that usually contains the forbidden ingredient without naming it. "…"
 * stands for any ending. These words only cause warnings and never reject a dish, so more of them can be
 * added freely.
 */
const LIKELY_INGREDIENTS: Record<NutritionKitchenRestrictionCode, string> = {
  dairy_free: `лактоз… lactose casein… ${MILK}`,
  egg_free:
    'меланж… желток желтк… майонез… оливье эклер… безе меренг… бисквит… глазунь… сырник… блин… олад… запеканк… карбонар… шакшук… скрэмбл… скрембл… суфле кляр… торт торта торты кекс… мусак… белтък… белтъц… жълтък… жълтъц… палачинк… yolk… albumen mayonnaise mayo meringue… pancake… omelets omelettes',
  fish_free: FISH,
  gluten_free:
    'злак… клейковин… овес овса овсу овсом овсе ржан… хлеб… пицц… круас… пахлав… баклав… пита питы пите питу питой питах питами тортил… сейтан… бургер… сэндвич… бутерброд… шаурм… лазань… хинкал… манты вафл… кекс… торт торта торты пряник… сушк… сушек баранк… баранок бублик… лепешк… лепешек чебурек… беляш… наггетс… булк… булоч… батон… лаваш… тост тосты гренк… сухар… панировк… макарон… паста пасты пасту пастой спагетти лапш… вермишел… пельмен… вареник… манн… манк… булгур… кускус… перлов… ячнев… овсян… геркулес… мюсли гранол… полб… спельт… солод… квас… мука муки муке печенье печенья пирог… пирож… блин… олад… бисквит… сырник… отруби отрубей отрубями зерновые тесто теста тесте овесен… зърнени житн… жито хляб… брашн… тестен… питк… баниц… баничк… козунак… кифл… геврек… мекиц… палачинк… сандвич… пица пици лазаня дюнер… спагети фиде юфк… грис трици галет… малц спелта лимец bread… pasta noodle… spaghetti oat oats oatmeal couscous bulgur semolina flour malt spelt bran cereal… muesli granola macaroni vermicelli lasagn… dumpling… ravioli pizza… sandwich… burger burgers hamburger… cheeseburger… toast bagel… bun buns baguette… croissant… cake muffin… pancake… waffle… cookie… biscuit… cracker… crouton… baklava pie pies pastry',
  lactose_free: `молок… молоч… мляко млечн… milk dairy ${MILK}`,
  peanut_free: 'орех… козинак… сатай нуга нуги нуге нугу нугой ядк… nut nuts groundnut… satay nougat',
  pork_free: PORK,
  sesame_free: 'сезам… тахин… халв… хумус… козинак… тахан… tahini tahina halva halvah hummus houmous',
  shellfish_free: SHELLFISH,
  soy_free:
    'сою соей терияки натто тофу мисо темпе эдамаме лецитин… едамаме soybean… tofu miso tempeh edamame lecithin',
  tree_nut_free:
    'миндал… кешью фундук… фисташ… пекан… макадами… марципан… нутел… песто пахлав… баклав… нуга нуги нуге нугу нугой урбеч… пралине грильяж… кедров… лешниц… шам шамфъстък… nut nuts pistachio… pecan… macadamia… marzipan praline baklava',
  vegetarian: `${FISH} ${SHELLFISH} ${PORK} курин… курят… цыпл… печень печени печенью язык языка бульон… котлет… тефтел… фрикадел… гуляш… бифштекс… стейк… шашлык… бефстроган… плов… птица птицы пиле пилета говежд… овнешк… патиц… дроб дробче… шкембе кюфте… език пържол… стек шишче… гулаш… steak… broth poultry mutton rabbit liver tongue meatball… cutlet… goulash kebab…`,
}

const LIKELY_WORDS = createRecordByRestriction(code => {
  const entries = LIKELY_INGREDIENTS[code].split(' ')
  const stems = entries.filter(entry => entry.endsWith('…')).map(entry => entry.slice(0, -1))
  return { words: new Set(entries), stems }
})

/**
 * Returns a warning for each restriction that the dish may break. Unlike a conflict, a warning doesn't
 * prevent anything. It may be wrong: "coconut cream" contains no milk, and only the cook knows what is in a
 * soup.
 */
export function getNutritionRestrictionWarnings(
  kitchenRestrictionCodes: readonly string[],
  itemName: string,
  allergens: readonly string[] = [],
): string[] {
  return kitchenRestrictionCodes.filter(isNutritionKitchenRestrictionCode).flatMap(code => {
    const isSuspicious = (text: string): boolean =>
      hasNutritionRestrictionConflict([code], text) || isLikelyToContain(text, code)
    const declared = allergens.filter(isSuspicious)
    if (declared.length === 0 && !isSuspicious(itemName)) return []
    const reason = declared.length > 0 ? ` (${declared.join(', ')})` : ''
    return [
      `Проверьте вручную: «${itemName.trim()}»${reason} — ${NUTRITION_KITCHEN_RESTRICTION_LABELS[code]}`,
    ]
  })
}

/**
 * True if the warnings recognize every part of the allergen text. Ignores the word list for vegetarian food.
 * It recognizes "куриный белок" (chicken egg white) as chicken, although the list for eggs lacks this text,
 * so that the warning about eggs would be missing.
 */
export function isKnownAllergen(allergen: string): boolean {
  const lists = NUTRITION_KITCHEN_RESTRICTION_CODES.filter(code => code !== 'vegetarian')
  const names = allergen.split(/[^\p{L}\p{N}\s-]+|\sи\s/u).filter(name => name.trim())
  return names.every(name => getNutritionRestrictionWarnings(lists, name).length > 0)
}

/** Returns the warnings for all dishes of a meal. */
export function listNutritionMealWarnings(
  { items }: Pick<NutritionMeal, 'items'>,
  kitchenRestrictionCodes: readonly string[],
): string[] {
  return items.flatMap(({ allergens, name }) =>
    getNutritionRestrictionWarnings(kitchenRestrictionCodes, name, allergens),
  )
}

function isLikelyToContain(text: string, code: NutritionKitchenRestrictionCode): boolean {
  const plain = normalizeNutritionSafetyText(text).replaceAll('ё', 'е')
  const { words, stems } = LIKELY_WORDS[code]
  const food = removeFreeOfClaims(plain, code).replace(HARMLESS_TEXTS, ' ')
  return (code === 'peanut_free' ? food.replace(OTHER_NUTS, ' ') : food)
    .split(WORD_SEPARATOR)
    .some(word => words.has(word) || stems.some(stem => word.startsWith(stem)))
}

/**
 * Removes claims that food is free of the ingredient, together with this food: "безглютеновый хлеб"
 * (gluten-free bread) or "молоко без лактозы" (milk without lactose). Keeps the food that follows a claim
 * with "без" (without), such as "творог" (cottage cheese) in "каша без молока творог" (porridge without milk,
 * cottage cheese).
 */
function removeFreeOfClaims(text: string, code: NutritionKitchenRestrictionCode): string {
  // "¬" stands for a claim with "без" as a separate word, "¤" for any other claim.
  const marked = text.replace(NUTRITION_RESTRICTION_FREE_CLAIM_PATTERNS[code], claim =>
    /^без[-\s]/.test(claim) ? '¬' : '¤',
  )
  const claims = code === 'vegetarian' ? marked.replace(/вегетариан|веган/g, '¤') : marked
  return claims
    .replace(/([^ ,.;+¤¬]+ )?[^ ¤¬]*¬[^ ,.;+]*/g, ' ')
    .replace(/([^ ,.;+¤]+ )?[^ ¤]*¤[^ ,.;+]*( [^ ,.;+¤]+)?/g, ' ')
}

const WORD_SEPARATOR = /[^\p{L}\p{N}]+/u
