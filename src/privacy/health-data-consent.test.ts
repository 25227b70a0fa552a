/*
 * Checks how a consent changes through granting, declining, revoking, saving and reading, and what
 * follows for excluded days and queued writes. Most cases pass a decision through
 * normalizeHealthDataConsent, as a restart of the app would, because periods without consent have
 * to survive that step. Times are passed in explicitly, so the results don't depend on the clock.
 * The tests that store something create their own WebStorage.
 */
import { expect, it } from 'vitest'
import { WebStorage } from '../../tests/app/web-storage'
import type { PendingSyncAction } from '../types/sync'
import {
  createDefaultHealthDataConsent,
  declineHealthDataConsent,
  grantHealthDataConsent,
  isExcludedDay,
  isHealthDataConsentGranted,
  loadHealthDataConsent,
  normalizeHealthDataConsent,
  removeQueuedHealthDataActions,
  revokeHealthDataConsent,
  saveHealthDataConsent,
  shouldShowHealthDataOnboarding,
} from './health-data-consent'

const TIMESTAMP = '2026-03-11T08:00:00.000Z'
/**
 * Shared by the tests, which spread it into variants and must not change it. It carries the
 * current version, so a case about other terms has to override that field.
 */
const granted = grantHealthDataConsent(TIMESTAMP)

it.each<[string, unknown, string, boolean]>([
  ['a granted consent', granted, 'granted', true],
  [
    'a granted consent with unknown purposes, which it replaces',
    { ...granted, rawExternalAiAllowed: true, purposes: ['ads'] },
    'granted',
    true,
  ],
  [
    'a granted consent with an invalid time, which does not count',
    { ...granted, grantedAt: 'вчера' },
    'granted',
    false,
  ],
  ['a revoked consent', revokeHealthDataConsent(granted, TIMESTAMP), 'revoked', false],
  [
    'a consent to other terms as not requested',
    { ...granted, version: '2025-01-01.v1' },
    'not_requested',
    false,
  ],
  ['an unknown status as not requested', { ...granted, status: 'maybe' }, 'not_requested', false],
  ['a list as not requested', [granted], 'not_requested', false],
])('reads %s', (_case, stored, status, isGranted) => {
  // Purposes and rawExternalAiAllowed are never taken from the stored value, so the expectation
  // below is the same for all rows. With an invalid time the status stays "granted", but the
  // consent doesn't count and the athlete isn't asked again.
  const consent = normalizeHealthDataConsent(stored)
  expect(consent).toMatchObject({ status, rawExternalAiAllowed: false, purposes: granted.purposes })
  expect(isHealthDataConsentGranted(consent)).toBe(isGranted)
  expect(shouldShowHealthDataOnboarding('athlete', consent)).toBe(status === 'not_requested')
})

it.each([
  [
    "keeps the stored consent if only the phone's owner changes",
    { ...granted, phone: 'own' as const },
    'granted',
  ],
  [
    'deletes the stored consent if the new one is revoked',
    revokeHealthDataConsent(granted, TIMESTAMP),
    'not_requested',
  ],
])('when the storage is full, %s', (_case, decision, status) => {
  const storage = new WebStorage()
  saveHealthDataConsent('u1', granted, storage)
  // Set only after the first save, so that there is an old consent which the failing save can keep
  // or delete.
  storage.isFull = true
  expect(() => saveHealthDataConsent('u1', decision, storage)).toThrow()
  expect(loadHealthDataConsent('u1', storage).status).toBe(status)
})

it.each([
  [
    'excludes the days after a refusal of new terms',
    normalizeHealthDataConsent({ ...granted, version: '2025-01-01.v1', phone: 'first' }),
    true,
  ],
  ['does not exclude the days after a refusal at the first start', undefined, false],
])('%s', (_case, former, isExcluded) => {
  // A period is recorded only if the former consent has a phone answer. The first row has one, so
  // its refusal runs from the 12th to the 20th and covers the 15th. The second row has none and
  // records nothing.
  const declined = declineHealthDataConsent('2026-03-12T08:00:00.000Z', former)
  const consent = grantHealthDataConsent('2026-03-20T08:00:00.000Z', normalizeHealthDataConsent(declined))
  expect(isExcludedDay(consent, '2026-03-15')).toBe(isExcluded)
})

it('stores a revoked consent without empty optional fields', () => {
  const { grantedAt, version, purposes } = granted
  const agreed = {
    version,
    purposes,
    grantedAt,
    declinedAt: null,
    revokedAt: null,
    rawExternalAiAllowed: false,
  }
  const revoked = revokeHealthDataConsent({ ...agreed, status: 'granted' }, '2026-03-12T08:00:00.000Z')
  // Strict equality also fails on keys that are present but undefined, so phone and refusals must
  // be left out altogether.
  expect(revoked).toStrictEqual({ ...agreed, status: 'revoked', revokedAt: '2026-03-12T08:00:00.000Z' })
  const storage = new WebStorage()
  saveHealthDataConsent('u1', revoked, storage)
  expect(JSON.parse(storage.getItem(storage.key(0) ?? '') ?? '')).toStrictEqual(revoked)
  // Under other terms the withdrawal moves from revokedAt to refusals. The match below allows that
  // extra field.
  const ofOtherTerms = normalizeHealthDataConsent({ ...revoked, version: '2025-01-01.v1' })
  expect(ofOtherTerms).toMatchObject(createDefaultHealthDataConsent())
})

it('excludes the days since the first of two withdrawals, even if the terms have changed', () => {
  const first = revokeHealthDataConsent(granted, '2026-03-12T08:00:00.000Z')
  const second = revokeHealthDataConsent(first, '2026-03-14T08:00:00.000Z')
  const former = normalizeHealthDataConsent({ ...second, version: '2025-01-01.v1' })
  const consent = grantHealthDataConsent('2026-03-20T08:00:00.000Z', former)
  const days = ['2026-03-11', '2026-03-12', '2026-03-13', '2026-03-14', '2026-03-19', '2026-03-20']
  // Both periods end with the consent on the 20th, and the one from the 12th covers the other. The
  // day of the withdrawal is excluded, the day of the new consent isn't.
  expect(days.filter(day => isExcludedDay(consent, day))).toEqual(days.slice(1, -1))
})

it('removes only the health writes of the given user from the queue', () => {
  const queue = [
    { id: 'mine', kind: 'device-health', ownerUserId: 'u1', status: 'invalid' },
    { id: 'theirs', kind: 'device-health', ownerUserId: 'u2' },
    { id: 'readiness', kind: 'readiness', ownerUserId: 'u1' },
    { id: 'workouts', kind: 'device-workouts', ownerUserId: 'u1' },
  ] as PendingSyncAction[]
  // No consent is passed, so the default one applies, which forbids all health writes. Without an
  // owner, those of u2 go as well.
  const ids = (owner?: string) => removeQueuedHealthDataActions(queue, owner).queue.map(({ id }) => id)

  expect(removeQueuedHealthDataActions(queue, 'u1').removedCount).toBe(2)
  expect(ids('u1')).toEqual(['theirs', 'readiness'])
  expect(ids()).toEqual(['readiness'])
})
