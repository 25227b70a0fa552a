/*
 * Reads one athlete's watch data through the server's own request handler and decides whether the
 * content of a watch file has arrived there. `load` must finish first: before it, both lists are
 * empty, so files that are checked against them would count as missing. Heart rate is requested
 * later, once per date, and kept. An instance therefore doesn't notice later changes on the
 * server.
 */
import type { WatchFile } from '../../phone/watch-files'
import type { ServerApp } from '../../server/app'
import { getDirectWatchSampleEntryDate } from '../../src/lib/direct-watch/entry-dates'
import type {
  DeviceHealthDailySummary,
  DeviceHealthSample,
  DeviceWorkout,
} from '../../src/types/device-health'
import type { MobileUser } from '../../src/types/session'

const ADDRESS = 'http://server.test/api/v1/device-health'

/** The data from watches that the server has stored for one athlete. */
export class ServerRecords {
  readonly #headers: Record<string, string>
  /**
   * Keyed by entry date. It holds promises instead of finished sets, so that overlapping checks of
   * a date share one request.
   */
  readonly #heartRateTimes = new Map<string, Promise<Set<string>>>()
  summaries: DeviceHealthDailySummary[] = []
  workouts: DeviceWorkout[] = []

  constructor(
    private readonly server: ServerApp,
    user: MobileUser,
  ) {
    this.#headers = { Authorization: `Bearer ${server.openSession(user)}` }
  }

  async load(): Promise<this> {
    const isOfWatch = ({ provider }: { provider: string }) => provider === 'direct-watch'
    const { summaries } = await this.#get<{ summaries: DeviceHealthDailySummary[] }>('/daily-summaries')
    const { workouts } = await this.#get<{ workouts: DeviceWorkout[] }>('/workouts?includeSamples=false')
    this.summaries = summaries.filter(isOfWatch)
    this.workouts = workouts.filter(isOfWatch)
    return this
  }

  /** The names of all watches from which the data comes. */
  get sourceDevices(): string[] {
    return [...new Set([...this.summaries, ...this.workouts].map(({ sourceDevice }) => sourceDevice))]
  }

  /** True if the server has all data of a file, so that no data is lost when the watch deletes the file. */
  async hasAllOf({ about, content }: WatchFile): Promise<boolean> {
    // The first kind of content that is present decides the result, and the later checks are
    // skipped.
    const { activitySamples = [], activitySteps, activityWorkoutStartTime, sleepStartTime } = content
    if (activityWorkoutStartTime) return this.#hasWorkout(activityWorkoutStartTime)
    // The heart rate of a freestyle workout is stored only with the workout, not with the day.
    if (about.type === 1 && activitySamples.length === 0) return this.#hasWorkout(about.timestamp ?? '')
    if (sleepStartTime) return this.summaries.some(({ sleep }) => sleep?.startTime === sleepStartTime)
    // A stored count of 5200 covers a file with 5000 steps, but 4800 doesn't. A summary without
    // steps becomes NaN and never matches.
    if (activitySteps) {
      return this.summaries.some(({ rawPayload }) => Number(rawPayload?.['steps']) >= activitySteps)
    }
    // Samples without a heart rate can't make the check fail, and a file with nothing to compare
    // counts as stored.
    for (const sample of activitySamples) {
      const date = getDirectWatchSampleEntryDate(sample, about) ?? ''
      const heartRateTimes = await this.#fetchHeartRateTimes(date)
      if (sample.heartRate && !heartRateTimes.has(sample.sampleTime ?? '')) return false
    }
    return true
  }

  #hasWorkout(startTime: string): boolean {
    return this.workouts.some(workout => workout.startTime === startTime)
  }

  #fetchHeartRateTimes(date: string): Promise<Set<string>> {
    const fetchTimes = async () => {
      const path = `/samples?metric=heart_rate&entryDate=${date}`
      const { samples } = await this.#get<{ samples: DeviceHealthSample[] }>(path)
      return new Set(samples.map(({ sampledAt }) => sampledAt))
    }
    const heartRateTimes = this.#heartRateTimes.get(date) ?? fetchTimes()
    // Stored before the response arrives. A failed request stays here too, so later checks of the
    // date fail with the same error.
    this.#heartRateTimes.set(date, heartRateTimes)
    return heartRateTimes
  }

  async #get<Body>(path: string): Promise<Body> {
    const response = await this.server.fetch(new Request(ADDRESS + path, { headers: this.#headers }))
    // Throws, so that a failed request isn't mistaken for data that the server lacks.
    if (!response.ok) throw new Error(`${path} answers ${response.status}: ${await response.text()}`)
    return response.json() as Promise<Body>
  }
}
