/*
 * Reduces a day's watch files to pulse, oxygen, stress and step figures. Timed samples are
 * condensed into one set of minute figures; if none falls on the day, the averages and counts
 * stated in the files are combined instead. The summary builders take that set together with the
 * day's totals file and choose for each figure separately, so one summary can mix both sources.
 * The functions share no state, and an average, maximum or minimum that was not measured is null,
 * not 0.
 */
import { isGiven } from '../../lib/guards'
import type { HeartRateSummary, OxygenSaturationSummary } from '../../types/device-health'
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

/** What the minutes of a day come to; null for a figure that none of them has. */
export interface DirectWatchMinuteDetails {
  heartRateAvg: number | null
  heartRateMax: number | null
  heartRateMin: number | null
  /**
   * Counts samples whether or not they hold a pulse, or adds up the files' own counts when there
   * are no samples, so an empty day has 0 here and not null.
   */
  sampleCount: number
  spo2Avg: number | null
  spo2Max: number | null
  spo2Min: number | null
  /**
   * Counts just what has a saturation reading; buildDirectWatchOxygenSummary takes 0 here as a
   * sign to look at the totals file.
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

/** Without a single minute of the day, the figures that its files give for themselves. */
export function aggregateDirectWatchMinuteDetails(
  packets: Packets,
  entryDate: string,
): DirectWatchMinuteDetails {
  const samples = collectDirectWatchSamplesForEntryDate(packets, entryDate)
  // The choice is made for the whole day: one sample dated entryDate is enough to leave aside the
  // averages stated in the files.
  return samples.length > 0 ? aggregateSamples(samples) : aggregatePackets(packets)
}

export function collectDirectWatchSamplesForEntryDate(
  packets: Packets,
  entryDate: string,
): DirectWatchActivitySample[] {
  // A file whose sample list is missing or empty goes through the freestyle parser instead. Dates
  // are checked for each sample, not for the file, so a run begun at 23:30 gives its pulse of
  // 00:10 to the next day.
  return packets.flatMap(packet =>
    packet.activitySamples?.length
      ? getDirectWatchSamplesForEntryDate(packet, entryDate)
      : parseDirectWatchFreestyleV3WorkoutSamples(packet).filter(
          sample => getDirectWatchSampleEntryDate(sample, packet.activityFile) === entryDate,
        ),
  )
}

function aggregateSamples(samples: readonly DirectWatchActivitySample[]): DirectWatchMinuteDetails {
  // Zeros must go before averaging: pulses of 60, 0 and 80 give an average of 70 and a minimum of
  // 60.
  const heartRates = samples.map(({ heartRate }) => heartRate).filter(isMeaningfulDirectWatchNumber)
  const saturations = samples.map(({ spo2 }) => spo2).filter(isMeaningfulDirectWatchNumber)
  // Stress needs its own filter because 0 is a valid level: 0 and 40 give an average of 20 and a
  // minimum of 0.
  const stresses = samples.map(({ stress }) => stress).filter(isStress)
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

function aggregatePackets(packets: Packets): DirectWatchMinuteDetails {
  // Weights each file's average by its sample count, so that long files count for more. Averages
  // of 60 over 30 samples and 90 over 10 give 2700 / 40 = 67.5, rounded to 68.
  const weigh = (read: (packet: DirectWatchDecryptedPacket) => Value) =>
    weightedAverageDirectWatchValue(
      packets.map(packet => ({ value: read(packet), weight: packet.activitySampleCount })),
    )
  // A file with a saturation average adds at least 1 to spo2SampleCount, even if its own count is
  // 0 or missing, so the count is not 0 while an average exists.
  const withOxygen = packets.filter(({ activitySpo2Avg }) => isMeaningfulDirectWatchNumber(activitySpo2Avg))
  // Files without a pulse still add their samples: counts of 30, 10 and 600 give 640 even if the
  // last file has a pulse of 0.
  const counts = packets.map(({ activitySampleCount }) => Math.max(0, activitySampleCount ?? 0))
  // Pulse and saturation pass through pickReading, which turns 0 into null; stress is handed on
  // unchanged, since 0 is a real level. A file without a highest or lowest saturation or stress
  // lends its average instead.
  return {
    heartRateAvg: weigh(packet => pickReading(packet.activityHeartRateAvg)),
    heartRateMax: maxDirectWatchNumber(packets.map(packet => pickReading(packet.activityHeartRateMax))),
    heartRateMin: minDirectWatchNumber(packets.map(packet => pickReading(packet.activityHeartRateMin))),
    sampleCount: sumDirectWatchNumbers(counts) ?? 0,
    spo2Avg: weigh(packet => pickReading(packet.activitySpo2Avg)),
    spo2Max: maxDirectWatchNumber(
      packets.map(packet => pickReading(packet.activitySpo2Max, packet.activitySpo2Avg)),
    ),
    spo2Min: minDirectWatchNumber(
      packets.map(packet => pickReading(packet.activitySpo2Min, packet.activitySpo2Avg)),
    ),
    spo2SampleCount:
      sumDirectWatchNumbers(withOxygen.map(packet => Math.max(1, packet.activitySampleCount ?? 1))) ?? 0,
    steps: sumDirectWatchNumbers(packets.map(packet => packet.activitySteps)),
    stressAvg: weigh(packet => packet.activityStressAvg),
    stressMax: maxDirectWatchNumber(
      packets.map(packet => packet.activityStressMax ?? packet.activityStressAvg),
    ),
    stressMin: minDirectWatchNumber(
      packets.map(packet => packet.activityStressMin ?? packet.activityStressAvg),
    ),
  }
}

/** The rounded mean; a value without a weight counts once. */
export function weightedAverageDirectWatchValue(
  items: readonly { value: Value; weight: Value }[],
): number | null {
  let [total, weights] = [0, 0]
  for (const { value, weight } of items) {
    const number = normalizeNumber(value)
    // Skips before the weight is added, so that a missing value does not pull the mean down.
    if (number === null) continue
    const share = isMeaningfulDirectWatchNumber(weight) ? weight : 1
    total += number * share
    weights += share
  }
  // Without a usable value the weights stay 0, and null avoids dividing by it.
  return weights > 0 ? Math.round(total / weights) : null
}

/** The summary that the watch has made of the day goes before what its minutes come to. */
export function buildDirectWatchHeartRateSummary(
  daily: DailySummary,
  minutes: DirectWatchMinuteDetails,
): HeartRateSummary | null {
  const averageBpm = pickReading(daily?.activityHeartRateAvg, minutes.heartRateAvg)
  const maxBpm = pickReading(daily?.activityHeartRateMax, minutes.heartRateMax)
  const minBpm = pickReading(daily?.activityHeartRateMin, minutes.heartRateMin)
  // Without a resting pulse the lowest one stands in, then the average.
  // getDirectWatchRestingHeartRateSource repeats this order to name the origin, so the two must
  // change together.
  const restingBpm = pickReading(daily?.activityHeartRateResting, minBpm, averageBpm)
  // A null restingBpm means that minBpm and averageBpm are null too, so these two checks cover all
  // four figures.
  if (restingBpm === null && maxBpm === null) return null
  return { averageBpm, hrvRmssdMs: null, maxBpm, minBpm, restingBpm }
}

export function getDirectWatchRestingHeartRateSource(
  daily: DailySummary,
  minutes: DirectWatchMinuteDetails,
): string | null {
  if (pickReading(daily?.activityHeartRateResting)) return 'direct-watch-resting'
  if (pickReading(daily?.activityHeartRateMin, minutes.heartRateMin)) return 'estimated-from-min-heart-rate'
  if (pickReading(daily?.activityHeartRateAvg, minutes.heartRateAvg)) {
    return 'estimated-from-average-heart-rate'
  }
  return null
}

export function buildDirectWatchOxygenSummary(
  daily: DailySummary,
  minutes: DirectWatchMinuteDetails,
): OxygenSaturationSummary | null {
  const averagePercent = pickReading(daily?.activitySpo2Avg, minutes.spo2Avg)
  const maxPercent = pickReading(daily?.activitySpo2Max, minutes.spo2Max)
  const minPercent = pickReading(daily?.activitySpo2Min, minutes.spo2Min)
  // If no minute has a saturation, an average in the totals file counts as one sample.
  const sampleCount = minutes.spo2SampleCount || (pickReading(daily?.activitySpo2Avg) ? 1 : 0)
  // The chain is null only if all three percentages are, so a lone maximum still yields a summary
  // with a sampleCount of 0.
  if (sampleCount === 0 && (averagePercent ?? maxPercent ?? minPercent) === null) return null
  return { averagePercent, latestPercent: averagePercent, maxPercent, minPercent, sampleCount }
}

/** A pulse or a saturation of 0 is no reading: the next one counts. */
const pickReading = (...values: Value[]): number | null => values.find(isMeaningfulDirectWatchNumber) ?? null

/**
 * Accepts 0 but rejects negative, infinite and NaN values, which would distort the mean.
 */
const isStress = (value: Value): value is number => isGiven(value) && Number.isFinite(value) && value >= 0
