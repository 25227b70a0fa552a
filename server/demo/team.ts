import { addDays } from '../../src/lib/dates'
import type { DeviceWorkoutSample } from '../../src/types/device-health'
import type { AssignedPlan } from '../../src/types/training'
import { createReadinessEntry } from '../readiness-entry'
import type { ServerWorkout } from '../records'
import type { Server } from '../server'
import { type AthleteDay, createAthleteDays, getUsualWeight } from './athlete-days'
import { at, createCalendar, minutesAfter } from './calendar'
import { createCompetitions } from './competitions'
import { createCycleJournal } from './cycle'
import { YESTERDAY } from './diary-texts'
import { createDaySamples, createLinks, createSummary, createWorkout } from './health'
import { createNutrition } from './nutrition'
import { createOccasions } from './occasions'
import { createOwnWorkouts } from './own-workouts'
import { type Character, DEMO_ATHLETES, type DemoAthlete, WATCHES, type Watch } from './people'
import { createPlan } from './plans'
import { Chance } from './random'
import { createComment, createReport, type SessionReport } from './reports'
import { createReviews } from './reviews'
import { createCourse, isYesterday, type SessionCourse, type TrainedSession } from './session-course'
import { getHeldSessions } from './week'

/** How much of what happens an athlete writes down. */
const REPORTING: Record<Character, number> = {
  steady: 0.94,
  eager: 1,
  overreached: 0.92,
  'cutting weight': 0.95,
  'back from injury': 0.9,
  'never reports': 0,
  'short of sleep': 0.75,
}

/** A session counts once this many minutes have passed since its start. */
const LONGEST_SESSION = 120

/** The watches came six weeks ago. */
const DAYS_WITH_WATCH = 42

/** Who has already answered this morning's questions; the others can do so at the first look. */
const ANSWERED_TODAY = ['magomed', 'alina', 'ilya', 'daria', 'zaur', 'kirill', 'vera', 'ruslan']
/** Who has already reported this morning's session. */
const REPORTED_TODAY = ['daria', 'ruslan', 'ilya']

/** Fills an empty database with a team in the middle of its season. */
export function createDemoTeam(server: Server): void {
  const calendar = createCalendar(server.today())
  for (const athlete of DEMO_ATHLETES) {
    saveProfile(server, athlete)
    const chance = new Chance(`history of ${athlete.id}`)
    for (const day of createAthleteDays(athlete, calendar)) {
      const plan = createPlan(athlete, day)
      if (plan) server.records.save('plan', plan)
      if (day.offset <= 0) saveDay(server, athlete, day, plan, chance)
    }
  }
  createCompetitions(server)
  createOccasions(server)
  createReviews(server)
  createNutrition(server)
  createCycleJournal(server)
}

function saveProfile({ records }: Server, athlete: DemoAthlete): void {
  const { id, fullName, login, discipline, weightClass, restingHr, serviceNumber } = athlete
  records.save('athlete', {
    id,
    athleteId: id,
    fullName,
    email: `${login}@kaldrin.example`,
    sport: 'Спортивная борьба',
    discipline,
    weightClass: `${weightClass} кг`,
    baselineRestingHr: restingHr,
    baselineWeightKg: getUsualWeight(athlete),
    serviceCode: `К-${serviceNumber}`,
  })
}

