import type { AssignedPlan, AssignedSession } from '../../src/types/training'
import { assessReadiness } from '../readiness-policy'
import { getEntryId } from '../routes/readiness'
import type { Server } from '../server'
import { type AthleteDay, createAthleteDays } from './athlete-days'
import { at, createCalendar, minutesAfter } from './calendar'
import { createDaySamples, createLinks, createSummary, createWorkout } from './health'
import { createNutrition } from './nutrition'
import { createOccasions } from './occasions'
import { type Character, DEMO_ATHLETES, type DemoAthlete, WATCHES } from './people'
import { createPlan, getStyle } from './plans'
import { Chance } from './random'
import { createComment, createReport } from './reports'
import { getDayRecipe } from './sessions'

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
const REPORTED_TODAY = ['daria', 'ruslan']

/** Fills an empty database with a team in the middle of its season. */
export function createDemoTeam(server: Server): void {
  const calendar = createCalendar(server.today())
  for (const [index, athlete] of DEMO_ATHLETES.entries()) {
    saveProfile(server, athlete, index)
    const chance = new Chance(`history of ${athlete.id}`)
    for (const day of createAthleteDays(athlete, calendar)) {
      const plan = createPlan(athlete, day)
      if (plan) server.records.save('plan', plan)
      if (day.offset <= 0) saveDay(server, athlete, day, plan, chance)
    }
  }
  createOccasions(server)
  createNutrition(server)
}

function saveProfile({ records }: Server, athlete: DemoAthlete, index: number): void {
  const { id, fullName, login, discipline, weightClass, restingHr } = athlete
  records.save('athlete', {
    id,
    athleteId: id,
    fullName,
    email: `${login}@kaldrin.example`,
    sport: 'Спортивная борьба',
    discipline,
    weightClass: `${weightClass} кг`,
    restingHr,
    serviceCode: `К-${String(101 + index * 7)}`,
  })
}

function saveDay(
  server: Server,
  athlete: DemoAthlete,
  day: AthleteDay,
  plan: AssignedPlan | null,
  chance: Chance,
): void {
  const { records } = server
  const now = server.timestamp()
  const reporting = REPORTING[athlete.character]
  const watch = athlete.watch && day.offset > -DAYS_WITH_WATCH ? WATCHES[athlete.watch] : null
  const isToday = day.offset === 0

  if (isToday ? ANSWERED_TODAY.includes(athlete.login) : chance.happens(reporting))
    saveReadiness(server, athlete, day)

  const workouts = getTrainedSessions(athlete, day, plan, now).flatMap(({ session, recipe, startsAt }) => {
    if (!plan) return []
    const isReported = isToday ? REPORTED_TODAY.includes(athlete.login) : chance.happens(reporting)
    const report = isReported ? createReport(athlete, plan, session, day, startsAt, chance) : null
    for (const result of report?.results ?? []) records.save('execution', result)
    if (report?.answer) records.save('diary', report.answer)
    if (!watch) return []

    const minutes = report?.diary.actualDurationMinutes ?? 75
    const { workout, samples } = createWorkout(athlete, watch, day, recipe, startsAt, minutes, chance)
    records.save('device-workout', workout)
    if (samples.length > 0) records.save('workout-samples', { id: workout.id, samples })
    if (chance.happens(0.7)) {
      for (const link of createLinks(plan, session, workout)) records.save('device-workout-link', link)
    }
    return [workout]
  })
  if (plan && !isToday && chance.happens(0.12)) records.save('diary', createComment(athlete, plan, chance))

  if (!watch) return
  const syncedAt = isToday ? now : at(day.date, '22:30')
  const summary = createSummary(athlete, watch, day, workouts, syncedAt, chance)
  records.save('device-summary', summary)
  for (const samples of createDaySamples(summary, day, workouts, syncedAt, chance))
    records.save('device-samples', samples)
}

function saveReadiness(
  { records, timestamp }: Server,
  athlete: DemoAthlete,
  { date, offset, answers }: AthleteDay,
): void {
  const answeredAt = at(date, '07:05')
  const calculatedAt = offset === 0 && answeredAt > timestamp() ? timestamp() : answeredAt
  const observationContext = { observedAt: null, trainingRelation: 'before_training' } as const
  records.save('readiness', {
    id: getEntryId(athlete.id, date),
    athleteId: athlete.id,
    entryDate: date,
    ...answers,
    ...assessReadiness(answers, { restingHr: athlete.restingHr, calculatedAt, observationContext }),
  })
}

/** The sessions that are over by now, except those that were called off. */
function getTrainedSessions(athlete: DemoAthlete, day: AthleteDay, plan: AssignedPlan | null, now: string) {
  const recipes = getDayRecipe(day.offset)?.sessions(getStyle(athlete)) ?? []
  const findSession = (name: string): AssignedSession | undefined =>
    plan?.day.sessions.find(session => session.name === name)
  return recipes.flatMap(recipe => {
    const session = findSession(recipe.name)
    const startsAt = at(day.date, recipe.startsAt)
    return session && minutesAfter(startsAt, LONGEST_SESSION) < now ? [{ session, recipe, startsAt }] : []
  })
}
