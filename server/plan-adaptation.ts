import type { ReadinessEntry } from '../src/types/readiness'
import type {
  AdaptedBlock,
  AdaptedPlan,
  AdaptedSession,
  AdaptedVolumeChange,
  AssignedBlock,
  AssignedPlan,
  PrescriptionTargets,
} from '../src/types/training'

/**
 * By how many percent the volume of a block is reduced, by block type. Other types, such as technique, keep
 * their volume.
 */
const REDUCTION_PERCENT: Record<string, number> = {
  strength: 25,
  CNS_high: 30,
  metabolic: 35,
  conditioning: 25,
  speed: 20,
}

/**
 * Returns a plan with less volume if the athlete's readiness is yellow. If it is red, all blocks are on hold
 * until the coach decides. Returns null if the readiness is green.
 */
export function adaptPlan(plan: AssignedPlan, entry: ReadinessEntry): AdaptedPlan | null {
  if (entry.status === 'green') return null
  const sessions = plan.day.sessions.map(
    (session): AdaptedSession => ({ ...session, blocks: session.blocks.map(adaptBlock) }),
  )
  const blocks = sessions.flatMap(session => session.blocks)
  const isHold = entry.status === 'red'
  return {
    assignedPlanId: plan.id,
    athleteId: plan.athleteId,
    dayDate: plan.day.dayDate,
    readinessStatus: entry.status,
    readinessScore: entry.score,
    explanation: [
      isHold
        ? 'Показатели утра требуют решения тренера: нагрузка отложена.'
        : 'Объём тяжёлых блоков снижен по утренней готовности, техника сохранена.',
    ],
    sessions,
    removedBlocks: isHold ? blocks.map(({ name }) => name) : [],
    reducedBlocks: isHold ? [] : blocks.filter(({ action }) => action === 'reduced').map(({ name }) => name),
    replacedBlocks: [],
  }
}

function adaptBlock(block: AssignedBlock): AdaptedBlock {
  const percent = REDUCTION_PERCENT[block.blockType ?? '']
  if (percent === undefined) return { ...block, action: 'kept', appliedReductionPercent: null }

  const volumeChanges: AdaptedVolumeChange[] = []
  const reduce = <Target extends PrescriptionTargets & { id: string; name: string; notes?: string }>(
    target: Target,
    targetType: AdaptedVolumeChange['targetType'],
  ): Target => {
    const [unit, field] = getVolumeField(target)
    const before = target[field]
    if (before === null) return target
    const after = Math.max(1, Math.round(before * (1 - percent / 100)))
    if (after === before) return target
    volumeChanges.push({ targetType, targetId: target.id, targetName: target.name, unit, before, after })
    return field === 'targetSets' ? withSetCount(target, before, after) : { ...target, [field]: after }
  }

  const exercises = block.exercises?.map(exercise => reduce(exercise, 'exercise')) ?? []
  const reduced = exercises.length > 0 ? block : reduce(block, 'block')
  return { ...reduced, exercises, action: 'reduced', appliedReductionPercent: percent, volumeChanges }
}

/**
 * Changes the number of sets. The total minutes and a note such as "6×2 мин" (6 × 2 min) depend on this
 * number, so they change too.
 */
function withSetCount<Target extends PrescriptionTargets & { notes?: string }>(
  target: Target,
  before: number,
  after: number,
): Target {
  const { targetDurationMinutes: minutes, notes } = target
  return {
    ...target,
    targetSets: after,
    targetDurationMinutes: minutes && Number(((minutes / before) * after).toFixed(1)),
    ...(notes?.startsWith(`${before}×`) && { notes: notes.replace(`${before}`, `${after}`) }),
  }
}

function getVolumeField(
  target: PrescriptionTargets,
): [unit: string, field: 'targetSets' | 'targetDurationMinutes'] {
  return target.targetSets !== null && target.targetSets > 1
    ? ['sets', 'targetSets']
    : ['minutes', 'targetDurationMinutes']
}
