import { beforeEach, describe, expect, it, vi } from 'vitest'
import {
  grantHealthDataConsent,
  HEALTH_DATA_CONSENT_STORAGE_PREFIX,
} from '../../src/privacy/health-data-consent'
import { listKeys } from '../../src/storage/json-records'
import { createPendingAction } from '../../src/sync/pending-action'
import type { DeviceHealthDailySummary } from '../../src/types/device-health'
import type { PendingSyncAction } from '../../src/types/sync'
import { makeSummary } from '../records'
import { startApp, type TestApp } from './harness'

const [OWNER, VISITOR] = ['artyom@kaldrin.example', 'timur@kaldrin.example'] as const
const QUESTION = 'Это ваш телефон?'
const GRANT = '[data-health-consent-grant]'
const MINUTE = 60_000

// Android tells in the console where it has looked for data.
beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
})

async function signIn(app: TestApp, email: string): Promise<void> {
  await app.press('[data-logout]')
  await app.fill('[data-login-form] [name=email]', email)
  await app.fill('[data-login-form] [name=password]', 'demo')
  await app.press('[data-login-form] [type=submit]')
  await app.wait(5000)
}

async function reopen(app: TestApp): Promise<void> {
  await app.close()
  await app.open()
  await app.wait(5000)
}

/** Of an athlete who has no watch, so that every record comes from this phone. */
async function readRecords(app: TestApp): Promise<DeviceHealthDailySummary[]> {
  const answer = await app.elsewhere(VISITOR, 'GET /device-health/daily-summaries')
  return (answer as { summaries: DeviceHealthDailySummary[] }).summaries
}

const readRecordedDays = async (app: TestApp) => (await readRecords(app)).map(({ entryDate }) => entryDate)

const readSyncTime = async (app: TestApp, date: string) =>
  (await readRecords(app)).find(({ entryDate }) => entryDate === date)?.syncedAt

async function reopenAt(app: TestApp, time: string): Promise<void> {
  await app.close()
  vi.setSystemTime(new Date(time))
  await reopen(app)
}

describe.each(['ios', 'android'] as const)('an athlete’s own phone (%s)', phone => {
  it('gives no day between a "no" and the next "yes", and loses none of the others', async () => {
    const app = await startApp({ as: VISITOR, phone, healthConsent: 'not asked', now: '2026-03-11T15:00:00' })
    await app.press('[data-health-onboarding-skip]')
    await reopenAt(app, '2026-03-11T15:30:00')
    expect(await readRecordedDays(app)).toEqual([])
    await app.press('[data-open-privacy]')
    await app.press(GRANT)
    expect(await readRecordedDays(app)).toContain('2026-03-11')

    // A mistake keeps nothing back, also over midnight.
    await reopenAt(app, '2026-03-12T23:55:00')
    await app.press('[data-open-privacy]')
    await app.press('[data-health-consent-revoke]')
    await reopenAt(app, '2026-03-13T00:05:00')
    await app.press('[data-open-privacy]')
    await app.press(GRANT)
    const readAt = await readSyncTime(app, '2026-03-12')
    await reopenAt(app, '2026-03-13T13:00:00')
    expect(await readSyncTime(app, '2026-03-12')).not.toBe(readAt)

    await app.press('[data-open-privacy]')
    await app.press('[data-health-consent-revoke]')
    const known = await readRecordedDays(app)
    const leftAt = await readSyncTime(app, '2026-03-13')
    for (const day of ['14', '15', '16']) await reopenAt(app, `2026-03-${day}T13:00:00`)
    expect(await readRecordedDays(app)).toEqual(known)
    await app.press('[data-open-privacy]')
    await app.press(GRANT)
    await reopenAt(app, '2026-03-17T13:00:00')
    expect((await readRecordedDays(app)).sort()).toEqual([...known, '2026-03-16', '2026-03-17'].sort())
    expect(await readSyncTime(app, '2026-03-13')).toBe(leftAt)

    await app.press('[data-screen=results]')
    await app.fill('[data-athlete-execution-date]', '2026-03-15')
    await app.press('[data-device-health-sync]')
    expect(await readRecordedDays(app)).toContain('2026-03-15')
    expect(await readRecordedDays(app)).not.toContain('2026-03-14')
  })
})

