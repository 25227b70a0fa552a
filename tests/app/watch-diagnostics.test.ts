/*
 * Checks that the diagnostics view and the normal form hold separate inputs for the watch key,
 * although both match the same selector. The test types different text into the two, saves only
 * the one in the diagnostics view, and then starts a sync from there.
 */
import { expect, it, vi } from 'vitest'
import { startApp } from './harness'

// Vitest hoists this call above the imports, so the app sees the changed flag as soon as the
// harness loads it. The other settings keep their real values.
vi.mock(import('../../src/settings'), async importOriginal => ({
  ...(await importOriginal()),
  SHOW_DIRECT_WATCH_DIAGNOSTICS: true,
}))

it('links a watch in the diagnostics view without changing the input in the normal form', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const app = await startApp({ as: 'athlete', healthConsent: 'granted', phone: 'android' })
  const watch = app.phone?.directWatch.watch
  if (!watch) throw new Error('This needs a phone')
  await app.press('.bottom-nav [data-screen=watches]')
  await app.press('[data-watch-settings-open]')
  const setup = 'details[data-keep=watch-diagnostics-setup]'
  expect(app.find<HTMLDetailsElement>(setup).open).toBe(true)

  await app.press('[data-direct-watch-scan]')
  await app.press(`[data-direct-watch-select="${watch.id}"]`)
  await app.fill('[data-direct-watch-auth-key]', 'ключ владельца')
  await app.fill(`${setup} [data-direct-watch-auth-key]`, watch.showNewKey())
  await app.press(`${setup} [data-direct-watch-auth-key-save]`)
  expect(app.text('.status-message')).toBe('Ключ часов сохранён только на этом телефоне.')
  // Without the prefix of the diagnostics view, the selector finds the field of the normal form,
  // whose unsaved text must survive the render after saving.
  expect(app.find<HTMLInputElement>('[data-direct-watch-auth-key]').value).toBe('ключ владельца')

  await app.press('[data-direct-watch-worn=yes]')

  await app.press(`${setup} [data-direct-watch-sync]`)
  expect(app.text('.status-message')).toBe('Читаю день напрямую с часов...')
})
