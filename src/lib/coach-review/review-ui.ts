/*
 * Turns one stored review into the finished Russian texts of the coach's card.
 * `buildCoachAiReviewUi` is the entry point: it passes the review to one builder for each part of
 * the card and puts the results together. The builders here get the day from `readReviewedDay` and
 * don't touch the raw payload, so an old or damaged payload leads to fallback texts instead of
 * errors. Reported pain has priority over the review's own content, both in the risk of each block
 * and in the advice for tomorrow.
 */
import type { CoachAiReview, CoachDayAiPayload } from '../../types/coach-review'
import { formatLoadValue } from '../training/day/execution-texts'
import { formatCoachAiContactIntensity } from './analysis-texts'
import { getAdviceWithPain } from './reported-pain'
import {
  buildCoachAiReviewConfidence,
  buildCoachAiReviewDecision,
  type CoachAiReviewConfidence,
  type CoachAiReviewDecision,
} from './review-decision'
import { buildCoachAiReviewStaleReason } from './review-staleness'
import { type ReviewedBlock, type ReviewedDay, readReviewedDay } from './reviewed-day'
import { buildCoachAiReviewMissingItems, formatCoachDayAiReviewSourceWithFramework } from './reviews'

/** A review as the coach's card shows it. */
export interface CoachAiReviewUi {
  /**
   * At most `MAX_BLOCKS` rows, and none if the review contains no analysis.
   */
  blockRows: CoachAiReviewBlockRow[]
  confidence: CoachAiReviewConfidence
  decision: CoachAiReviewDecision
  methodItems: CoachAiReviewMethodItem[]
  /**
   * Has at least one entry: if nothing is missing, it is a sentence saying that the data is
   * sufficient.
   */
  missingItems: string[]
  sourceLabel: string
  /** Empty if the review is up to date. */
  staleReason: string
  tomorrowItems: CoachAiReviewTomorrowItem[]
}

export type CoachAiReviewBlockRow = Record<'blockName' | 'fact' | 'local' | 'risk' | 'stimulus', string>
export type CoachAiReviewMethodItem = Record<'detail' | 'label' | 'value', string>
export type CoachAiReviewTomorrowItem = Record<'label' | 'text', string>

/**
 * Limits on how much the card shows. Whatever exceeds them is cut off without a hint, in the
 * stored order: of six blocks, the last two don't appear.
 */
const MAX_BLOCKS = 4
const MAX_ZONES = 4
const MAX_LABELS = 2

/**
 * The caller decides whether the review is stale. `currentPayload` is used only to explain why, so
 * it has no effect while `isStale` is false.
 */
export function buildCoachAiReviewUi(
  review: CoachAiReview,
  currentPayload: CoachDayAiPayload,
  isStale: boolean,
): CoachAiReviewUi {
  // Comes first because the decision depends on the confidence level.
  const confidence = buildCoachAiReviewConfidence(review)
  const { pains, readinessStatus } = readReviewedDay(review)
  return {
    blockRows: buildCoachAiReviewBlockRows(review),
    confidence,
    decision: buildCoachAiReviewDecision(review, confidence.level),
    methodItems: buildCoachAiReviewMethodItems(review),
    missingItems: buildCoachAiReviewMissingItems(review),
    sourceLabel: formatCoachDayAiReviewSourceWithFramework(review),
    staleReason: isStale ? buildCoachAiReviewStaleReason(review, currentPayload) : '',
    // If the athlete has reported pain, replaces the review's own advice by fixed advice. Exercises that the
    // review suggests may load the painful body area.
    tomorrowItems: buildCoachAiReviewTomorrowItems(
      pains.length > 0 ? { ...review, tomorrowActions: getAdviceWithPain(readinessStatus) } : review,
    ),
  }
}

type Reviewed = Pick<CoachAiReview, 'dayPayload'>

/**
 * Returns the same four items in the same order for any review. The fallbacks use `||` and not
 * `??` because joining an empty list gives an empty string, which `??` would let through.
 */
export function buildCoachAiReviewMethodItems(review: Reviewed): CoachAiReviewMethodItem[] {
  const { context } = readReviewedDay(review)
  // An old review has a null context. The defaults then make each list empty, so the items show
  // their fallback texts.
  const { energySystems = [], localLoadZones = [], primaryIntents = [], technicalFocus = [] } = context ?? {}
  const contact = findHardestContact(context)
  const contactLabel = formatCoachAiContactIntensity(contact?.contactIntensity)
  return [
    {
      label: 'Энергетика',
      value:
        energySystems.slice(0, MAX_LABELS).map(formatCoachAiEnergySystemLabel).join(' + ') || 'нет данных',
      detail: primaryIntents.slice(0, MAX_LABELS).map(formatCoachAiIntentLabel).join(' · ') || 'не определён',
    },
    {
      label: 'Локальная нагрузка',
      value: localLoadZones.slice(0, MAX_ZONES).join(' · ') || 'не видно',
      detail: 'Проверить эти зоны перед похожим блоком.',
    },
    {
      label: 'Контакт',
      value: contact ? contactLabel : 'нет/низкий',
      detail: contact ? `${contact.blockName} · ${contactLabel}` : 'нет сигнала тяжёлого контакта',
    },
    {
      label: 'Техника',
      value: technicalFocus.slice(0, MAX_LABELS).join(' · ') || 'не определена',
      detail: 'Главный маркер качества для тренера.',
    },
  ]
}

/**
 * Combines two sources: the analysis supplies the blocks, and the plan supplies the status and
 * load of each. One reported pain replaces the risk text in all rows, even in blocks that don't
 * load the painful area.
 */
