import { isRecord } from '../../guards'
import { groupBy } from '../../lists'
import { fillGaps } from './one-training'

/**
 * With a point for every second that is six hours: no training lasts as long. The rest of the day has to fit into the same
 * write as a recording that somebody has forgotten to stop.
 */
const MOST_POINTS = 21_600

/**
 * The points of a workout as they leave the phone: with distance, speed and pulse, and without the places. Of a forgotten
 * recording one a minute goes, as a linked watch has them.
 */
export function getSentPoints<Point extends { sampleTime?: unknown }>(points: readonly Point[]): Point[] {
  if (points.length <= MOST_POINTS) return points.map(leaveOutPlace)
  const minutes = groupBy(points, ({ sampleTime }) => String(sampleTime).slice(0, '2026-03-11T17:30'.length))
  return [...minutes.values()].map(ofMinute => leaveOutPlace(ofMinute.reduce(fillGaps)))
}

/** The way of a run begins at the athlete's home, and nobody has agreed to show that. */
function leaveOutPlace<Point extends object>(point: Point): Point {
  const rawPayload = 'rawPayload' in point ? point.rawPayload : null
  if (!isRecord(rawPayload) || !isRecord(rawPayload['gps'])) return point
  const gps = { ...rawPayload['gps'], latitude: null, longitude: null }
  return { ...point, rawPayload: { ...rawPayload, gps } }
}
