import type { WatchFile } from '../../phone/watch-files'
import type { ServerApp } from '../../server/app'
import { getDirectWatchSampleEntryDate } from '../../src/integrations/direct-watch/entry-dates'
import type {
  DeviceHealthDailySummary,
  DeviceHealthSample,
  DeviceWorkout,
} from '../../src/types/device-health'
import type { MobileUser } from '../../src/types/session'

const ADDRESS = 'http://server.test/api/v1/device-health'

/** What the server holds of one athlete's watches. */
export class ServerRecords {
  readonly #headers: Record<string, string>
  readonly #pulses = new Map<string, Promise<Set<string>>>()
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

  /** Every watch that any of it comes from. */
  get sourceDevices(): string[] {
    return [...new Set([...this.summaries, ...this.workouts].map(({ sourceDevice }) => sourceDevice))]
  }

  /** Whether nothing would be lost with the file. */
  async hasAllOf({ about, content }: WatchFile): Promise<boolean> {
    const { activitySamples = [], activitySteps, activityWorkoutStartTime, sleepStartTime } = content
    if (activityWorkoutStartTime) return this.#hasWorkout(activityWorkoutStartTime)
    // The pulses of a freestyle training stand in its own record only.
    if (about.type === 1 && activitySamples.length === 0) return this.#hasWorkout(about.timestamp ?? '')
    if (sleepStartTime) return this.summaries.some(({ sleep }) => sleep?.startTime === sleepStartTime)
    if (activitySteps) {
      return this.summaries.some(({ rawPayload }) => Number(rawPayload?.['steps']) >= activitySteps)
    }
    for (const sample of activitySamples) {
      const date = getDirectWatchSampleEntryDate(sample, about) ?? ''
      const pulses = await this.#readPulses(date)
      if (sample.heartRate && !pulses.has(sample.sampleTime ?? '')) return false
    }
    return true
  }

  #hasWorkout(startTime: string): boolean {
    return this.workouts.some(workout => workout.startTime === startTime)
  }

  #readPulses(date: string): Promise<Set<string>> {
    const read = async () => {
      const path = `/samples?metric=heart_rate&entryDate=${date}`
      const { samples } = await this.#get<{ samples: DeviceHealthSample[] }>(path)
      return new Set(samples.map(({ sampledAt }) => sampledAt))
    }
    const pulses = this.#pulses.get(date) ?? read()
    this.#pulses.set(date, pulses)
    return pulses
  }

  async #get<Answer>(path: string): Promise<Answer> {
    const response = await this.server.fetch(new Request(ADDRESS + path, { headers: this.#headers }))
    if (!response.ok) throw new Error(`${path} answers ${response.status}: ${await response.text()}`)
    return response.json() as Promise<Answer>
  }
}
