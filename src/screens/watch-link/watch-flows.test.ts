// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import {
  connection,
  getLastStatusText,
  phone,
  readConfig,
  readDay,
  readHistory,
  server,
  setUpEveningTests,
  TODAY,
  TOMORROW,
  watch,
  YESTERDAY,
} from '../../../tests/watch-faults/evening'
import { ServerRecords } from '../../../tests/watch-faults/server-records'
import { loadDirectWatchRawCacheEntries } from '../../integrations/direct-watch/raw-cache'
import { getDirectWatchUserDiagnostics } from '../../lib/direct-watch/diagnostics'
import { formatDirectWatchServiceStatusLabel } from '../../lib/direct-watch/status'
import { createDefaultHealthDataConsent } from '../../privacy/health-data-consent'
import type { MobileUser } from '../../types/session'

setUpEveningTests()

/** Lets the phone read the watch in the background. */
async function readInBackground(): Promise<void> {
  // Starts the coordinator directly instead of through a sync method of the app, as the timer of
  // the service would. The result then waits in `coordinator.result`. Tests that need the data on
  // the server wait longer, or call `processDirectWatchBackgroundSyncResult` themselves.
  phone.phone.directWatch.coordinator.start('service-timer', { force: true })
  await phone.wait(2)
}
/**
 * Counts the files of one day that are still on the watch. Zero after a sync means that the watch
 * has deleted them, so the tests use this to check acknowledgements.
 */
const countFiles = (date: string) => watch.filesBetween(date, date).length

it('reads a day and deletes its files from the watch, then reports no new files at the next sync', async () => {
  await readDay()
  expect(getLastStatusText()).toMatch(/^Данные часов обновлены.*2 тренировки$/)
  expect(countFiles(TODAY)).toBe(0)
  // Shows that the sync took the files of the selected day and did not simply empty the watch.
  expect(countFiles(YESTERDAY)).toBeGreaterThan(0)
  await readDay()
  expect(getLastStatusText()).toBe('Дневные данные проверены, новых файлов нет.')
  // A sync without new files is a success: it must not leave an error behind.
  expect(readConfig()).toMatchObject({ lastActivitySyncStatus: 'ok', lastServiceError: null })
})

it('shows that the data is stored on the phone if the watch is read while offline', async () => {
  connection.state = 'is cut'
  // The list holds functions, not promises, so that the second read starts after the first one has
  // ended. The two entries reach the watch through different entry points and must report the
  // same.
  for (const read of [readDay, () => phone.finish(phone.app.deviceHealth.syncDeviceHealth(TODAY))]) {
    await read()
    expect(getLastStatusText()).toMatch(
      /^Данные часов сохранены локально\. Отправим при появлении интернета\./,
    )
  }
})

it('syncs a day without consent only if the athlete selects it, and leaves its files on the watch until then', async () => {
  const { app } = phone
  const athlete = app.state.session.user as MobileUser
  // Loads the records anew at each call. The check of the source device keeps a summary from
  // another source from counting as a delivery by the watch.
  const isYesterdayOnServer = async () => {
    const { summaries } = await new ServerRecords(server, athlete).load()
    return summaries.some(day => day.entryDate === YESTERDAY && day.sourceDevice === watch.name)
  }

  // The clock is set before each change of the consent, so the gap without consent runs from 09:00
  // yesterday to 21:10 today.
  vi.setSystemTime(new Date(`${YESTERDAY}T09:00:00`))
  await phone.finish(app.consent.revokeHealthDataAccess())
  vi.setSystemTime(new Date(`${TODAY}T21:10:00`))
  await phone.finish(app.consent.grantHealthDataAccess())

  // Tries the three ways that don't name yesterday: a sync of today, a background sync and the
  // history. None of them may deliver it.
  await readDay()
  await readInBackground()
  await readHistory()
  expect(await isYesterdayOnServer()).toBe(false)
  // The files must survive these syncs, because the explicit read below still needs them.
  expect(countFiles(YESTERDAY)).toBeGreaterThan(0)

  await phone.wait(20)
  await readDay(YESTERDAY)
  expect(await isYesterdayOnServer()).toBe(true)
})

