/*
 * Tests the connection state and the status text made from it. The first part feeds single
 * responses to `observeMobileConnection` and compares the whole new state. The second checks which
 * user records confirm a sign-in. The last part starts from a state without problems, changes a
 * few fields and checks which text wins. No request is sent: the responses are plain objects.
 */
import { describe, expect, it } from 'vitest'
import type { MobileConnectionState } from '../types/session'
import {
  type ConnectionStatusInput,
  confirmMobileSessionIdentity,
  createMobileConnectionState,
  getMobileConnectionStatus,
  isMobileSessionIdentity,
  observeMobileConnection,
} from './connection-status'

const VERIFIED = createMobileConnectionState(true)
/**
 * Has no failed reads because the tests reach it from `VERIFIED`, which has none either.
 */
const EXPIRED: MobileConnectionState = { session: 'expired', failedReads: [] }

describe('the connection state after a response of the server', () => {
  // Columns: case, request, status code and the failed reads expected afterwards. A null status
  // code means that no response arrived.
  it.each([
    ['adds a read without a response', 'GET /plans', null, ['/execution', '/plans']],
    ['adds a read with a server error', 'GET /plans', 503, ['/execution', '/plans']],
    ['adds a refused read', 'GET /plans', 403, ['/execution', '/plans']],
    [
      'adds a read that was refused because of too many requests',
      'GET /plans',
      429,
      ['/execution', '/plans'],
    ],
    ['does not add a failed read twice', 'GET /execution', 500, ['/execution']],
    ['keeps a failed read that returns 404', 'GET /execution', 404, ['/execution']],
    [
      'distinguishes reads with different queries',
      'GET /execution?scope=all',
      500,
      ['/execution', '/execution?scope=all'],
    ],
    ['removes a read that works again', 'GET /execution', 200, []],
    ['ignores a failed write', 'POST /plans', 500, ['/execution']],
    ['ignores a failed error report', 'GET /client-errors', 500, ['/execution']],
  ])('%s', (_case, request, statusCode, failedReads) => {
    // Splits "GET /execution?scope=all" into method and path. The query stays part of the path,
    // which is why this read counts as different from "/execution".
    const [method = '', path = ''] = request.split(' ')
    // One read has already failed, so each row shows what happens to an existing entry as well as
    // to the new one.
    const state: MobileConnectionState = { session: 'verified', failedReads: ['/execution'] }
    expect(observeMobileConnection(state, { path, method, statusCode })).toEqual({
      session: 'verified',
      failedReads,
    })
  })

  it('an expired session stays expired, whatever response arrives later', () => {
    // Uses a write on purpose: 401 ends the session for any method, while other errors of a write
    // are ignored.
    const late = { path: '/plans', method: 'POST', statusCode: 401 }
    expect(observeMobileConnection(VERIFIED, late)).toEqual(EXPIRED)
    // Even a successful read doesn't bring the session back, nor does a confirmed identity in the
    // next line.
    expect(observeMobileConnection(EXPIRED, { ...late, method: 'GET', statusCode: 200 })).toEqual(EXPIRED)
    expect(confirmMobileSessionIdentity(EXPIRED)).toEqual(EXPIRED)
    // A 401 from the sign-in request itself says nothing about the current session, so the state
    // stays as it was.
    expect(observeMobileConnection(VERIFIED, { ...late, path: '/auth/login' })).toEqual(VERIFIED)
  })
})

it('accepts only a complete record of the same user as confirmation of the sign-in', () => {
  const user = { id: 'u1', fullName: 'Тимур', email: 't@kaldrin.example', role: 'athlete', athleteId: 'a1' }
  expect(isMobileSessionIdentity(user, 'u1')).toBe(true)
  expect(isMobileSessionIdentity({ ...user, athleteId: null }, 'u1')).toBe(true)
  // Each record differs from the valid one in a single field, after two values that are no user
  // record at all. An undefined `athleteId` is rejected although null is accepted: the field has
  // to be present.
  const others = [
    null,
    [],
    { ...user, id: 'u2' },
    { ...user, role: 'guest' },
    { ...user, athleteId: undefined },
  ]
  // Collects the records that were accepted by mistake, so a failure shows which ones they are.
  expect(others.filter(other => isMobileSessionIdentity(other, 'u1'))).toEqual([])
})

describe('the connection status', () => {
  // Nothing here needs attention. Each row below overrides only the fields that it is about.
  const calm: ConnectionStatusInput = {
    connection: VERIFIED,
    isOnline: true,
    isSyncing: false,
    pendingCount: 0,
    failedCount: 0,
    savedAt: null,
  }
  const incomplete: MobileConnectionState = { session: 'verified', failedReads: ['/plans'] }

  // Most rows make two conditions true at once, so they fail if the order of the priorities
  // changes. Columns: case, changed fields, expected text and tone.
  it.each<[string, Partial<ConnectionStatusInput>, string, string]>([
    ['shows the confirmed sign-in if nothing else applies', {}, 'Вход подтверждён', 'neutral'],
    [
      'prefers an expired session to a missing network',
      { connection: EXPIRED, isOnline: false },
      'Сессия истекла. Войдите снова',
      'warning',
    ],
    [
      'prefers a missing network to failed reads',
      { connection: incomplete, isOnline: false },
      'Нет сети',
      'warning',
    ],
    [
      'shows that the sign-in is not confirmed',
      { connection: createMobileConnectionState() },
      'Вход ещё не проверен',
      'neutral',
    ],
    [
      'prefers failed reads to failed writes',
      { connection: incomplete, failedCount: 1 },
      'Не все данные обновлены',
      'warning',
    ],
    [
      'prefers failed writes to a running flush',
      { failedCount: 1, isSyncing: true },
      'Есть ошибки отправки',
      'warning',
    ],
    [
      'prefers a running flush to pending writes',
      { pendingCount: 1, isSyncing: true },
      'Отправка данных…',
      'neutral',
    ],
    ['shows pending writes', { pendingCount: 1 }, 'Есть неотправленные данные', 'neutral'],
  ])('%s', (_case, change, primary, tone) => {
    // `toMatchObject` leaves the detail and `isConfirmed` unchecked. The fixed language keeps the
    // result independent of the device.
    expect(getMobileConnectionStatus({ ...calm, ...change }, 'ru-RU')).toMatchObject({ primary, tone })
  })

  it('describes the network, the queue and the time of the local data in the language of the phone', () => {
    // The timestamp has no offset and is therefore local time, so 05:04 is expected in any time
    // zone.
    const busy = { ...calm, pendingCount: 2, failedCount: 2, savedAt: '2026-03-11T05:04:00' }
    expect(getMobileConnectionStatus(busy, 'RU').detail).toBe(
      'Сеть доступна · К отправке: 2 · Ошибки отправки: 2 · Локальная копия: 11.03.2026, 05:04',
    )
    // A time that can't be read counts as no local copy. The empty queue has a text of its own
    // instead of two zero counts.
    expect(getMobileConnectionStatus({ ...calm, savedAt: 'вчера', isOnline: false }, 'bg-BG').detail).toBe(
      'Няма мрежа · Няма данни за изпращане · Все още няма локално копие',
    )
    // A language without texts of its own falls back to English.
    expect(getMobileConnectionStatus(calm, 'de').primary).toBe('Sign-in verified')
  })
})
