// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { linkOf, makeSummary, makeWorkout, makeWorkoutSamples } from '../../../tests/records'
import { ATHLETE, COACH, openSignedInApp, settle } from '../../../tests/signed-in-app'
import { grantHealthDataConsent } from '../../privacy/health-data-consent'
import { createEmptySnapshot } from '../../storage/snapshot'
import type {
  DeviceHealthPayload,
  DeviceHealthSample,
  DeviceHealthSampleMetric,
  DeviceWorkout,
  SleepSummary,
} from '../../types/device-health'

const DAY = '2026-03-11'
/**
 * Without this consent, `isCurrent` in `captureConsentingUser` returns false, and the responses of
 * the writes are not merged into the local data. The coach tests below don't need it, because
 * `hydrateDeviceWorkoutSamples` checks only the signed-in user.
 */
const consented = { healthDataConsent: grantHealthDataConsent() }

/**
 * The time is fixed, so two samples of one metric have the same key when a read is merged with a
 * pending write. A test that needs distinct samples has to override `sampledAt`.
 */
const sampleOf = (metric: DeviceHealthSampleMetric, value: number): DeviceHealthSample => ({
  metric,
  value,
  sampledAt: `${DAY}T08:00:00.000Z`,
  rawPayload: null,
  athleteId: 'anna',
  entryDate: DAY,
  provider: 'direct-watch',
})

it('stores samples separately from the day summary, and fetches only the metrics that were sent', async () => {
  const storedSamples = [sampleOf('heart_rate', 1), sampleOf('oxygen_saturation', 97)]
  const data = { ...createEmptySnapshot(), deviceHealthSamples: storedSamples }
  const { app, records, server } = openSignedInApp(ATHLETE, { ...consented, data })
  const { id, athleteId, ...day } = makeSummary({ entryDate: DAY, provider: 'direct-watch' })
  records['/device-health/daily-summaries'] = {
    summary: { ...day, id, athleteId, syncedAt: `${DAY}T01:00:00Z` },
  }
  records['/device-health/samples'] = { samples: [sampleOf('heart_rate', 60)] }
  // The refusal hits the request for `stress`, which is sent first. The request for `heart_rate`
  // still succeeds, as the value 60 at the end shows.
  server.refuse('GET /device-health/samples', 500)

  // Three samples but two metrics: `fetchSamples` removes duplicates, so the second `heart_rate`
  // sample must not cause a third request.
  const samples = [sampleOf('stress', 30), sampleOf('heart_rate', 60), sampleOf('heart_rate', 61)]
  const end = app.healthWrites.submitDeviceHealthPayload({ ...day, samples }, { silent: true })
  await settle(server)
  // The write counts as submitted although a request for samples failed. `fetchSamples` catches
  // that error for each metric, because a rejected `send` would affect a write that the server
  // already has.
  expect(await end).toBe('submitted')
  expect(server.seen('GET /device-health/samples').map(({ query }) => query.get('metric'))).toEqual([
    'stress',
    'heart_rate',
  ])
  // The summary has no `samples`, because `applySummary` separates them from the body before it
  // merges. The ids come from the response, as the body was sent without them.
  expect(app.state.data.deviceHealthSummaries).toEqual([{ ...day, id, athleteId }])
  // `heart_rate` changes from 1 to the 60 of the server. `oxygen_saturation` was not in the body,
  // so it is not fetched and stays 97. The failed `stress` request gives an empty list, so nothing
  // is stored for it, not even the 30 that was sent.
  expect(app.state.data.deviceHealthSamples.map(({ metric, value }) => [metric, value])).toEqual([
    ['heart_rate', 60],
    ['oxygen_saturation', 97],
  ])
})

// In the second case the fields exist but hold invalid values: `filterValid` has to drop the 5 and
// the empty workout instead of storing them or throwing.
it.each([{}, { summary: 5, workouts: [{}] }, []])(
  'does not send the data again after the incomplete response %j',
  async response => {
    const { app, records, server } = openSignedInApp(ATHLETE, consented)
    Object.assign(records, {
      '/device-health/daily-summaries': response,
      '/device-health/workouts': response,
    })
    const workouts = { entryDate: DAY, provider: 'health-connect', workouts: [makeWorkout()] }
    const ends = Promise.all([
      app.healthWrites.submitDeviceHealthPayload(makeSummary({ entryDate: DAY }), { silent: true }),
      app.healthWrites.submitDeviceWorkoutsPayload(workouts, { silent: true }),
    ])
    await settle(server)
    expect(await ends).toEqual(['submitted', 'submitted'])
    expect(app.state.data).toMatchObject({ deviceHealthSummaries: [], deviceWorkouts: [] })
  },
)

