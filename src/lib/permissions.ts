import type { UserRole } from '../types/session'
import type { SyncActionKind } from '../types/sync'
import {
  ADMIN_EXECUTION_READ_ONLY_MESSAGE,
  ATHLETE_COACH_RESPONSE_ACKNOWLEDGEMENT_REQUIRED_MESSAGE,
  ATHLETE_EXECUTION_REQUIRED_MESSAGE,
  ATHLETE_READINESS_REQUIRED_MESSAGE,
  COACH_COMPETITION_REQUIRED_MESSAGE,
  COACH_DIARY_REQUIRED_MESSAGE,
  COACH_EXECUTION_READ_ONLY_MESSAGE,
  translateApiErrorMessage,
} from './server-messages'

interface SubmitRule {
  roles: readonly UserRole[]
  refusal: string
  refusalByRole?: ReadonlyMap<string | null | undefined, string>
}

const ATHLETE: readonly UserRole[] = ['athlete']
const COACHES: readonly UserRole[] = ['coach', 'admin']
const READINESS_RULE: SubmitRule = { roles: ATHLETE, refusal: ATHLETE_READINESS_REQUIRED_MESSAGE }

const SUBMIT_RULES: Record<SyncActionKind, SubmitRule> = {
  readiness: READINESS_RULE,
  'device-health': READINESS_RULE,
  'device-workouts': READINESS_RULE,
  execution: {
    roles: ATHLETE,
    refusal: ATHLETE_EXECUTION_REQUIRED_MESSAGE,
    refusalByRole: new Map([
      ['coach', COACH_EXECUTION_READ_ONLY_MESSAGE],
      ['admin', ADMIN_EXECUTION_READ_ONLY_MESSAGE],
    ]),
  },
  'coach-response-acknowledgement': {
    roles: ATHLETE,
    refusal: ATHLETE_COACH_RESPONSE_ACKNOWLEDGEMENT_REQUIRED_MESSAGE,
  },
  'competition-result': { roles: COACHES, refusal: COACH_COMPETITION_REQUIRED_MESSAGE },
  'coach-diary': { roles: COACHES, refusal: COACH_DIARY_REQUIRED_MESSAGE },
}

/**
 * True if a user with this role may send this kind of write. False for unknown roles and kinds, which a
 * stored write can contain.
 */
export function canSubmitSyncAction(role: string | null | undefined, kind: string): boolean {
  return findSubmitRule(kind)?.roles.some(allowed => allowed === role) ?? false
}

/** Returns the message for a user whose role may not send this kind of write. */
export function getSyncActionRestrictionMessage(role: string | null | undefined, kind: string): string {
  const rule = findSubmitRule(kind)
  return rule?.refusalByRole?.get(role) ?? rule?.refusal ?? COACH_COMPETITION_REQUIRED_MESSAGE
}

/** True if the server refused a write because of the user's role, so that trying again is useless. */
export function isPermanentPermissionError(kind: string, message: string): boolean {
  const rule = findSubmitRule(kind)
  if (!rule) return false
  const refusals = [rule.refusal, ...(rule.refusalByRole?.values() ?? [])]
  return refusals.includes(translateApiErrorMessage(message))
}

function findSubmitRule(kind: string): SubmitRule | undefined {
  return Object.hasOwn(SUBMIT_RULES, kind) ? SUBMIT_RULES[kind as SyncActionKind] : undefined
}
