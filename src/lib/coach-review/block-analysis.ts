/*
 * Turns the texts of one plan block into an intent, an energy system, a contact intensity, body
 * zones and technical focus, plus a rationale that sums them up. The texts are first merged into
 * one normalized string. The intent is inferred before the rest, because energy, contact and focus
 * use it, while the zones depend on the words alone. Intent, energy and contact take the first
 * matching rule; zones and focus collect the matches of their whole tables.
 */
import type {
  CoachAiContactIntensity,
  CoachAiEnergySystem,
  CoachAiTrainingIntent,
  CoachDayAiAnalysisBlock,
} from '../../types/coach-review'
import type { CoachDayBlockRow } from '../../types/training-day'
import {
  formatCoachAiContactIntensity,
  normalizeCoachAiAnalysisText,
  uniqueCoachAiStrings,
} from './analysis-texts'

/**
 * Infers what a block trains from the words in its plan. The patterns are word stems that match anywhere,
 * also inside longer words and numbers. The order of the rules matters, because the first match decides.
 */

type BlockType = Pick<CoachDayBlockRow, 'blockType'>

/**
 * The texts of these block types often mention rest between the sets. This doesn't make them recovery blocks.
 */
const LOADING_TYPES: ReadonlySet<string | undefined> = new Set([
  'strength',
  'speed',
  'CNS_high',
  'metabolic',
  'conditioning',
  'technical',
])

const BOUT = /3\s*мин\s*\+\s*30\s*сек/
const INTERVAL = /(?:30|20|40)\s*сек/

/**
 * Pass the same text to the functions below: an intent taken from another text could contradict
 * the contact and energy it leads to.
 */
export function buildCoachDayAiAnalysisBlock(block: CoachDayBlockRow): CoachDayAiAnalysisBlock {
  const text = getBlockText(block)
  const intent = inferCoachAiTrainingIntent(block, text)
  const technicalFocus = inferCoachAiTechnicalFocus(text, intent)
  const reading = {
    contactIntensity: inferCoachAiContactIntensity(text, intent),
    energySystem: inferCoachAiEnergySystem(block, text, intent),
    intent,
    localZones: inferCoachAiLocalZones(text),
  }
  return {
    blockName: block.name,
    ...reading,
    rationale: buildCoachAiBlockRationale({ block, technicalFocus, ...reading }),
    sessionName: block.sessionName,
    technicalFocus,
  }
}

/**
 * Expects text from getBlockText, in lower case and without "ё". The block type is compared in its
 * original spelling, such as "CNS_high". Specific words come before general ones, and a type often
 * decides just where no earlier word did.
 */
export function inferCoachAiTrainingIntent({ blockType }: BlockType, text: string): CoachAiTrainingIntent {
  const isLoading = LOADING_TYPES.has(blockType)
  if (!isLoading && /восстанов|отдых|прогул|мобил|растяж|замин|сон|дыхани/.test(text)) {
    return 'recovery_regeneration'
  }
  if (blockType === 'recovery') return 'recovery_regeneration'
  // Stands before the contact rule, otherwise "Борьба, 3 мин + 30 сек" would become combat_rounds.
  if (BOUT.test(text) || /2×3|2x3|соревнов|встреч|турнир/.test(text)) return 'competition_simulation'
  // Must stay above the grip rule: "схватки" contains "хват" and would otherwise count as grip
  // work. "захват" does not contain "схват", so it passes on to that rule.
  if (/схват|борьб|клинч|давлен|партер/.test(text)) {
    return /финиш|последн|утом|темп|85|90|95/.test(text) ? 'technical_under_fatigue' : 'combat_rounds'
  }
  if (/хват|канат|полотен|фермер|pinch|вис/.test(text)) return 'grip_endurance'
  if (blockType === 'strength' || /присед|станов|жим|тяга|болгар|штанг|80%|83%|75%|70%/.test(text)) {
    return 'max_strength'
  }
  // Comes before the interval rule, so "Прыжки 40 сек" stays explosive work although "40 сек" is
  // also an interval.
  if (
    blockType === 'speed' ||
    blockType === 'CNS_high' ||
    /взрыв|спринт|ускор|прыж|медбол|скорост|резк/.test(text)
  ) {
    return 'explosive_strength'
  }
  if (
    blockType === 'metabolic' ||
    INTERVAL.test(text) ||
    /интервал|финиш|лактат|закисл|170|180|185/.test(text)
  ) {
    return 'glycolytic_intervals'
  }
  if (blockType === 'conditioning' || /кросс|z1|z2|аэроб|ходьб|бег/.test(text)) return 'aerobic_base'
  if (blockType === 'technical' || /техник|отработ|вход/.test(text)) {
    return /легк|без\s+(?:нагруз|закисл)/.test(text) ? 'technical_clean' : 'technical_resisted'
  }
  // Reached when no stem above matched, so an activation block named "Отдых" has already become
  // recovery.
  if (blockType === 'activation') return 'technical_activation'
  return blockType === 'mobility' ? 'recovery_regeneration' : 'mixed_training'
}

/**
 * Uses its own order, so the result can differ from what the intent suggests: aerobic words are
 * tested before intervals and heart-rate-independent of the intent, except that recovery is
 * settled first.
 */