it('sends workout samples without GPS positions', async () => {
  const { app, records, server } = openSignedInApp(ATHLETE, consented)
  records['/device-health/workouts'] = {}
  const gps = { hdop: 1, latitude: 43.238, longitude: 76.945 }
  const [point] = makeWorkoutSamples(1).map(sample => ({
    ...sample,
    distanceMeters: 12,
    rawPayload: { gps },
  }))
  const workouts = [makeWorkout({ samples: point ? [point] : [] })]
  const body = { entryDate: DAY, provider: 'direct-watch', workouts }
  app.healthWrites.submitDeviceWorkoutsPayload(body, { silent: true })
  await settle(server)
  // The coordinates are expected as null, not left out, while `hdop` and `distanceMeters` keep
  // their values. `toMatchObject` would fail if the two keys were missing.
  const sent = { ...point, rawPayload: { gps: { hdop: 1, latitude: null, longitude: null } } }
  expect(server.seen('POST /device-health/workouts')[0]?.body).toMatchObject({
    workouts: [{ samples: [sent] }],
  })
})

it('keeps the sleep of a queued day summary if the next read of the day contains none', async () => {
  const { app, records, server } = openSignedInApp(ATHLETE, consented)
  const path = '/device-health/daily-summaries'
  const { id, athleteId, ...day } = makeSummary({ entryDate: DAY })
  const sleep = { durationMinutes: 420 } as SleepSummary
  const submit = async (reading: Partial<DeviceHealthPayload>) => {
    const end = app.healthWrites.submitDeviceHealthPayload({ ...day, ...reading }, { silent: true })
    await settle(server)
    return end
  }
  // The server has no record for this path yet, so the write fails and stays in the queue, where
  // the next read finds it.
  expect(await submit({ sleep, rawPayload: { steps: 100 } })).toBe('queued')
  records[path] = {}
  expect(await submit({ sleep: null, rawPayload: { steps: 5000 } })).toBe('submitted')
  // The null sleep of the second read doesn't erase the queued 420 minutes, but its 5000 steps
  // replace the queued 100. The merge prefers new values only where the new read has some.
  expect(server.seen(`POST ${path}`).at(-1)?.body).toMatchObject({ sleep, rawPayload: { steps: 5000 } })
  // The merged write has replaced the pending one, so no older copy remains that could be sent
  // later.
  expect(app.state.queue).toEqual([])
})

it('keeps the score of a queued night if the watch records a nap before the night was sent', async () => {
  const { app, server } = openSignedInApp(ATHLETE, consented)
  server.isConnected = false
  const readSleep = async (durationMinutes: number, score: number) => {
    const sleep = { durationMinutes, score } as SleepSummary
    const day = makeSummary({ entryDate: DAY, provider: 'direct-watch', sleep })
    const end = app.healthWrites.submitDeviceHealthPayload(day, { silent: true })
    await settle(server)
    await end
  }
  // The night of 442 minutes is queued first, then the nap of 70. `mergeWithPendingDay` passes
  // both to `keepNightInsteadOfNap`, so duration and score must stay together as 442 and 81, in a
  // single queued write.
  await readSleep(442, 81)
  await readSleep(70, 40)
  expect(app.state.queue.map(({ body }) => body['sleep'])).toMatchObject([
    { durationMinutes: 442, score: 81 },
  ])
})

