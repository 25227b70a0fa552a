import { Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { compress } from 'hono/compress'
import { cors } from 'hono/cors'
import type { MobileUser, UserRole } from '../src/types/session'
import { type AuthenticatedEnv, isAllowedOrigin, rejectCrossSiteRequests, requireSession } from './access'
import { hashPassword } from './accounts'
import { openDatabase, openDataFile } from './database'
import { DEMO_USERS } from './demo/people'
import { createDemoTeam } from './demo/team'
import { copyDemoTeam } from './demo/template'
import { Refusal } from './http-error'
import { pageRoutes } from './pages'
import { accountRoutes, signInRoutes } from './routes/account'
import { coachReviewRoutes } from './routes/coach-review'
import { competitionRoutes } from './routes/competitions'
import { deviceHealthRoutes } from './routes/device-health'
import { deviceWorkoutRoutes } from './routes/device-workouts'
import { diaryRoutes } from './routes/diary'
import { executionRoutes } from './routes/execution'
import { menstrualJournalRoutes } from './routes/menstrual-journal'
import { notificationRoutes } from './routes/notifications'
import { invitationRoutes, nutritionCanteenRoutes } from './routes/nutrition/canteens'
import { nutritionRoutes } from './routes/nutrition/day'
import { nutritionIntakeRoutes } from './routes/nutrition/intake'
import { nutritionKitchenRoutes } from './routes/nutrition/kitchen'
import { nutritionOrderRoutes } from './routes/nutrition/orders'
import { personalPlanRoutes } from './routes/nutrition/personal-plan'
import { nutritionRecipeRoutes } from './routes/nutrition/recipes'
import { nutritionTargetRoutes } from './routes/nutrition/targets'
import { nutritionTemplateRoutes } from './routes/nutrition/templates'
import { nutritionWeekRoutes } from './routes/nutrition/week'
import { planRoutes } from './routes/plans'
import { prescriptionChangeRoutes } from './routes/prescription-changes'
import { readinessRoutes } from './routes/readiness'
import { teamRoutes } from './routes/team'
import { Server } from './server'

const FEATURE_ROUTES = [
  accountRoutes,
  notificationRoutes,
  planRoutes,
  prescriptionChangeRoutes,
  executionRoutes,
  diaryRoutes,
  readinessRoutes,
  competitionRoutes,
  deviceHealthRoutes,
  deviceWorkoutRoutes,
  teamRoutes,
  menstrualJournalRoutes,
  coachReviewRoutes,
  nutritionRoutes,
  nutritionOrderRoutes,
  nutritionKitchenRoutes,
  nutritionIntakeRoutes,
  nutritionTargetRoutes,
  nutritionRecipeRoutes,
  nutritionCanteenRoutes,
  nutritionWeekRoutes,
  nutritionTemplateRoutes,
  personalPlanRoutes,
]

/**
 * Large enough for the samples of a day. A watch that measures every second during workouts sends some 10,000
 * of them.
 */
const MAX_BODY_BYTES = 8 * 1024 * 1024

export interface ServerAppOptions {
  /** The path of the database file. ":memory:" creates a database that is lost when the server stops. */
  database?: string
  now?: () => Date
  /** The password of all demo accounts. Don't use the default if other computers can reach the server. */
  demoPassword?: string
  /** Folder of the built page. Default: `dist/`. */
  pageFolder?: string
  /** Folder of the built simulated phone. Default: `dist-phone/`. */
  phoneFolder?: string
  log?: (message: string) => void
  /**
   * How long a request for a day review takes, in milliseconds. This simulates the time that a language model
   * needs.
   */
  reviewTime?: number
}

export interface DemoSignIn {
  role: UserRole
  email: string
  password: string
  user: MobileUser
}

export interface ServerApp {
  /** Handles a request. Works without a network connection, for example in tests. */
  fetch: (request: Request) => Response | Promise<Response>
  /** The demo accounts. The first account of each role is printed when the server starts. */
  signIns: DemoSignIn[]
  /**
   * Returns true if the team has a readiness entry for today. The demo data ends on the day on which it was
   * created, so this is usually false from the next day on.
   */
  isTeamOfToday: () => boolean
  /** Signs the user in without a password and returns the session token. */
  openSession: (user: MobileUser) => string
  close: () => void
}

/**
 * Creates the server with the page, the API and the database. Adds the demo team if the database has no
 * athletes. Sets the password of all demo accounts, also in an existing database.
 */
export function createServerApp(options: ServerAppOptions = {}): ServerApp {
  const {
    database: databasePath = ':memory:',
    now = () => new Date(),
    demoPassword = 'demo',
    log = console.error,
  } = options
  const isFile = databasePath !== ':memory:'
  const database = isFile ? openDataFile(databasePath) : openDatabase()
  const server = new Server(database, now, log, options.reviewTime)

  if (!isFile) copyDemoTeam(database, server)
  server.records.runInTransaction(() => {
    if (server.records.list('athlete').length === 0) createDemoTeam(server)
    const password = hashDemoPassword(demoPassword)
    for (const user of DEMO_USERS) server.accounts.save(user, password)
  })

  const app = new Hono()
  app.use(compress())
  app.route('/api/v1', apiRoutes(server))
  app.route('/', pageRoutes(options.pageFolder, options.phoneFolder))
  return {
    fetch: request => app.fetch(request),
    signIns: DEMO_USERS.map(user => ({ role: user.role, email: user.email, password: demoPassword, user })),
    isTeamOfToday: () => server.records.list('readiness', { since: server.today(), limit: 1 }).length > 0,
    openSession: user => server.accounts.openSession(user.id),
    close: () => database.close(),
  }
}

const demoHashes = new Map<string, string>()

/** Caches the hash, because hashing a password is slow and tests create many servers. */
function hashDemoPassword(password: string): string {
  const hash = demoHashes.get(password) ?? hashPassword(password)
  demoHashes.set(password, hash)
  return hash
}

export function apiRoutes(server: Server): Hono {
  const api = new Hono()
  api.onError((error, c) => {
    if (error instanceof Refusal) return c.json({ message: error.message }, error.status)
    server.log(`${c.req.method} ${c.req.path} failed: ${error.stack ?? error.message}`)
    return c.json({ message: 'The server has failed' }, 500)
  })

  api.use(cors({ origin: (origin, c) => (isAllowedOrigin(origin, c) ? origin : null), credentials: true }))
  api.use(rejectCrossSiteRequests)
  api.use(bodyLimit({ maxSize: MAX_BODY_BYTES, onError: rejectLargeBody }))
  api.route('/', signInRoutes(server))
  api.route('/', invitationRoutes(server))
  api.route('/', authenticatedRoutes(server))
  return api
}

function authenticatedRoutes(server: Server): Hono<AuthenticatedEnv> {
  const routes = new Hono<AuthenticatedEnv>()
  routes.use(requireSession(server.accounts))
  for (const create of FEATURE_ROUTES) routes.route('/', create(server))
  routes.all('*', () => {
    throw new Refusal(404, 'Endpoint not found')
  })
  return routes
}

function rejectLargeBody(): never {
  throw new Refusal(413, 'The request is too large')
}