it.each([
  ['at once', 0],
  ['slowly', 7000],
])(
  'shows the watch as not connected after the consent was revoked and the phone has answered %s',
  async (_, delayMs) => {
    const { app } = phone
    const getLabel = () =>
      formatDirectWatchServiceStatusLabel(readConfig(), app.state.directWatchDiagnostic.serviceStatus)
    // Establishes the connected state first. Otherwise the last expectation could pass without the
    // revocation having had an effect.
    await phone.finish(app.directWatch.service.syncDirectWatchServiceSettings())
    expect(getLabel()).toBe('подключено')
    // Set after the first sync, so that the delay applies to the revocation. The wait of 30
    // seconds below is longer than the delay of 7 seconds, so the late answer has arrived when the
    // label is read.
    phone.phone.directWatch.delayMs = delayMs
    await phone.finish(app.consent.revokeHealthDataAccess())
    await phone.wait(30)
    expect(getLabel()).toBe('не подключено')
  },
)

it('syncs yesterday with the history if the athlete first continued without health data and consented today', async () => {
  const { app } = phone
  vi.setSystemTime(new Date(`${YESTERDAY}T09:00:00`))
  // Puts the consent back to its default, as if the athlete had not chosen yet. Unlike a
  // revocation in the test above, continuing without health data must not exclude yesterday from
  // the history.
  app.setQuietly({ healthDataConsent: createDefaultHealthDataConsent() })
  await phone.finish(app.consent.continueWithoutHealthDataSync())
  vi.setSystemTime(new Date(`${TODAY}T21:10:00`))
  await phone.finish(app.consent.grantHealthDataAccess())

  await readHistory()
  const { summaries } = await new ServerRecords(server, app.state.session.user as MobileUser).load()
  expect(summaries.map(day => day.entryDate)).toContain(YESTERDAY)
})

it('acknowledges files again at the next sync if the watch has not confirmed the first acknowledgement', async () => {
  const acknowledge = vi.spyOn(phone.phone.directWatch, 'ackActivityFiles')
  // The call succeeds but confirms no file. This applies to one call; after that the spy passes
  // calls on to the simulated phone, so the second sync can acknowledge normally.
  acknowledge.mockResolvedValueOnce({ authKeyStatus: 'valid', activityFileAckIds: [] })
  await readDay()
  // The raw cache remembers the failed acknowledgement, while the files stay on the watch.
  expect(loadDirectWatchRawCacheEntries()).toContainEqual(expect.objectContaining({ status: 'ack-error' }))
  expect(countFiles(TODAY)).toBeGreaterThan(0)
  await readDay()
  expect(countFiles(TODAY)).toBe(0)
})

it.each([
  ['are completed after the first sync', '19:30'],
  ['are damaged at the first sync', '21:10'],
])('adds the heart rate to a workout at the second sync if the day samples %s', async (_, time) => {
  vi.setSystemTime(new Date(`${TODAY}T${time}:00`))
  const athlete = phone.app.state.session.user as MobileUser
  const fetchSampleCount = async () => {
    const { workouts } = await new ServerRecords(server, athlete).load()
    const own = workouts.filter(workout => workout.entryDate === TODAY && workout.sourceDevice === watch.name)
    // Returns undefined if the workout is not on the server at all, and 0 if it is there without
    // samples. The expectations below depend on this difference.
    return own.find(({ workoutType }) => workoutType === 'wrestling')?.sampleCount
  }

  // Damages the day samples and leaves the files of the workouts readable. The workout can
  // therefore arrive at the first sync, but without its heart rate.
  for (const { about, id } of watch.files) {
    if (about.kind === 'daily-details') watch.damage('wrong checksum', id)
  }
  await readDay()
  expect(await fetchSampleCount()).toBe(0)

  // Repairs the files and moves the clock to 21:30, so that the second sync finds complete and
  // readable day samples in both cases.
  watch.repair()
  vi.setSystemTime(new Date(`${TODAY}T21:30:00`))
  await readDay()
  // One sample per minute of the 85-minute workout, including its first and last minute.
  expect(await fetchSampleCount()).toBe(86)
  // The files may leave the watch now that the workout has its samples.
  expect(countFiles(TODAY)).toBe(0)
})

