import type { ReadinessEntry } from '../../../types/readiness'
import type { HasSnapshot } from '../../../types/snapshot'
import type {
  AdaptedBlock,
  AdaptedPlan,
  AdaptedSession,
  AdaptedVolumeChange,
  AssignedBlock,
  AssignedPlan,
  AssignedSession,
} from '../../../types/training'
import { readinessLocale } from '../../copy-language'
import { todayValue } from '../../dates'
import { getReadinessEntryForDate } from '../../readiness/readiness-day'
import { getReadinessRecommendation } from '../../readiness/readiness-policy-texts'
import { isCurrentReadiness } from '../../readiness/readiness-state'

/**
 * Returns the adaptation: today's plan, reduced by the server because of the athlete's readiness. Returns
 * null if the readiness entry was changed since. The adaptation of a "red" day contains no blocks.
 */
export function getCurrentMobileAdaptation(state: HasSnapshot): AdaptedPlan | null {
  const { adaptedPlan } = state.data
  const today = todayValue()
  const entry = adaptedPlan && getReadinessEntryForDate(state, adaptedPlan.athleteId, today)
  return currentReadinessAdaptation(adaptedPlan, entry, today)
}

export function currentReadinessAdaptation(
  adapted: AdaptedPlan | null,
  entry: ReadinessEntry | null,
  today: string,
  locale = readinessLocale(),
): AdaptedPlan | null {
  if (!adapted || !entry || !isAdaptedTo(adapted, entry, today)) return null
  if (entry.status !== 'red') return adapted
  return { ...clearBlocks(adapted), explanation: [getReadinessRecommendation(entry, locale)] }
}

export function getMatchingAdaptedPlan(
  adaptedPlan: AdaptedPlan | null,
  athleteId: string | null | undefined,
  dayDate: string,
): AdaptedPlan | null {
  return athleteId && adaptedPlan?.athleteId === athleteId && adaptedPlan.dayDate === dayDate
    ? adaptedPlan
    : null
}

/**
 * Returns the plan with its sessions replaced by those of the adaptation. On a "red" day, returns the plan
 * unchanged, so that an athlete who trained anyway can report it.
 */
export function applyMatchingAdaptedPlan(plan: AssignedPlan, adapted: AdaptedPlan | null): AssignedPlan {
  if (!adapted || adapted.assignedPlanId !== plan.id || adapted.readinessStatus === 'red') return plan
  if (!getMatchingAdaptedPlan(adapted, plan.athleteId, plan.day.dayDate)) return plan
  const assigned = new Map(plan.day.sessions.map(session => [session.id, session]))
  const sessions = adapted.sessions.flatMap(session => {
    const original = assigned.get(session.id)
    return original && original.status !== 'cancelled' ? withStatusOf(original, session) : []
  })
  return { ...plan, day: { ...plan.day, sessions } }
}

export function getAdaptationVolumeChanges(
  block: AssignedBlock & Partial<Pick<AdaptedBlock, 'volumeChanges'>>,
): AdaptedVolumeChange[] {
  return Array.isArray(block.volumeChanges) ? block.volumeChanges : []
}

/** Returns for example "4 → 3 подх." */
export function formatAdaptationVolumeChange({ before, after, unit }: AdaptedVolumeChange): string {
  return `${before} → ${after} ${VOLUME_UNITS.get(unit) ?? 'мин.'}`
}

const VOLUME_UNITS = new Map([
  ['sets', 'подх.'],
  ['reps', 'повт.'],
])

function isAdaptedTo(adapted: AdaptedPlan, entry: ReadinessEntry, today: string): boolean {
  return (
    adapted.dayDate === today &&
    isCurrentReadiness(entry, today) &&
    adapted.athleteId === entry.athleteId &&
    adapted.readinessScore === entry.score &&
    adapted.readinessStatus === entry.status
  )
}

/**
 * Returns the adapted session with its current status. It may have been cancelled or restored since it was
 * adapted.
 */
function withStatusOf(assigned: AssignedSession, adapted: AdaptedSession): AssignedSession {
  const status = STATUS_FIELDS.map(field => [field, assigned[field]])
  return { ...adapted, ...Object.fromEntries(status) }
}

const STATUS_FIELDS = [
  'status',
  'statusRevision',
  'statusChangedAt',
  'statusChangedBy',
  'cancellationReason',
] as const

/**
 * Removes all blocks and lists their names as removed. The server may have left blocks in the adaptation of a
 * "red" day.
 */
function clearBlocks(adapted: AdaptedPlan): AdaptedPlan {
  const { removedBlocks, reducedBlocks, replacedBlocks } = adapted
  const blockNames = adapted.sessions.flatMap(session => session.blocks.map(block => block.name))
  const removed = [...(removedBlocks ?? []), ...blockNames]
  const changed = [...(reducedBlocks ?? []), ...(replacedBlocks ?? [])].filter(
    name => !removed.includes(name),
  )
  return {
    ...adapted,
    sessions: adapted.sessions.map(session => ({ ...session, blocks: [] })),
    removedBlocks: [...removed, ...changed],
    reducedBlocks: [],
    replacedBlocks: [],
  }
}
