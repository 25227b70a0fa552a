import type { DeviceHealthDailySummary } from '../../../types/device-health'
import { readDeviceHealthRawText } from '../device-health-values'

type Day = Pick<DeviceHealthDailySummary, 'heartRate' | 'oxygenSaturation' | 'provider' | 'rawPayload'>

/**
 * A watch sums its day up several times, and what it has summed up last holds: the morning's figures may arrive after
 * the evening's, and single minutes after both.
 */
export function keepLaterTotals<Reading extends Day>(reading: Reading, known: Day): Reading {
  if (reading.provider !== 'direct-watch' || known.provider !== reading.provider) return reading
  if (readTotalsTime(known) <= readTotalsTime(reading)) return reading
  const { heartRate, oxygenSaturation, rawPayload } = known
  const { dailySummaryAt, stressAvg, stressMin, stressMax, restingHeartRateSource } = rawPayload ?? {}
  return {
    ...reading,
    heartRate: reading.heartRate && {
      ...reading.heartRate,
      ...(heartRate && { averageBpm: heartRate.averageBpm, restingBpm: heartRate.restingBpm }),
    },
    oxygenSaturation: reading.oxygenSaturation && {
      ...reading.oxygenSaturation,
      ...(oxygenSaturation && {
        averagePercent: oxygenSaturation.averagePercent,
        latestPercent: oxygenSaturation.latestPercent,
      }),
    },
    rawPayload: {
      ...reading.rawPayload,
      dailySummaryAt,
      stressAvg,
      stressMin,
      stressMax,
      restingHeartRateSource,
    },
  }
}

/** 0 for a day that the watch has not summed up; older records do not tell when it has. */
function readTotalsTime({ rawPayload }: Day): number {
  if (readDeviceHealthRawText(rawPayload, 'stepsSource') !== 'daily-summary') return 0
  return Date.parse(readDeviceHealthRawText(rawPayload, 'dailySummaryAt') ?? '') || 1
}
