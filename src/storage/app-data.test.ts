/*
 * Tests how a server response is merged into the stored snapshot. Each test builds both sides from
 * empty snapshots plus the fields it needs, and describes with a load scope what the response
 * covers: which athlete, which day and which fields failed. The scope decides whether something
 * absent from the response was deleted or was just not part of it. The clock is fixed, because the
 * results also depend on which day is today.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { makePlan, makeSummary, makeWorkout, makeWorkoutSamples } from '../../tests/records'
import { type DayDataKind, isDayLoaded, isTeamDayLoaded } from '../lib/training/day-coverage'
import type { CoachAthlete } from '../types/coach-review'
import type { DeviceHealthSample } from '../types/device-health'
import type { AppDataLoadResult, DataLoadScope, MobileDataSnapshot } from '../types/snapshot'
import type { CompetitionPlan } from '../types/training'
import { createEmptySnapshot, mergeMobileAppDataLoadResult } from './snapshot'

/**
 * Without a time zone the text is read as local time. Noon on this day keeps the local date at 10
 * March wherever the tests run.
 */
const SAVED_AT = new Date('2025-03-10T12:00:00').toISOString()
/**
 * The response for one athlete and today, in which no field has failed. Tests override single
 * properties of it.
 */
const ATHLETE_LOAD: DataLoadScope = {
  athleteId: 'anna',
  entryDate: '2025-03-10',
  assignedPlansScoped: true,
  executionDateScoped: true,
  historyOmitted: true,
  unavailableFields: [],
}
/**
 * A null athlete means that the response covers the whole team.
 */
const TEAM_LOAD: DataLoadScope = {
  ...ATHLETE_LOAD,
  athleteId: null,
  assignedPlansScoped: false,
  executionDateScoped: false,
}

/**
 * Fills both sides with empty fields, so a field that a test leaves out of `loaded` counts as
 * loaded but empty. Pass null for a response without a scope, because undefined would select the
 * default.
 */
function merge(
  stored: Partial<MobileDataSnapshot>,
  loaded: Partial<AppDataLoadResult>,
  loadScope: DataLoadScope | null = ATHLETE_LOAD,
): MobileDataSnapshot {
  // The response has no time of saving of its own. The merged snapshot must get it from the last
  // argument, which the first test checks.
  const { savedAt: _, ...empty } = createEmptySnapshot()
  const result: AppDataLoadResult = { ...empty, nutritionLoadState: 'empty', ...loaded }
  if (loadScope) result.loadScope = loadScope
  return mergeMobileAppDataLoadResult({ ...createEmptySnapshot(), ...stored }, result, SAVED_AT)
}

function makeHeartRate(entryDate: string, value: number): DeviceHealthSample {
  const sampledAt = `${entryDate}T08:00:00Z`
  return {
    athleteId: 'anna',
    provider: 'direct-watch',
    entryDate,
    metric: 'heart_rate',
    sampledAt,
    value,
    rawPayload: null,
  }
}

