/*
 * Condenses one training day into labels, signals, questions and rules, mostly Russian texts. The
 * blocks are analyzed first, and their zones, intents and contact are merged into lists for the
 * day. Phase, recovery and weight-cut signals come straight from the plans, the readiness entry,
 * the device data and the load summary. The questions and rules are chosen last, because their
 * conditions read those findings. The functions keep no state between calls, and lists of texts
 * pass through uniqueCoachAiStrings, so blank and repeated entries disappear.
 */
import type { CoachDayAiAnalysisBlock, CoachDayAiAnalysisContext } from '../../types/coach-review'
import type { AssignedPlan } from '../../types/training'
import type { CoachDayData } from '../../types/training-day'
import { formatDeviceWorkoutDuration } from '../device-health/device-health-values'
import { formatReadinessFlags } from '../readiness/readiness-day'
import { formatSignedLoadDelta } from '../training/day/execution-texts'
import { roundLoad } from '../training/day/training-load'
import { isMobileLoadBearingPlanBlock } from '../training/plans/plan-rows'
import {
  formatCoachAiContactIntensity,
  hasCoachAiExplicitWeightCutSignal,
  normalizeCoachAiAnalysisText,
  uniqueCoachAiStrings,
} from './analysis-texts'
import { buildCoachDayAiAnalysisBlock } from './block-analysis'
import { buildPainRules } from './reported-pain'

const FRAMEWORK_VERSION = 'KALDRIN wrestling analysis v1'
const MAX_TEXTS = 8
/**
 * Limits the zones named in the key question, not the list in the context. With шея, плечевой
 * пояс, корпус, ноги and таз, the question leaves out таз.
 */
const MAX_ZONES = 4

/**
 * Leaves out `keyQuestions` and `rules`, so the functions that build these two lists cannot depend
 * on them while they are still empty.
 */
type Findings = Pick<
  CoachDayAiAnalysisContext,
  'blocks' | 'energySystems' | 'localLoadZones' | 'phase' | 'recoverySignals' | 'weightCutSignals'
>

/**
 * Analyzes a day for its review, as a wrestling coach would: which abilities were trained, in which phase of
 * the season, and which questions and rules the review has to consider.
 */
export function buildCoachDayAiAnalysisContext(dayData: CoachDayData): CoachDayAiAnalysisContext {
  // Blocks that fail this filter add no zones, intents or contact. The weight-cut signals still
  // read their texts, because that function gets the unfiltered day.
  const blocks = dayData.blocks.filter(isMobileLoadBearingPlanBlock).map(buildCoachDayAiAnalysisBlock)
  const contacts = blocks.filter(({ contactIntensity }) => contactIntensity !== 'none')
  const context: CoachDayAiAnalysisContext = {
    blocks,
    contactFocus: uniqueCoachAiStrings(
      contacts.map(
        ({ blockName, contactIntensity }) =>
          `${blockName}: ${formatCoachAiContactIntensity(contactIntensity)}`,
      ),
    ),
    energySystems: [...new Set(blocks.map(block => block.energySystem))],
    frameworkVersion: FRAMEWORK_VERSION,
    keyQuestions: [],
    localLoadZones: uniqueCoachAiStrings(blocks.flatMap(block => block.localZones)),
    phase: buildCoachDayAiPhaseLabel(dayData),
    primaryIntents: [...new Set(blocks.map(block => block.intent))],
    recoverySignals: buildCoachDayAiRecoverySignals(dayData),
    rules: [],
    technicalFocus: uniqueCoachAiStrings(blocks.flatMap(block => block.technicalFocus)),
    weightCutSignals: buildCoachDayAiWeightCutSignals(dayData),
  }
  // Needs the finished findings above, so the literal starts with empty lists that are replaced
  // here.
  context.keyQuestions = buildCoachDayAiKeyQuestions(context)
  // The pain rules are appended after buildCoachDayAiRules has applied its limit, so MAX_TEXTS
  // cannot cut them off.
  context.rules = [...buildCoachDayAiRules(context), ...buildPainRules(dayData)]
  return context
}

/**
 * Joins what the plans say about the season, without repeats. A plan with the phase "competition",
 * a taper state and 5 days left gives "competition · taper · 5 дней до старта". The typeof check
 * keeps day 0, which a truthiness check would drop. Without any such data the label is "не
 * указана".
 */
export function buildCoachDayAiPhaseLabel({ plans }: Pick<CoachDayData, 'plans'>): string {
  const candidates = plans.flatMap(({ competitionContextSnapshot: context, plannedPhase }) => [
    `${context?.phase ?? ''}`,
    `${plannedPhase ?? ''}`,
    context?.taperState ? 'taper' : '',
    context?.weightCutState ? 'weight_cut' : '',
    typeof context?.daysToCompetition === 'number' ? `${context.daysToCompetition} дней до старта` : '',
  ])
  return uniqueCoachAiStrings(candidates).join(' · ') || 'не указана'
}

/**
 * Missing measurements add no signal, so an empty list means that nothing was found to report. An
 * empty flags text is dropped by uniqueCoachAiStrings at the end. At most five signals arise here,
 * which is below MAX_TEXTS.
 */
