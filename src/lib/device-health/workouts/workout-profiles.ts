/**
 * Assigns a profile to each workout type. The profile defines which values such a workout should have and may
 * have.
 */

export type DeviceWorkoutMetric =
  | 'duration'
  | 'distance'
  | 'steps'
  | 'calories'
  | 'heartRate'
  | 'pace'
  | 'speed'
  | 'gps'
  | 'cadence'
  | 'elevation'
  | 'strokes'
  | 'laps'
  | 'swolf'
  | 'strokeRate'
  | 'jumps'

/** A metric is in only one of the lists. Missing metrics are reported in the order of `requiredMetrics`. */
export interface DeviceWorkoutProfile {
  /**
   * Must equal the key of the profile in DEVICE_WORKOUT_PROFILES, because the type map is built
   * from this field and not from the key. The compiler accepts a different id here, which would
   * then assign the types to the wrong profile.
   */
  id: DeviceWorkoutProfileId
  label: string
  /**
   * These count as 'expected'. For steps and distance, that also allows deriveWatchWorkoutMetrics
   * to estimate a missing value from samples or from the step count.
   */
  requiredMetrics: readonly DeviceWorkoutMetric[]
  /**
   * A missing optional metric isn't reported. Steps of a field sport, for example, are shown if
   * the watch has them, but aren't inferred from samples.
   */
  optionalMetrics: readonly DeviceWorkoutMetric[]
}

/**
 * Both tables below use these ids as keys, so a new id doesn't compile until it has a profile and
 * a list of types.
 */
export type DeviceWorkoutProfileId =
  | 'generic'
  | 'outdoor-locomotion'
  | 'outdoor-distance'
  | 'outdoor-variable'
  | 'treadmill'
  | 'outdoor-cycling'
  | 'indoor-cycling'
  | 'gym'
  | 'field-sport'
  | 'water-sport'
  | 'winter-sport'
  | 'swimming'
  | 'rowing'
  | 'jump-rope'
  | 'elliptical'
  | 'static'

/** Returns "outdoor-run" for both "Outdoor_Run" and "outdoor run". */
export function normalizeDeviceWorkoutType(workoutType: string | null | undefined): string {
  // Trims first, because outer spaces would otherwise become hyphens. Null, undefined and blank
  // text give an empty string, which has no entry in the type map.
  return (workoutType ?? '')
    .trim()
    .toLowerCase()
    .replace(/[_\s]+/g, '-')
}

/** Returns the generic profile for unknown types, and for sports that have only a number ("workout-12"). */
export function getDeviceWorkoutProfile(workoutType: string | null | undefined): DeviceWorkoutProfile {
  const type = normalizeDeviceWorkoutType(workoutType)
  // Compares the whole type, not a part of it: "workout" is found in the list of the gym profile,
  // but "workout-12" isn't. The result is the shared object from the table, so callers must not
  // change it.
  return DEVICE_WORKOUT_PROFILES[DEVICE_WORKOUT_TYPE_PROFILE_MAP.get(type) ?? 'generic']
}

/**
 * Tells how strongly a workout of this type should have the metric. "Pool swim", for example,
 * becomes "pool-swim" and gets the swimming profile, so that distance is 'expected', laps are
 * 'optional' and steps are 'not-required'.
 */
export function getDeviceWorkoutMetricExpectation(
  workoutType: string | null | undefined,
  metric: DeviceWorkoutMetric,
): 'expected' | 'optional' | 'not-required' {
  const { requiredMetrics, optionalMetrics } = getDeviceWorkoutProfile(workoutType)
  // Checked first, so a metric that was in both lists by mistake would count as expected.
  if (requiredMetrics.includes(metric)) return 'expected'
  return optionalMetrics.includes(metric) ? 'optional' : 'not-required'
}

/**
 * True for expected and optional metrics. An unknown type has the generic profile, so its steps
 * are relevant but its elevation isn't.
 */
export function isDeviceWorkoutMetricRelevant(
  workoutType: string | null | undefined,
  metric: DeviceWorkoutMetric,
): boolean {
  return getDeviceWorkoutMetricExpectation(workoutType, metric) !== 'not-required'
}

/** Returns the metrics that a workout of this type should have but lacks. */
export function getMissingDeviceWorkoutMetrics(
  workoutType: string | null | undefined,
  presence: Partial<Record<DeviceWorkoutMetric, boolean>>,
): DeviceWorkoutMetric[] {
  // A metric that is absent from `presence` counts as missing, just like false. For "rowing" with
  // only duration set to true, the result is calories and heartRate.
  return getDeviceWorkoutProfile(workoutType).requiredMetrics.filter(metric => presence[metric] !== true)
}

/**
 * The functions above can use this table although it is defined below them, because they read it
 * only when called. They must not be called while this module is still loading.
 */
