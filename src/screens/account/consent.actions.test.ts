// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { ATHLETE, COACH, openSignedInApp } from '../../../tests/signed-in-app'
import { openPhone } from '../../../tests/simulated-phone'
import { grantHealthDataConsent } from '../../privacy/health-data-consent'

/**
 * Created once and used by several tests as the starting state. Granting again with this same
 * object skips the write to storage.
 */
const granted = { healthDataConsent: grantHealthDataConsent() }

it('opens the watch screen and syncs today after the phone has granted the permission', async () => {
  const { app } = openSignedInApp(ATHLETE)
  const phone = openPhone('android')
  // Replaces the real sync, so the test covers only the path up to the call.
  const sync = vi.spyOn(app.deviceHealth, 'syncDeviceHealth').mockResolvedValue(null)
  await app.consent.grantHealthDataAccess()

  expect(app.state).toMatchObject({ isBusy: false, selectedScreen: 'watches' })
  expect(phone.healthConnect.permission).toBe('granted')
  // The code passes today's date, which equals the selected day because the app has just been
  // opened.
  expect(sync).toHaveBeenCalledWith(app.state.selectedDayDate, { trigger: 'onboarding' })
})

it('shows the reason if the phone refuses the permission', async () => {
  const { app } = openSignedInApp(ATHLETE)
  openPhone('android').healthConnect.choice = 'refused'
  await app.consent.grantHealthDataAccess()

  // The phone's own reason takes precedence over the general text about missing permissions.
  expect(app.state).toMatchObject({ error: 'Доступ к Health Connect не разрешён.', isBusy: false })
})

// A failed sync has its own error handling, apart from that of the permission request, and clears
// the success message.
it('shows the error of the first sync, not a missing permission, if the sync fails', async () => {
  const { app } = openSignedInApp(ATHLETE)
  openPhone('ios')
  vi.spyOn(app.deviceHealth, 'syncDeviceHealth').mockRejectedValue(new Error('Часы заняты.'))
  await app.consent.grantHealthDataAccess()

  expect(app.state).toMatchObject({ error: 'Часы заняты.', isBusy: false, message: null })
})

it('stays on the same screen if the athlete revokes the consent while the permission screen is open', async () => {
  const { app } = openSignedInApp(ATHLETE, granted)
  // Revokes the consent and still reports success, so the code must check the consent again before
  // it looks at `granted`.
  openPhone('ios').appleHealth.requestAuthorization = async () => {
    await app.consent.revokeHealthDataAccess()
    return { granted: true }
  }
  await app.consent.grantHealthDataAccess()

  expect(app.state).toMatchObject({ isBusy: false, selectedScreen: 'dashboard' })
  expect(app.state.message).toMatch(/^Согласие отозвано/)
})

it('forbids the use of health data before the background sync of the watch has stopped', async () => {
  const { app } = openSignedInApp(ATHLETE, granted)
  // This promise never settles, which stands for a phone that doesn't respond.
  vi.spyOn(app.consent, 'disableHealthDataBackgroundSync').mockReturnValue(new Promise(() => {}))
  // Not awaited, because it would never finish. The consent changes before the first wait inside.
  app.consent.revokeHealthDataAccess()

  // This call also sets the error that the next line checks.
  expect(app.consent.requireHealthDataConsent()).toBe(false)
  expect(app.state.error).toMatch(/^Сначала откройте «Конфиденциальность»/)
})

it('refuses the consent of a coach', async () => {
  // The stored consent counts as granted, so only the role can cause the refusal.
  const { app } = openSignedInApp(COACH, granted)
  await app.consent.grantHealthDataAccess()

  expect(app.state.error).toBe('Синхронизацию health-данных разрешает спортсмен.')
  expect(app.consent.hasHealthDataConsent()).toBe(false)
})
