// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { WristWatch } from '../../../phone/wrist-watch'
import {
  getLastStatusText,
  phone,
  readConfig,
  readDay,
  readHistory,
  server,
  setUpEveningTests,
  signIn,
  TODAY,
  TOMORROW,
} from '../../../tests/watch-faults/evening'
import { ServerRecords } from '../../../tests/watch-faults/server-records'
import { getDirectWatchUserDiagnostics } from '../../lib/direct-watch/diagnostics'
import { DIRECT_WATCH_NOTHING_NEW_MESSAGE } from '../../lib/direct-watch/results'
import type { MobileUser } from '../../types/session'

setUpEveningTests()

it("doesn't send data of the previous athlete's watch after another athlete has signed in", async () => {
  const { directWatch } = phone.phone
  // A watch with a name that no other test has sent to the server.
  const [ownWatch, otherWatch] = [directWatch.bluetooth.addWatch(3), directWatch.bluetooth.addWatch(3)]
  await phone.link(ownWatch)
  // Deliberately not awaited: the sync has to be under way when the athlete changes.
  phone.app.directWatch.history.syncDirectWatchHistory()
  await phone.wait(12)
  // The delay applies only during the next wait, so that a slow call from this sync can still be
  // open when the other athlete signs in. Later calls run at normal speed again.
  directWatch.delayMs = 15_000
  await phone.wait(5)
  directWatch.delayMs = 0
  const other = await signIn()
  await phone.link(otherWatch)
  const config = readConfig()
  // Leaves time for the old sync to end. The config must then equal the copy taken right after
  // linking, so a late result may not write into the config of the new athlete.
  await phone.wait(60)
  expect(readConfig()).toEqual(config)
  expect((await new ServerRecords(server, other).load()).sourceDevices).not.toContain(ownWatch.name)
})

