/*
 * Checks what happens to a snapshot on its way out of and into storage, and how a new review joins
 * the stored ones. Normalizing must turn any stored value, even a damaged one, into a complete
 * snapshot, while compacting drops bulky data but keeps the marks and versions that are still
 * needed. The inputs are mostly larger than a limit or in an unhelpful order, so the expected
 * lists show both what is cut and which end it is cut from.
 */
import { describe, expect, it, vi } from 'vitest'
import { makePlan, makeSummary, makeWorkout, makeWorkoutSamples } from '../../tests/records'
import { areWorkoutsMissing, markWorkoutsMissing } from '../lib/device-health/day/missing-workouts'
import type { CoachAiReview } from '../types/coach-review'
import type { DeviceHealthSample } from '../types/device-health'
import type { NutritionDay } from '../types/nutrition'
import type { MobileDataSnapshot } from '../types/snapshot'
import {
  compactSnapshotForStorage,
  createEmptySnapshot,
  normalizeMobileDataSnapshot,
  upsertCoachAiReviewHistory,
} from './snapshot'

/** Accepts any value, because stored data may be damaged. */
const normalizeStored = (stored: unknown) => normalizeMobileDataSnapshot(stored as MobileDataSnapshot)

describe('normalizeMobileDataSnapshot', () => {
  // The last case gives each field a value of the wrong type, and each must fall back to its own
  // empty value instead of making the whole snapshot fail.
  it.each([null, undefined, 7, {}, { assignedPlans: null, deviceWorkouts: 'x', nutrition: [], savedAt: 1 }])(
    'returns an empty snapshot for %j',
    stored => expect(normalizeStored(stored)).toEqual(createEmptySnapshot()),
  )

  it('removes invalid records', () => {
    const plan = makePlan('plan', '2025-03-10')
    // Incomplete records are dropped, not completed with default values. Two of the damaged plans
    // have the id of the valid one and differ only in `day`.
    const normalized = normalizeStored({
      assignedPlans: [null, 3, {}, { ...plan, day: null }, { ...plan, day: { sessions: 1 } }, plan],
      deviceWorkoutLinks: [{ id: 'link', assignedBlockId: 'block' }],
      deviceWorkouts: [{}, makeWorkout()],
      readinessHistory: [{ athleteId: 'anna' }],
      historyCoverage: { anna: { totalCount: 3 } },
    })
    expect(normalized.assignedPlans.map(({ id }) => id)).toEqual(['plan'])
    expect(normalized.deviceWorkouts).toEqual([makeWorkout()])
    expect(normalized).toMatchObject({ deviceWorkoutLinks: [], readinessHistory: [], historyCoverage: {} })
  })

  it('removes entries of `trainingCoverage` after 30 days', () => {
    // The time limit is checked against the current time, so the clock is fixed. The values are
    // the times, and the limit must fall between them: 28 February 23:00 is too old on 31 March, 1
    // March 01:00 is not.
    vi.useFakeTimers({ now: new Date('2025-03-31T12:00:00') })
    const trainingCoverage = { old: '2025-02-28T23:00:00Z', recent: '2025-03-01T01:00:00Z' }
    const normalized = normalizeStored({ trainingCoverage })
    // Restores the clock before the check, so that a failed expectation can't leave the fixed time
    // to later tests.
    vi.useRealTimers()
    expect(Object.keys(normalized.trainingCoverage ?? {})).toEqual(['recent'])
  })

  it('removes duplicate plans from the history', () => {
    const normalized = normalizeMobileDataSnapshot({
      ...createEmptySnapshot(),
      assignedPlans: [makePlan('current', '2025-03-10')],
      assignedPlanHistory: [
        makePlan('duplicate', '2025-03-01', { templateName: 'old' }),
        makePlan('current', '2025-03-10'),
        makePlan('single', '2025-03-02'),
        makePlan('duplicate', '2025-03-01', { templateName: 'new' }),
      ],
    })
    // Of two entries with the same id, the later one wins, here the one named `new`. The plan
    // `current` leaves the history because `assignedPlans` already contains it.
    expect(normalized.assignedPlanHistory.map(plan => [plan.id, plan.templateName])).toEqual([
      ['duplicate', 'new'],
      ['single', ''],
    ])
  })

  it('keeps the 200 latest workouts', () => {
    // `Date.UTC` carries extra days into the next month: index 31 gives 2024-02-01. Each workout
    // therefore has a day of its own.
    const dayOf = (index: number) => new Date(Date.UTC(2024, 0, 1 + index)).toISOString().slice(0, 10)
    const deviceWorkouts = Array.from({ length: 250 }, (_, index) =>
      makeWorkout({ id: `run ${index}`, entryDate: dayOf(index) }),
    )
    const kept = normalizeMobileDataSnapshot({ ...createEmptySnapshot(), deviceWorkouts }).deviceWorkouts
    // The input runs from old to new, so cutting it without sorting would keep the wrong end. Of
    // the indexes 0 to 249, the latest 200 are 249 down to 50.
    expect([kept.length, kept[0]?.id, kept.at(-1)?.id]).toEqual([200, 'run 249', 'run 50'])
  })
})