function saveDay(
  server: Server,
  athlete: DemoAthlete,
  day: AthleteDay,
  plan: AssignedPlan | null,
  chance: Chance,
): void {
  const writesDown = (today: string[]) =>
    day.offset === 0 ? today.includes(athlete.login) : chance.happens(REPORTING[athlete.character])
  const watch = athlete.watch && day.offset > -DAYS_WITH_WATCH ? WATCHES[athlete.watch] : null

  if (writesDown(ANSWERED_TODAY)) saveReadiness(server, athlete, day)
  const workouts: ServerWorkout[] = []
  const isReported = writesDown(REPORTED_TODAY) || (isYesterday(day) && athlete.login in YESTERDAY)
  let isGoodDay = true
  for (const { trained, course } of plan ? getCourses(athlete, day, plan, server.timestamp(), chance) : []) {
    if (isReported) saveReport(server, createReport(athlete, day, trained, course, chance))
    if (course.trouble !== 'none') isGoodDay = false
    if (watch) workouts.push(saveWorkout(server, athlete, watch, day, trained, course, chance))
  }
  if (athlete === DEMO_ATHLETES[0]) {
    for (const own of createOwnWorkouts(athlete, day.date, day.offset, server.timestamp())) {
      workouts.push(saveRecording(server, own))
    }
  }
  const [session] = getHeldSessions(athlete, day.offset)
  if (plan && session && isGoodDay && day.offset < 0 && chance.happens(0.15)) {
    server.records.save('diary', createComment(athlete, plan, session, chance))
  }
  if (watch) saveWatchDay(server, athlete, watch, day, workouts, chance)
}

function saveReport({ records }: Server, { results, answer }: SessionReport): void {
  for (const result of results) records.save('execution', result)
  if (answer) records.save('diary', answer)
}

function saveRecording(
  { records }: Server,
  { workout, samples }: { workout: ServerWorkout; samples: DeviceWorkoutSample[] },
): ServerWorkout {
  records.save('device-workout', workout)
  if (samples.length > 0) records.save('workout-samples', { id: workout.id, samples })
  return workout
}

function saveWorkout(
  server: Server,
  athlete: DemoAthlete,
  watch: Watch,
  day: AthleteDay,
  trained: TrainedSession,
  course: SessionCourse,
  chance: Chance,
): ServerWorkout {
  const workout = saveRecording(server, createWorkout(athlete, watch, day, trained.recipe, course, chance))
  // A link says that the plan was done in full, so a session that was cut short gets none.
  if (course.share === 1 && chance.happens(0.8)) {
    for (const link of createLinks(trained, workout)) server.records.save('device-workout-link', link)
  }
  return workout
}

function saveWatchDay(
  { records, timestamp }: Server,
  athlete: DemoAthlete,
  watch: Watch,
  day: AthleteDay,
  workouts: ServerWorkout[],
  chance: Chance,
): void {
  // The last look at a day is that of the next morning.
  const syncedAt = day.offset === 0 ? timestamp() : at(addDays(day.date, 1), '06:00')
  const summary = createSummary(athlete, watch, day, workouts, syncedAt, chance)
  records.save('device-summary', summary)
  for (const samples of createDaySamples(summary, day, workouts, syncedAt, chance)) {
    records.save('device-samples', samples)
  }
}

function saveReadiness(
  { records, timestamp }: Server,
  athlete: DemoAthlete,
  { date, offset, answers }: AthleteDay,
): void {
  const answeredAt = at(date, '07:05')
  const calculatedAt = offset === 0 && answeredAt > timestamp() ? timestamp() : answeredAt
  const observationContext = { observedAt: null, trainingRelation: 'before_training' } as const
  const profile = { athleteId: athlete.id, baselineRestingHr: athlete.restingHr }
  const morning = { entryDate: date, answers, observationContext, calculatedAt }
  records.save('readiness', createReadinessEntry(profile, morning))
}

/** How the sessions went that are over by now. */
function getCourses(
  athlete: DemoAthlete,
  day: AthleteDay,
  plan: AssignedPlan,
  now: string,
  chance: Chance,
): { trained: TrainedSession; course: SessionCourse }[] {
  return getHeldSessions(athlete, day.offset).flatMap(recipe => {
    const session = plan.day.sessions.find(({ name }) => name === recipe.name)
    const startsAt = at(day.date, recipe.startsAt)
    if (!session || minutesAfter(startsAt, LONGEST_SESSION) >= now) return []
    const trained = { plan, session, recipe }
    return { trained, course: createCourse(athlete, day, trained, startsAt, chance) }
  })
}