describe('a watch with a new owner', () => {
  // Shared by the helpers and tests below, and replaced before each test.
  let watch: WristWatch
  // A watch with a name that no other test has sent to the server.
  beforeEach(() => {
    // Each pass overwrites `watch`, so the tests work with the sixth one added.
    for (let count = 0; count < 6; count += 1) watch = phone.phone.directWatch.bluetooth.addWatch(3)
  })
  // The default is evaluated at each call, so `select()` takes the current `watch` and not the one
  // from when the helper was defined.
  const select = ({ id } = watch) => phone.app.directWatch.setup.selectDirectWatchDevice(id)
  const answerOwnerQuestion = (isOwn: boolean) => phone.app.directWatch.setup.answerWatchOwnerQuestion(isOwn)
  /** Signs in another athlete on this phone, who links the same watch with a new key. */
  async function linkAsNextAthlete(): Promise<MobileUser> {
    // The order matters. The sign-in comes first so that the config belongs to the new athlete,
    // and the key is saved after the selection, because selecting another watch clears the stored
    // key. The last step passes the finished config on to the background sync.
    const user = await signIn()
    select()
    await phone.modules.saveDirectWatchConfig({ ...readConfig(), authKeyHex: watch.showNewKey() })
    await phone.finish(phone.app.directWatch.service.syncDirectWatchNativeCoordinatorConfig())
    return user
  }
  // Returns the days for which the server has data of this watch from the given athlete, each day
  // once. The dates sort correctly as text, so the last entry is the latest day.
  const fetchDates = async (user: MobileUser) => {
    const { summaries, workouts } = await new ServerRecords(server, user).load()
    const own = [...summaries, ...workouts].filter(({ sourceDevice }) => sourceDevice === watch.name)
    return [...new Set(own.map(({ entryDate }) => entryDate))].sort()
  }

  it('reads a watch only after its owner is confirmed, and keeps the files of the previous owner on it', async () => {
    // The clock is set before the watch is linked, because the time of linking later separates the
    // records of the two owners.
    vi.setSystemTime(new Date(`${TODAY}T18:59:00`))
    const next = await linkAsNextAthlete()
    const files = watch.files.map(({ id }) => id)
    // While the question is open, the background sync must be off too, otherwise it could read the
    // watch without an answer.
    expect(phone.phone.directWatch.coordinator.status.enabled).toBe(false)
    for (const read of [readDay, readHistory]) await read()
    expect(getLastStatusText()).toBe('Сначала ответьте в настройке часов, чьи записи на них.')
    expect(await fetchDates(next)).toEqual([])

    // The answer "no" sets the start of ownership and lets the background sync run again. The
    // history read right after it still delivers nothing, since the watch has only older records.
    answerOwnerQuestion(false)
    await phone.wait(2)
    expect(phone.phone.directWatch.coordinator.status.enabled).toBe(true)
    await readHistory()
    expect(await fetchDates(next)).toEqual([])
    // By the next evening the new owner has records too, so the same read now delivers that day.
    vi.setSystemTime(new Date(`${TOMORROW}T23:40:00`))
    await readHistory()
    expect((await fetchDates(next)).at(-1)).toBe(TOMORROW)
    // The ids are compared without regard to order or additional files, because new files may have
    // been added since. Files of the previous owner may not be removed, as the new owner never
    // receives them.
    expect(watch.files.map(({ id }) => id)).toEqual(expect.arrayContaining(files))
    const { workouts } = await new ServerRecords(server, next).load()
    expect(
      workouts.filter(({ entryDate, sourceDevice }) => entryDate <= TODAY && sourceDevice === watch.name),
    ).toEqual([])
  })

  it('delivers the first workout of the new owner with its heart rate, but no samples from before', async () => {
    // The watch is linked and the question answered at 16:00, so ownership starts in that hour,
    // and the workout of the evening falls after it.
    vi.setSystemTime(new Date(`${TODAY}T16:00:00`))
    await linkAsNextAthlete()
    answerOwnerQuestion(false)
    vi.setSystemTime(new Date(`${TODAY}T21:30:00`))
    // The border is read from the config, so the test uses the same time as the app. The list is
    // made before the read, which could change the files.
    const filesOfPreviousOwner = watch.files.filter(
      ({ startsAt }) => startsAt < Date.parse(readConfig().ownSince ?? ''),
    )
    // The spies record the payloads but still call the real methods, so the read runs through to
    // the end.
    const { healthWrites } = phone.app
    const [day, trainings] = [
      vi.spyOn(healthWrites, 'submitDeviceHealthPayload'),
      vi.spyOn(healthWrites, 'submitDeviceWorkoutsPayload'),
    ]
    await readDay()
    const sampleTimes = day.mock.calls.flatMap(([{ samples = [] }]) =>
      samples.map(({ sampledAt }) => sampledAt),
    )
    // The samples can be spread over several payloads, so they are collected and sorted first. The
    // earliest one must lie in the hour from 16:00, where ownership began.
    const [firstSampleTime = ''] = sampleTimes.sort()
    expect(new Date(firstSampleTime).getHours()).toBe(16)
    const own = trainings.mock.calls.flatMap(([{ workouts }]) => workouts)
    // Exactly one workout may arrive, and more than 60 samples show that its heart rate came
    // along.
    expect(own.map(({ samples, workoutType }) => [workoutType, samples.length > 60])).toEqual([
      ['wrestling', true],
    ])
    expect(watch.files).toEqual(expect.arrayContaining(filesOfPreviousOwner))
  })

  it('shows no error if it has only files of the previous owner, but shows one if it is out of reach', async () => {
    await linkAsNextAthlete()
    answerOwnerQuestion(false)
    const { state } = phone.app
    // Without this permission, Health Connect can't supply data that would hide the outcome of the
    // watch.
    phone.phone.healthConnect.permission = 'refused'
    // Three ways to start a read must end alike: the day, the general sync of health data and the
    // history.
    for (const read of [
      readDay,
      () => phone.finish(phone.app.deviceHealth.syncDeviceHealth(TODAY)),
      readHistory,
    ]) {
      await read()
      expect(getLastStatusText()).toBe(DIRECT_WATCH_NOTHING_NEW_MESSAGE)
      expect(state.error).toBe(null)
    }
    // The outcome is stored as a warning although the app shows no error. The setup view
    // recognises the message and treats it as a success.
    expect(readConfig().lastActivitySyncStatus).toBe('warning')
    // The counterpart: a watch that can't be reached must still give an error, so the quiet
    // outcome above doesn't swallow real failures.
    watch.reach = 'away'
    await readDay()
    expect(state.error).toBe('Часы вне зоны Bluetooth. Поднесите их к телефону.')
  })

  it('delivers its older days only after the athlete has corrected the answer about the owner of the records', async () => {
    const { setup } = phone.app.directWatch
    const athlete = await linkAsNextAthlete()
    answerOwnerQuestion(false)
    // Kept to show below that a second "no" doesn't move the start of ownership.
    const { ownSince } = readConfig()
    vi.setSystemTime(new Date(`${TOMORROW}T21:00:00`))
    // Reopening the question blocks reads again until it is answered, just like the first time.
    setup.reopenOwnerQuestion()
    await readDay(TOMORROW)
    expect(getLastStatusText()).toBe('Сначала ответьте в настройке часов, чьи записи на них.')
    // Answered a day later, "no" must keep the original time. Otherwise the athlete would lose the
    // records made between the two answers.
    answerOwnerQuestion(false)
    expect(readConfig()).toMatchObject({ ownSince })
    // Only "yes" lifts the limit. The older day can still be delivered because its files were left
    // on the watch.
    setup.reopenOwnerQuestion()
    answerOwnerQuestion(true)
    await readHistory()
    expect(await fetchDates(athlete)).toContain(TODAY)
  })

  it("delivers all files to an athlete who confirms the ownership, and doesn't ask again after a sign-out", async () => {
    const athlete = await linkAsNextAthlete()
    answerOwnerQuestion(true)
    await readHistory()
    // Once the owner's files are delivered, they are gone from the watch, unlike files that belong
    // to somebody else.
    expect(watch.files).toEqual([])
    expect((await fetchDates(athlete)).length).toBeGreaterThan(2)

    // The same athlete comes back with a new session and selects the watch again. The earlier
    // answer must have survived the sign-out, so no question is open.
    phone.app.session.handleLogout()
    await phone.wait(3)
    await phone.signIn(athlete, server.openSession(athlete))
    select()
    expect(readConfig()).toMatchObject({ deviceId: watch.id })
    expect(readConfig().wearerAskedAt).toBeUndefined()
    // The answer counts only for the athlete who gave it: the next one is asked about the same
    // watch.
    await linkAsNextAthlete()
    expect(readConfig().wearerAskedAt).toEqual(expect.any(String))
  })

  describe('after another phone has used it', () => {
    const isOwnerQuestionOpen = () => Boolean(readConfig().wearerAskedAt)
    // Enters a key through a form like the one in the setup, waits until it is saved and tells
    // whether the question about the owner is open then.
    const enterKey = async (key: string) => {
      const form = document.createElement('form')
      form.innerHTML = `<input data-direct-watch-auth-key value="${key}">`
      await phone.finish(phone.app.directWatch.setup.saveDirectWatchAuthKey(form))
      return isOwnerQuestionOpen()
    }
    const MISTYPED = '0'.repeat(32)
    let key: string
    let athlete: MobileUser
    // Runs after the outer `beforeEach`, so `watch` is already set. The athlete starts as the
    // confirmed owner with one finished read, and `key` is the key known to belong to that answer.
    beforeEach(async () => {
      athlete = await linkAsNextAthlete()
      key = readConfig().authKeyHex ?? ''
      answerOwnerQuestion(true)
      await readDay()
    })

    it('asks whose records it has if its key has changed, and keeps those of another person', async () => {
      // The app remembers who has worn the watch without storing the key in readable form there;
      // even its first nine characters may not appear.
      expect(phone.storage.getItem('kaldrin.mobile.directWatchWearers')).not.toContain(key.slice(0, 9))
      // A wrong key opens the question, but going back to the known key closes it without an
      // answer, so a typing error has no lasting effect.
      expect([await enterKey(MISTYPED), await enterKey(key)]).toEqual([true, false])
      const files = () => watch.files.map(({ id }) => id)
      vi.setSystemTime(new Date(`${TOMORROW}T22:00:00`))
      // The new key stands for the link with another phone. The files are listed at this moment,
      // because they are the ones that must still be there at the end.
      const [next, filesOfOtherPhone] = [watch.showNewKey(), files()]
      expect(await enterKey(next)).toBe(true)
      await readDay(TOMORROW)
      expect(await fetchDates(athlete)).not.toContain(TOMORROW)
      answerOwnerQuestion(false)
      // After the answer, neither a wrong key nor the right one opens the question again.
      expect([await enterKey(MISTYPED), await enterKey(next)]).toEqual([false, false])
      // The new day lies before the start of ownership set by the "no", so even the full history
      // must leave it out and keep its files.
      await readHistory()
      expect(await fetchDates(athlete)).not.toContain(TOMORROW)
      expect(files()).toEqual(expect.arrayContaining(filesOfOtherPhone))
    })

    it('delivers the records since the first question about their owner, even if it is answered a day later', async () => {
      const next = watch.showNewKey()
      await enterKey(next)
      const { wearerAskedAt } = readConfig()
      vi.setSystemTime(new Date(`${TOMORROW}T22:00:00`))
      // Entering the same key again a day later keeps the question open but may not renew its
      // time. With the later time as `ownSince`, the records of the day in between would be lost.
      expect(await enterKey(next)).toBe(true)
      answerOwnerQuestion(false)
      expect(readConfig()).toMatchObject({ ownSince: wearerAskedAt })
    })

    it('asks whose records it has only if its key has changed, even if another watch was linked in between', async () => {
      // Selecting another watch clears the key from the config, so after the return the app has to
      // recognise the watch by what it remembered about its wearers.
      select(phone.phone.directWatch.bluetooth.addWatch(1))
      select()
      expect(isOwnerQuestionOpen()).toBe(false)
      // The entries are awaited from left to right, so the watch shows its new key only after the
      // known one has been checked.
      expect([await enterKey(key), await enterKey(watch.showNewKey())]).toEqual([false, true])
    })
  })
})