const DEVICE_WORKOUT_PROFILES: Record<DeviceWorkoutProfileId, DeviceWorkoutProfile> = {
  generic: {
    id: 'generic',
    label: 'Device workout',
    requiredMetrics: ['duration', 'calories', 'heartRate'],
    optionalMetrics: ['distance', 'steps', 'pace', 'speed', 'gps', 'cadence'],
  },
  'outdoor-locomotion': {
    id: 'outdoor-locomotion',
    label: 'Outdoor run/walk',
    requiredMetrics: ['duration', 'distance', 'steps', 'calories', 'heartRate'],
    optionalMetrics: ['pace', 'speed', 'gps', 'cadence', 'elevation'],
  },
  'outdoor-distance': {
    id: 'outdoor-distance',
    label: 'Outdoor distance sport',
    requiredMetrics: ['duration', 'distance', 'calories', 'heartRate'],
    optionalMetrics: ['speed', 'gps', 'pace', 'cadence', 'elevation'],
  },
  'outdoor-variable': {
    id: 'outdoor-variable',
    label: 'Outdoor variable sport',
    requiredMetrics: ['duration', 'calories', 'heartRate'],
    optionalMetrics: ['distance', 'steps', 'pace', 'speed', 'gps', 'cadence', 'elevation'],
  },
  treadmill: {
    id: 'treadmill',
    label: 'Treadmill',
    requiredMetrics: ['duration', 'distance', 'steps', 'calories', 'heartRate'],
    optionalMetrics: ['pace', 'speed', 'cadence'],
  },
  'outdoor-cycling': {
    id: 'outdoor-cycling',
    label: 'Outdoor cycling',
    requiredMetrics: ['duration', 'distance', 'calories', 'heartRate'],
    optionalMetrics: ['speed', 'gps', 'elevation', 'cadence'],
  },
  'indoor-cycling': {
    id: 'indoor-cycling',
    label: 'Indoor cycling',
    requiredMetrics: ['duration', 'calories', 'heartRate'],
    optionalMetrics: ['speed', 'cadence', 'distance'],
  },
  gym: {
    id: 'gym',
    label: 'Gym / combat / conditioning',
    requiredMetrics: ['duration', 'calories', 'heartRate'],
    optionalMetrics: ['cadence'],
  },
  'field-sport': {
    id: 'field-sport',
    label: 'Field / game sport',
    requiredMetrics: ['duration', 'calories', 'heartRate'],
    optionalMetrics: ['distance', 'steps', 'gps', 'speed'],
  },
  'water-sport': {
    id: 'water-sport',
    label: 'Water sport',
    requiredMetrics: ['duration', 'calories'],
    optionalMetrics: ['distance', 'heartRate', 'gps', 'strokes'],
  },
  'winter-sport': {
    id: 'winter-sport',
    label: 'Winter sport',
    requiredMetrics: ['duration', 'calories', 'heartRate'],
    optionalMetrics: ['distance', 'speed', 'gps', 'elevation'],
  },
  swimming: {
    id: 'swimming',
    label: 'Swimming',
    requiredMetrics: ['duration', 'distance', 'calories'],
    optionalMetrics: ['heartRate', 'laps', 'strokes', 'swolf'],
  },
  rowing: {
    id: 'rowing',
    label: 'Rowing',
    requiredMetrics: ['duration', 'calories', 'heartRate'],
    optionalMetrics: ['strokes', 'strokeRate', 'distance'],
  },
  'jump-rope': {
    id: 'jump-rope',
    label: 'Jump rope',
    requiredMetrics: ['duration', 'calories', 'heartRate'],
    optionalMetrics: ['jumps', 'cadence'],
  },
  elliptical: {
    id: 'elliptical',
    label: 'Elliptical',
    requiredMetrics: ['duration', 'calories', 'heartRate'],
    optionalMetrics: ['steps', 'cadence', 'distance'],
  },
  static: {
    id: 'static',
    label: 'Static / leisure',
    requiredMetrics: ['duration'],
    optionalMetrics: ['calories', 'heartRate'],
  },
}

/**
 * Lists the workout types of each profile, separated by exactly one space. They must be written as
 * normalizeDeviceWorkoutType returns them, or the lookup won't find them. A double space would add
 * an empty type, and workouts without a type would then get that profile instead of the generic
 * one. A type belongs in one list only, because a later entry replaces an earlier one in the map.
 */
const TYPES_BY_PROFILE: Record<Exclude<DeviceWorkoutProfileId, 'generic'>, string> = {
  'outdoor-locomotion': 'outdoor-run outdoor-walk running walking',
  'outdoor-distance': 'triathlon',
  'outdoor-variable': 'athletics outdoor-sport hiking',
  treadmill: 'treadmill',
  'outdoor-cycling': 'cycling outdoor-cycling',
  'indoor-cycling': 'indoor-cycling',
  gym: [
    'dance boxing combat conditioning functional-strength-training freestyle hiit',
    'high-intensity-interval-training martial-arts pilates strength traditional-strength-training',
    'workout wrestling yoga',
  ].join(' '),
  'field-sport': 'field-sport',
  'water-sport': 'water-polo water-sport',
  'winter-sport': 'winter-sport',
  swimming: 'open-water open-water-swim pool-swim pool-swimming swimming',
  rowing: 'rowing rowing-machine',
  'jump-rope': 'jump-rope',
  elliptical: 'elliptical',
  static: 'chess esports leisure static',
}

/**
 * Turns the lists around, so that 'rowing rowing-machine' gives two entries that both lead to
 * 'rowing'. It is calculated once on loading and therefore must stay below both tables. The
 * generic profile is skipped because it has no list: it is the fallback for types without an
 * entry.
 */
const DEVICE_WORKOUT_TYPE_PROFILE_MAP = new Map(
  Object.values(DEVICE_WORKOUT_PROFILES).flatMap(({ id }) =>
    id === 'generic' ? [] : TYPES_BY_PROFILE[id].split(' ').map(type => [type, id] as const),
  ),
)