export function buildCoachAiReviewBlockRows(review: Reviewed): CoachAiReviewBlockRow[] {
  const { context, pains } = readReviewedDay(review)
  const blocks = context?.blocks ?? []
  return blocks.slice(0, MAX_BLOCKS).map(block => ({
    blockName: block.blockName,
    fact: findCoachAiReviewPlanBlockStatus(review, block.blockName, block.sessionName),
    local: block.localZones.slice(0, MAX_ZONES).join(', ') || 'не выделена',
    risk: pains.length > 0 ? 'сначала боль или ограничение' : buildCoachAiReviewBlockRisk(block),
    stimulus: `${formatCoachAiIntentLabel(block.intent)} · ${formatCoachAiEnergySystemLabel(block.energySystem)}`,
  }))
}

/** Returns the status and the load of a block. The session name distinguishes blocks with the same name. */
export function findCoachAiReviewPlanBlockStatus(
  review: Reviewed,
  blockName: string,
  sessionName = '',
): string {
  const namesakes = readReviewedDay(review).planBlocks.filter(({ name }) => name === blockName)
  // With two blocks "Борьба" in the sessions "Утро" and "Вечер", the session name "Вечер" selects
  // the second. A session name that matches neither selects the first, so the row still shows a
  // status.
  const block = namesakes.find(candidate => candidate.sessionName === sessionName) ?? namesakes[0]
  if (!block) return 'в контексте анализа'
  // Only "completed" and "partial" have labels. Any other status, including an empty one, counts
  // as not done.
  const status = STATUS_LABELS.get(block.status) ?? 'не выполнено'
  return `${status} · ${formatLoadValue(block.actualLoad)} / ${formatLoadValue(block.plannedLoad)}`
}

/**
 * The order of the checks is the priority. A glycolytic block with high contact gets the contact
 * warning, and local zones matter only if neither of the first two checks applies.
 */
export function buildCoachAiReviewBlockRisk(
  block: Pick<ReviewedBlock, 'contactIntensity' | 'energySystem' | 'localZones'>,
): string {
  if (block.contactIntensity === 'high') return 'проверить контактную усталость'
  if (block.energySystem === 'glycolytic') return 'контроль техники под усталостью'
  return block.localZones.length > 0 ? 'проверить локальную свежесть' : 'отдельного риска нет'
}

/**
 * Each line shows the first action that contains one of its words. If there is none, it shows the action with
 * the same index.
 */
const TOMORROW_RULES: readonly [label: string, words: RegExp][] = [
  ['Оставить', /техник|quality|качест|остав|сохран/i],
  ['Проверить', /провер|сон|пульс|готов|свеж|боль|восстанов/i],
  ['Не добавлять', /не\s+доб(?:ав|ир)|объ[её]м|усили/i],
  ['Решение после данных', /данн|после|если|готов/i],
]

export function buildCoachAiReviewTomorrowItems({
  observation,
  tomorrowActions,
}: {
  observation: string
  tomorrowActions: readonly string[]
}): CoachAiReviewTomorrowItem[] {
  // The rules are independent, so one action can fill several lines. For the actions "Проверить
  // сон" and "Сохранить технику", the first line shows the second action and the second line shows
  // the first. The other two lines match nothing and have no action at index 2 or 3, so they show
  // the observation.
  return TOMORROW_RULES.map(([label, words], index) => ({
    label,
    text: tomorrowActions.find(action => words.test(action)) ?? tomorrowActions[index] ?? observation,
  }))
}

/**
 * The label tables are maps because the keys come from stored data: a map has no inherited keys,
 * so a value such as "constructor" reaches the fallback like any unknown value.
 */
const STATUS_LABELS = new Map([
  ['completed', 'выполнено'],
  ['partial', 'частично'],
])

const INTENT_LABELS = new Map([
  ['aerobic_base', 'аэробная база'],
  ['combat_rounds', 'борцовские раунды'],
  ['competition_simulation', 'модель схватки'],
  ['explosive_strength', 'взрывная сила'],
  ['glycolytic_intervals', 'гликолитические интервалы'],
  ['grip_endurance', 'выносливость хвата'],
  ['max_strength', 'максимальная сила'],
  ['mixed_training', 'смешанная работа'],
  ['recovery_regeneration', 'восстановление'],
  ['technical_activation', 'техническая активация'],
  ['technical_clean', 'чистая техника'],
  ['technical_resisted', 'техника под сопротивлением'],
  ['technical_under_fatigue', 'техника под утомлением'],
])

/**
 * The key "aerobic_base" is also in `INTENT_LABELS`, with a different label. The two tables can't
 * be merged.
 */
const ENERGY_LABELS = new Map([
  ['aerobic_base', 'аэробная'],
  ['alactic_power', 'алактатная мощность'],
  ['glycolytic', 'гликолитическая'],
  ['mixed', 'смешанная'],
  ['neuromuscular', 'нейромышечная'],
  ['recovery', 'восстановительная'],
])

/**
 * An unknown value stays readable: "speed_work" becomes "speed work". An empty value stays empty.
 */
export function formatCoachAiIntentLabel(value: string): string {
  return INTENT_LABELS.get(value) ?? value.replaceAll('_', ' ')
}

export function formatCoachAiEnergySystemLabel(value: string): string {
  return ENERGY_LABELS.get(value) ?? value.replaceAll('_', ' ')
}

/**
 * Searches once for each level, from the hardest down, so the order of the blocks matters only
 * within a level. For moderate, high, high it returns the second block. Other intensities are
 * ignored, and without a match the result is undefined.
 */
function findHardestContact(context: ReviewedDay['context']): ReviewedBlock | undefined {
  const find = (intensity: string) => context?.blocks.find(block => block.contactIntensity === intensity)
  return find('high') ?? find('moderate') ?? find('low')
}