it('requires a new key whenever another watch is linked', async () => {
  const { setup } = phone.app.directWatch
  // Makes sure that there is a key at the start, so that the null below is the effect of the
  // selection.
  expect(readConfig().authKeyHex).not.toBeNull()
  for (const next of [1, 2]) {
    setup.selectDirectWatchDevice(phone.phone.directWatch.bluetooth.addWatch(next).id)
    expect(readConfig().authKeyHex).toBeNull()
  }
})

it('stores no status of the previous watch after another one is linked', async () => {
  // Not awaited, so the sync is still running when the other watch is linked.
  phone.app.directWatch.history.syncDirectWatchHistory()
  await phone.wait(12)
  await phone.link(phone.phone.directWatch.bluetooth.addWatch(3))
  const config = readConfig()
  expect(config.lastHistorySyncStatus).toBeNull()
  // Gives the sync of the previous watch time to end. Its outcome may not appear in the config,
  // which has to stay as it was right after linking.
  await phone.wait(60)
  expect(readConfig()).toEqual(config)
})

it("doesn't process a background result of the previous athlete's watch", async () => {
  const { directWatch } = phone.phone
  const { bluetooth, coordinator } = directWatch
  const { background, day } = phone.app.directWatch
  // Not awaited, because the running read is what keeps the app busy.
  day.syncDirectWatch(TODAY)
  // The app is busy, so it postpones the request of the sync service.
  coordinator.start('service-timer', { force: true })
  coordinator.finish()
  // Holds on to the result of the first athlete's watch, so that it can be put back after the
  // change of athlete.
  const { result } = coordinator
  await phone.wait(1)
  await signIn()
  await phone.link(bluetooth.addWatch(3))

  const handled = vi.spyOn(directWatch, 'markSyncRequestHandled')
  // Offers the old result again, now that another athlete and another watch are in place.
  coordinator.result = result
  await phone.finish(background.processDirectWatchBackgroundSyncResult())
  await phone.wait(16)
  // The same object must still be there: the app may neither consume the result nor report it as
  // handled.
  expect(coordinator.result).toBe(result)
  expect(handled).not.toHaveBeenCalled()
})

