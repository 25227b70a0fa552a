import { Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { cors } from 'hono/cors'
import type { MobileUser, UserRole } from '../src/types/session'
import { isOwnOrigin, refuseForeignPages, requireSession, type SignedIn } from './access'
import { hashPassword } from './accounts'
import { openDatabase, openDataFile } from './database'
import { DEMO_USERS } from './demo/people'
import { createDemoTeam } from './demo/team'
import { copyDemoTeam } from './demo/template'
import { pageRoutes } from './pages'
import { Refusal } from './refusal'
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

const THEMES = [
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

/** A day of a watch that takes a value every second has some 10,000 samples. */
const LARGEST_BODY_BYTES = 8 * 1024 * 1024

export interface ServerAppOptions {
  /** A file, or ":memory:" for a server that forgets everything. */
  database?: string
  now?: () => Date
  /** All demo accounts have it. A server that others can reach wants one that nobody can guess. */
  demoPassword?: string
  /** Folders of the built page and of the simulated phone. */
  pageFolder?: string
  phoneFolder?: string
  log?: (message: string) => void
  /** How long the review of a day takes, in milliseconds: a real one is written by a language model. */
  reviewTime?: number
}

export interface DemoSignIn {
  role: UserRole
  email: string
  password: string
  user: MobileUser
}

export interface ServerApp {
  /** Answers a request, with or without a socket. */
  fetch: (request: Request) => Response | Promise<Response>
  /** The demo accounts, the first of each role being the one to show. */
  signIns: DemoSignIn[]
  /** Whether somebody has filled in a readiness today: a demo team lives up to the day on which it was made. */
  isTeamOfToday: () => boolean
  /** The token of a new session, as a sign-in would give it. */
  openSession: (user: MobileUser) => string
  close: () => void
}

/** The whole server over one database: the page, the API and, in a new database, the demo team. */
export function createServerApp(options: ServerAppOptions = {}): ServerApp {
  const {
    database: path = ':memory:',
    now = () => new Date(),
    demoPassword = 'demo',
    log = console.error,
  } = options
  const isLasting = path !== ':memory:'
  const database = isLasting ? openDataFile(path) : openDatabase()
  const server = new Server(database, now, log, options.reviewTime)

  if (!isLasting) copyDemoTeam(database, server)
  server.records.together(() => {
    if (server.records.list('athlete').length === 0) createDemoTeam(server)
    const password = hashDemoPassword(demoPassword)
    for (const user of DEMO_USERS) server.accounts.save(user, password)
  })

  const app = new Hono()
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

/** Hashing is slow on purpose, and a test run makes many servers. */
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

  api.use(cors({ origin: (origin, c) => (isOwnOrigin(origin, c) ? origin : null), credentials: true }))
  api.use(refuseForeignPages)
  api.use(bodyLimit({ maxSize: LARGEST_BODY_BYTES, onError: tooLarge }))
  api.route('/', signInRoutes(server))
  api.route('/', invitationRoutes(server))
  api.route('/', signedInRoutes(server))
  return api
}

function signedInRoutes(server: Server): Hono<SignedIn> {
  const routes = new Hono<SignedIn>()
  routes.use(requireSession(server.accounts))
  for (const create of THEMES) routes.route('/', create(server))
  routes.all('*', () => {
    throw new Refusal(404, 'Endpoint not found')
  })
  return routes
}

function tooLarge(): never {
  throw new Refusal(413, 'The request is too large')
}
