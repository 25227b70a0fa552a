/*
 * Checks the sync rules and the stored state without a device, server or real clock. The decision
 * tests pass inputs that break one or more rules and compare the reason code. The state tests feed
 * a built state into one transition and compare the returned object, since the functions change
 * nothing in place. The storage tests write to an in-test `WebStorage` and read the state back.
 * Times are offsets from one fixed moment, so they can be compared exactly.
 */
import { describe, expect, it } from 'vitest'
import { WebStorage } from '../../tests/app/web-storage'
import type { HealthSyncReliabilityState } from '../types/device-health'
import {
  applyHealthSyncReliabilityBlockedDecision,
  beginHealthSyncReliabilityAttempt,
  completeHealthSyncQueueFlush,
  completeHealthSyncReliabilityAttempt,
  decideHealthSyncReliabilityAttempt,
  getHealthSyncReliabilityCopy,
  getHealthSyncRetryDelayMs,
  type HealthSyncDecisionInput,
} from './health-sync-reliability'
import {
  createDefaultHealthSyncReliabilityState,
  getHealthSyncReliabilityStorageKey,
  loadHealthSyncReliabilityState,
  saveHealthSyncReliabilityState,
} from './health-sync-reliability-store'

/**
 * Passed as `now` wherever a result depends on the time. With the real clock, expected values such
 * as `inMinutes(15)` would not match to the millisecond.
 */
const NOW = Date.parse('2026-03-11T08:00:00Z')
/**
 * Negative minutes lie in the past: `inMinutes(-5)` is 07:55 UTC. The format is that of
 * `toISOString`, which the tested code also uses, so strings can be compared directly.
 */
const inMinutes = (minutes: number) => new Date(NOW + minutes * 60_000).toISOString()
const makeState = (change: Partial<HealthSyncReliabilityState> = {}): HealthSyncReliabilityState => ({
  ...createDefaultHealthSyncReliabilityState(),
  ...change,
})

describe('decision whether a sync may start', () => {
  // Ten minutes ahead is within the longest retry delay of 60 minutes, so this state holds back an
  // automatic sync, but not a manual one.
  const withNextAttempt = { lastSuccessAt: inMinutes(-5), nextAutomaticAttemptAt: inMinutes(10) }
  // Rows that break several rules fix the order of the checks: without consent and with a sync
  // running, the answer is `permission_missing`. The last rows cover the limits of the waiting
  // time. 'soon' parses to NaN, which counts as due. 60 minutes ahead still waits, while 61
  // exceeds the longest delay and is ignored.
  const cases: [string, Partial<HealthSyncDecisionInput>][] = [
    ['athlete_required', { userRole: 'coach', consentGranted: false }],
    ['permission_missing', { consentGranted: false, syncInFlight: true }],
    ['sync_in_flight', { syncInFlight: true, trigger: 'manual' }],
    [
      'manual_requested',
      { trigger: 'manual', online: false, currentDay: false, state: makeState(withNextAttempt) },
    ],
    ['app_not_visible', { visible: false, online: false }],
    ['network_unavailable', { online: false, currentDay: false }],
    ['current_day_only', { currentDay: false }],
    ['source_evidence_required', { sourceEvidenceEstablished: false }],
    ['recent_success', { state: makeState({ ...withNextAttempt, status: 'ready' }) }],
    ['retry_not_due', { state: makeState({ ...withNextAttempt, status: 'manual_required' }) }],
    [
      'automatic_due',
      { sourceEvidenceEstablished: false, state: makeState({ lastSuccessAt: inMinutes(-20) }) },
    ],
    ['automatic_due', { state: makeState({ nextAutomaticAttemptAt: 'soon' }) }],
    ['retry_not_due', { state: makeState({ nextAutomaticAttemptAt: inMinutes(60) }) }],
    ['automatic_due', { state: makeState({ nextAutomaticAttemptAt: inMinutes(61) }) }],
  ]
  // The base input meets the conditions for an automatic sync, so a refusal comes from the row's
  // `change`, which is spread last to override it.
  it.each(cases)('%s', (reasonCode, change) => {
    const decision = decideHealthSyncReliabilityAttempt({
      userRole: 'athlete',
      consentGranted: true,
      syncInFlight: false,
      trigger: 'retry_timer',
      visible: true,
      online: true,
      currentDay: true,
      sourceEvidenceEstablished: true,
      state: makeState(),
      now: NOW,
      ...change,
    })
    const shouldRun = ['manual_requested', 'automatic_due'].includes(reasonCode)
    expect(decision).toEqual({ reasonCode, shouldRun })
  })
})

