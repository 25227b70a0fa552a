/*
 * Reduces the packets of a date to one set of statistics and combines these with the daily summary
 * into heart rate and oxygen summaries. Single samples are the first choice, and the averages
 * stored in the packets are used only if no sample falls on the date. In the summaries each field
 * is decided separately, so the average can come from the watch and the minimum from the samples.
 * Stress follows another rule than heart rate and oxygen: its 0 is a real value.
 */
import type { HeartRateSummary, OxygenSaturationSummary } from '../../types/device-health'
import { isDefined } from '../guards'
import { getDirectWatchSampleEntryDate, getDirectWatchSamplesForEntryDate } from './entry-dates'
import { parseDirectWatchFreestyleV3WorkoutSamples } from './freestyle-samples'
import type { DirectWatchActivitySample, DirectWatchDecryptedPacket } from './packet-record'
import {
  averageDirectWatchNumber,
  isMeaningfulDirectWatchNumber,
  maxDirectWatchNumber,
  minDirectWatchNumber,
  normalizeNumber,
  sumDirectWatchNumbers,
} from './values'

/** Statistics of the samples of one date. A value is null if no sample contains it. */
export interface DirectWatchSampleStats {
  heartRateAvg: number | null
  heartRateMax: number | null
  heartRateMin: number | null
  /**
   * Counts all samples of the date, including those without a heart rate. Without samples it is
   * the sum of the counts that the packets report, and 0 if they report none.
   */
  sampleCount: number
  spo2Avg: number | null
  spo2Max: number | null
  spo2Min: number | null
  /**
   * Counts only samples with a usable SpO2, so it can be lower than sampleCount. It is 0, not
   * null, if there are none.
   */
  spo2SampleCount: number
  steps: number | null
  stressAvg: number | null
  stressMax: number | null
  stressMin: number | null
}

type Packets = readonly DirectWatchDecryptedPacket[]
type DailySummary = DirectWatchDecryptedPacket | null
type Value = number | null | undefined

/** Calculates the statistics from the samples, or from the averages in the files if there are no samples. */
export function aggregateDirectWatchMinuteDetails(
  packets: Packets,
  entryDate: string,
): DirectWatchSampleStats {
  const samples = collectDirectWatchSamplesForEntryDate(packets, entryDate)
  // The choice is made for the whole day. A single sample of the date is enough to ignore the
  // stored averages of all packets, also of those that have no samples.
  return samples.length > 0 ? aggregateSamples(samples) : aggregatePackets(packets)
}

/**
 * The freestyle parser runs only for packets without activitySamples. A packet that has samples,
 * but none on the date, adds nothing and is not parsed. Both branches filter by date.
 */
export function collectDirectWatchSamplesForEntryDate(
  packets: Packets,
  entryDate: string,
): DirectWatchActivitySample[] {
  return packets.flatMap(packet =>
    packet.activitySamples?.length
      ? getDirectWatchSamplesForEntryDate(packet, entryDate)
      : parseDirectWatchFreestyleV3WorkoutSamples(packet).filter(
          sample => getDirectWatchSampleEntryDate(sample, packet.activityFile) === entryDate,
        ),
  )
}

function aggregateSamples(samples: readonly DirectWatchActivitySample[]): DirectWatchSampleStats {
  // Unmeasured values are removed before averaging: 60, 0 and 80 are averaged as 60 and 80, which
  // gives 70. The step sum below needs no such filter, because a 0 does not change a sum.
  const heartRates = samples.map(({ heartRate }) => heartRate).filter(isMeaningfulDirectWatchNumber)
  const saturations = samples.map(({ spo2 }) => spo2).filter(isMeaningfulDirectWatchNumber)
  const stresses = samples.map(({ stress }) => stress).filter(isStressValue)
  return {
    heartRateAvg: averageDirectWatchNumber(heartRates),
    heartRateMax: maxDirectWatchNumber(heartRates),
    heartRateMin: minDirectWatchNumber(heartRates),
    sampleCount: samples.length,
    spo2Avg: averageDirectWatchNumber(saturations),
    spo2Max: maxDirectWatchNumber(saturations),
    spo2Min: minDirectWatchNumber(saturations),
    spo2SampleCount: saturations.length,
    steps: sumDirectWatchNumbers(samples.map(({ steps }) => steps)),
    stressAvg: averageDirectWatchNumber(stresses),
    stressMax: maxDirectWatchNumber(stresses),
    stressMin: minDirectWatchNumber(stresses),
  }
}

