/*
 * Builds the collapsible card that tells an athlete or a coach how readiness has changed the plan.
 * The blocks of all sessions are flattened once, and this list feeds both the percentages in the
 * summary and the changes in the body. With a red status, the body shows a notice in the language
 * that `readinessLocale` gives instead of the changes. The code only reads its arguments, so the
 * caller decides where the card goes.
 */
import { type CopyLanguage, readinessLocale } from '../../../lib/copy-language'
import { html, type Markup } from '../../../lib/markup'
import { formatReadinessStatus } from '../../../lib/readiness/readiness-day'
import { restrictsTraining } from '../../../lib/readiness/readiness-policy-texts'
import {
  formatAdaptationVolumeChange,
  getAdaptationVolumeChanges,
} from '../../../lib/training/plans/plan-adaptation'
import type { AdaptedBlock, AdaptedPlan } from '../../../types/training'
import { renderTrainingTextWithAbbreviationHints } from '../abbreviation-hints'

const TITLES = {
  athlete: 'Корректировка объёма на сегодня',
  coach: 'Адаптация спортсмена',
}

/**
 * The text that is shown if the athlete should not train today. The tasks stay visible, so that an athlete
 * who trained anyway can report them.
 */
const KEPT_FOR_REPORT: Record<CopyLanguage, string> = {
  ru: 'Задания ниже сохранены для записи фактически выполненной работы. Это не рекомендация выполнять их.',
  bg: 'Задачите по-долу са запазени за отчитане на действително извършената работа. Това не е препоръка да ги изпълнявате.',
  en: 'The tasks below are retained to record work actually completed. This is not a recommendation to do them.',
}

/**
 * Renders what the adaptation has changed in today's plan because of the athlete's readiness: a summary, and
 * the details after a tap. While newer readiness answers are in the queue, returns null unless the adaptation
 * reduces or restricts the training.
 */
export function renderMobileAdaptationCard(
  adaptedPlan: AdaptedPlan | null,
  role: 'athlete' | 'coach',
  areNewerAnswersPending = false,
): Markup | null {
  if (!adaptedPlan) return null
  const { readinessScore, readinessStatus, sessions } = adaptedPlan
  const blocks = sessions.flatMap(session => session.blocks)
  const reductions = getReductions(blocks)
  if (areNewerAnswersPending && reductions.length === 0 && !restrictsTraining(readinessStatus)) return null
  // Is false without reductions, so the summary also leaves out the separator before it. For [20,
  // 30] the text ends in "-20%, -30%": the percentages are positive, and the minus sign is added
  // here.
  const reduction =
    reductions.length > 0 && `Снижение объёма: ${reductions.map(percent => `-${percent}%`).join(', ')}`
  return html`<details class="card adaptation-card readiness-${readinessStatus}" data-mobile-adapted-plan data-keep="adapted plan ${adaptedPlan.assignedPlanId}">
    <summary>
      <span>${TITLES[role]}
        <small><strong>${readinessScore}</strong> · ${formatReadinessStatus(readinessStatus)}${reduction && ` · ${reduction}`}</small>
        ${readinessStatus === 'red' && html`<small>${adaptedPlan.explanation.join(' ')}</small>`}</span>
    </summary>
    <div class="stack">
      ${readinessStatus === 'red' ? html`<p>${KEPT_FOR_REPORT[readinessLocale()]}</p>` : renderChanges(blocks)}
      <p class="muted">Исходное назначение тренера сохранено. Это отдельная версия на текущую готовность.</p>
    </div>
  </details>`
}

/**
 * Returns the different percentages in the order in which they first occur: blocks with 20, no
 * value, 30 and 20 give [20, 30]. A missing percentage counts as 0 and is dropped, so an empty
 * list means that no block has a reduction.
 */
function getReductions(blocks: readonly AdaptedBlock[]): number[] {
  const percents = blocks.map(block => block.appliedReductionPercent ?? 0)
  return [...new Set(percents.filter(percent => percent > 0))]
}

function renderChanges(blocks: readonly AdaptedBlock[]): Markup {
  const changes = blocks.flatMap(getAdaptationVolumeChanges)
  if (changes.length > 0) {
    return html`<dl class="rows">${changes.map(
      change => html`<div class="row">
        <dt>${renderTrainingTextWithAbbreviationHints(change.targetName)}</dt>
        <dd>${formatAdaptationVolumeChange(change)}</dd>
      </div>`,
    )}</dl>`
  }
  // An adaptation can change a block without changing a number. Counting the blocks that are not
  // 'kept' separates this case from a plan that needed no correction.
  const changedCount = blocks.filter(block => block.action !== 'kept').length
  return changedCount > 0
    ? html`<p>${changedCount} блоков скорректировано без изменения числового объёма.</p>`
    : html`<p>Числовая корректировка объёма не потребовалась.</p>`
}
