/*
 * Follows the consent to the use of health data from the first start through its revocation to the
 * deletion of the account, together with the unsent records in the queue. The tests read consent
 * and queue from the storage, so they check what would outlast a restart as well as what the
 * screen says. `openPrivacy` prepares both and opens the screen, and `readConsent` looks a consent
 * up by user, which keeps accounts on the same phone apart.
 */
import { describe, expect, it } from 'vitest'
import type { HealthDataConsent } from '../../src/types/session'
import type { PendingSyncAction } from '../../src/types/sync'
import { type StartOptions, startApp, type TestApp } from './harness'

const MINUTE = 60_000
const QUEUE = 'kaldrin.mobile.syncQueue'
const NOT_GRANTED = 'Системные разрешения не выданы. Можно повторить или продолжить без синхронизации.'

describe('the first start of an athlete', () => {
  it('keeps the consent if the phone denies its permissions, and offers to request them again', async () => {
    const app = await startApp({ as: 'athlete', healthConsent: 'not asked', phone: 'android' })
    // Has to be set before the press, which is what makes the app ask for the permissions.
    if (app.phone) app.phone.healthConnect.choice = 'refused'
    expect(app.has('.bottom-nav')).toBe(false)
    await app.press('[data-health-consent-grant]')

    const consent = readConsent(app)
    expect(consent).toMatchObject({ status: 'granted', rawExternalAiAllowed: false })
    expect(app.text('.status-message')).toBe(NOT_GRANTED)
    expect(app.text('.status-error')).toContain('Health Connect')
    expect(app.text('[data-health-consent-grant]')).toBe('Открыть системные разрешения')

    // Lets time pass, so that a consent written again would have a different time. The equality
    // below shows that the second press asks for the permissions and leaves the consent alone.
    await app.wait(60_000)
    await app.press('[data-health-consent-grant]')
    expect(readConsent(app)).toEqual(consent)
  })

  it('lets the athlete skip the consent, and does not ask again after a restart', async () => {
    const app = await startApp({ as: 'athlete', healthConsent: 'not asked' })
    await app.press('[data-health-onboarding-skip]')
    expect(app.find('[data-screen=dashboard]').getAttribute('aria-current')).toBe('page')

    await app.close()
    await app.open()
    // Skipping is stored as a decision of its own, without a time of consent. That is why the
    // restart does not ask again.
    expect(readConsent(app)).toMatchObject({ status: 'declined', grantedAt: null })
    expect(app.has('[data-health-onboarding-skip]')).toBe(false)
  })
})

describe('revoking the consent', () => {
  it('removes only the health data of this athlete from the queue', async () => {
    // Being offline keeps the queue from being sent. Of the four records, 'a' and 'd' are health
    // data of this user and go, which gives the 2 in the message. 'b' belongs to somebody else and
    // 'c' is of another kind, so both stay.
    const app = await openPrivacy({ isOffline: true }, ({ user }) => [
      createWrite('a', 'device-health', user?.id),
      createWrite('b', 'device-health', 'another'),
      createWrite('c', 'readiness', user?.id),
      createWrite('d', 'device-workouts', user?.id),
    ])
    const { grantedAt } = readConsent(app) ?? {}
    await app.press('[data-health-consent-revoke]')

    expect(app.text('.status-message')).toBe(
      'Согласие отозвано. Неотправленные health-записи этого аккаунта удалены из очереди: 2.',
    )
    expect(app.stored<PendingSyncAction[]>(QUEUE)?.map(({ id }) => id)).toEqual(['b', 'c'])
    // A revocation changes the status but keeps the time at which the consent was given.
    expect(readConsent(app)).toMatchObject({ status: 'revoked', grantedAt })
  })

  it('stops a running flush before it sends more health data', async () => {
    const app = await openPrivacy({ isOffline: true }, ({ user }) => [
      createWrite('a', 'device-health', user?.id),
      createWrite('b', 'device-workouts', user?.id),
    ])
    // Stops the flush at its first record, so that the revocation comes while 'a' is on its way
    // and 'b' is still waiting.
    const answer = app.server.hold('POST /readiness')
    await app.goOnline()
    await app.press('[data-health-consent-revoke]')
    answer.release()
    await app.settled()

    // The one request is that of 'a', which had already left. A second one would mean that 'b' was
    // sent after the revocation.
    expect(app.server.seen('POST /readiness')).toHaveLength(1)
    expect(app.stored(QUEUE)).toEqual([])
  })

  it('shows an error if the storage is full, and asks again at the next start', async () => {
    const app = await openPrivacy({ isOffline: true }, ({ user }) => [
      createWrite('a', 'device-health', user?.id),
    ])
    // Set after the start, because the storage has to work until the consent and the queue are in
    // place.
    app.storage.isFull = true
    await app.press('[data-health-consent-revoke]')
    expect(app.text('.status-error')).toContain('Телефон не смог сохранить ваше решение')
    // The revocation applies to the running app although it could not be stored, so there is
    // nothing left to revoke.
    expect(app.has('[data-health-consent-revoke]')).toBe(false)

    await app.close()
    await app.open()
    expect(app.has('[data-health-onboarding-skip]')).toBe(true)
  })
})