describe('mergeMobileAppDataLoadResult', () => {
  beforeEach(() => {
    // Must match the day of the scopes above, since plans and samples of today are treated
    // differently from those of other days.
    vi.useFakeTimers({ now: new Date('2025-03-10T12:00:00') })
  })
  afterEach(() => {
    vi.useRealTimers()
  })

  it('keeps other days, the samples of a workout and the fields that could not be loaded', () => {
    const competitions = [{ id: 'cup', title: '', location: '', ageGroup: '', startDate: '2025-04-01' }]
    // The response covers seven days, from 4 to 10 March. The stored summary of 3 March lies just
    // before them and must survive.
    const days = ['04', '05', '06', '07', '08', '09', '10'].map(day => `2025-03-${day}`)
    const merged = merge(
      {
        competitions,
        deviceHealthSummaries: [makeSummary({ entryDate: '2025-03-03' })],
        deviceWorkouts: [makeWorkout({ samples: makeWorkoutSamples(200) }), makeWorkout({ id: 'deleted' })],
      },
      {
        deviceHealthSummaries: days.map(entryDate => makeSummary({ entryDate })),
        deviceWorkouts: [makeWorkout({ activeCalories: 500 })],
      },
      { ...ATHLETE_LOAD, unavailableFields: ['competitions'] },
    )

    expect(merged.deviceHealthSummaries.map(summary => summary.entryDate)).toEqual(['2025-03-03', ...days])
    // The new calories are taken over, but the 200 stored samples stay, because the response
    // contains the workout without samples. The workout "deleted" disappears, since the response
    // no longer lists it.
    expect(merged.deviceWorkouts).toEqual([
      makeWorkout({ activeCalories: 500, samples: makeWorkoutSamples(200) }),
    ])
    // The response has an empty list here, which would erase the stored one if the field were not
    // marked as unavailable.
    expect(merged.competitions).toEqual(competitions)
    expect(merged.savedAt).toBe(SAVED_AT)
  })

  it("keeps today's heart rate if another day is loaded", () => {
    const merged = merge(
      { deviceHealthSamples: [makeHeartRate('2025-03-10', 60), makeHeartRate('2025-03-09', 61)] },
      { deviceHealthSamples: [makeHeartRate('2025-03-09', 62)] },
      { ...ATHLETE_LOAD, entryDate: '2025-03-09' },
    )
    // The value 61 is replaced by 62 because its day was loaded. The value of today stays although
    // the response doesn't contain it.
    expect(merged.deviceHealthSamples).toEqual([
      makeHeartRate('2025-03-10', 60),
      makeHeartRate('2025-03-09', 62),
    ])
  })

  it('moves missing plans up to today to the history, but not those of other athletes', () => {
    const merged = merge(
      {
        assignedPlans: [
          makePlan('yesterday', '2025-03-09'),
          makePlan('removed today', '2025-03-10'),
          makePlan('removed tomorrow', '2025-03-11'),
          makePlan("boris's", '2025-03-09', { athleteId: 'boris' }),
        ],
      },
      { assignedPlans: [makePlan('today', '2025-03-10')] },
    )
    // The plan for tomorrow is in neither list: a removed plan that was never due leaves no
    // history. The plan of boris stays, because the response is only about anna.
    expect(merged.assignedPlans.map(plan => plan.id)).toEqual(["boris's", 'today'])
    // A missing plan of a past day counts as completed, but one that is missing today was
    // withdrawn and is archived.
    expect(merged.assignedPlanHistory).toEqual([
      makePlan('yesterday', '2025-03-09', { status: 'completed' }),
      makePlan('removed today', '2025-03-10', { status: 'archived' }),
    ])
  })

  it('replaces only the loaded day, and removes athletes who have left the team', () => {
    // Makes one entry per day in each of five collections. The ids contain the athlete and the
    // day, so the expected lists show directly what was kept.
    const daysOf = (athleteId: string, ...days: string[]): Partial<MobileDataSnapshot> => {
      const items = days.map(day => ({ id: `${athleteId} ${day}`, athleteId, entryDate: day }))
      return {
        deviceHealthSummaries: items.map(makeSummary),
        deviceWorkouts: items.map(makeWorkout),
        deviceWorkoutLinks: items.map(item => ({ ...item, workout: makeWorkout(item) }) as never),
        executionResults: items.map(item => ({ ...item, trainingDate: item.entryDate }) as never),
        readinessHistory: items as never,
      }
    }
    // Concatenates the collections field by field. The fields are taken from the first part, so
    // all parts need the same ones.
    const join = (...parts: Partial<MobileDataSnapshot>[]): Partial<MobileDataSnapshot> =>
      Object.fromEntries(
        Object.keys(parts[0] ?? {}).map(field => [field, parts.flatMap(part => part[field as 'athletes'])]),
      )
    const stored = join(
      daysOf('anna', '2025-03-09', '2025-03-10'),
      daysOf('boris', '2025-03-10'),
      daysOf('former', '2025-03-09'),
    )
    const athletes = ['anna', 'boris'].map(athleteId => ({ athleteId }) as CoachAthlete)
    const plans = { competitionPlans: [{ id: 'cup', athleteId: 'boris' } as CompetitionPlan] }
    // Returns one sorted list of ids per collection, in the order of the fields in `daysOf`. The
    // summaries come first and the readiness entries last.
    const idsOf = (merged: MobileDataSnapshot) =>
      Object.keys(stored).map(field => merged[field as 'deviceWorkouts'].map(({ id }) => id).sort())

    const team = merge({ ...stored, ...plans }, { ...daysOf('anna', '2025-03-10'), athletes }, TEAM_LOAD)
    // The entry of boris for 10 March is gone, because the response covers this day for the whole
    // team and lacks it. The former athlete is gone even for 9 March, because the list of athletes
    // no longer contains that id.
    const [ofDay = [], ...others] = idsOf(team)
    expect(ofDay).toEqual(['anna 2025-03-09', 'anna 2025-03-10'])
    // Readiness entries are never removed, because the response contains only the latest ones.
    expect(others).toEqual([ofDay, ofDay, ofDay, [...ofDay, 'boris 2025-03-10']])

    // The same list of athletes comes with a response for anna alone. It may remove only her entry
    // of the loaded day, so the data of boris and of the former athlete must stay.
    const one = merge({ ...stored, ...plans }, { athletes }, { ...ATHLETE_LOAD, executionDateScoped: false })
    expect(idsOf(one)[0]).toEqual(['anna 2025-03-09', 'boris 2025-03-10', 'former 2025-03-09'])
    expect(one.competitionPlans).toEqual(plans.competitionPlans)
  })

  it('marks the loaded parts of a day, but not those that failed', () => {
    const athletes = [{ athleteId: 'anna' } as CoachAthlete]
    // Returns two answers for the same merged data: whether the day is loaded for the team, and
    // whether it is loaded for anna.
    const isRead = (scope: Partial<DataLoadScope>, date: string, ...parts: DayDataKind[]) => {
      const data = merge({}, { athletes }, { ...TEAM_LOAD, entryDate: date, ...scope })
      return [isTeamDayLoaded({ data }, date, ...parts), isDayLoaded({ data }, 'anna', date, ...parts)]
    }
    const all: DayDataKind[] = ['plans', 'execution', 'diary', 'readiness', 'devices']
    expect(isRead({}, '2025-03-10', ...all)).toEqual([true, true])
    expect(isRead({}, '2025-03-09', 'execution', 'readiness')).toEqual([true, true])
    expect(isRead({ unavailableFields: ['readinessHistory'] }, '2025-03-10', 'readiness')[1]).toBe(false)
    // An athlete gets only the latest readiness entries and today's.
    expect(isRead(ATHLETE_LOAD, '2025-03-09', 'readiness')[1]).toBe(false)
    // A team without athletes is still loaded. The second check uses the scope of one athlete,
    // which says nothing about the team.
    expect(isTeamDayLoaded({ data: merge({}, {}, TEAM_LOAD) }, '2025-03-10', 'plans')).toBe(true)
    expect(isTeamDayLoaded({ data: merge({}, {}) }, '2025-03-10', 'plans')).toBe(false)
  })

  it('keeps the data of athletes without a plan if the list of athletes could not be loaded', () => {
    // The plan in the response proves that anna is in the team, so her missing summary counts as
    // deleted. Nothing in the response mentions boris, and without the list of athletes his
    // absence proves nothing.
    const ofAnna = makeSummary({ id: 'anna, deleted', athleteId: 'anna' })
    const ofBoris = makeSummary({ id: 'boris', athleteId: 'boris' })
    const merged = merge(
      { deviceHealthSummaries: [ofAnna, ofBoris] },
      { assignedPlans: [makePlan('today', '2025-03-10')] },
      { ...TEAM_LOAD, unavailableFields: ['athletes'] },
    )
    expect(merged.deviceHealthSummaries).toEqual([ofBoris])
  })

  it('keeps the stored nutrition day only if the new one could not be loaded', () => {
    const nutrition = { role: 'canteen', date: '2025-03-10', facilities: [], orders: [] } as const
    // The constant has read-only arrays because of `as const`, so the snapshot gets new ones that
    // fit its type.
    const stored = { nutrition: { ...nutrition, facilities: [], orders: [] } }
    expect(merge(stored, { nutritionLoadState: 'unavailable' }, null).nutrition).toEqual(nutrition)
    // An empty result is a successful answer that there is no nutrition data, so the stored day
    // must not outlive it.
    expect(merge(stored, { nutritionLoadState: 'empty' }, null).nutrition).toBeNull()
  })
})
