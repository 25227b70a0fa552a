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
const EXPIRED: MobileConnectionState = { session: 'expired', failedReads: [] }

describe('what the answers of the server say about the connection', () => {
  it.each([
    ['a read without an answer', 'GET /plans', null, ['/execution', '/plans']],
    ['a read that the server failed', 'GET /plans', 503, ['/execution', '/plans']],
    ['a refused read', 'GET /plans', 403, ['/execution', '/plans']],
    ['a read that came too often', 'GET /plans', 429, ['/execution', '/plans']],
    ['the same read failing again', 'GET /execution', 500, ['/execution']],
    ['a read that found nothing', 'GET /execution', 404, ['/execution']],
    [
      'the same path with another query',
      'GET /execution?scope=all',
      500,
      ['/execution', '/execution?scope=all'],
    ],
    ['a read that works again', 'GET /execution', 200, []],
    ['a failed write', 'POST /plans', 500, ['/execution']],
    ['a failed report of an error', 'GET /client-errors', 500, ['/execution']],
  ])('%s', (_case, request, statusCode, failedReads) => {
    const [method = '', path = ''] = request.split(' ')
    const state: MobileConnectionState = { session: 'verified', failedReads: ['/execution'] }
    expect(observeMobileConnection(state, { path, method, statusCode })).toEqual({
      session: 'verified',
      failedReads,
    })
  })

  it('a sign-in that expired stays so, whatever arrives later', () => {
    const late = { path: '/plans', method: 'POST', statusCode: 401 }
    expect(observeMobileConnection(VERIFIED, late)).toEqual(EXPIRED)
    expect(observeMobileConnection(EXPIRED, { ...late, method: 'GET', statusCode: 200 })).toEqual(EXPIRED)
    expect(confirmMobileSessionIdentity(EXPIRED)).toEqual(EXPIRED)
    expect(observeMobileConnection(VERIFIED, { ...late, path: '/auth/login' })).toEqual(VERIFIED)
  })
})

it('only a complete record of the same user confirms the sign-in', () => {
  const user = { id: 'u1', fullName: 'Тимур', email: 't@kaldrin.example', role: 'athlete', athleteId: 'a1' }
  expect(isMobileSessionIdentity(user, 'u1')).toBe(true)
  expect(isMobileSessionIdentity({ ...user, athleteId: null }, 'u1')).toBe(true)
  const others = [
    null,
    [],
    { ...user, id: 'u2' },
    { ...user, role: 'guest' },
    { ...user, athleteId: undefined },
  ]
  expect(others.filter(other => isMobileSessionIdentity(other, 'u1'))).toEqual([])
})

describe('the connection line', () => {
  const calm: ConnectionStatusInput = {
    connection: VERIFIED,
    isOnline: true,
    isSyncing: false,
    pendingCount: 0,
    failedCount: 0,
    savedAt: null,
  }
  const incomplete: MobileConnectionState = { session: 'verified', failedReads: ['/plans'] }

  it.each<[string, Partial<ConnectionStatusInput>, string, string]>([
    ['a calm day', {}, 'Вход подтверждён', 'neutral'],
    [
      'expired before offline',
      { connection: EXPIRED, isOnline: false },
      'Сессия истекла. Войдите снова',
      'warning',
    ],
    ['offline before a failed read', { connection: incomplete, isOnline: false }, 'Нет сети', 'warning'],
    ['never confirmed', { connection: createMobileConnectionState() }, 'Вход ещё не проверен', 'neutral'],
    [
      'a failed read before a failed write',
      { connection: incomplete, failedCount: 1 },
      'Не все данные обновлены',
      'warning',
    ],
    ['a failed write before sending', { failedCount: 1, isSyncing: true }, 'Есть ошибки отправки', 'warning'],
    ['sending before waiting', { pendingCount: 1, isSyncing: true }, 'Отправка данных…', 'neutral'],
    ['waiting', { pendingCount: 1 }, 'Есть неотправленные данные', 'neutral'],
  ])('%s', (_case, change, primary, tone) => {
    expect(getMobileConnectionStatus({ ...calm, ...change }, 'ru-RU')).toMatchObject({ primary, tone })
  })

  it('tells the network, the queue and the age of the local copy, in the language of the phone', () => {
    const busy = { ...calm, pendingCount: 2, failedCount: 2, savedAt: '2026-03-11T05:04:00' }
    expect(getMobileConnectionStatus(busy, 'RU').detail).toBe(
      'Сеть доступна · К отправке: 2 · Ошибки отправки: 2 · Локальная копия: 11.03.2026, 05:04',
    )
    expect(getMobileConnectionStatus({ ...calm, savedAt: 'вчера', isOnline: false }, 'bg-BG').detail).toBe(
      'Няма мрежа · Няма данни за изпращане · Все още няма локално копие',
    )
    expect(getMobileConnectionStatus(calm, 'de').primary).toBe('Sign-in verified')
  })
})
