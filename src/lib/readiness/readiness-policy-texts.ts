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

/** Whether the athlete is told to do less than planned; an unknown status takes nothing off. */
export function takesLoadOff(readinessStatus: string): boolean {
  return RESTRICTING_ACTIONS.has(readinessStatus)
}

/** Words a saved entry by its stored status and reasons; nothing is computed again. */
export function getReadinessRecommendation(
  entry: { status: string; explanation: readonly { code: string }[] },
  language: CopyLanguage,
): string {
  const action = readinessPolicyCopy[language].actions[RESTRICTING_ACTIONS.get(entry.status) ?? 'planned']
  const labels = entry.explanation
    .filter(reason => speaksOfTheDay(reason.code))
    .map(reason => getReadinessReasonLabel(reason, language))
  const leading = [...new Set(labels)].slice(0, 2)
  return leading.length > 0 ? `${action} ${leading.join('; ')}.` : action
}

/** Takes the reason of an explanation or a flag; an unrecognised code gets the general text. */
export function getReadinessReasonLabel(reason: { code?: string }, language: CopyLanguage): string {
  const code = READINESS_FLAG_REASONS.get(reason.code ?? '') ?? reason.code
  const { reasons } = readinessPolicyCopy[language]
  return isReasonCode(code) ? reasons[code] : reasons.unknown
}

/** Competition reasons come from an older calculation. */
function speaksOfTheDay(code: string): boolean {
  return isReasonCode(code) && code !== 'unknown' && !code.startsWith('competition_')
}

function isReasonCode(code: string | undefined): code is ReadinessReasonCode {
  return code !== undefined && Object.hasOwn(readinessPolicyCopy.ru.reasons, code)
}