export function inferCoachAiEnergySystem(
  { blockType }: BlockType,
  text: string,
  intent: CoachAiTrainingIntent,
): CoachAiEnergySystem {
  if (intent === 'recovery_regeneration') return 'recovery'
  if (intent === 'aerobic_base' || /z1|z2|кросс|аэроб|ходьб|120|135|145/.test(text)) return 'aerobic_base'
  if (intent === 'explosive_strength' || /спринт|ускор|прыж|медбол|резк|коротк/.test(text)) {
    return 'alactic_power'
  }
  if (
    intent === 'glycolytic_intervals' ||
    intent === 'technical_under_fatigue' ||
    INTERVAL.test(text) ||
    /интервал|финиш|лактат|закисл|170|180|185|85|90|95/.test(text)
  ) {
    return 'glycolytic'
  }
  // Stands before the strength check, so a strength block with "схватки" is mixed or, with
  // interval words, glycolytic, but not neuromuscular.
  if (
    intent === 'competition_simulation' ||
    intent === 'combat_rounds' ||
    BOUT.test(text) ||
    /2×3|2x3|схват|борьб|встреч/.test(text)
  ) {
    return 'mixed'
  }
  // The type is checked besides the intent, because a strength block can have another intent:
  // "Прогулка фермера" is grip_endurance but still neuromuscular.
  return blockType === 'strength' || intent === 'max_strength' ? 'neuromuscular' : 'mixed'
}

/**
 * A text can match several rows. "захват" matches the first and the third, giving предплечья,
 * кисть, плечевой пояс, шея, корпус. The order of the rows sets the order of the zones, and with
 * it which ones fit into the key question of the day.
 */
const ZONE_RULES: readonly [words: RegExp, zones: readonly string[]][] = [
  [/хват|канат|полотен|фермер|pinch|вис/, ['предплечья', 'кисть', 'плечевой пояс']],
  [/жим|подтяг|тяга|жгут|медбол|плеч|верх/, ['плечевой пояс', 'спина']],
  [/шея|клинч|давлен|захват/, ['шея', 'плечевой пояс', 'корпус']],
  [/присед|станов|румын|болгар|спринт|прыж|проход|спрол|ног|икр|носок/, ['ноги', 'таз', 'корпус']],
  [/пресс|планк|корпус|стабилизац/, ['корпус']],
]

export function inferCoachAiLocalZones(text: string): string[] {
  return uniqueCoachAiStrings(ZONE_RULES.flatMap(([words, zones]) => (words.test(text) ? zones : [])))
}

/**
 * Contact words decide first, and load words then raise moderate to high: "Схватки, 3 цикла" is
 * high, "Схватки на утомление" moderate. Without contact words, resisted technique still counts as
 * low, so "Техника" is low and "Захват" none.
 */
export function inferCoachAiContactIntensity(
  text: string,
  intent: CoachAiTrainingIntent,
): CoachAiContactIntensity {
  if (/схват|борьб|встреч|клинч|давлен|партер/.test(text)) {
    return /90|95|тяж|максим|ключев|3\s*(?:встреч|цикл)/.test(text) ? 'high' : 'moderate'
  }
  return intent === 'technical_resisted' || /вход|проход|спрол|защит|атаки/.test(text) ? 'low' : 'none'
}

const FOCUS_RULES: readonly [words: RegExp, label: string][] = [
  [/вход|проход|атаки|ног/, 'входы в ноги'],
  [/защит|спрол/, 'защита/спрол'],
  [/клинч|давлен/, 'клинч и давление'],
  [/скорост|резк|дистанц/, 'скорость и дистанция'],
  [/финиш|последн|2-й|втор/, 'качество в конце периода'],
  [/партер/, 'партер'],
]

/**
 * The prefix covers the four technical intents, including technical_under_fatigue. "Схватки на
 * утомление" matches no row of the table and gets just "качество техники".
 */
export function inferCoachAiTechnicalFocus(text: string, intent: CoachAiTrainingIntent): string[] {
  const focus = FOCUS_RULES.filter(([words]) => words.test(text)).map(([, label]) => label)
  const isTechnical = intent.startsWith('technical') || /техник|отработ/.test(text)
  return isTechnical ? [...focus, 'качество техники'] : focus
}

export function buildCoachAiBlockRationale({
  block,
  contactIntensity,
  energySystem,
  intent,
  localZones,
  technicalFocus,
}: Omit<CoachDayAiAnalysisBlock, 'blockName' | 'rationale' | 'sessionName'> & {
  block: Pick<CoachDayBlockRow, 'status' | 'statusLabel'>
}): string {
  // Parts that don't apply are false and are filtered out before joining. Intent and energy system
  // are always present; the status appears when the block is not completed.
  const parts = [
    `intent ${intent}`,
    `энергетика ${energySystem}`,
    contactIntensity !== 'none' && `контакт ${formatCoachAiContactIntensity(contactIntensity)}`,
    localZones.length > 0 && `локальные зоны: ${localZones.join(', ')}`,
    technicalFocus.length > 0 && `техника: ${technicalFocus.join(', ')}`,
    block.status !== 'completed' && `статус выполнения: ${block.statusLabel}`,
  ]
  return parts.filter(Boolean).join('; ')
}

/**
 * Missing fields become empty strings in the join. The reported details of the exercises are
 * included, so a report can change the analysis of a block, not just its plan.
 */
function getBlockText({ blockType, exercises, name, notes, sessionName, target }: CoachDayBlockRow): string {
  const texts = [
    ...[blockType, name, sessionName, target, notes],
    ...exercises.flatMap(exercise => [
      exercise.name,
      exercise.plannedWork,
      exercise.plannedControl,
      exercise.actualDetails,
    ]),
  ]
  return normalizeCoachAiAnalysisText(texts.join(' '))
}
