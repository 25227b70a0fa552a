import { isRecord } from '../../guards'

/**
 * The points of a workout as they leave the phone: with distance, speed and pulse, and without the places. The way of a
 * run begins at the athlete's home, and nobody has agreed to show that.
 */
export function leaveOutWay<Point extends object>(points: readonly Point[]): Point[] {
  return points.map(point => {
    const rawPayload = 'rawPayload' in point ? point.rawPayload : null
    if (!isRecord(rawPayload) || !isRecord(rawPayload['gps'])) return point
    const gps = { ...rawPayload['gps'], latitude: null, longitude: null }
    return { ...point, rawPayload: { ...rawPayload, gps } }
  })
}
