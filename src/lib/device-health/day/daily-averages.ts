import type { DeviceHealthDailySummary } from '../../../types/device-health'
import { readDeviceHealthRawText } from '../device-health-values'

type Day = Pick<DeviceHealthDailySummary, 'heartRate' | 'oxygenSaturation' | 'provider' | 'rawPayload'>

/**
 * Replaces the daily averages of `incoming` with those of `stored` if the watch calculated the stored ones
 * later. The watch calculates them several times a day, and the results can arrive in any order.
 */
export function keepNewerDailyAverages<Incoming extends Day>(incoming: Incoming, stored: Day): Incoming {
  if (incoming.provider !== 'direct-watch' || stored.provider !== incoming.provider) return incoming
  if (getTotalsTimestamp(stored) <= getTotalsTimestamp(incoming)) return incoming
  const { heartRate, oxygenSaturation, rawPayload } = stored
  const { dailySummaryAt, stressAvg, stressMin, stressMax, restingHeartRateSource } = rawPayload ?? {}
  return {
    ...incoming,
    heartRate: incoming.heartRate && {
      ...incoming.heartRate,
      ...(heartRate && { averageBpm: heartRate.averageBpm, restingBpm: heartRate.restingBpm }),
    },
    oxygenSaturation: incoming.oxygenSaturation && {
      ...incoming.oxygenSaturation,
      ...(oxygenSaturation && {
        averagePercent: oxygenSaturation.averagePercent,
        latestPercent: oxygenSaturation.latestPercent,
      }),
    },
    rawPayload: {
      ...incoming.rawPayload,
      dailySummaryAt,
      stressAvg,
      stressMin,
      stressMax,
      restingHeartRateSource,
    },
  }
}

/**
 * Returns 0 if the watch has not calculated the averages of the day yet, and 1 if the record doesn't contain
 * the time.
 */
function getTotalsTimestamp({ rawPayload }: Day): number {
  if (readDeviceHealthRawText(rawPayload, 'stepsSource') !== 'daily-summary') return 0
  return Date.parse(readDeviceHealthRawText(rawPayload, 'dailySummaryAt') ?? '') || 1
}
