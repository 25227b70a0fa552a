/*
 * Tests how a load for one athlete changes the stored snapshot: what it replaces, what moves to
 * the history and what has to stay. The clock stands at 2025-03-10, and `merge` loads for the
 * athlete 'anna', by default for that day and in the mode 'active'. A domain with an empty list
 * means that the server answered with nothing, which differs from a domain that is left out.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { makePlan } from '../../tests/records'
import type { ReadinessEntry } from '../types/readiness'
import type { MobileDataSnapshot, TrainingDataLoadResult, TrainingPlanMode } from '../types/snapshot'
import type { AdaptedPlan, CoachDiaryEntry, ExecutionResult, PrescriptionChange } from '../types/training'
import { createEmptySnapshot, normalizeMobileDataSnapshot } from './snapshot'
import { mergeTrainingData } from './training-data'

const LOADED_AT = '2025-03-10T12:00:00Z'

/**
 * Stored fields that a test does not name are empty, so each test lists only the records that
 * matter to it.
 */
function merge(
  stored: Partial<MobileDataSnapshot>,
  domains: TrainingDataLoadResult['domains'],
  entryDate = '2025-03-10',
  planMode: TrainingPlanMode = 'active',
): MobileDataSnapshot {
  return mergeTrainingData(
    { ...createEmptySnapshot(), ...stored },
    { scope: { athleteId: 'anna', entryDate, planMode }, domains, loadedAt: LOADED_AT, unavailable: [] },
  )
}

/**
 * Only `assignedPlanId` varies, because it ties the adaptation to the plan whose change or removal
 * can make it outdated.
 */
function adaptPlan(assignedPlanId: string): AdaptedPlan {
  return {
    assignedPlanId,
    athleteId: 'anna',
    dayDate: '2025-03-10',
    readinessStatus: 'yellow',
    readinessScore: 60,
    explanation: [],
    sessions: [],
    removedBlocks: [],
    reducedBlocks: [],
    replacedBlocks: [],
  }
}

describe('mergeTrainingData', () => {
  // The time has no zone and is therefore read as local time. The local date is then 2025-03-10
  // wherever the tests run, and noon keeps it away from midnight.
  beforeEach(() => {
    vi.useFakeTimers({ now: new Date('2025-03-10T12:00:00') })
  })
  afterEach(() => {
    vi.useRealTimers()
  })

  const yesterday = makePlan('P1', '2025-03-09')
  const today = makePlan('P2', '2025-03-10')
  const planOfOtherAthlete = makePlan('Q', '2025-03-10', { athleteId: 'boris' })

  it("replaces the athlete's active plans, and moves past plans and those removed today to the history", () => {
    const replacement = makePlan('P3', '2025-03-10')
    const merged = merge(
      { assignedPlans: [yesterday, today, planOfOtherAthlete], adaptedPlan: adaptPlan('P2') },
      { plans: [replacement] },
    )
    // The other athlete's plan is outside the scope, so it survives although the response does not
    // contain it.
    expect(merged.assignedPlans).toEqual([planOfOtherAthlete, replacement])
    // Neither P1 nor P2 is in the response. P1 lies before today and counts as completed, while P2
    // was withdrawn on its own day and counts as archived.
    expect(merged.assignedPlanHistory).toEqual([
      { ...yesterday, status: 'completed' },
      { ...today, status: 'archived' },
    ])
    // The adaptation was made for P2, which is no longer active.
    expect(merged.adaptedPlan).toBeNull()
    expect(merged.savedAt).toBe(LOADED_AT)
    expect(merged.trainingCoverage).toEqual({ '["anna","plans","active"]': LOADED_AT })
  })

  it('keeps the adapted plan if its assigned plan is unchanged', () => {
    // The stored plan has been normalized and the loaded one has not, so this also shows that the
    // difference in form alone does not discard the adaptation.
    const stored = normalizeMobileDataSnapshot({
      ...createEmptySnapshot(),
      assignedPlans: [today],
      adaptedPlan: adaptPlan('P2'),
    })
    expect(merge(stored, { plans: [today] }).adaptedPlan).toEqual(adaptPlan('P2'))
  })

  it('adds plans of a past day to the history even if the server calls them active', () => {
    const merged = merge(
      { assignedPlanHistory: [makePlan('deleted', '2025-03-09'), makePlan('older', '2025-03-08')] },
      { plans: [yesterday] },
      '2025-03-09',
      'day',
    )
    expect(merged.assignedPlans).toEqual([])
    // The read covers 2025-03-09 only: 'deleted' is of that day and missing from the response, so
    // it goes, while 'older' is of the day before and keeps its status.
    expect(merged.assignedPlanHistory.map(plan => [plan.id, plan.status])).toEqual([
      ['older', 'active'],
      ['P1', 'completed'],
    ])
  })

  it('removes missing reports and readiness entries of the loaded day, but no coach diary entries', () => {
    const readiness = (entryDate: string) => ({ athleteId: 'anna', entryDate }) as ReadinessEntry
    // Results without a date, as older servers send them: the date of the plan counts.
    const result = (assignedPlanId: string) =>
      ({ id: assignedPlanId, athleteId: 'anna', assignedPlanId }) as ExecutionResult
    const stored = {
      assignedPlans: [today],
      assignedPlanHistory: [yesterday],
      coachDiaryEntries: [{ id: 'note', ...readiness('2025-03-10') } as unknown as CoachDiaryEntry],
      executionResults: [result('P1'), result('P2')],
      readinessEntry: readiness('2025-03-10'),
      readinessHistory: [readiness('2025-03-10'), readiness('2025-03-09')],
    }
    const domains = { diary: [], execution: [], readiness: [] }

    const merged = merge(stored, domains)
    // The loaded day is 2025-03-10. The result of P2 gets that date from its plan and is removed,
    // and the result of P1 belongs to the day before and stays.
    expect(merged.coachDiaryEntries).toEqual(stored.coachDiaryEntries)
    expect(merged.executionResults).toEqual([result('P1')])
    expect(merged.readinessHistory).toEqual([readiness('2025-03-09')])
    expect(merged.readinessEntry).toBeNull()
    // A read of yesterday must not clear the readiness entry shown for today.
    expect(merge(stored, domains, '2025-03-09').readinessEntry).toEqual(readiness('2025-03-10'))
  })

  it('removes a missing prescription change only if the athlete has not confirmed it', () => {
    const change = (id: string, fields: Partial<PrescriptionChange>) =>
      ({ id, athleteId: 'anna', entryDate: '2025-03-10', isCurrent: true, ...fields }) as PrescriptionChange
    // Each of the last three changes differs from the first in one respect (confirmed, no longer
    // current, another day), and each of these is enough to keep it.
    const merged = merge(
      {
        prescriptionChanges: [
          change('unconfirmed', { acknowledgedAt: null }),
          change('confirmed', { acknowledgedAt: LOADED_AT }),
          change('replaced', { acknowledgedAt: null, isCurrent: false }),
          change('tomorrow', { acknowledgedAt: null, entryDate: '2025-03-11' }),
        ],
      },
      { prescriptionChanges: [] },
    )
    expect(merged.prescriptionChanges?.map(({ id }) => id)).toEqual(['confirmed', 'replaced', 'tomorrow'])
  })
})
