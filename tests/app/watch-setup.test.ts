/*
 * Tests how an athlete links a watch: search, selection, key, the question about earlier wearers,
 * and the city for the weather. Each test opens the settings through `openSetup`, acts on the
 * simulated watch and Bluetooth of the phone, and compares the messages on the screen with the
 * stored configuration. A watch has to be found and selected before its key is entered, so many
 * tests repeat these steps.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { DirectWatchConfig } from '../../src/types/device-health'
import { type StartOptions, startApp, type TestApp } from './harness'

const CONFIG = 'kaldrin.mobile.directWatchConfig'
const SEARCH = 'GET https://geocoding-api.open-meteo.com/v1/search'
const KEY_FIELD = '[data-direct-watch-auth-key]'
const CITY_FIELD = '[data-direct-watch-weather-city]'

// Hides the log of the health data sync.
beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
})

/** Opens the athlete's settings of the watch. */
async function openSetup(options: StartOptions = {}) {
  // The passed options come last in the object, so a test can replace the athlete or the phone and
  // add a time or stored records.
  const app = await startApp({
    as: 'athlete',
    healthConsent: 'granted',
    phone: 'android',
    ...options,
  })
  if (!app.phone) throw new Error('This needs a phone')
  await app.press('.bottom-nav [data-screen=watches]')
  await app.press('[data-watch-settings-open]')
  const { directWatch } = app.phone
  // `readConfig` is a function because the configuration changes during a test: each call reads
  // the stored record again.
  return { app, directWatch, readConfig: () => app.stored<DirectWatchConfig>(CONFIG) }
}

/** Fills in and submits one form. Returns the message or the error that the app shows. */
async function save(app: TestApp, field: string, text: string): Promise<string> {
  await app.fill(field, text)
  // The button is found through the form that contains the field, so the other forms on the screen
  // are not submitted.
  await app.press(`form:has(${field}) button`)
  // An error takes precedence. A test that expects a normal message therefore also proves that no
  // error is shown, not even one from an earlier step.
  return app.text('.status-error') || app.text('.status-message')
}

it('rejects an invalid key, and keeps it in the field', async () => {
  const { app, directWatch } = await openSetup()
  const { watch } = directWatch
  const key = watch.showNewKey()
  await app.press('[data-direct-watch-scan]')
  await app.press(`[data-direct-watch-select="${watch.id}"]`)

  expect(await save(app, KEY_FIELD, 'ключ')).toBe('Введите ключ часов, чтобы включить прямую синхронизацию.')
  // The watch has issued this key, so the prefix alone makes it invalid. The field must keep the
  // text so that the athlete can correct it.
  expect(await save(app, KEY_FIELD, `0x${key}`)).toBe('Ключ часов должен быть 32 hex-символа.')
  expect(app.find<HTMLInputElement>(KEY_FIELD).value).toBe(`0x${key}`)
})

it('links a watch with its key, and stores the key only in the secure storage', async () => {
  const { app, directWatch, readConfig } = await openSetup()
  const { watch } = directWatch
  const key = watch.showNewKey()
  await app.press('[data-direct-watch-scan]')
  expect(app.text('.status-message')).toBe(
    'Поиск часов завершён. Выберите Redmi Watch 5 для проверки сервисов.',
  )

  await app.press(`[data-direct-watch-select="${watch.id}"]`)
  expect(app.text('.status-message')).toBe(`${watch.name} выбраны для прямой синхронизации.`)

  // Writes the key as pairs in upper case with colons, so that 32 digits become 47 characters: a
  // key that starts with 0a1b is pasted as 0A:1B. The secure storage must still hold the plain
  // form at the end.
  const pasted = (key.match(/../g) ?? []).join(':').toUpperCase()
  expect(await save(app, KEY_FIELD, pasted)).toBe('Ключ часов сохранён только на этом телефоне.')
  expect(app.find<HTMLInputElement>(KEY_FIELD).value).toBe('')
  // A blank input does not replace the stored key: the check of the secure storage below still
  // finds the old one.
  expect(await save(app, KEY_FIELD, ' ')).toContain('Ключ часов уже сохранён.')

  expect(readConfig()).toMatchObject({ authKeyHex: null, deviceId: watch.id, deviceName: watch.name })
  const { length } = app.storage
  // Goes through the records by index instead of by known names, so that a key stored under an
  // unexpected name is found too.
  const records = Array.from({ length }, (_, index) => app.storage.getItem(app.storage.key(index) ?? ''))
  expect(records.join()).not.toContain(key)
  expect(await app.phone?.secureStorage.get({ key: 'direct-watch-auth-key' })).toEqual({ value: key })
})