describe('compactSnapshotForStorage', () => {
  it('leaves out raw data, workout samples and old measurements', () => {
    const sample = (day: number, second: number) =>
      ({
        entryDate: `2025-03-0${day}`,
        metric: 'heart_rate',
        sampledAt: new Date(Date.UTC(2025, 2, day, 0, 0, second)).toISOString(),
        rawPayload: { steps: 1 },
      }) as unknown as DeviceHealthSample
    // Three days with 2,500 measurements each, plus one of another metric, make 7,501, so at least
    // 1,501 must go to meet the limit of 6,000.
    const days = [1, 2, 3].flatMap(day => Array.from({ length: 2500 }, (_, second) => sample(day, second)))
    const compact = compactSnapshotForStorage({
      ...createEmptySnapshot(),
      deviceHealthSamples: [...days, { ...sample(3, 1), metric: 'steps' as 'stress' }],
      deviceHealthSummaries: [
        makeSummary({ rawPayload: { steps: 5000, queryErrors: [] } }),
        markWorkoutsMissing(makeSummary({ rawPayload: null })),
      ],
      deviceWorkouts: [makeWorkout({ samples: makeWorkoutSamples(3), rawPayload: { files: [] } })],
    })
    expect(compact.deviceHealthSamples.length).toBeLessThanOrEqual(6000)
    // Even the oldest day still has its latest measurement, the one at second 2499, but without
    // the raw data.
    expect(compact.deviceHealthSamples.at(-1)).toEqual({ ...sample(1, 2499), rawPayload: null })
    expect(compact.deviceHealthSummaries[0]).toEqual(makeSummary({ rawPayload: { steps: 5000 } }))
    // The mark for missing workouts must survive although other raw data is removed, and a summary
    // without it must not gain one.
    expect(compact.deviceHealthSummaries.map(areWorkoutsMissing)).toEqual([false, true])
    expect(compact.deviceWorkouts).toEqual([makeWorkout()])
  })

  it('keeps the current, the published and the newest version of orders and targets', () => {
    const createVersions = (currentVersion: number, publishedVersion: number | null, count: number) => ({
      currentVersion,
      publishedVersion,
      versions: Array.from({ length: count }, (_, index) => ({ version: index + 1 })),
    })
    const nutrition = {
      role: 'coach',
      facilities: [],
      orders: [{ order: createVersions(5, 3, 6) }],
      dailyTargets: [{ target: createVersions(4, null, 4) }, { target: null }],
    } as unknown as NutritionDay
    // The order keeps version 6 as the newest, 5 as the current and 3 as the published one. The
    // target has no published version and its current one is also the newest, so the next newest,
    // 3 and 2, are kept too.
    expect(compactSnapshotForStorage({ ...createEmptySnapshot(), nutrition }).nutrition).toMatchObject({
      orders: [{ order: { versions: [{ version: 6 }, { version: 5 }, { version: 3 }] } }],
      dailyTargets: [
        { target: { versions: [{ version: 4 }, { version: 3 }, { version: 2 }] } },
        { target: null },
      ],
    })
  })
})

it('keeps the newest 300 reviews of the server, and none that the app has created', () => {
  const review = (generatedAt: string, fields: Partial<CoachAiReview> = {}) =>
    ({
      athleteId: 'anna',
      entryDate: '2025-03-10',
      generatedAt,
      source: 'model',
      observation: '',
      riskNotes: [],
      tomorrowActions: [],
      ...fields,
    }) as unknown as CoachAiReview
  // The endings run from 999 down to 700. All have three digits, so their order as text is also
  // their order as numbers, from new to old.
  const stored = Array.from({ length: 300 }, (_, index) => review(`2025-01-01T${String(999 - index)}`))
  const newest = review('2025-03-10T12:00:00Z', { observation: 'first' })
  const listed = upsertCoachAiReviewHistory(stored, newest)
  // The list is already full with 300 reviews, so the new one at the front pushes out the last,
  // which is the oldest.
  expect(listed).toEqual([newest, ...stored.slice(0, 299)])

  // Here the newest review comes last, so normalizing must sort before it cuts. Otherwise this
  // review would be the one that is lost.
  const listedByServer = { ...createEmptySnapshot(), coachAiReviews: [...stored, newest] }
  expect(normalizeMobileDataSnapshot(listedByServer).coachAiReviews).toEqual(listed)

  // Only the observation differs, so this replaces the stored review. If it were added instead,
  // another old review would be pushed out.
  const updated = { ...newest, observation: 'second' }
  expect(upsertCoachAiReviewHistory(listed, updated)).toEqual([updated, ...stored.slice(0, 299)])
  // A review with the source `local-rules` is neither added nor kept if it is already in the list.
  const localReview = review('2025-03-11T12:00:00Z', { source: 'local-rules' })
  expect(upsertCoachAiReviewHistory([localReview, newest], localReview)).toEqual([newest])
})