describe.each(['ios', 'android'] as const)('a team-mate’s phone (%s)', phone => {
  /** Its owner has read it for a long time, and hands it over. */
  async function lend(): Promise<TestApp> {
    const app = await startApp({ as: OWNER, phone, healthConsent: 'granted', now: '2026-03-11T21:00:00' })
    await app.press('[data-screen=results]')
    await app.press('[data-device-health-sync]')
    expect(app.text('.status-error')).toBe('')
    await signIn(app, VISITOR)
    return app
  }

  it('gives a visitor nothing of its owner’s nights without a "yes"', async () => {
    const app = await lend()
    expect(app.text()).not.toContain(QUESTION)
    await app.press(GRANT)
    expect(app.text()).toContain(QUESTION)
    await reopen(app)
    expect(app.text()).toContain(QUESTION)
    expect(await readRecordedDays(app)).toEqual([])

    await app.press('[data-health-phone=borrowed]')
    await reopen(app)
    expect(app.text()).not.toContain(QUESTION)
    // Nobody is led into a false "yes".
    await app.press('[data-screen=watches]')
    expect(app.text('.watch-source')).toContain('Телефон чужой')
    await app.press('[data-device-health-sync]')
    expect(app.text('.status-error')).toContain('Телефон чужой')
    expect(app.text('.status-error')).not.toContain('ответьте')
    await app.press('[data-open-privacy]')
    await app.press('[data-health-consent-revoke]')
    await app.press(GRANT)
    expect(app.text()).not.toContain(QUESTION)
    expect(await readRecordedDays(app)).toEqual([])
  })

  it('is its owner’s also after their "no", whatever a visitor has said meanwhile', async () => {
    const app = await startApp({ as: OWNER, phone, healthConsent: 'not asked', now: '2026-03-11T21:00:00' })
    await app.press('[data-health-onboarding-skip]')
    await signIn(app, VISITOR)
    await app.press(GRANT)
    expect(app.text()).toContain(QUESTION)
    expect(await readRecordedDays(app)).toEqual([])
    await app.press('[data-health-phone=own]')

    await signIn(app, OWNER)
    await app.press('[data-open-privacy]')
    await app.press(GRANT)
    expect(app.text()).not.toContain(QUESTION)
    expect(app.text('.status-message')).toMatch(/Сохранено на сервере|Health Connect синхронизирован/)
  })

  it('stays its owner’s when both have refused, and refuse new terms', async () => {
    const app = await startApp({ as: OWNER, phone, healthConsent: 'not asked', now: '2026-03-11T21:00:00' })
    await app.press('[data-health-onboarding-skip]')
    for (const key of listKeys(HEALTH_DATA_CONSENT_STORAGE_PREFIX, app.storage)) {
      const stored = JSON.parse(app.storage.getItem(key) ?? '')
      app.storage.setItem(key, JSON.stringify({ ...stored, version: '2025-01-01.v1' }))
    }
    for (const athlete of [VISITOR, OWNER]) {
      await signIn(app, athlete)
      await app.press('[data-health-onboarding-skip]')
    }
    await signIn(app, VISITOR)
    await app.press('[data-open-privacy]')
    await app.press(GRANT)
    expect(app.text()).toContain(QUESTION)
    expect(await readRecordedDays(app)).toEqual([])
  })

  it('is read for whoever has got it for good, also after a mistaken "no"', async () => {
    const app = await lend()
    await app.press(GRANT)
    await app.press('[data-health-phone=borrowed]')
    await app.press('[data-open-privacy]')
    await app.press('[data-health-phone=unanswered]')
    await app.press('[data-health-phone=own]')
    expect(await readRecordedDays(app)).toContain('2026-03-11')
  })

  it('sends nothing that still waits after a mistaken "yes"', async () => {
    const app = await lend()
    await app.press(GRANT)
    await app.goOffline()
    await app.press('[data-health-phone=own]')
    expect(app.text('.status-message')).toContain('сохранены локально')
    await app.press('[data-open-privacy]')
    await app.press('[data-health-phone=unanswered]')
    await app.goOnline()
    await app.wait(5000)
    expect(await readRecordedDays(app)).toEqual([])
  })

  it('is read no more after a mistaken "yes", also when it is full', async () => {
    const app = await lend()
    await app.press(GRANT)
    await app.press('[data-health-phone=own]')
    const before = await readRecords(app)
    app.storage.isFull = true
    await app.press('[data-open-privacy]')
    await app.press('[data-health-phone=unanswered]')
    expect(app.text('.status-error')).toContain('не смог сохранить')
    await app.press('[data-health-phone=borrowed]')
    await app.press('[data-screen=watches]')
    await app.press('[data-device-health-sync]')
    expect(app.text('.status-error')).toContain('Телефон чужой')
    app.storage.isFull = false
    await reopenAt(app, '2026-03-12T09:00:00')
    expect(await readRecords(app)).toEqual(before)
  })

  it('asks its owner nothing, whatever a visitor has said, also after a new consent', async () => {
    const app = await lend()
    await app.press(GRANT)
    await app.press('[data-health-phone=own]')
    await signIn(app, OWNER)
    expect(app.text()).not.toContain(QUESTION)
    await app.press('[data-open-privacy]')
    await app.press('[data-health-consent-revoke]')
    await app.wait(1000)
    await app.press(GRANT)
    expect(app.text()).not.toContain(QUESTION)
    expect(app.text('.status-message')).toMatch(/Сохранено на сервере|Health Connect синхронизирован/)
  })
})