it.each(['direct-watch', 'health-connect'])(
  'keeps queued workouts and samples after a new read only if they come from a watch: %s',
  async provider => {
    const { app, records, server } = openSignedInApp(ATHLETE, consented)
    const { id, athleteId, ...day } = makeSummary({ entryDate: DAY, provider })
    const submit = async (name: string, value: number) => {
      // The two reads share the key of the `heart_rate` sample, so the new value 70 wins over 60.
      // The `stress` samples use the name as their time, which gives them different keys, so the
      // older one can be added to the new read.
      const samples = [sampleOf('heart_rate', value), { ...sampleOf('stress', value), sampledAt: name }]
      // A time without an offset is parsed as local time. The workout therefore starts within the
      // local day that `overlapsDay` checks, whatever the time zone of the machine.
      const startTime = new Date(`${DAY}T10:00:00`).toISOString()
      const workouts = [makeWorkout({ entryDate: DAY, provider, sourceWorkoutId: name, startTime })]
      const end = Promise.all([
        app.healthWrites.submitDeviceHealthPayload({ ...day, samples }, { silent: true }),
        app.healthWrites.submitDeviceWorkoutsPayload(
          { entryDate: DAY, provider, workouts },
          { silent: true },
        ),
      ])
      await settle(server)
      return end
    }
    expect(await submit('morning', 60)).toEqual(['queued', 'queued'])
    Object.assign(records, { '/device-health/daily-summaries': {}, '/device-health/workouts': {} })
    expect(await submit('evening', 70)).toEqual(['submitted', 'submitted'])

    // For a health store, the morning workout overlaps the day that was read but is missing from
    // the new read, so it counts as deleted. The pending samples are added only for a watch.
    const keptNames = provider === 'direct-watch' ? ['morning'] : []
    const sent = (path: string) => server.seen(`POST /device-health/${path}`).at(-1)?.body
    expect(sent('workouts')).toMatchObject({
      workouts: ['evening', ...keptNames].map(sourceWorkoutId => ({ sourceWorkoutId })),
    })
    expect(sent('daily-summaries')).toMatchObject({
      samples: [{ value: 70 }, { sampledAt: 'evening' }, ...keptNames.map(sampledAt => ({ sampledAt }))],
    })
    expect(app.state.queue).toEqual([])
  },
)

it('sends a workout of the watch under the date under which the health store has already stored it', async () => {
  const evening = { startTime: `${DAY}T15:00:00.000Z`, endTime: `${DAY}T16:00:00.000Z` }
  // The stored record has the same times as the evening workout below but the next date, and this
  // date must win. `athleteId` is set because the date finder compares workouts as those of the
  // signed-in athlete.
  const storedWorkout = makeWorkout({ ...evening, athleteId: 'anna', entryDate: '2026-03-12' })
  const data = { ...createEmptySnapshot(), deviceWorkouts: [storedWorkout] }
  const { app, records, server } = openSignedInApp(ATHLETE, { ...consented, data })
  records['/device-health/workouts'] = {}
  const provider = 'direct-watch'
  const workouts = [
    makeWorkout({ entryDate: DAY, provider, sourceWorkoutId: 'morning' }),
    makeWorkout({ entryDate: DAY, provider, sourceWorkoutId: 'evening', ...evening }),
  ]
  app.healthWrites.submitWorkoutsByDate({ entryDate: DAY, provider, workouts }, { silent: true })
  await settle(server)
  // One call becomes two writes. The date changes both in the payload and in each workout, because
  // `submitDeviceWorkoutsPayload` copies the date of the payload to its workouts.
  expect(server.seen('POST /device-health/workouts').map(({ body }) => body)).toMatchObject([
    { entryDate: DAY, workouts: [{ entryDate: DAY, sourceWorkoutId: 'morning' }] },
    { entryDate: '2026-03-12', workouts: [{ entryDate: '2026-03-12', sourceWorkoutId: 'evening' }] },
  ])
})

