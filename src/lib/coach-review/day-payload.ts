/*
 * Turns the records of one training day into a plain object of numbers, status codes and Russian
 * texts for a review. `buildCoachDayAiPayload` starts the work: it copies the totals from the day
 * summary and leaves the device data, plan blocks and load explanation to the functions below it.
 * The load texts and the device part can also be built on their own, from smaller inputs. The load
 * difference comes from one shared function, so the number in the payload and the sentence about
 * it agree. Nothing is stored here between calls.
 */
import type {
  CoachDayAiDeviceHealth,
  CoachDayAiLinkedWorkout,
  CoachDayAiPayload,
  CoachDayAiPlanBlock,
} from '../../types/coach-review'
import type { DeviceWorkoutLink } from '../../types/device-health'
import type { CoachDayBlockRow, CoachDayData, CoachDaySummary } from '../../types/training-day'
import { hasDeviceWorkoutGraph } from '../device-health/charts/workout-graph-presence'
import { getDeviceHealthStatus } from '../device-health/day/device-health-status'
import {
  getCoachDeviceWorkoutLinkGroups,
  getDeviceWorkoutLinkGroupForBlocks,
} from '../device-health/workouts/device-workout-links'
import { formatReadinessFlags, formatReadinessStatus } from '../readiness/readiness-day'
import { formatLoadValue } from '../training/day/execution-texts'
import { roundLoad } from '../training/day/training-load'
import { compactDeviceWorkoutLinkForRuntime } from '../training/training-records'
import { buildCoachDayAiAnalysisContext } from './analysis-context'
import { buildCoachDayAiLimitations, buildCoachDayDataQuality } from './data-quality'

/**
 * Returns the data of a day on which a review is based. It must be the same on every phone and after every
 * start, or the review would look outdated. So the day record must be in Russian, and the payload must not
 * contain the current time.
 */
export function buildCoachDayAiPayload(dayData: CoachDayData): CoachDayAiPayload {
  const { athlete, athleteName, blocks, coachNote, date, latestDiaryEntry, readinessEntry, summary } = dayData
  // Computed before the payload because it is used twice: as a part of its own and as the source
  // of the limitations. Both therefore describe the same state of the data.
  const dataQuality = buildCoachDayDataQuality(dayData)
  // `||` turns an empty string into null as well as a missing athlete. The comment and the
  // readiness part depend on their entry: without it, the field holds that empty entry itself.
  // Readiness texts are requested in 'ru' here, but `statusLabel`, the names and the note are
  // taken from `dayData` unchanged, so the caller must already have built them in Russian.
  return {
    athlete: {
      displayName: athleteName,
      discipline: athlete?.discipline || null,
      sport: athlete?.sport || null,
      weightClass: athlete?.weightClass || null,
    },
    coachComment: latestDiaryEntry && coachNote,
    analysisContext: buildCoachDayAiAnalysisContext(dayData),
    dataQuality,
    date,
    deviceHealth: buildCoachDayAiDeviceHealth(dayData),
    limitations: buildCoachDayAiLimitations(dataQuality),
    execution: {
      blocks: {
        completed: summary.completedBlockCount,
        missed: summary.missedBlockCount,
        partial: summary.partialBlockCount,
        total: summary.blockCount,
      },
      exercises: {
        completed: summary.completedExerciseCount,
        missed: summary.missedExerciseCount,
        partial: summary.partialExerciseCount,
        total: summary.exerciseCount,
      },
      status: summary.status,
      statusLabel: summary.statusLabel,
    },
    load: {
      actual: summary.actualLoad,
      delta: getLoadDelta(summary),
      deviceConfirmed: summary.deviceConfirmedLoad,
      explanation: explainLoad(dayData),
      manualActual: summary.manualActualLoad,
      planned: summary.plannedLoad,
    },
    plan: {
      blocks: blocks.map(toPlanBlock),
      count: summary.planCount,
      templates: summary.templateNames,
    },
    readiness: readinessEntry && {
      flags: formatReadinessFlags(readinessEntry, 'ru'),
      score: readinessEntry.score,
      status: readinessEntry.status,
      statusLabel: formatReadinessStatus(readinessEntry.status, 'ru'),
    },
  }
}

/**
 * The load fields have the same names as in the day summary, so `explainLoad` can spread a whole
 * summary into this input.
 */
