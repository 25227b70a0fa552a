import { isRecord } from '../../guards'
import { groupBy } from '../../lists'
import { fillGaps } from './one-training'

/** Six hours with a point a second. No training lasts as long, and the others of its day go with it in one write. */
const MOST_POINTS = 21_600

/** As they leave the phone: without the places, and one a minute of a recording that somebody has forgotten to stop. */
export function getSentPoints<Point extends { sampleTime?: unknown }>(points: readonly Point[]): Point[] {
  if (points.length <= MOST_POINTS) return points.map(leaveOutPlace)
  const minutes = groupBy(points, ({ sampleTime }) => String(sampleTime).slice(0, '2026-03-11T17:30'.length))
  return [...minutes.values()].map((ofMinute, place) => {
    // Each time another second: what is done anew every minute has its pulse in all of them.
    const point = ofMinute[place % ofMinute.length] as Point
    return leaveOutPlace(ofMinute.reduce(fillGaps, point))
  })
}

/** The way of a run begins at the athlete's home, and nobody has agreed to show that. */
function leaveOutPlace<Point extends object>(point: Point): Point {
  const rawPayload = 'rawPayload' in point ? point.rawPayload : null
  if (!isRecord(rawPayload) || !isRecord(rawPayload['gps'])) return point
  const gps = { ...rawPayload['gps'], latitude: null, longitude: null }
  return { ...point, rawPayload: { ...rawPayload, gps } }
}