it('reduces the total workout time of a day if a later sync returns a shorter workout', async () => {
  const athlete = phone.app.state.session.user as MobileUser
  const fetchTotalMinutes = async () => {
    const { summaries } = await new ServerRecords(server, athlete).load()
    return summaries.find(({ entryDate }) => entryDate === TODAY)?.workout?.totalDurationMinutes ?? 0
  }

  // Takes the last summary file on the watch. The test changes the content of this object in place
  // of the file, so the watch sends the changed duration.
  const [summary] = watch.files.filter(({ about }) => about.kind === 'sports-summary').slice(-1)
  const correctMinutes = summary?.content.activityWorkoutDurationMinutes ?? 0
  // A wrong duration that looks valid, so that the first sync accepts it.
  if (summary) summary.content = { ...summary.content, activityWorkoutDurationMinutes: correctMinutes + 600 }
  await readDay()
  const wrongTotal = await fetchTotalMinutes()

  if (summary) summary.content = { ...summary.content, activityWorkoutDurationMinutes: correctMinutes }
  // The first sync has deleted the files from the watch. This makes the watch offer everything it
  // has ever written, so that the second sync reads the corrected summary again.
  vi.spyOn(watch, 'files', 'get').mockReturnValue(watch.writtenFiles)
  await readDay()
  // Compares with the first total instead of a fixed number, so that other workouts of the day
  // don't matter: if the first total is 600 + x minutes, the second must be x.
  expect(await fetchTotalMinutes()).toBe(wrongTotal - 600)
})

it.each([
  ['the app keeps running', false],
  ['the app was restarted without its local data', true],
])('keeps a workout unchanged if only half of its files are read again: %s', async (_, isRestarted) => {
  const athlete = phone.app.state.session.user as MobileUser
  const fetchWorkoutsOfDay = async () => {
    const { summaries, workouts } = await new ServerRecords(server, athlete).load()
    const isOfDay = ({ entryDate }: { entryDate: string }) => entryDate === TODAY
    // Leaves out `rawPayload` and `syncedAt`, which are not part of the comparison. All other
    // fields of a workout must be equal after both reads.
    const workoutsOfDay = workouts.filter(isOfDay).map(({ rawPayload, syncedAt, ...workout }) => workout)
    return { workouts: workoutsOfDay, total: summaries.find(isOfDay)?.workout }
  }

  // Simulates a connection that breaks during the acknowledgement: the watch has already deleted
  // the summaries, but the phone sees a failure. The next sync therefore finds the workouts with
  // half of their files.
  const acknowledge = vi.spyOn(phone.phone.directWatch, 'ackActivityFiles')
  acknowledge.mockImplementation(async () => {
    watch.forget(watch.files.filter(({ about }) => about.kind === 'sports-summary').map(({ id }) => id))
    throw new Error('Нет связи')
  })

  await readDay()
  const firstRead = await fetchWorkoutsOfDay()
  // Guards the comparison at the end, which would also pass with two empty lists.
  expect(firstRead.workouts.length).toBeGreaterThan(1)

  // Lets the second sync acknowledge the remaining files.
  acknowledge.mockRestore()
  // Removes the local copies before the restart, so that the app starts without them and can't
  // fill in the missing half from the phone.
  if (isRestarted) {
    phone.storage.removeItem('kaldrin.mobile.snapshot')
    phone.storage.removeItem('kaldrin.mobile.directWatchRawCache')
    await phone.restart()
  }
  await readDay()
  expect(countFiles(TODAY)).toBe(0)
  expect(await fetchWorkoutsOfDay()).toEqual(firstRead)
})