it('starts a stopped sync service only after a manual sync, or automatically for the next athlete', async () => {
  const { background, day, history, service } = phone.app.directWatch
  const { bluetooth, coordinator } = phone.phone.directWatch
  await readDay()
  await phone.finish(service.stopDirectWatchForegroundService())
  const { serviceStatus, syncCoordinatorStatus } = phone.app.state.directWatchDiagnostic
  const { autoLabel } = getDirectWatchUserDiagnostics(readConfig(), serviceStatus, syncCoordinatorStatus)
  expect(autoLabel).toBe('после запуска синхронизации')
  // The automatic start must respect that the user has stopped the service, so no connection is
  // opened even after a long wait.
  background.startDirectWatchAutoSync()
  await phone.wait(130)
  expect(coordinator.bridgeUntil).toBeNull()
  // Kept as functions, so that each start happens only in its own pass of the loop.
  const starts = [
    () => day.syncDirectWatch(TODAY),
    () => history.syncDirectWatchHistory(),
    () => service.syncDirectWatchServiceSettings(),
  ]
  // Each manual start must clear the mark that the user has stopped the service. It is then
  // stopped again, so that every pass begins in the same state.
  for (const start of starts) {
    await phone.finish(start())
    expect(service.isStoppedByUser).toBe(false)
    await phone.finish(service.stopDirectWatchForegroundService())
    expect(service.isStoppedByUser).toBe(true)
  }

  // The loop ends with a stopped service. That it starts now shows that the stop doesn't carry
  // over to the next athlete.
  await signIn()
  await phone.link(bluetooth.addWatch(3))
  await phone.wait(70)
  expect(coordinator.bridgeUntil).not.toBeNull()
})

it('allows background reads again after a new consent, but sends no data of a read that began before the consent was withdrawn', async () => {
  const { directWatch, healthConnect } = phone.phone
  const { consent, healthWrites } = phone.app
  const { coordinator } = directWatch
  healthConnect.choice = 'refused'
  // Starts a read that is slowed down midway, so that it is still running while the consent is
  // withdrawn and given again.
  phone.app.directWatch.history.syncDirectWatchHistory()
  await phone.wait(12)
  directWatch.delayMs = 15_000
  await phone.wait(5)
  directWatch.delayMs = 0
  // Set up only now, so it counts just what is sent from the withdrawal on and not what the read
  // has already delivered.
  const submit = vi.spyOn(healthWrites, 'submitDeviceHealthPayload')
  await phone.finish(consent.revokeHealthDataAccess())
  expect(coordinator.status).toMatchObject({ configured: false, enabled: false })
  await phone.finish(consent.grantHealthDataAccess())
  expect(coordinator.status).toMatchObject({ configured: true, enabled: true })
  // By the time the slow read ends, there is a valid consent again. Its data must still be
  // dropped, so checking the consent only at the moment of sending wouldn't be enough.
  await phone.wait(60)
  expect(submit).not.toHaveBeenCalled()
})
