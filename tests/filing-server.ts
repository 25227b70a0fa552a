import type { DeviceWorkout, DeviceWorkoutLink } from '../src/types/device-health'

type Server = (request: Request) => Response | Promise<Response>

interface Answer {
  workouts: DeviceWorkout[]
  links: DeviceWorkoutLink[]
}

const WORKOUTS = /\/(device-health\/workouts|device-workouts)$/

/** The server, as if it knew of no day on which a training stands already: each is on that of its latest write. */
export function fileAsWritten(server: Server): Server {
  const days = new Map<string | undefined, string>()
  const file = (workout: DeviceWorkout): DeviceWorkout => ({
    ...workout,
    entryDate: days.get(workout.id) ?? workout.entryDate,
  })
  return async request => {
    const url = new URL(request.url)
    if (!WORKOUTS.test(url.pathname)) return server(request)
    const day = url.searchParams.get('entryDate')
    url.searchParams.delete('entryDate')
    const { headers, method } = request
    const body = (await request.text()) || null
    const response = await server(new Request(url, { method, headers, body }))
    if (!response.ok) return response
    const { links, workouts }: Answer = await response.json()
    if (body) for (const { id } of workouts) days.set(id, JSON.parse(body).entryDate)
    return Response.json({
      workouts: workouts.map(file).filter(({ entryDate }) => !day || entryDate === day),
      links: links.map(link => ({ ...link, workout: file(link.workout) })),
    })
  }
}