it.each(['/device-health/daily-summaries', '/device-health/workouts'])(
  'reports an error and keeps the files on the watch if the server refuses %s',
  async path => {
    // Counted before the sync, because the number must be the same after both refused syncs.
    const files = countFiles(TODAY)
    phone.refusedPath = path
    await readDay()
    expect(getLastStatusText()).toBe('Данные часов считаны, но не сохранены.')
    await readHistory()
    expect(readConfig()).toMatchObject({
      lastHistorySyncStatus: path.endsWith('workouts') ? 'partial' : 'error',
      lastHistorySyncError: 'Данные часов считаны, но не сохранены.',
    })
    expect(countFiles(TODAY)).toBe(files)
  },
)

it('syncs the history, and keeps its stored outcome if a second sync finds nothing new', async () => {
  // Both spies are set before the sync starts, so that they see its calls from the beginning.
  const exchanges = vi.spyOn(phone.phone.directWatch.coordinator, 'start')
  const changes = vi.spyOn(phone.app, 'setQuietly')
  await readHistory()
  // The app is never busy, so the athlete can save other things during the sync.
  expect(changes.mock.calls.some(([{ isBusy }]) => isBusy)).toBe(false)
  // The weather is sent once at the end, not after every day.
  expect(exchanges.mock.calls.map(([reason]) => reason)).toEqual(['manual-full-sync', 'manual-weather-sync'])
  // The status is `partial` although all 3 available days were read.
  const outcome = {
    lastHistorySyncStatus: 'partial',
    lastHistorySyncSuccessDays: 3,
    lastHistorySyncAvailableDays: 3,
  }
  expect(phone.statusTexts).toContain('История часов загружена: все доступные дни 3 из 3.')
  expect(readConfig()).toMatchObject(outcome)
  expect(watch.files).toEqual([])

  // The watch is empty now. This run must not replace the stored outcome with one of 0 days.
  await readHistory()
  expect(readConfig()).toMatchObject(outcome)
})

it('stops the history sync if the watch rejects the key, and clears the error when a new key is saved', async () => {
  // From here on the watch expects another key than the one stored on the phone.
  const authKeyHex = watch.showNewKey()
  const probe = vi.spyOn(phone.phone.directWatch, 'probeClassicSession')
  await readHistory()
  expect(getLastStatusText()).toBe('Ключ не от этих часов (auth).')
  // A single attempt is enough: a rejected key would fail for the other days too.
  expect(probe).toHaveBeenCalledTimes(1)
  // Without a list of days, the sync tries the first day and stops there.
  probe.mockRejectedValueOnce(new Error('Нет связи'))
  await readHistory()
  expect(getLastStatusText()).toBe('Ключ не от этих часов (auth).')
  // One probe from the first sync, then the one that failed to connect and the one for the first
  // day: 1 + 2 = 3.
  expect(probe).toHaveBeenCalledTimes(3)
  expect(readConfig()).toMatchObject({ lastHistorySyncStatus: 'error' })

  const { app } = phone
  // Contains just the field that `saveDirectWatchAuthKey` looks up by its attribute.
  const form = document.createElement('form')
  form.innerHTML = `<input value="${authKeyHex}" data-direct-watch-auth-key>`
  await phone.finish(app.directWatch.setup.saveDirectWatchAuthKey(form))
  await phone.wait(1)
  // The outcome of the history sync with the old key is cleared too, not only the error.
  expect(readConfig()).toMatchObject({ authKeyHex, lastHistorySyncStatus: null, lastServiceError: null })
  expect(app.state.watchSourceResolution).toMatchObject({ preferredProvider: 'direct-watch' })
})

