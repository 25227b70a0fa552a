import type { DeviceWorkout, DeviceWorkoutLink } from '../src/types/device-health'

type Server = (request: Request) => Response | Promise<Response>

interface Answer {
  workouts: DeviceWorkout[]
  links: DeviceWorkoutLink[]
}

const WORKOUTS = /\/(device-health\/workouts|device-workouts)$/

/**
 * Wraps the local server so that it moves a workout to the date of its latest write. By itself, the local
 * server keeps a workout on the date of its first write.
 */
export function fileAsWritten(server: Server): Server {
  const latestDates = new Map<string | undefined, string>()
  const withLatestDate = (workout: DeviceWorkout): DeviceWorkout => ({
    ...workout,
    entryDate: latestDates.get(workout.id) ?? workout.entryDate,
  })
  return async request => {
    const url = new URL(request.url)
    if (!WORKOUTS.test(url.pathname)) return server(request)
    const entryDate = url.searchParams.get('entryDate')
    url.searchParams.delete('entryDate')
    const { headers, method } = request
    const body = (await request.text()) || null
    const response = await server(new Request(url, { method, headers, body }))
    if (!response.ok) return response
    const { links, workouts }: Answer = await response.json()
    if (body) for (const { id } of workouts) latestDates.set(id, JSON.parse(body).entryDate)
    return Response.json({
      workouts: workouts.map(withLatestDate).filter(workout => !entryDate || workout.entryDate === entryDate),
      links: links.map(link => ({ ...link, workout: withLatestDate(link.workout) })),
    })
  }
}