describe('deleting the account', () => {
  it('revokes the consent, and can be cancelled', async () => {
    const app = await openPrivacy()
    await requestDeletion(app)
    expect(app.text('.status-message')).toMatch(/^Запрос принят\. Аккаунт и связанные данные будут удалены/)
    expect(app.text('.account-status')).toBe('Запрошено')
    expect(readConsent(app)?.status).toBe('revoked')

    await app.press('[data-account-deletion-cancel]')
    expect(app.text('.account-status')).toBe('Отменено')
    expect(app.has('[data-account-deletion-open]')).toBe(true)
  })

  it('revokes the consent even if the response was lost, but not one that is granted later', async () => {
    const app = await openPrivacy()
    app.server.lose('POST /account/deletion-request')
    await requestDeletion(app)
    // The server has the request, but the app can't know that yet and must not revoke on a guess.
    expect(readConsent(app)?.status).toBe('granted')

    // Within a minute the app asks the server for the state of the request, finds it there and
    // catches up on the revocation.
    await app.wait(MINUTE)
    expect(readConsent(app)?.status).toBe('revoked')
    expect(app.text('.status-message')).toMatch(/^Запрос принят/)
    expect(app.text('.account-status')).toBe('Запрошено')

    await app.press('[data-health-consent-grant]')
    // Leaves time for further checks, which find the same request again. It must not revoke the
    // consent given after it.
    await app.wait(2 * MINUTE)
    expect(readConsent(app)?.status).toBe('granted')
  })

  it('does not revoke a later consent, even if the phone’s clock is slow', async () => {
    const app = await openPrivacy()
    // The server's time of the request is half an hour ahead of the phone.
    const requestedAt = new Date(Date.now() + 30 * MINUTE).toISOString()
    const request = { status: 'requested', requestedAt, scheduledDeletionAt: null }
    // The first round revokes the consent, which is then granted about a minute after the start by
    // the phone's clock. The second round reports the same request, dated 30 minutes after the
    // start. Comparing the two times would make the new consent look older and revoke it wrongly.
    for (const status of ['revoked', 'granted']) {
      app.server.answer('GET /account/deletion-request', { request })
      await app.wait(MINUTE)
      expect(readConsent(app)?.status).toBe(status)
      if (status === 'revoked') await app.press('[data-health-consent-grant]')
    }
  })

  it('keeps the consent if the server rejects the request', async () => {
    const app = await openPrivacy()
    app.server.refuse('POST /account/deletion-request', 503, 'Сервер на обслуживании')
    await requestDeletion(app)
    expect(app.text('.status-error')).toBe('Сервер на обслуживании')
    expect(app.find<HTMLButtonElement>('[data-account-deletion-open]').disabled).toBe(false)
    expect(readConsent(app)?.status).toBe('granted')
  })

  it('does not revoke the consent of the next user if the response arrives late', async () => {
    const app = await openPrivacy()
    // Still pending when the user logs out, so the answer arrives in the session of the next one.
    const answer = app.server.hold('POST /account/deletion-request')
    await requestDeletion(app)
    await app.press('[data-logout]')

    const { id } = await signIn(app, 'magomed@kaldrin.example')
    await app.press('[data-health-consent-grant]')
    answer.release()
    await app.settled()
    expect(readConsent(app, id)?.status).toBe('granted')
    // The late answer must not replace the message that belongs to the new user either.
    expect(app.text('.status-message')).toBe(NOT_GRANTED)
  })
})

/** Opens the privacy screen of an athlete who has granted the consent, with the given queue. */
async function openPrivacy(
  options: StartOptions = {},
  createQueue: (app: TestApp) => object[] = () => [],
): Promise<TestApp> {
  const app = await startApp({ as: 'athlete', healthConsent: 'granted', ...options })
  // The queue is written while the app is closed, so that the next start reads it from the
  // storage. The first start is needed as well, because it provides the user whose id the records
  // carry.
  await app.close()
  app.storage.setItem(QUEUE, JSON.stringify(createQueue(app)))
  await app.open()
  await app.press('[data-open-privacy]')
  return app
}

async function requestDeletion(app: TestApp): Promise<void> {
  await app.press('[data-account-deletion-open]')
  await app.press('[data-account-deletion-confirm]')
}

async function signIn(app: TestApp, email: string): Promise<{ id: string }> {
  await app.fill('[data-login-form] [name=email]', email)
  await app.fill('[data-login-form] [name=password]', 'demo')
  await app.press('[data-login-form] [type=submit]')
  // Takes the id from the stored session, which by now is that of the user who has just signed in.
  return app.stored<{ user: { id: string } }>('kaldrin.mobile.session')?.user ?? { id: '' }
}

function readConsent(app: TestApp, userId = app.user?.id): HealthDataConsent | null {
  return app.stored(`kaldrin.mobile.healthDataConsent.${userId}`)
}

/**
 * Uses the same endpoint whatever the kind, so a single hold or count on it covers health data and
 * other records alike.
 */
function createWrite(id: string, kind: string, ownerUserId?: string): object {
  return { id, kind, ownerUserId, ownerUserRole: 'athlete', endpoint: '/readiness', method: 'POST', body: {} }
}
