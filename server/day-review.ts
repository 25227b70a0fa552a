/*
 * A day's payload is turned into an observation, risk notes and actions for tomorrow by thresholds
 * and fixed sentences. `reviewDay` reads the payload in two ways: `readReviewedDay` supplies the
 * load, context, missing data and pains, while `Input` gives access to readiness and sleep. These
 * become a few flags that select the sentences, and two helpers phrase the observation. A reported
 * pain replaces the ordinary actions completely, but the other risks are still listed.
 */
import { getAdviceWithPain, REST_ADVICE } from '../src/lib/coach-review/reported-pain'
import { readReviewedDay } from '../src/lib/coach-review/reviewed-day'
import { formatLoadValue } from '../src/lib/training/day/execution-texts'
import type { CoachAiReview } from '../src/types/coach-review'
import { Input } from './input'

type Review = Pick<CoachAiReview, 'observation' | 'riskNotes' | 'tomorrowActions'>

/**
 * The review mentions a difference between planned and actual load only above this share of the planned load.
 */
const NORMAL_LOAD_DEVIATION = 0.1
/**
 * The risk note says "six hours" in words, so it has to change together with this number.
 */
const SHORT_SLEEP_MINUTES = 360

/** Reviews a day by fixed rules. Uses only the data in the request, not the stored records. */
export function reviewDay(dayPayload: Record<string, unknown>): Review {
  const { context, load, missing, pains } = readReviewedDay({ dayPayload })
  const day = new Input(dayPayload)
  const readiness = day.inputOrNull('readiness')
  // A day without readiness counts as green, so missing answers alone don't lead to the cautious
  // advice.
  const status = readiness?.text('status') ?? 'green'
  const isRed = status === 'red'
  const isTired = status !== 'green'
  const sleepMinutes = day
    .inputOrNull('deviceHealth')
    ?.inputOrNull('sleep')
    ?.numberOrNull('durationMinutes', 0, 1440)
  // The loose comparison covers both `undefined`, if a parent object is missing, and `null`.
  // Exactly 360 minutes isn't short, 359 is.
  const isShortOfSleep = sleepMinutes != null && sleepMinutes < SHORT_SLEEP_MINUTES
  const planned = load.planned ?? 0
  // Without a planned load the share is 0, which avoids a division by zero. With 200 planned and a
  // delta of -30 it is -0.15, below -0.1, so the note about unfinished load appears.
  const excess = planned > 0 ? (load.delta ?? 0) / planned : 0
  const hardBlocks = context?.blocks.filter(block => block.contactIntensity === 'high') ?? []
  const zones = context?.localLoadZones.slice(0, 2).join(' и ')

  // Conditions that don't apply leave `false` or `undefined` in the list, which the filter for
  // strings removes below. Pains come first, and only the first block with hard contact is named.
  const risks = [
    ...pains.map(pain => `Боль или ограничение: ${pain}.`),
    isRed && 'Готовность в красной зоне.',
    status === 'yellow' && 'Готовность ниже обычной.',
    isShortOfSleep && 'Сон короче шести часов.',
    excess > NORMAL_LOAD_DEVIATION && 'Нагрузка заметно выше плана.',
    excess < -NORMAL_LOAD_DEVIATION && 'Часть плановой нагрузки не набрана.',
    hardBlocks[0] && `Тяжёлый контакт: ${hardBlocks[0].blockName}.`,
  ]
  const technicalFocus = context?.technicalFocus[0]
  const planAdvice = technicalFocus
    ? `Оставить в плане: ${technicalFocus}.`
    : 'Оставить следующий день по плану.'
  const warmUpAdvice =
    zones && hardBlocks.length > 0
      ? `Проверить свежесть перед похожим блоком: ${zones}.`
      : 'Начать с обычной разминки.'
  const loadAdvice =
    missing.length > 0
      ? `Вернуться к нагрузке, когда появятся данные: ${missing.slice(0, 2).join(', ')}.`
      : 'После следующей тренировки сравнить нагрузку с планом.'
  // Red implies tired. A red day therefore gets rest, the check of sleep and pulse, no added
  // volume, and load only after a meeting. A yellow day keeps the plan advice and the load advice,
  // but gets the two cautious lines in between.
  const actions = [
    isRed ? REST_ADVICE : planAdvice,
    isTired || isShortOfSleep ? 'Проверить сон, пульс покоя и самочувствие до разминки.' : warmUpAdvice,
    isTired || excess > NORMAL_LOAD_DEVIATION ? 'Не добавлять объём.' : 'Не добавлять работу сверх плана.',
    isRed ? 'Назначить нагрузку после встречи со спортсменом.' : loadAdvice,
  ]
  return {
    observation: [describeWork(day), describeReadiness(readiness)].filter(Boolean).join(' '),
    riskNotes: risks.filter(text => typeof text === 'string'),
    tomorrowActions: pains.length > 0 ? getAdviceWithPain(status) : actions,
  }
}

function describeWork(day: Input): string {
  const execution = day.inputOrNull('execution')
  const load = day.inputOrNull('load')
  const exercises = execution?.inputOrNull('exercises')
  const blocks = execution?.inputOrNull('blocks')
  // A total of 0 is falsy like a missing one, so the count falls back to blocks if there are no
  // exercises.
  const counts = exercises?.numberOrNull('total', 0, 10_000) ? exercises : blocks
  if (!counts || !load || execution?.text('status') === 'no-plan') return 'Плана на этот день нет.'
  const actual = formatLoadValue(load.number('actual', 0, 1e6))
  const planned = formatLoadValue(load.number('planned', 0, 1e6))
  const done = `${counts.number('completed', 0, 10_000)} из ${counts.number('total', 0, 10_000)}`
  // Compares object identity to find out which of the two counts was chosen above.
  const unit = counts === exercises ? 'упражнений' : 'блоков'
  return `Выполнено ${done} ${unit}, нагрузка ${actual} при плане ${planned}.`
}

function describeReadiness(readiness: Input | null): string {
  if (!readiness) return ''
  // The flags explain a lowered readiness, so they are read only if the status isn't green.
  const reasons =
    readiness.text('status') === 'green' ? '' : ` (${readiness.optionalText('flags').toLowerCase()})`
  return `Готовность ${readiness.number('score', 0, 100)}${reasons}.`
}