export function buildCoachDayAiRecoverySignals({
  deviceHealthSummary,
  readinessEntry,
  summary,
}: Pick<CoachDayData, 'deviceHealthSummary' | 'readinessEntry' | 'summary'>): string[] {
  const signals: string[] = []
  if (readinessEntry) {
    signals.push(`готовность ${readinessEntry.status} · ${readinessEntry.score}`)
    signals.push(formatReadinessFlags(readinessEntry, 'ru'))
  }
  const sleepMinutes = deviceHealthSummary?.sleep?.durationMinutes
  if (typeof sleepMinutes === 'number') signals.push(`сон ${formatDeviceWorkoutDuration(sleepMinutes)}`)
  const restingBpm = deviceHealthSummary?.heartRate?.restingBpm
  if (typeof restingBpm === 'number') signals.push(`пульс покоя ${restingBpm}`)
  // Actual minus planned: 50 done of 60 planned gives -10, so a negative value means less load
  // than planned. A difference that rounds to 0 is not mentioned.
  const delta = roundLoad(summary.actualLoad - summary.plannedLoad)
  if (delta !== 0) signals.push(`нагрузка ${formatSignedLoadDelta(delta)}`)
  return uniqueCoachAiStrings(signals).slice(0, MAX_TEXTS)
}

/**
 * Collects two independent hints: words in the texts, and the mark on a plan. The mark also adds
 * "weight_cut" to the text, which the word pattern matches, so a marked plan yields both signals,
 * while a mention in a block's notes yields just the first.
 */
export function buildCoachDayAiWeightCutSignals({
  athlete,
  blocks,
  plans,
}: Pick<CoachDayData, 'athlete' | 'blocks' | 'plans'>): string[] {
  const text = [
    athlete?.weightClass,
    ...plans.flatMap(plan => [plan.templateName, plan.day.notes, isWeightCutPlan(plan) ? 'weight_cut' : '']),
    ...blocks.flatMap(({ name, notes, target }) => [name, notes, target]),
  ].join(' ')
  const signals: string[] = []
  if (hasCoachAiExplicitWeightCutSignal(normalizeCoachAiAnalysisText(text))) {
    signals.push('есть контекст веса/сгонки: нагрузку оценивать вместе со сном, пульсом и свежестью')
  }
  if (plans.some(isWeightCutPlan)) signals.push('соревновательный план отмечен как weight-cut sensitive')
  return signals
}

/**
 * Pairs each question with its condition. The first two apply to every day. There are eight
 * entries, exactly MAX_TEXTS, so with one more the last applicable question could be cut off.
 */
export function buildCoachDayAiKeyQuestions(findings: Findings): string[] {
  const { energySystems, localLoadZones, phase, recoverySignals, weightCutSignals } = findings
  const zones = localLoadZones.slice(0, MAX_ZONES).join(', ')
  return collectTexts(
    ['Совпал ли фактический стимул с intent плана?', true],
    ['Не потерялось ли качество техники под утомлением?', true],
    [`Какие локальные зоны требуют восстановления: ${zones}?`, zones !== ''],
    ['Не слишком ли высокая контактная плотность для текущей готовности?', hasHighContact(findings)],
    [
      'Оправдана ли гликолитическая работа в этой фазе и при текущем восстановлении?',
      energySystems.includes('glycolytic'),
    ],
    ['Сохраняет ли день свежесть, резкость и качество перед стартом?', isBeforeStart(phase)],
    ['Не конфликтуют ли весогонка, сон и контактная/гликолитическая нагрузка?', weightCutSignals.length > 0],
    ['Достаточно ли данных готовности, сна и пульса для уверенного решения?', recoverySignals.length === 0],
  )
}

export function buildCoachDayAiRules(findings: Findings): string[] {
  const { energySystems, localLoadZones, phase, weightCutSignals } = findings
  return collectTexts(
    [
      'Не оценивать день только по общей load-цифре: отдельно учитывать intent, контакт, локальные зоны и восстановление.',
      true,
    ],
    [
      'После нагрузки на хват/верх не ставить тяжёлый клинч, партер или борьбу за захват подряд без проверки локальной усталости.',
      localLoadZones.some(zone => /плеч|шея/.test(zone.toLowerCase())),
    ],
    [
      'После высокой контактной нагрузки следующий день не усиливать автоматически; сначала проверить сон, пульс покоя, боль и качество техники.',
      hasHighContact(findings),
    ],
    [
      'Гликолитические и финишные отрезки резать первыми при жёлтой/красной готовности, плохом сне или росте пульса покоя.',
      energySystems.includes('glycolytic'),
    ],
    [
      'В подводке не добирать объём: сохранять короткую резкость, технику и восстановление.',
      isBeforeStart(phase),
    ],
    [
      'При весогонке снижать контактную и гликолитическую плотность, если падает сон, растёт пульс покоя или ухудшается самочувствие.',
      weightCutSignals.length > 0,
    ],
  )
}

/**
 * Keeps the applicable texts in the order of the arguments. The order sets the priority, because
 * the limit cuts from the end.
 */
function collectTexts(...texts: [text: string, applies: boolean][]): string[] {
  const applicable = texts.filter(([, applies]) => applies).map(([text]) => text)
  return uniqueCoachAiStrings(applicable).slice(0, MAX_TEXTS)
}

function hasHighContact({ blocks }: { blocks: readonly CoachDayAiAnalysisBlock[] }): boolean {
  return blocks.some(block => block.contactIntensity === 'high')
}

/**
 * Searches the label from buildCoachDayAiPhaseLabel, so a change to the wording there can change
 * the result here. The fallback "не указана" matches none of the stems. The pattern is
 * case-sensitive.
 */
function isBeforeStart(phase: string): boolean {
  return /taper|подвод|competition|соревн|старт/.test(phase)
}

function isWeightCutPlan({ competitionContextSnapshot }: AssignedPlan): boolean {
  return Boolean(competitionContextSnapshot?.weightCutState)
}