it('stops the history sync after the first queued day, and syncs the rest when it is started again online', async () => {
  connection.state = 'is cut'
  await readHistory()
  // The workouts and the summary of the first day.
  expect(phone.modules.loadQueue()).toHaveLength(2)
  expect(readConfig()).toMatchObject({ lastHistorySyncStatus: 'partial', lastHistorySyncSuccessDays: 1 })
  // Data that is only queued on the phone is not on the server yet, so its files must stay on the
  // watch.
  expect(countFiles(TODAY)).toBeGreaterThan(0)
  connection.state = 'works'
  // Sends the queued data. The wait gives the phone time to acknowledge the files afterwards.
  await phone.finish(phone.app.queue.tryFlushQueue())
  await phone.wait(3)
  // One file is left: its day samples around midnight also belong to yesterday, which was not read yet.
  expect(countFiles(TODAY)).toBe(1)
  await readHistory()
  expect(watch.files).toEqual([])
})

it('still counts the morning workout after an evening sync, although its files were deleted from the watch', async () => {
  const friday = '2026-03-13'
  // The first sync takes the morning workout and deletes its files. At the second sync the watch
  // offers only what came later, so the total must also include what the phone already knows.
  for (const time of ['14:00', '21:10']) {
    vi.setSystemTime(new Date(`${friday}T${time}:00`))
    await readDay(friday)
  }
  const { deviceHealthSummaries, deviceWorkouts } = phone.app.state.data
  const isOfDay = ({ entryDate }: { entryDate: string }) => entryDate === friday
  const minutes = deviceWorkouts.filter(isOfDay).map(({ durationMinutes }) => durationMinutes ?? 0)
  // Also protects the sum below: `reduce` without an initial value throws on an empty list.
  expect(minutes).toHaveLength(2)
  expect(deviceHealthSummaries.find(isOfDay)?.workout).toMatchObject({
    count: 2,
    totalDurationMinutes: minutes.reduce((total, length) => total + length),
  })
})

it('keeps the averages of a day if its last samples are read the next morning', async () => {
  // Reads the state of the app at each call, so that the two results can differ if the second sync
  // changes the day.
  const getAverages = () => {
    const { deviceHealthSummaries } = phone.app.state.data
    const day = deviceHealthSummaries.find(({ entryDate }) => entryDate === TODAY)
    const { stressAvg, steps } = day?.rawPayload ?? {}
    return { ...day?.heartRate, ...day?.oxygenSaturation, stressAvg, steps }
  }
  // The day still lacks its last 20 minutes. These samples reach the phone with the sync of the
  // next morning.
  vi.setSystemTime(new Date(`${TODAY}T23:40:00`))
  await readDay()
  const evening = getAverages()
  // Makes sure that there are averages to lose. Without this, two results full of undefined values
  // would count as equal.
  expect(evening).toMatchObject({ averageBpm: expect.any(Number), stressAvg: expect.any(Number) })
  vi.setSystemTime(new Date(`${TOMORROW}T09:00:00`))
  await readDay(TOMORROW)
  expect(getAverages()).toEqual(evening)
})

it.each([
  ['at night', '00:05', false],
  ['in the morning', '07:00', false],
  ['after today was already synced', '08:00', true],
])('delivers a workout of yesterday evening in the background %s', async (_when, time, isRead) => {
  // The clock is on the day after the workout, so `TODAY` is yesterday from the view of the app.
  vi.setSystemTime(new Date(`${TOMORROW}T${time}:00`))
  // Marks the new day as synced first. The background sync must still look at the day before.
  if (isRead) await readDay(TOMORROW)
  await readInBackground()
  await phone.wait(30)
  // Looks at files that the watch has deleted, so the workout must have been acknowledged and not
  // just read. The start time tells workout files from the others.
  const workouts = watch.forgottenFiles.filter(({ content }) => content.activityWorkoutStartTime)
  expect(workouts.map(({ about }) => about.timestamp?.slice(0, 10))).toContain(TODAY)
  // The app has processed the result and removed it.
  expect(phone.phone.directWatch.coordinator.result).toBeNull()
})