describe('two athletes who had agreed before anybody was asked', () => {
  const DAY = '2026-02-27'
  const CONSENT = 'kaldrin.mobile.healthDataConsent'
  const stored = {
    [`${CONSENT}.user-artyom`]: grantHealthDataConsent('2026-01-12T08:00:00.000Z'),
    [`${CONSENT}.user-timur`]: grantHealthDataConsent('2026-02-12T08:00:00.000Z'),
    'kaldrin.mobile.syncQueue': [
      createPendingAction(
        'device-health',
        makeSummary({ entryDate: DAY, provider: 'apple-health' }),
        'user-timur',
        'athlete',
      ),
    ],
  }

  it('leaves the page alone while a write waits for the answer', async () => {
    const app = await startApp({ as: VISITOR, phone: 'ios', stored })
    await app.wait(2 * MINUTE)
    const panel = app.find('.screen-panel')
    await app.wait(MINUTE / 4)
    expect(panel.isConnected).toBe(true)
  })

  it.each([
    ['own', 'at a start', [DAY]],
    ['own', 'after signing in', [DAY]],
    ['borrowed', 'after signing in', []],
  ])('keeps what waits of the second one until the answer: %s, %s', async (answer, moment, sent) => {
    const isStart = moment === 'at a start'
    const app = await startApp({ as: isStart ? VISITOR : OWNER, phone: 'ios', stored })
    if (!isStart) await signIn(app, VISITOR)
    await app.wait(2 * MINUTE)
    expect(app.text()).toContain(QUESTION)
    expect(await readRecordedDays(app)).toEqual([])

    await app.press(`[data-health-phone=${answer}]`)
    await app.wait(2 * MINUTE)
    expect((await readRecordedDays(app)).filter(day => day === DAY)).toEqual(sent)
    const waiting = app.stored<PendingSyncAction[]>('kaldrin.mobile.syncQueue')
    expect(waiting).toEqual([])
  })
})