function aggregatePackets(packets: Packets): DirectWatchSampleStats {
  // Weights the average of each packet by its number of samples, so a short file does not count as
  // much as a long one. An average of 60 from 30 samples and 90 from 10 gives 2700 / 40 = 67.5,
  // rounded to 68.
  const averageBySampleCount = (read: (packet: DirectWatchDecryptedPacket) => Value) =>
    weightedAverageDirectWatchValue(
      packets.map(packet => ({ value: read(packet), weight: packet.activitySampleCount })),
    )
  const withOxygen = packets.filter(({ activitySpo2Avg }) => isMeaningfulDirectWatchNumber(activitySpo2Avg))
  const counts = packets.map(({ activitySampleCount }) => Math.max(0, activitySampleCount ?? 0))
  // If a packet has no usable SpO2 extreme, its average stands in for it; heart rate extremes have
  // no such substitute. A packet with an SpO2 average counts as at least one oxygen sample, even
  // if its sample count is missing or 0. The stress extremes use ??, so that a 0 is kept.
  return {
    heartRateAvg: averageBySampleCount(packet => pickPositiveNumber(packet.activityHeartRateAvg)),
    heartRateMax: maxDirectWatchNumber(
      packets.map(packet => pickPositiveNumber(packet.activityHeartRateMax)),
    ),
    heartRateMin: minDirectWatchNumber(
      packets.map(packet => pickPositiveNumber(packet.activityHeartRateMin)),
    ),
    sampleCount: sumDirectWatchNumbers(counts) ?? 0,
    spo2Avg: averageBySampleCount(packet => pickPositiveNumber(packet.activitySpo2Avg)),
    spo2Max: maxDirectWatchNumber(
      packets.map(packet => pickPositiveNumber(packet.activitySpo2Max, packet.activitySpo2Avg)),
    ),
    spo2Min: minDirectWatchNumber(
      packets.map(packet => pickPositiveNumber(packet.activitySpo2Min, packet.activitySpo2Avg)),
    ),
    spo2SampleCount:
      sumDirectWatchNumbers(withOxygen.map(packet => Math.max(1, packet.activitySampleCount ?? 1))) ?? 0,
    steps: sumDirectWatchNumbers(packets.map(packet => packet.activitySteps)),
    stressAvg: averageBySampleCount(packet => packet.activityStressAvg),
    stressMax: maxDirectWatchNumber(
      packets.map(packet => packet.activityStressMax ?? packet.activityStressAvg),
    ),
    stressMin: minDirectWatchNumber(
      packets.map(packet => packet.activityStressMin ?? packet.activityStressAvg),
    ),
  }
}

/** Returns the rounded weighted mean. A value without a positive weight has the weight 1. */
export function weightedAverageDirectWatchValue(
  items: readonly { value: Value; weight: Value }[],
): number | null {
  let [total, weights] = [0, 0]
  for (const { value, weight } of items) {
    const number = normalizeNumber(value)
    // A skipped value must not add its weight either, or it would pull the mean towards 0.
    if (number === null) continue
    // For 60 without a weight and 90 with the weight 2 the result is (60 + 180) / 3 = 80.
    const share = isMeaningfulDirectWatchNumber(weight) ? weight : 1
    total += number * share
    weights += share
  }
  // Without any usable value the division would be 0 / 0, which is NaN, so null is returned.
  return weights > 0 ? Math.round(total / weights) : null
}

/**
 * Returns the heart rate of a day from the daily summary of the watch. Takes missing values from the samples.
 */
export function buildDirectWatchHeartRateSummary(
  dailySummary: DailySummary,
  sampleStats: DirectWatchSampleStats,
): HeartRateSummary | null {
  const averageBpm = pickPositiveNumber(dailySummary?.activityHeartRateAvg, sampleStats.heartRateAvg)
  const maxBpm = pickPositiveNumber(dailySummary?.activityHeartRateMax, sampleStats.heartRateMax)
  const minBpm = pickPositiveNumber(dailySummary?.activityHeartRateMin, sampleStats.heartRateMin)
  // Without a resting value from the watch, the minimum and then the average is the estimate. With
  // resting 0, minimum 52 and average 71 the result is 52. getDirectWatchRestingHeartRateSource
  // repeats this order to name the origin, so the two must be changed together.
  const restingBpm = pickPositiveNumber(dailySummary?.activityHeartRateResting, minBpm, averageBpm)
  // These two checks cover all four values, because restingBpm is null only if the minimum and the
  // average are null as well.
  if (restingBpm === null && maxBpm === null) return null
  return { averageBpm, hrvRmssdMs: null, maxBpm, minBpm, restingBpm }
}

export function getDirectWatchRestingHeartRateSource(
  dailySummary: DailySummary,
  sampleStats: DirectWatchSampleStats,
): string | null {
  // The plain truth test is enough here, because pickPositiveNumber returns either null or a
  // number above 0.
  if (pickPositiveNumber(dailySummary?.activityHeartRateResting)) return 'direct-watch-resting'
  if (pickPositiveNumber(dailySummary?.activityHeartRateMin, sampleStats.heartRateMin))
    return 'estimated-from-min-heart-rate'
  if (pickPositiveNumber(dailySummary?.activityHeartRateAvg, sampleStats.heartRateAvg)) {
    return 'estimated-from-average-heart-rate'
  }
  return null
}

export function buildDirectWatchOxygenSummary(
  dailySummary: DailySummary,
  sampleStats: DirectWatchSampleStats,
): OxygenSaturationSummary | null {
  const averagePercent = pickPositiveNumber(dailySummary?.activitySpo2Avg, sampleStats.spo2Avg)
  const maxPercent = pickPositiveNumber(dailySummary?.activitySpo2Max, sampleStats.spo2Max)
  const minPercent = pickPositiveNumber(dailySummary?.activitySpo2Min, sampleStats.spo2Min)
  // An average that comes only from the daily summary counts as one sample. The || is needed
  // because the count without samples is 0, which ?? would keep.
  const sampleCount =
    sampleStats.spo2SampleCount || (pickPositiveNumber(dailySummary?.activitySpo2Avg) ? 1 : 0)
  if (sampleCount === 0 && (averagePercent ?? maxPercent ?? minPercent) === null) return null
  // latestPercent repeats the average. It is not the last reading in time, as the statistics hold
  // no times.
  return { averagePercent, latestPercent: averagePercent, maxPercent, minPercent, sampleCount }
}

/**
 * Returns the first value above 0. The watch sends a heart rate or SpO2 of 0 if it could not measure them.
 */
const pickPositiveNumber = (...values: Value[]): number | null =>
  values.find(isMeaningfulDirectWatchNumber) ?? null

/**
 * Accepts 0, unlike the check for heart rate and SpO2, and rejects negative, infinite and NaN
 * values.
 */
const isStressValue = (value: Value): value is number =>
  isDefined(value) && Number.isFinite(value) && value >= 0
