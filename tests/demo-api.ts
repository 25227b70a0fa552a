import { createServerApp } from '../server/app'

const NOON = new Date('2026-03-11T12:00:00')
const TODAY = '2026-03-11'

interface RequestOptions {
  /** The login of a demo user. Without it, the request has no session. */
  as?: string
  headers?: Record<string, string> | undefined
  /** A string is sent unchanged. */
  body?: unknown
}

/**
 * Creates a server with a demo team of its own, and functions that send requests to its API. Unless `now`
 * returns something else, it is noon on March 11, 2026.
 */
export function createDemoApi(now = () => NOON) {
  const log: string[] = []
  const server = createServerApp({ now, log: line => log.push(line) })

  function openSession(login: string): string {
    const signIn = server.signIns.find(({ email }) => email.startsWith(`${login}@`))
    if (!signIn) throw new Error(`The demo team has no ${login}`)
    return server.openSession(signIn.user)
  }

  /** Sends a request. Its name is the method and the path, such as `GET /readiness/today`. */
  async function request(name: string, { as, headers, body }: RequestOptions = {}) {
    const [method = '', path] = name.split(' ')
    const response = await server.fetch(
      new Request(`http://localhost:8787/api/v1${path}`, {
        method,
        headers: {
          'X-Kaldrin-Mobile': '1',
          ...(as ? { Authorization: `Bearer ${openSession(as)}` } : {}),
          ...headers,
        },
        ...(body === undefined ? {} : { body: typeof body === 'string' ? body : JSON.stringify(body) }),
      }),
    )
    const text = await response.text()
    return { status: response.status, headers: response.headers, body: text ? JSON.parse(text) : null }
  }

  /** Returns today's plan with one of its training sessions, by default the last one. */
  async function fetchTodaysPlan(login: string, sessionIndex = -1) {
    const { body } = await request(`GET /plans/assigned?scope=all&entryDate=${TODAY}`, { as: login })
    const [plan] = body.assignedPlans
    const session = plan.day.sessions.at(sessionIndex)
    return { plan, session, block: session.blocks[0] }
  }

  async function fetchResults(
    login: string,
    day = TODAY,
  ): Promise<{ assignedBlockId: string; notes: string }[]> {
    return (await request(`GET /execution?scope=all&entryDate=${day}`, { as: login })).body.results
  }

  return { fetchResults, fetchTodaysPlan, log, openSession, request, server }
}