interface LoadExplanationInput
  extends Pick<
    CoachDaySummary,
    'actualLoad' | 'actualLoadIsEstimated' | 'deviceConfirmedLoad' | 'manualActualLoad' | 'plannedLoad'
  > {
  /**
   * Takes precedence over `actualLoadIsEstimated`: if this is false, the text says that no marks
   * are saved, even for an estimated load.
   */
  hasExecutionMarks: boolean
  /**
   * The number of sessions or blocks to which a device workout can be linked, and how many of them have one.
   */
  linkableDeviceTargets: number
  fullyLinkedDeviceTargets: number
}

/**
 * Always returns five sentences in a fixed order: planned, marked, confirmed by the device, final
 * and difference. It explains the given loads and does not recalculate them. Example: planned 300,
 * marked 240, device 280 and final 280 give a delta of -20, so the fourth sentence names the
 * linked workout and the last one says 20 below the plan.
 */
export function buildCoachDayAiLoadExplanation(input: LoadExplanationInput): string[] {
  const { actualLoad, deviceConfirmedLoad, linkableDeviceTargets, manualActualLoad, plannedLoad } = input
  const delta = getLoadDelta(input)
  const marks = !input.hasExecutionMarks
    ? 'ручные отметки выполнения не сохранены'
    : input.actualLoadIsEstimated
      ? 'расчётный: точные фактические значения заполнены не полностью'
      : 'из сохранённых фактических значений'
  // Without this check, a day with no target would read "0/0". With three targets, two of them
  // fully linked, the text reads "2/3".
  const links =
    linkableDeviceTargets > 0
      ? `${input.fullyLinkedDeviceTargets}/${linkableDeviceTargets} плановых целей связано`
      : 'в плане нет цели для привязки тренировки'
  // Compares only the device load with the marked load, not with the final one. Equal loads, such
  // as 300 and 300, get the second phrase.
  const source =
    deviceConfirmedLoad > manualActualLoad
      ? 'по связанной тренировке устройства'
      : 'без повторного суммирования ручных и device-данных'
  // The sentence below prints the absolute value, so these words alone tell the direction.
  const difference =
    delta === 0
      ? 'единиц нагрузки'
      : delta > 0
        ? 'выше плана; проверьте длительность/RPE или дополнительную работу'
        : 'ниже плана; часть задач не выполнена или не отмечена'
  return [
    `Плановая: ${formatLoadValue(plannedLoad)} из назначенных блоков плана.`,
    `Факт по отметкам: ${formatLoadValue(manualActualLoad)} ${marks}.`,
    `Подтверждено устройством: ${formatLoadValue(deviceConfirmedLoad)} · ${links}.`,
    `Итоговый факт: ${formatLoadValue(actualLoad)} ${source}.`,
    `Расхождение: ${formatLoadValue(Math.abs(delta))} ${difference}.`,
  ]
}

/**
 * Returns null only if the day has neither a summary nor a linked workout. With links alone, the
 * readings are null, but the workouts are still listed.
 */
export function buildCoachDayAiDeviceHealth({
  blocks,
  deviceHealthSummary,
  deviceWorkoutLinks,
}: Pick<
  CoachDayData,
  'blocks' | 'deviceHealthSummary' | 'deviceWorkoutLinks'
>): CoachDayAiDeviceHealth | null {
  const linkedWorkouts = deviceWorkoutLinks.map(link => toLinkedWorkout(link, blocks))
  if (!deviceHealthSummary && linkedWorkouts.length === 0) return null
  // The empty object makes each of these values undefined if there is no summary, and the checks
  // below turn them into null.
  const { heartRate, oxygenSaturation, sleep, sourceDevice, syncedAt, workout } = deviceHealthSummary ?? {}
  // Without a summary no status is determined, so an empty `missing` then says nothing about which
  // readings exist.
  const { missing, statusLabel } = deviceHealthSummary
    ? getDeviceHealthStatus(deviceHealthSummary)
    : { missing: [], statusLabel: 'Тренировка устройства связана' }
  // Copies field by field, so a field added to the summary reaches the payload only after it is
  // listed here. The source device falls back to that of the first linked workout, then to null.
  return {
    heartRate: heartRate
      ? {
          averageBpm: heartRate.averageBpm,
          hrvRmssdMs: heartRate.hrvRmssdMs,
          maxBpm: heartRate.maxBpm,
          minBpm: heartRate.minBpm,
          restingBpm: heartRate.restingBpm,
        }
      : null,
    linkedWorkouts,
    missing,
    oxygenSaturation: oxygenSaturation
      ? {
          averagePercent: oxygenSaturation.averagePercent,
          latestPercent: oxygenSaturation.latestPercent,
          maxPercent: oxygenSaturation.maxPercent,
          minPercent: oxygenSaturation.minPercent,
          sampleCount: oxygenSaturation.sampleCount,
        }
      : null,
    sleep: sleep
      ? {
          awakeMinutes: sleep.awakeMinutes,
          deepMinutes: sleep.deepMinutes,
          durationMinutes: sleep.durationMinutes,
          lightMinutes: sleep.lightMinutes,
          remMinutes: sleep.remMinutes,
          score: sleep.score,
        }
      : null,
    sourceDevice: sourceDevice ?? linkedWorkouts[0]?.sourceDevice ?? null,
    statusLabel,
    syncedAt: syncedAt ?? null,
    workout: workout
      ? {
          activeCalories: workout.activeCalories,
          averageHeartRateBpm: workout.averageHeartRateBpm,
          count: workout.count,
          maxHeartRateBpm: workout.maxHeartRateBpm,
          totalDistanceMeters: workout.totalDistanceMeters,
          totalDurationMinutes: workout.totalDurationMinutes,
        }
      : null,
  }
}

