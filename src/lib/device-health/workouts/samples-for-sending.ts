import { isRecord } from '../../guards'
import { groupBy } from '../../lists'
import { fillNullValues } from './workout-records'

/**
 * Six hours with a sample each second. No real workout is longer, and a longer list would make the request
 * too large.
 */
const MAX_SAMPLES = 21_600

/**
 * Prepares the samples of a workout for sending. Removes the GPS positions. Reduces a list that is too long
 * to one sample per minute, because the athlete has forgotten to stop the recording.
 */
export function prepareSamplesForSending<Sample extends { sampleTime?: unknown }>(
  samples: readonly Sample[],
): Sample[] {
  if (samples.length <= MAX_SAMPLES) return samples.map(removeLocation)
  const minutes = groupBy(samples, ({ sampleTime }) => String(sampleTime).slice(0, '2026-03-11T17:30'.length))
  return [...minutes.values()].map((samplesOfMinute, index) => {
    // Selects a different second in each minute. Otherwise an exercise that repeats every minute would always
    // be measured in the same phase.
    const selectedSample = samplesOfMinute[index % samplesOfMinute.length] as Sample
    return removeLocation(samplesOfMinute.reduce(fillNullValues, selectedSample))
  })
}

/**
 * Removes the GPS position: runs start at the athlete's home, and the athlete has not agreed to share its
 * location.
 */
function removeLocation<Sample extends object>(sample: Sample): Sample {
  const rawPayload = 'rawPayload' in sample ? sample.rawPayload : null
  if (!isRecord(rawPayload) || !isRecord(rawPayload['gps'])) return sample
  const gps = { ...rawPayload['gps'], latitude: null, longitude: null }
  return { ...sample, rawPayload: { ...rawPayload, gps } }
}