// The two earlier failures must survive the start, because the retry delay is calculated from them
// if this attempt fails too.
it('stores the start of an attempt and keeps all other fields', () => {
  const state = makeState({ consecutiveFailures: 2, nextAutomaticAttemptAt: null })
  expect(beginHealthSyncReliabilityAttempt(state, 'app_start', NOW)).toEqual({
    ...state,
    status: 'checking',
    reasonCode: 'automatic_due',
    lastTrigger: 'app_start',
    lastAttemptAt: inMinutes(0),
  })
})

it('stores the outcome of an attempt and the time of the next one', () => {
  const state = makeState({ consecutiveFailures: 2, lastSuccessAt: inMinutes(-60) })
  // Starts from the same `state` for each outcome, so the results don't build on one another. The
  // count 1.7 checks that fractions are cut off, giving 1.
  const complete = (outcome: 'succeeded' | 'queued' | 'permission_required' | 'no_data' | 'failed') => {
    const attempt = {
      state,
      outcome,
      provider: 'apple_health',
      trigger: 'manual',
      queuedActionCount: 1.7,
    } as const
    const after = completeHealthSyncReliabilityAttempt({ ...attempt, now: NOW })
    expect(after).toMatchObject({ lastAttemptAt: inMinutes(0), lastTrigger: 'manual', queuedActionCount: 1 })
    return [after.status, after.nextAutomaticAttemptAt, after.consecutiveFailures, after.lastSuccessAt]
  }
  expect(complete('succeeded')).toEqual(['ready', inMinutes(15), 0, inMinutes(0)])
  // A queued upload is neither a success nor a failure: the two failures and the old success time
  // stay.
  expect(complete('queued')).toEqual(['queued', inMinutes(5), 2, inMinutes(-60)])
  // No time is set here, because waiting doesn't bring back a permission.
  expect(complete('permission_required')).toEqual(['permission_required', null, 0, inMinutes(-60)])
  expect(complete('no_data')).toEqual(['manual_required', inMinutes(15), 0, inMinutes(-60)])
  // The failure count rises from 2 to 3 before the delay is chosen, so the third delay of 15
  // minutes applies.
  expect(complete('failed')).toEqual(['retry_scheduled', inMinutes(15), 3, inMinutes(-60)])
})

it('waits 1, 5, 15 and then 60 minutes after consecutive failures', () => {
  // Counts below 1 get the first delay, and counts above 4 stay at the last one.
  expect([-1, 0, 1, 2, 3, 4, 10].map(count => getHealthSyncRetryDelayMs(count) / 60_000)).toEqual([
    1, 1, 1, 5, 15, 60, 60,
  ])
})

it('updates the state after a flush with sent, failed and pending health writes', () => {
  const nothing = {
    state: makeState({ status: 'ready', nextAutomaticAttemptAt: inMinutes(3) }),
    queuedActionCount: 0,
    healthSyncedCount: 0,
    healthFailedCount: 0,
    maxPendingAttempts: 0,
    nextAutomaticAttemptAt: null,
    provider: 'direct_watch',
    now: NOW,
  } as const
  expect(completeHealthSyncQueueFlush(nothing)).toEqual(nothing.state)
  // No new time is given, so the stored one, three minutes ahead, must remain.
  expect(completeHealthSyncQueueFlush({ ...nothing, queuedActionCount: 2 })).toMatchObject({
    status: 'queued',
    nextAutomaticAttemptAt: inMinutes(3),
    queuedActionCount: 2,
  })
  // The sent write is applied first: it sets the success time and resets the failures to 0. The
  // failed write then raises them to max(0, 3 - 1) = 2 and adds one, giving 3.
  const mixed = { queuedActionCount: 1, healthSyncedCount: 1, healthFailedCount: 1, maxPendingAttempts: 3 }
  expect(
    completeHealthSyncQueueFlush({ ...nothing, ...mixed, nextAutomaticAttemptAt: inMinutes(15) }),
  ).toMatchObject({
    status: 'retry_scheduled',
    consecutiveFailures: 3,
    lastSuccessAt: inMinutes(0),
    nextAutomaticAttemptAt: inMinutes(15),
  })
})

