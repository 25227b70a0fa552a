import type { CopyLanguage } from '../copy-language'
import {
  READINESS_FLAG_REASONS,
  type ReadinessReasonCode,
  readinessPolicyCopy,
} from './readiness-policy.copy'

const RESTRICTING_ACTIONS = new Map<string, 'reduce' | 'hold'>([
  ['yellow', 'reduce'],
  ['red', 'hold'],
])

/** True if this status tells the athlete to train less than planned. False for an unknown status. */
export function restrictsTraining(readinessStatus: string): boolean {
  return RESTRICTING_ACTIONS.has(readinessStatus)
}

interface RatedEntry {
  status: string
  explanation: readonly { code: string }[]
}

/**
 * Returns the recommendation with up to two reasons. Uses the stored status and reasons and calculates
 * nothing again.
 */
export function getReadinessRecommendation(entry: RatedEntry, language: CopyLanguage): string {
  const { note, text } = getReadinessRecommendationParts(entry, language)
  return note ? `${text} ${note}` : text
}

/** Like `getReadinessRecommendation`, but returns the reasons separately, as `note`. It can be empty. */
export function getReadinessRecommendationParts(
  entry: RatedEntry,
  language: CopyLanguage,
): { text: string; note: string } {
  const text = readinessPolicyCopy[language].actions[RESTRICTING_ACTIONS.get(entry.status) ?? 'planned']
  const labels = entry.explanation
    .filter(reason => isShownReason(reason.code))
    .map(reason => getReadinessReasonLabel(reason, language))
  const mainReasons = [...new Set(labels)].slice(0, 2)
  return { text, note: mainReasons.length > 0 ? `${mainReasons.join('; ')}.` : '' }
}

/** Returns the text for the code of a reason or flag, or a general text for an unknown code. */
export function getReadinessReasonLabel(reason: { code?: string }, language: CopyLanguage): string {
  const code = READINESS_FLAG_REASONS.get(reason.code ?? '') ?? reason.code
  const { reasons } = readinessPolicyCopy[language]
  return isReasonCode(code) ? reasons[code] : reasons.unknown
}

/**
 * False for unknown codes, and for reasons about competitions, which only an older calculation has stored.
 */
function isShownReason(code: string): boolean {
  return isReasonCode(code) && code !== 'unknown' && !code.startsWith('competition_')
}

function isReasonCode(code: string | undefined): code is ReadinessReasonCode {
  return code !== undefined && Object.hasOwn(readinessPolicyCopy.ru.reasons, code)
}
