import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { makePlan, makeSummary, makeWorkout, makeWorkoutSamples } from '../../tests/records'
import { type DayPart, isDayRead, isTeamDayRead } from '../lib/training/day-coverage'
import type { CoachAthlete } from '../types/coach-review'
import type { DeviceHealthSample } from '../types/device-health'
import type { AppDataLoadResult, DataLoadScope, MobileDataSnapshot } from '../types/snapshot'
import type { CompetitionPlan } from '../types/training'
import { createEmptySnapshot, mergeMobileAppDataLoadResult } from './snapshot'

const SAVED_AT = new Date('2025-03-10T12:00:00').toISOString()
const ATHLETE_LOAD: DataLoadScope = {
  athleteId: 'anna',
  entryDate: '2025-03-10',
  assignedPlansScoped: true,
  executionDateScoped: true,
  historyOmitted: true,
  unavailableFields: [],
}
const OVERVIEW: DataLoadScope = {
  ...ATHLETE_LOAD,
  athleteId: null,
  assignedPlansScoped: false,
  executionDateScoped: false,
}

function merge(
  stored: Partial<MobileDataSnapshot>,
  loaded: Partial<AppDataLoadResult>,
  loadScope: DataLoadScope | null = ATHLETE_LOAD,
): MobileDataSnapshot {
  const { savedAt: _, ...empty } = createEmptySnapshot()
  const result: AppDataLoadResult = { ...empty, nutritionLoadState: 'empty', ...loaded }
  if (loadScope) result.loadScope = loadScope
  return mergeMobileAppDataLoadResult({ ...createEmptySnapshot(), ...stored }, result, SAVED_AT)
}

function makePulse(entryDate: string, value: number): DeviceHealthSample {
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

describe('merging everything that was read', () => {
  beforeEach(() => {
    vi.useFakeTimers({ now: new Date('2025-03-10T12:00:00') })
  })
  afterEach(() => {
    vi.useRealTimers()
  })

  it('keeps every day it has read, the points of the open workout and what failed to load', () => {
    const competitions = [{ id: 'cup', title: '', location: '', ageGroup: '', startDate: '2025-04-01' }]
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
    expect(merged.deviceWorkouts).toEqual([
      makeWorkout({ activeCalories: 500, samples: makeWorkoutSamples(200) }),
    ])
    expect(merged.competitions).toEqual(competitions)
    expect(merged.savedAt).toBe(SAVED_AT)
  })

  it("keeps today's pulse while another day is selected", () => {
    const merged = merge(
      { deviceHealthSamples: [makePulse('2025-03-10', 60), makePulse('2025-03-09', 61)] },
      { deviceHealthSamples: [makePulse('2025-03-09', 62)] },
      { ...ATHLETE_LOAD, entryDate: '2025-03-09' },
    )
    expect(merged.deviceHealthSamples).toEqual([makePulse('2025-03-10', 60), makePulse('2025-03-09', 62)])
  })

  it('moves plans of past days into the history and leaves other athletes alone', () => {
    const merged = merge(
      {
        assignedPlans: [
          makePlan('yesterday', '2025-03-09'),
          makePlan('taken off', '2025-03-10'),
          makePlan('withdrawn', '2025-03-11'),
          makePlan("boris's", '2025-03-09', { athleteId: 'boris' }),
        ],
      },
      { assignedPlans: [makePlan('today', '2025-03-10')] },
    )
    expect(merged.assignedPlans.map(plan => plan.id)).toEqual(["boris's", 'today'])
    expect(merged.assignedPlanHistory).toEqual([
      makePlan('yesterday', '2025-03-09', { status: 'completed' }),
      makePlan('taken off', '2025-03-10', { status: 'archived' }),
    ])
  })

  it('leaves all other days and athletes as they were, until an athlete has left the team', () => {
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
    const idsOf = (merged: MobileDataSnapshot) =>
      Object.keys(stored).map(field => merged[field as 'deviceWorkouts'].map(({ id }) => id).sort())

    const team = merge({ ...stored, ...plans }, { ...daysOf('anna', '2025-03-10'), athletes }, OVERVIEW)
    const [ofDay = [], ...others] = idsOf(team)
    expect(ofDay).toEqual(['anna 2025-03-09', 'anna 2025-03-10'])
    // A day's answers to the questionnaire come with the latest ones: none of them counts as deleted.
    expect(others).toEqual([ofDay, ofDay, ofDay, [...ofDay, 'boris 2025-03-10']])

    const one = merge({ ...stored, ...plans }, { athletes }, { ...ATHLETE_LOAD, executionDateScoped: false })
    expect(idsOf(one)[0]).toEqual(['anna 2025-03-09', 'boris 2025-03-10', 'former 2025-03-09'])
    expect(one.competitionPlans).toEqual(plans.competitionPlans)
  })

  it('names what it has covered, and nothing that failed', () => {
    const athletes = [{ athleteId: 'anna' } as CoachAthlete]
    const isRead = (scope: Partial<DataLoadScope>, date: string, ...parts: DayPart[]) => {
      const data = merge({}, { athletes }, { ...OVERVIEW, entryDate: date, ...scope })
      return [isTeamDayRead({ data }, date, ...parts), isDayRead({ data }, 'anna', date, ...parts)]
    }
    const all: DayPart[] = ['plans', 'execution', 'diary', 'readiness', 'devices']
    expect(isRead({}, '2025-03-10', ...all)).toEqual([true, true])
    expect(isRead({}, '2025-03-09', 'execution', 'readiness')).toEqual([true, true])
    expect(isRead({ unavailableFields: ['readinessHistory'] }, '2025-03-10', 'readiness')[1]).toBe(false)
    // An athlete is told the latest answers, and those of today.
    expect(isRead(ATHLETE_LOAD, '2025-03-09', 'readiness')[1]).toBe(false)
    expect(isTeamDayRead({ data: merge({}, {}, OVERVIEW) }, '2025-03-10', 'plans')).toBe(true)
    expect(isTeamDayRead({ data: merge({}, {}) }, '2025-03-10', 'plans')).toBe(false)
  })

  it('keeps what is stored of athletes whom an overview without the roster could not ask for', () => {
    const ofAnna = makeSummary({ id: 'anna, deleted', athleteId: 'anna' })
    const ofBoris = makeSummary({ id: 'boris', athleteId: 'boris' })
    const merged = merge(
      { deviceHealthSummaries: [ofAnna, ofBoris] },
      { assignedPlans: [makePlan('today', '2025-03-10')] },
      { ...OVERVIEW, unavailableFields: ['athletes'] },
    )
    expect(merged.deviceHealthSummaries).toEqual([ofBoris])
  })

  it('tells a day without nutrition from one that failed to load', () => {
    const nutrition = { role: 'canteen', date: '2025-03-10', facilities: [], orders: [] } as const
    const stored = { nutrition: { ...nutrition, facilities: [], orders: [] } }
    expect(merge(stored, { nutritionLoadState: 'unavailable' }, null).nutrition).toEqual(nutrition)
    expect(merge(stored, { nutritionLoadState: 'empty' }, null).nutrition).toBeNull()
  })
})