it('records a missing network as the reason for a refused sync, but not a running sync', () => {
  const state = makeState()
  const refuse = (reasonCode: 'sync_in_flight' | 'network_unavailable') =>
    applyHealthSyncReliabilityBlockedDecision(state, { reasonCode, shouldRun: false }, 'app_start')
  // `toBe` checks for the same object, not just equal content.
  expect(refuse('sync_in_flight')).toBe(state)
  expect(refuse('network_unavailable')).toMatchObject({ status: 'offline', lastTrigger: 'app_start' })
})

// Rows hold the expected status, the expected reason and the stored fields. A leftover `offline`
// or `checking` is replaced, with failures taking precedence over queued actions, and those over
// an earlier success. The last row has a lasting status and stays as it is.
it.each([
  ['retry_scheduled', 'sync_failed', { status: 'offline', consecutiveFailures: 1, queuedActionCount: 1 }],
  ['queued', 'queued_for_upload', { status: 'checking', queuedActionCount: 1, lastSuccessAt: inMinutes(-5) }],
  ['ready', 'sync_succeeded', { status: 'offline', lastSuccessAt: inMinutes(-5) }],
  ['idle', 'not_started', { status: 'checking' }],
  [
    'manual_required',
    'source_data_missing',
    { status: 'manual_required', reasonCode: 'source_data_missing' },
  ],
] as const)('shows the status %s (%s) when a retry is not due yet', (status, reasonCode, change) => {
  const refusal = { reasonCode: 'retry_not_due', shouldRun: false } as const
  const after = applyHealthSyncReliabilityBlockedDecision(makeState(change), refusal, 'retry_timer')
  expect(after).toMatchObject({ status, reasonCode })
})

it('replaces invalid values of the stored state by defaults', () => {
  const storage = new WebStorage()
  const initial = makeState()
  // Writes the raw record past `saveHealthSyncReliabilityState`, so that the loader itself has to
  // deal with invalid content.
  const load = (record: unknown) => {
    storage.setItem(getHealthSyncReliabilityStorageKey('u1'), JSON.stringify(record))
    return loadHealthSyncReliabilityState('u1', storage)
  }
  // An unsuitable `schemaVersion` discards the whole record, including its valid status 'ready'.
  for (const record of [null, 5, [], {}, { ...initial, schemaVersion: '2', status: 'ready' }]) {
    expect(load(record)).toEqual(initial)
  }
  // Here the record is kept and damaged fields fall back one by one. Usable values are normalized
  // instead: 2.7 becomes 2, and a date without a time becomes midnight UTC.
  const damaged = { status: 'fine', lastTrigger: 5, lastAttemptAt: 'soon', consecutiveFailures: -3 }
  expect(load({ ...initial, ...damaged, queuedActionCount: 2.7, lastSuccessAt: '2026-03-11' })).toEqual({
    ...initial,
    queuedActionCount: 2,
    lastSuccessAt: '2026-03-11T00:00:00.000Z',
  })
})

it('stores one state for each user, and nothing if nobody is signed in', () => {
  const storage = new WebStorage()
  saveHealthSyncReliabilityState('u1', makeState({ queuedActionCount: 2 }), storage)
  saveHealthSyncReliabilityState(null, makeState(), storage)
  expect(loadHealthSyncReliabilityState('u2', storage)).toEqual(makeState())
  // One entry shows that the save without a user wrote nothing, and that loading the state of `u2`
  // didn't create one.
  expect(storage.length).toBe(1)
})

it('returns the texts for a state', () => {
  // The label is chosen by the status and the detail by the reason code, so this covers both
  // lookups.
  expect(getHealthSyncReliabilityCopy(makeState(), 'ru')).toMatchObject({
    statusLabel: 'Ожидает первого запуска',
    statusDetail: 'Нажмите синхронизацию один раз, чтобы подтвердить источник.',
  })
})