/**
 * Ignores the samples of the workout. They aren't in local storage, so the payload would change after the
 * next start.
 */
function toLinkedWorkout(
  link: DeviceWorkoutLink,
  blocks: readonly CoachDayBlockRow[],
): CoachDayAiLinkedWorkout {
  // Read all workout values from this compact copy, `hasGraph` included. With `link.workout`, the
  // flag could differ before and after a restart.
  const { workout } = compactDeviceWorkoutLinkForRuntime(link)
  // `!= null` counts a distance of 0 as present. The block name is empty if the link's block is
  // not among the blocks of the day.
  return {
    averageHeartRateBpm: workout.averageHeartRateBpm,
    distanceMeters: workout.distanceMeters,
    durationMinutes: workout.durationMinutes,
    endTime: workout.endTime,
    hasDistance: workout.distanceMeters != null,
    hasGraph: hasDeviceWorkoutGraph(workout),
    hasHeartRate: workout.averageHeartRateBpm != null,
    // Workouts contain no value for the oxygen saturation.
    hasSpO2: false,
    linkedToPlan: true,
    linkStatusLabel: 'связано с блоком плана',
    maxHeartRateBpm: workout.maxHeartRateBpm,
    planBlockId: link.assignedBlockId,
    planBlockName: blocks.find(({ assignedBlockId }) => assignedBlockId === link.assignedBlockId)?.name ?? '',
    sourceDevice: workout.sourceDevice,
    startTime: workout.startTime,
    workoutId: workout.id,
    workoutType: workout.workoutType,
  }
}

/**
 * Given directly to `map`, so a second parameter added here would receive the index of the block.
 * The block id is not copied; linked workouts carry the block name as well as the id.
 */
function toPlanBlock(block: CoachDayBlockRow): CoachDayAiPlanBlock {
  const { actualLoad, exercises, name, plannedLoad, sessionName, status } = block
  return {
    actualLoad,
    exercises: exercises.map(exercise => ({
      actual: exercise.actualDetails,
      name: exercise.name,
      plannedControl: exercise.plannedControl,
      plannedWork: exercise.plannedWork,
      status: exercise.status,
    })),
    name,
    plannedLoad,
    sessionName,
    status,
  }
}

function explainLoad({ blocks, deviceWorkoutLinks, hasExecutionMarks, summary }: CoachDayData): string[] {
  // One target can cover several blocks, so targets are counted here, not blocks. The links are
  // looked up for all block ids of a target together.
  const targets = getCoachDeviceWorkoutLinkGroups(blocks).map(({ assignedBlockIds }) =>
    getDeviceWorkoutLinkGroupForBlocks(deviceWorkoutLinks, assignedBlockIds),
  )
  return buildCoachDayAiLoadExplanation({
    ...summary,
    hasExecutionMarks,
    linkableDeviceTargets: targets.length,
    fullyLinkedDeviceTargets: targets.filter(target => target.isFullyLinked).length,
  })
}

/**
 * Positive if more was done than planned: 330 against 300 gives 30, and 280 gives -20.
 */
function getLoadDelta({
  actualLoad,
  plannedLoad,
}: Pick<CoachDaySummary, 'actualLoad' | 'plannedLoad'>): number {
  // Only the difference is rounded. The explanation compares the result with exactly 0, while a
  // plain subtraction of fractions can leave a tiny remainder.
  return roundLoad(actualLoad - plannedLoad)
}