it('shows since when it reads a watch that others have worn before, and lets the athlete change the answer', async () => {
  const { app, directWatch, readConfig } = await openSetup()
  const key = directWatch.watch.showNewKey()
  await app.press('[data-direct-watch-scan]')
  await app.press(`[data-direct-watch-select="${directWatch.watch.id}"]`)
  await save(app, KEY_FIELD, key)
  const readNote = () => app.text('.watch-setup > .note strong')
  expect(readNote()).toBe('До сих пор эти часы носили только вы?')

  await app.press('[data-direct-watch-worn=no]')
  // The answer "no" sets a start time, before which the records may belong to somebody else.
  expect(readNote()).toBe('Читаем записи с 11 мар., 08:00')

  await app.press('[data-direct-watch-worn-again]')
  expect(readNote()).toBe('До сих пор эти часы носили только вы?')
  // The focus must land on the first answer, so that the question can be answered from the
  // keyboard right after it returns.
  expect(document.activeElement).toBe(app.find('[data-direct-watch-worn=yes]'))
  await app.press('[data-direct-watch-worn=yes]')
  // The answer "yes" removes the limit that "no" has set, since the older records then belong to
  // the athlete as well.
  expect(readConfig()?.ownSince).toBeUndefined()
  expect(app.has('[data-direct-watch-worn-again]')).toBe(false)
})

it('also shows the workouts from before the link on the day on which the athlete takes over a watch', async () => {
  const { app, directWatch } = await openSetup({ as: 'nikita@kaldrin.example', now: '2026-03-11T12:00:00' })
  const key = directWatch.watch.showNewKey()
  await app.press('[data-direct-watch-scan]')
  await app.press(`[data-direct-watch-select="${directWatch.watch.id}"]`)
  await save(app, KEY_FIELD, key)
  await app.press('[data-direct-watch-worn=no]')
  // The watch is linked at 12:00, and the sync follows at 21:30. The workout from 10:00 to 11:25
  // ended before the link but must appear, just like the one from 17:30 to 18:55.
  vi.setSystemTime(new Date('2026-03-11T21:30:00'))
  await app.press('.bottom-nav [data-screen=results]')
  await app.press('[data-device-health-sync]')
  await app.wait(10_000)
  expect(app.text('main')).toMatch(/Силовая · 10:00-11:25.*Борьба · 17:30-18:55/)
})

it('shows the time of the last health data sync if no watch is linked', async () => {
  const { app } = await openSetup()
  expect(app.text('.watch-facts')).toBe('Последняя синхронизация 11 мар., 08:00')
})

it('explains why no watch was found, and disables only the search button during a search', async () => {
  const { app, directWatch } = await openSetup()
  // Returns the error first, like `save`. The third search below can only return its progress
  // message if the error of the second one has disappeared.
  const search = async () => {
    await app.press('[data-direct-watch-scan]')
    return app.text('.status-error') || app.text('.status-message')
  }
  directWatch.bluetooth.isOn = false
  expect(await search()).toBe('Включите Bluetooth на телефоне и повторите поиск часов.')

  directWatch.bluetooth.isOn = true
  directWatch.bluetooth.choice = 'refused'
  expect(await search()).toBe('Нужно разрешить KALDRIN QEV поиск и подключение Bluetooth-устройств.')
  // With an endless delay the search stays pending, so its busy state can be examined. Without it,
  // the search could end before the checks of the buttons.
  directWatch.delayMs = Infinity
  expect(await search()).toBe('Ищу часы рядом с телефоном...')
  expect(app.find<HTMLButtonElement>('[data-direct-watch-scan]').disabled).toBe(true)
  expect(app.has('[data-locked-while-busy]:disabled')).toBe(false)

  // Lets enough time pass for the search to give up by itself, as the simulated watch would not
  // end it.
  await app.wait(21_000)
  expect(app.text('.status-error')).toContain('Часы не ответили вовремя.')
})

it('deletes the last error of the old watch when another one is selected, but keeps the city', async () => {
  // The error belongs to the old watch and would mislead after the change. The city describes the
  // athlete's surroundings, so it has to outlive the watch.
  const oldConfig = {
    deviceId: 'AA:01',
    deviceName: 'Старые часы',
    lastServiceError: 'Auth',
    weatherCity: 'Минск',
  }
  const { app, directWatch, readConfig } = await openSetup({ stored: { [CONFIG]: oldConfig } })
  await app.press('[data-direct-watch-scan]')
  await app.press(`[data-direct-watch-select="${directWatch.watch.id}"]`)

  expect(readConfig()).toMatchObject({ lastServiceError: null, weatherCity: 'Минск' })
})

it('saves the location of a city for the weather, and keeps the typed text if no city was found', async () => {
  const { app, readConfig } = await openSetup()
  // The typed name is in lower case and the answer is not, so the expected message shows that the
  // name from the answer is saved.
  app.server.answer(SEARCH, { results: [{ name: 'Алматы', latitude: 43.25, longitude: 76.95 }] })
  expect(await save(app, CITY_FIELD, 'алматы')).toBe('Город погоды сохранён: Алматы.')
  expect(readConfig()).toMatchObject({
    weatherCity: 'Алматы',
    weatherLatitude: 43.25,
    weatherLongitude: 76.95,
  })

  app.server.answer(SEARCH, { results: [] })
  // This text stays unsaved in another form. The failed search for a city must not erase it when
  // the screen is rendered again.
  await app.fill(KEY_FIELD, 'ab cd')
  expect(await save(app, CITY_FIELD, 'Нигде')).toBe('Город для погоды не найден.')
  expect([CITY_FIELD, KEY_FIELD].map(field => app.find<HTMLInputElement>(field).value)).toEqual([
    'Нигде',
    'ab cd',
  ])
})
