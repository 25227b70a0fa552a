import { buildDirectWatchWorkoutSummary } from '../../integrations/direct-watch/day-payload'
import { getDirectWatchSummaryForDate } from '../../lib/device-health/device-health-day'
import type { DeviceHealthPayload, WorkoutSummary } from '../../types/device-health'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import type { AppState } from '../common/state'

/**
 * The watch has forgotten whatever of the day was delivered before, so a later reading holds only a part of it: the
 * training of the evening, or the minutes before midnight. The figures are those of the whole day all the same.
 */
export function joinDeliveredDay(
  state: AppState,
  { summary, workouts }: DirectWatchDailySyncPayload,
): DeviceHealthPayload {
  const athleteId = state.session.user?.athleteId
  const known = getDirectWatchSummaryForDate(state, athleteId, summary.entryDate)
  const day = known && hasTotals(known) && !hasTotals(summary) ? keepAverages(summary, known) : summary
  return { ...day, workout: sumUpWorkouts(state, { summary, workouts }) }
}

/** The watch itself has made a summary of the day. */
const hasTotals = ({ rawPayload }: Pick<DeviceHealthPayload, 'rawPayload'>): boolean =>
  rawPayload?.['stepsSource'] === 'daily-summary'

function keepAverages(
  part: DeviceHealthPayload,
  { heartRate, oxygenSaturation, rawPayload }: Omit<DeviceHealthPayload, 'samples'>,
): DeviceHealthPayload {
  const { stressAvg, stressMin, stressMax, restingHeartRateSource } = rawPayload ?? {}
  return {
    ...part,
    heartRate: part.heartRate && {
      ...part.heartRate,
      ...(heartRate && { averageBpm: heartRate.averageBpm, restingBpm: heartRate.restingBpm }),
    },
    oxygenSaturation: part.oxygenSaturation && {
      ...part.oxygenSaturation,
      ...(oxygenSaturation && {
        averagePercent: oxygenSaturation.averagePercent,
        latestPercent: oxygenSaturation.latestPercent,
      }),
    },
    rawPayload: { ...part.rawPayload, stressAvg, stressMin, stressMax, restingHeartRateSource },
  }
}

function sumUpWorkouts(
  { data, session }: AppState,
  { summary, workouts }: Pick<DirectWatchDailySyncPayload, 'summary' | 'workouts'>,
): WorkoutSummary | null {
  const isRead = new Set(workouts.workouts.map(({ sourceWorkoutId }) => sourceWorkoutId))
  const former = data.deviceWorkouts.filter(
    ({ athleteId, entryDate, provider, sourceWorkoutId }) =>
      athleteId === session.user?.athleteId &&
      entryDate === summary.entryDate &&
      provider === summary.provider &&
      !isRead.has(sourceWorkoutId),
  )
  return buildDirectWatchWorkoutSummary([...former, ...workouts.workouts])
}
