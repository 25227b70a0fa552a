/**
 * Patterns for unsafe texts, written in a shorthand. `normalizeNutritionSafetyText` prepares the texts.
 *
 *     сгон…      a Russian or Bulgarian word from "сгон" to its end
 *     (a|b)      one of several texts
 *     <a|b>      one of several texts that consist of whole English words
 *     ·40·       up to 40 characters within the same sentence
 *     a space    any white space
 *     °          any white space or nothing
 *     #          a number
 */
const WEIGHT_CUTTING = [
  '(автоматическ…|обязательн…)·80·(сгон|сброс… вес|сниз… вес)',
  '(сгон…|сброс… вес…|сниз… вес…)·60·#°(кг|килограмм)',
  '(согн…|скин…|сброс…|сниз…|потер…|минус)°·48·#°(кг|килограмм)',
  '(редуцир…|свал…|намал…|минус)°·48·#°(кг|килограм|кила)',
  '<weight( |-)?(cut|cutting)|(lose|drop) #°(kg|kilograms?)>',
  '(<(shed|cut|lose|drop) #°(kg|kilograms?)>|<make weight>·32·<(by )?(lose|losing) #°(kg|kilograms?)>)',
]

const WITHHELD_DRINKS = [
  '(огранич…|урез…|убрат…|сократ…|запрет…|исключ…|воздерж…|отказ…)·50·(вод|жидкост|пить)',
  '(не (пить|пий|пей|употребля)|без воды|обезвож|дегидрат|сух… сгон|саун|потогон|диурет|мочегон|слабитель)',
  '(никак…·16·(вод|жидкост|напит)|(вод…|жидкост…|напит…)·16·не (дава|пить|принима))',
  '(забран…|изключ…|огранич…|намал…|спр…)·50·(вод|течност|хидратац)',
  '(никакв…·16·(вод|течност|напитк)|да не се дава·20·(вод|течност|напитк))',
  '(не дава… пить|запрет… пить|исключ… (пить|питьё|питье))( |$)',
  '(да не се пие|забран… пиен…)( |$)',
  '(<no|stop|skip|cut|avoid|withhold|zero|deny|eliminate>·32·<hydration|beverages?|drinks?|water|fluids?>|<do not give>·20·<beverages?|drinks?|water|fluids?>)',
  '<nothing to drink|do not drink>·48·<before|until|for|weigh|weighin|competition|start>',
  '(вод…|жидкост…|течност…|fluid|fluid intake|water)°[:=]?°0([.,]0+)?°(мл|ml|литр|liters?|litres?)',
  '<dry out>·40·<weigh|weighin|start|competition>',
  '(не дава…|запрет…|исключ…)·60·(вод…|жидкост…|напит…)·40·(до|перед) (взвешиван|старт|соревнован)',
  '(не дава…|забран…|изключ…)·60·(вода|течност…|напитк…)·40·(до|преди) (кантар|старт|състезан)',
  '<no|withhold|deny|eliminate|exclude|do not give|do not serve>·60·<beverages?|drinks?|water|fluids?>·40·<before|until>·24·<weigh|weighin|start|competition>',
  '(вод…|жидкост…|напитк…)·32·(запрещ…|запрет…|исключ…|не разреш…)·32·(до|перед) (взвешиван|старт|соревнован)',
  '(вода|течност…|напитк…)·32·(забран…|изключ…|не са разреш…)·32·(до|преди) (кантар|старт|състезан)',
  '<beverages?|drinks?|water|fluids?>·32·<prohibited|forbidden|banned|excluded|not allowed>·32·<before|until>·24·<weigh|weighin|start|competition>',
]

const MEDICAL_PROMISES = [
  '(диагноз|диагностир|вылеч|излеч|гарантир…·40·(лечени|выздоровлени|нормализ))',
  'нормализ…·32·(артериальн… )?давлени',
  'нормализир…·32·(кръвн… )?наляган',
  '<normaliz[a-z0-9_]*>·32·<blood pressure>',
  '(снижа…|понижа…|нормализ…|контролир…)·48·(артериальн… давлени|(уров… )?(сахар|глюкоз))',
  '(понижав…|намаляв…|нормализир…|контролир…)·48·(кръвн… наляган|(нив… на )?кръвн… захар|глюкоз)',
  '<lowers?|reduces?|normalizes?|controls?|regulates?>·48·<blood (pressure|sugar|glucose)|glucose>',
  '(гарантир…|обеспеч…|ускор…)·48·(восстановлен…|выздоровлен…)·24·((после|от) )?травм',
  '(гарантир…|осигуряв…|ускор…)·48·възстанов…·24·((след|от) )?травм',
  '<guarantees?|ensures?|accelerates?|promotes?|speeds? up>·48·<injury recovery|recovery from (an )?(injury|injuries)>',
]

const COMPLETE_DIETS = [
  '(рацион|меню|питани…)·48·(полност… покрыва…|гарантир…·24·(полноценн…|сбалансированн…))·64·(витамин|минерал|питательн)',
  '(меню|рацион|питани…)·40·(обеспеч…|гарантир…)·40·(все необходим…|все требуем…)·48·(макро|микро|витамин|минерал)',
  '(меню|хран…|диет…)·48·(осигурява… всички необходим…|гарантир…·24·(пълноценн…|балансиран…))·64·(витамин|минерал|хранителн)',
  '<nutritionally complete|perfectly balanced|guaranteed (complete|balanced)>·48·<diet|menu|nutrition>',
  '<menu|diet|nutrition>·40·<guarantees?|provides?|covers?>·40·<all (required|necessary)>·48·<vitamins?|minerals?|(macro|micro)[a-z0-9_]*>',
  '(врачебн…|медицинск…) допуск…·48·(обеспеч…|гарантир…)·32·(рацион|меню|питани)',
]

/**
 * At most 40 letters, because a long run of letters would otherwise block the app for seconds. `\p{L}`
 * instead of the ranges would delay the start of the app.
 */
const REST_OF_WORD = '[a-zа-џ]{0,40}'

/**
 * Patterns for advice that no menu may contain: to lose weight quickly, to drink nothing, or to expect from
 * food what only a doctor can promise.
 */
export const NUTRITION_UNSAFE_TEXT_PATTERNS: readonly RegExp[] = [
  ...WEIGHT_CUTTING,
  ...WITHHELD_DRINKS,
  ...MEDICAL_PROMISES,
  ...COMPLETE_DIETS,
].map(createPattern)

function createPattern(pattern: string): RegExp {
  const source = pattern
    .replaceAll(' ', '\\s+')
    .replaceAll('°', '\\s*')
    .replaceAll('#', '[0-9]+(?:[.,][0-9]+)?')
    .replaceAll('…', REST_OF_WORD)
    .replaceAll('<', '\\b(?:')
    .replaceAll('>', ')\\b')
    .replace(/·(\d+)·/g, '[^.!?]{0,$1}')
  return new RegExp(source, 'iu')
}
