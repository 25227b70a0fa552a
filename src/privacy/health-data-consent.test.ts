import { expect, it } from 'vitest'
import { WebStorage } from '../../tests/app/web-storage'
import type { PendingSyncAction } from '../types/sync'
import {
  createDefaultHealthDataConsent,
  declineHealthDataConsent,
  grantHealthDataConsent,
  isHealthDataConsentGranted,
  isKeptBack,
  loadHealthDataConsent,
  normalizeHealthDataConsent,
  removeQueuedHealthDataActions,
  revokeHealthDataConsent,
  saveHealthDataConsent,
  shouldShowHealthDataOnboarding,
} from './health-data-consent'

const MOMENT = '2026-03-11T08:00:00.000Z'
const granted = grantHealthDataConsent(MOMENT)

it.each<[string, unknown, string, boolean]>([
  ['a grant', granted, 'granted', true],
  [
    'a grant with foreign purposes',
    { ...granted, rawExternalAiAllowed: true, purposes: ['ads'] },
    'granted',
    true,
  ],
  ['a grant at no readable moment', { ...granted, grantedAt: 'вчера' }, 'granted', false],
  ['a revocation', revokeHealthDataConsent(granted, MOMENT), 'revoked', false],
  ['a grant of other terms', { ...granted, version: '2025-01-01.v1' }, 'not_requested', false],
  ['an unknown decision', { ...granted, status: 'maybe' }, 'not_requested', false],
  ['a list', [granted], 'not_requested', false],
])('%s, read from the phone', (_case, stored, status, isGranted) => {
  const consent = normalizeHealthDataConsent(stored)
  expect(consent).toMatchObject({ status, rawExternalAiAllowed: false, purposes: granted.purposes })
  expect(isHealthDataConsentGranted(consent)).toBe(isGranted)
  expect(shouldShowHealthDataOnboarding('athlete', consent)).toBe(status === 'not_requested')
})

it.each([
  ['another answer', { ...granted, phone: 'own' as const }, 'granted'],
  ['a revocation', revokeHealthDataConsent(granted, MOMENT), 'not_requested'],
])('%s, which a full phone does not take', (_case, decision, status) => {
  const storage = new WebStorage()
  saveHealthDataConsent('u1', granted, storage)
  storage.isFull = true
  expect(() => saveHealthDataConsent('u1', decision, storage)).toThrow()
  expect(loadHealthDataConsent('u1', storage).status).toBe(status)
})

it.each([
  [
    'to new terms',
    normalizeHealthDataConsent({ ...granted, version: '2025-01-01.v1', phone: 'first' }),
    true,
  ],
  ['at the first start', undefined, false],
])('days after a "no" %s', (_case, former, isKept) => {
  const declined = declineHealthDataConsent('2026-03-12T08:00:00.000Z', former)
  const consent = grantHealthDataConsent('2026-03-20T08:00:00.000Z', normalizeHealthDataConsent(declined))
  expect(isKeptBack(consent, '2026-03-15')).toBe(isKept)
})

it('is withdrawn and stored with the fields that it always had', () => {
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
  expect(revoked).toStrictEqual({ ...agreed, status: 'revoked', revokedAt: '2026-03-12T08:00:00.000Z' })
  const storage = new WebStorage()
  saveHealthDataConsent('u1', revoked, storage)
  expect(JSON.parse(storage.getItem(storage.key(0) ?? '') ?? '')).toStrictEqual(revoked)
  const ofOtherTerms = normalizeHealthDataConsent({ ...revoked, version: '2025-01-01.v1' })
  expect(ofOtherTerms).toMatchObject(createDefaultHealthDataConsent())
})

it('keeps the days back since the first of two withdrawals, also under new terms', () => {
  const first = revokeHealthDataConsent(granted, '2026-03-12T08:00:00.000Z')
  const second = revokeHealthDataConsent(first, '2026-03-14T08:00:00.000Z')
  const former = normalizeHealthDataConsent({ ...second, version: '2025-01-01.v1' })
  const consent = grantHealthDataConsent('2026-03-20T08:00:00.000Z', former)
  const days = ['2026-03-11', '2026-03-12', '2026-03-13', '2026-03-14', '2026-03-19', '2026-03-20']
  expect(days.filter(day => isKeptBack(consent, day))).toEqual(days.slice(1, -1))
})

it('takes only the health data of one user out of the queue', () => {
  const queue = [
    { id: 'mine', kind: 'device-health', ownerUserId: 'u1', status: 'invalid' },
    { id: 'theirs', kind: 'device-health', ownerUserId: 'u2' },
    { id: 'readiness', kind: 'readiness', ownerUserId: 'u1' },
    { id: 'workouts', kind: 'device-workouts', ownerUserId: 'u1' },
  ] as PendingSyncAction[]
  const ids = (owner?: string) => removeQueuedHealthDataActions(queue, owner).queue.map(({ id }) => id)

  expect(removeQueuedHealthDataActions(queue, 'u1').removedCount).toBe(2)
  expect(ids('u1')).toEqual(['theirs', 'readiness'])
  expect(ids()).toEqual(['readiness'])
})