it("tries a refused background result again only after an hour, and then doesn't delete a newer result", async () => {
  const { coordinator } = phone.phone.directWatch
  const { background, delivery } = phone.app.directWatch
  const submit = vi.spyOn(delivery, 'submitDirectWatchSyncPayload')
  phone.refusedPath = '/device-health/workouts'
  await readInBackground()
  await phone.wait(10)
  // The result was already refused during the wait. This extra call comes too early and must not
  // submit it again, so the count stays at 1.
  await phone.finish(background.processDirectWatchBackgroundSyncResult())
  expect(submit).toHaveBeenCalledTimes(1)
  expect(coordinator.result).not.toBeNull()
  expect(readConfig().lastActivitySyncDiagnostic).toBe('Данные часов считаны, но не сохранены.')

  phone.refusedPath = null
  // Moves the clock by 3,600,000 ms, which is one hour, so that the next attempt is due.
  vi.setSystemTime(Date.now() + 3_600_000)
  // Not awaited, so that a newer result can replace the old one while the old one is still being
  // submitted.
  const processing = background.processDirectWatchBackgroundSyncResult()
  await readInBackground()
  const newer = coordinator.result
  await phone.finish(processing)
  expect(submit).toHaveBeenCalledTimes(2)
  // Compares the identity of the object: the end of the old processing must leave exactly this
  // result in place.
  expect(coordinator.result).toBe(newer)
})

it('shows how many days are still on the watch, until the history sync has read them', async () => {
  const readHeadline = () => getDirectWatchUserDiagnostics(readConfig(), null, null).headline
  await readInBackground()
  await phone.wait(20)
  expect(readHeadline()).toBe(
    'На часах остались записи ещё за 1 день. Чтобы забрать их, нажмите в настройке «Считать историю 30 дней».',
  )
  await readHistory()
  expect(readHeadline()).not.toContain('На часах остались')

  // The files of a workout stay on the watch until its day samples are complete. They don't count.
  vi.setSystemTime(new Date(`${TOMORROW}T19:30:00`))
  await readDay(TOMORROW)
  expect(countFiles(TOMORROW)).toBeGreaterThan(0)
  expect(readHeadline()).not.toContain('На часах остались')
})

it('deletes a background result without new data, and clears earlier errors', async () => {
  const { coordinator } = phone.phone.directWatch
  // Reads both days first, so that the background syncs below find nothing new.
  await phone.wait(20)
  await readDay(YESTERDAY)
  await readDay()
  for (const reason of ['manual-weather-sync', 'service-timer']) {
    phone.modules.rememberDirectWatchConfig({ lastServiceError: 'Auth' })
    // The error of the activity sync is set just for the timer, whose run must clear it. For the
    // weather sync the status is still `ok` from the reads above and must stay so.
    if (reason === 'service-timer') {
      phone.modules.rememberDirectWatchConfig({ lastActivitySyncStatus: 'error' })
    }
    coordinator.start(reason, { force: true })
    await phone.wait(2)
    await phone.finish(phone.app.directWatch.background.processDirectWatchBackgroundSyncResult())
    expect(coordinator.result).toBeNull()
    expect(readConfig()).toMatchObject({ lastActivitySyncStatus: 'ok', lastServiceError: null })
  }
})

it("shows that today's data has arrived without workouts on the morning after a workout", async () => {
  // Delivers the workouts of the evening now, so that the background sync of the next morning
  // brings day samples without a workout.
  await readDay()
  vi.setSystemTime(new Date(`${TOMORROW}T09:00:00`))
  await readInBackground()
  await phone.wait(20)
  expect(readConfig().lastActivitySyncDiagnostic).toMatch(/^Дневные данные пришли, но тренировок/)
})