it('keeps a queued morning workout if the evening workout is read again with the next date', async () => {
  const { app, records, server } = openSignedInApp(ATHLETE, consented)
  const provider = 'health-connect'
  const evening = { sourceWorkoutId: 'evening', startTime: `${DAY}T15:00:00Z`, endTime: `${DAY}T16:00:00Z` }
  const submit = async (entryDate: string, ...trainings: Partial<DeviceWorkout>[]) => {
    const workouts = trainings.map(training => makeWorkout({ ...training, entryDate, provider }))
    const end = app.healthWrites.submitWorkoutsByDate({ entryDate, provider, workouts }, { silent: true })
    await settle(server)
    return end
  }
  const morning = { startTime: `${DAY}T08:00:00Z`, endTime: `${DAY}T09:00:00Z` }
  // There is one outcome for two workouts, because both have the same date and are sent as one
  // write.
  expect(await submit(DAY, { ...morning, sourceWorkoutId: 'morning' }, evening)).toEqual(['queued'])
  records['/device-health/workouts'] = {}
  expect(await submit('2026-03-12', evening)).toEqual(['submitted'])
  // The queued evening workout moves the new write back to `DAY`, where it meets the pending one.
  // `mergeWithPendingWorkouts` takes the day that was read from the workout itself, which is still
  // 2026-03-12. The morning workout doesn't overlap that day, so it is kept. With the date of the
  // payload it would be dropped as deleted.
  expect(server.seen('POST /device-health/workouts').at(-1)?.body).toMatchObject({
    entryDate: DAY,
    workouts: [{ sourceWorkoutId: 'evening' }, { sourceWorkoutId: 'morning' }],
  })
})

it('loads the samples of two workouts whose responses arrive in reverse order', async () => {
  const samples = makeWorkoutSamples(2)
  const workouts = [makeWorkout({ id: 'run' }), makeWorkout({ id: 'swim', startTime: `${DAY}T18:00:00Z` })]
  const deviceWorkouts = workouts.map(workout => ({ ...workout, sampleCount: 2 }))
  const { app, records, server } = openSignedInApp(COACH, {
    data: { ...createEmptySnapshot(), deviceWorkouts },
  })
  const path = '/coach/athletes/anna/device-workouts'
  const first = server.hold(`GET ${path}`)
  records[path] = { workouts: [{ ...deviceWorkouts[0], samples }] }
  // The promise is collected rather than awaited, because it can't settle before
  // `first.release()`.
  const opened = [app.healthWrites.hydrateDeviceWorkoutSamples('run')]
  await settle(server)
  records[path] = { workouts: [{ ...deviceWorkouts[1], samples }] }
  opened.push(app.healthWrites.hydrateDeviceWorkoutSamples('swim'))
  await settle(server)
  first.release()
  await Promise.all(opened)
  // The late response contains only `run`. It must be merged into the data as it is on arrival, or
  // the samples of `swim` would be lost.
  expect(app.state.data.deviceWorkouts.map(workout => workout.samples.length)).toEqual([2, 2])

  await app.healthWrites.hydrateDeviceWorkoutSamples('run')
  // The third call finds the samples in the local data and returns before it sends a request.
  expect(server.seen(`GET ${path}`)).toHaveLength(2)
})

it('shows no error about missing samples after the user has opened another screen', async () => {
  const deviceWorkouts = [makeWorkout({ id: 'run', sampleCount: 2 })]
  const { app, server } = openSignedInApp(COACH, { data: { ...createEmptySnapshot(), deviceWorkouts } })
  await app.healthWrites.hydrateDeviceWorkoutSamples('run')
  expect(app.state.error).toBe('Ошибка API 500')
  const response = server.hold('GET /coach/athletes/anna/device-workouts')
  // The call runs up to its first `await` at once, so it has already remembered the current screen
  // when the next line opens the inbox.
  const end = app.healthWrites.hydrateDeviceWorkoutSamples('run')
  app.update({ selectedScreen: 'inbox', error: null })
  response.release()
  await end
  expect(app.state.error).toBe(null)
})

it("marks the displayed record of a linked workout if its samples can't be loaded", async () => {
  const link = { ...linkOf('run'), athleteId: 'anna', workout: makeWorkout({ id: 'linked' }) }
  const deviceWorkouts = [makeWorkout({ id: 'fuller', sampleCount: 2 })]
  const data = { ...createEmptySnapshot(), deviceWorkouts, deviceWorkoutLinks: [link] }
  const { app } = openSignedInApp(COACH, { data })
  await app.healthWrites.hydrateDeviceWorkoutSamples('linked')
  // `linked` exists only inside the link, and the lookup returns the record `fuller` for it. The
  // failure has to be stored under the id of the record that was found, not under the requested
  // one.
  expect(app.state.unloadedWorkoutIds).toEqual(['fuller'])
})