it('reports no error shortly after midnight, when the new day has no files yet', async () => {
  const { coordinator } = phone.phone.directWatch
  vi.setSystemTime(new Date(`${TODAY}T23:50:00`))
  await phone.wait(20)
  // Empties both past days before midnight. At 00:30 nothing is left to read, and this must count
  // as success.
  await readDay(YESTERDAY)
  await readDay()
  vi.setSystemTime(new Date(`${TOMORROW}T00:30:00`))
  await readInBackground()
  await phone.wait(10)
  expect(coordinator.result).toBeNull()
  expect(readConfig().lastActivitySyncStatus).toBe('ok')
  await readDay(TOMORROW)
  expect(getLastStatusText()).toBe('Дневные данные проверены, новых файлов нет.')
  expect(readConfig().lastActivitySyncDiagnostic).toBe(getLastStatusText())
})

it('refuses to read a day during the history sync, and marks the sync as partial after a restart', async () => {
  const { day, history } = phone.app.directWatch
  // Not awaited: the history sync must still be running when the single day is requested 12
  // seconds later.
  history.syncDirectWatchHistory()
  await phone.wait(12)
  const reading = day.readDirectWatchDailyWithServiceSession(YESTERDAY)
  await phone.finish(reading)
  // The refusal is a normal result, not a rejected promise, and it leaves the running history sync
  // untouched.
  expect(await reading).toMatchObject({ serviceBusy: true })
  expect(readConfig().lastHistorySyncStatus).toBe('running')
  // The restart ends the sync without a final outcome. The stored `running` must not remain,
  // because nothing would ever complete it.
  await phone.restart()
  expect(readConfig().lastHistorySyncStatus).toBe('partial')
})

it('completes a manual sync even if the app looks for background results at the same time', async () => {
  const { background, day } = phone.app.directWatch
  const reading = day.syncDirectWatch(TODAY)
  // Looks for background results once per second during the first five seconds of the manual sync.
  // This must not take away the result for which the manual sync is waiting.
  for (let second = 0; second < 5; second += 1) {
    await phone.wait(1)
    await background.processDirectWatchBackgroundSyncResult()
  }
  await phone.finish(reading)
  expect(phone.statusTexts).toContainEqual(expect.stringMatching(/^Данные часов обновлены/))
})

it('shows a text instead of the reason code if the sync service refuses to read the watch', async () => {
  const { day, service } = phone.app.directWatch
  const refusal = { blockedReason: 'missing-config', requested: false }
  vi.spyOn(phone.phone.directWatch.coordinator, 'start').mockReturnValue(refusal)
  for (const read of [() => service.syncDirectWatchServiceSettings(), () => day.syncDirectWatch(TODAY)]) {
    // Empties the same array that the phone writes to. Otherwise the text of the first read could
    // satisfy the check of the second.
    phone.statusTexts.length = 0
    await phone.finish(read())
    expect(getLastStatusText()).toBe('нет настройки часов')
  }
})

it('shows a message instead of waiting forever if a sync with the watch hangs', async () => {
  const { day, service } = phone.app.directWatch
  // The reading never ends, so the app must stop waiting by itself.
  phone.phone.directWatch.coordinator.readingMs = Infinity
  await phone.finish(service.syncDirectWatchServiceSettings())
  expect(getLastStatusText()).toBe(
    'Фоновая синхронизация часов запущена. Данные появятся после завершения очереди.',
  )
  // The time of the last sync stays empty, because no sync has completed.
  expect(readConfig()).toMatchObject({ lastServiceStatus: 'synced', lastServiceSyncedAt: null })
  // Ends the hanging run, so that the manual sync below starts its own. That one hangs too and is
  // not stopped, so the last sync meets it and reports that the watch is busy.
  phone.phone.directWatch.coordinator.stop()
  await phone.finish(day.syncDirectWatch(TODAY))
  expect(getLastStatusText()).toMatch(/^Часы подключились, но данных за выбранный день не пришло/)
  await phone.finish(day.syncDirectWatch(TODAY))
  expect(getLastStatusText()).toBe('Часы уже синхронизируются. Данные обновятся автоматически.')
})
