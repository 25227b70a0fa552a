/*
 * Fills the database with the demo athletes, their plans, and what they and their watches recorded
 * up to now. For each athlete, the days are walked through once: a plan is saved for any training
 * day, while readiness, reports and watch data are added only up to today. One outcome per
 * finished session feeds both the report and the workout, which keeps them consistent. The steps
 * that need the whole team's records, such as the reviews, run after that loop.
 */
import { addDays } from '../../src/lib/dates'
import type { DeviceWorkoutSample } from '../../src/types/device-health'
import type { AssignedPlan } from '../../src/types/training'
import { createReadinessEntry } from '../readiness-entry'
import type { ServerWorkout } from '../records'
import type { Server } from '../server'
import { type AthleteDay, createAthleteDays, getUsualWeight } from './athlete-days'
import { addMinutes, createCalendar, toTimestamp } from './calendar'
import { saveCompetitions } from './competitions'
import { SCRIPTED_REPORTS_YESTERDAY } from './diary-texts'
import { createDaySamples, createDaySummary, createWorkout, createWorkoutLinks } from './health'
import { saveMenstrualJournal } from './menstrual-journal'
import { saveMenusAndTargets } from './nutrition'
import { saveChangesAndCorrection } from './occasions'
import { type Character, DEMO_ATHLETES, type DemoAthlete, WATCHES, type Watch } from './people'
import { createPlan } from './plans'
import { SeededRandom } from './random'
import { createCoachComment, createReport, type SessionReport } from './reports'
import { saveReviews } from './reviews'
import {
  createSessionOutcome,
  isYesterday,
  type SessionOutcome,
  type TrainedSession,
} from './session-outcome'
import { createUnplannedWorkouts } from './unplanned-workouts'
import { listHeldSessions } from './week'

/** The share of readiness entries and reports that an athlete fills in. */
const REPORT_PROBABILITY: Record<Character, number> = {
  steady: 0.94,
  eager: 1,
  overreached: 0.92,
  'cutting weight': 0.95,
  'back from injury': 0.9,
  'never reports': 0,
  'short of sleep': 0.75,
}

/** Today's sessions count as finished this many minutes after their start. */
const MAX_SESSION_MINUTES = 120

/** The team has been using watches for six weeks. */
const DAYS_WITH_WATCH = 42

/** The logins of the athletes who have already answered today's readiness questions. */
const ANSWERED_TODAY = ['magomed', 'alina', 'ilya', 'daria', 'zaur', 'kirill', 'vera', 'ruslan']
/** The logins of the athletes who have already reported today's first session. */
const REPORTED_TODAY = ['daria', 'ruslan', 'ilya']

/** Fills an empty database with a team in the middle of its season. */
export function createDemoTeam(server: Server): void {
  // Every day offset counts from this date, with 0 for today.
  const calendar = createCalendar(server.today())
  for (const athlete of DEMO_ATHLETES) {
    saveProfile(server, athlete)
    // Seeded by the athlete's id, so the history is repeatable and a change to one athlete leaves
    // the random values of the others alone. All days of an athlete share this generator, so
    // adding, removing or reordering a draw changes what follows.
    const random = new SeededRandom(`history of ${athlete.id}`)
    for (const day of createAthleteDays(athlete, calendar)) {
      const plan = createPlan(athlete, day)
      if (plan) server.records.save('plan', plan)
      // Future days get a plan only. Days without a plan are still passed on, because readiness
      // and watch data exist on days off too.
      if (day.offset <= 0) saveDay(server, athlete, day, plan, random)
    }
  }
  saveCompetitions(server)
  saveChangesAndCorrection(server)
  // Reads the plans, diary entries, reports and workouts of yesterday, so it can't move above the
  // loop.
  saveReviews(server)
  saveMenusAndTargets(server)
  saveMenstrualJournal(server)
}

/**
 * Saves the id a second time as `athleteId`, the field by which records are looked up for an
 * athlete.
 */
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

/**
 * Saves what happened on one past day or today. The sessions come first and the watch's day last,
 * because the day summary takes in the workouts collected on the way.
 */
function saveDay(
  server: Server,
  athlete: DemoAthlete,
  day: AthleteDay,
  plan: AssignedPlan | null,
  random: SeededRandom,
): void {
  // Today follows a fixed list of logins, and past days are decided by chance. With a probability
  // of 0.75, about three of four days are filled in.
  const isFilledIn = (loginsOfToday: string[]) =>
    day.offset === 0
      ? loginsOfToday.includes(athlete.login)
      : random.isTrueWithProbability(REPORT_PROBABILITY[athlete.character])
  // Offsets from -41 to 0 pass, which are 42 days including today. Athletes without a watch get
  // null on every day.
  const watch = athlete.watch && day.offset > -DAYS_WITH_WATCH ? WATCHES[athlete.watch] : null

  if (isFilledIn(ANSWERED_TODAY)) saveReadiness(server, athlete, day)
  const workouts: ServerWorkout[] = []
  // An athlete with a scripted report for yesterday always reports it, even if chance decided
  // otherwise. Otherwise the scripted text might never appear.
  const isReported =
    isFilledIn(REPORTED_TODAY) || (isYesterday(day) && athlete.login in SCRIPTED_REPORTS_YESTERDAY)
  let isGoodDay = true
  const finishedSessions = plan ? listFinishedSessions(athlete, day, plan, server.timestamp(), random) : []
  for (const { trainedSession, outcome } of finishedSessions) {
    if (isReported) saveReport(server, createReport(athlete, day, trainedSession, outcome, random))
    if (outcome.blocker !== 'none') isGoodDay = false
    // Doesn't depend on `isReported`: the watch records a session even if the athlete writes
    // nothing about it.
    if (watch) workouts.push(saveSessionWorkout(server, athlete, watch, day, trainedSession, outcome, random))
  }
  // Only the first athlete of the list has workouts outside the plan. They join the same array and
  // so count in the day summary.
  if (athlete === DEMO_ATHLETES[0]) {
    for (const recording of createUnplannedWorkouts(athlete, day.date, day.offset, server.timestamp())) {
      workouts.push(saveWorkoutWithSamples(server, recording))
    }
  }
  const [session] = listHeldSessions(athlete, day.offset)
  // A coach comments on about 15% of the past training days on which no session had a problem. The
  // chance is asked last, so days that fail an earlier condition don't use up a random value.
  if (plan && session && isGoodDay && day.offset < 0 && random.isTrueWithProbability(0.15)) {
    server.records.save('diary', createCoachComment(athlete, plan, session, random))
  }
  if (watch) saveWatchDay(server, athlete, watch, day, workouts, random)
}

function saveReport({ records }: Server, { results, coachResponse }: SessionReport): void {
  for (const result of results) records.save('execution', result)
  if (coachResponse) records.save('diary', coachResponse)
}

function saveWorkoutWithSamples(
  { records }: Server,
  { workout, samples }: { workout: ServerWorkout; samples: DeviceWorkoutSample[] },
): ServerWorkout {
  records.save('device-workout', workout)
  // Samples are a separate record under the workout's id, and a workout without any gets no such
  // record.
  if (samples.length > 0) records.save('workout-samples', { id: workout.id, samples })
  return workout
}

function saveSessionWorkout(
  server: Server,
  athlete: DemoAthlete,
  watch: Watch,
  day: AthleteDay,
  trainedSession: TrainedSession,
  outcome: SessionOutcome,
  random: SeededRandom,
): ServerWorkout {
  const workout = saveWorkoutWithSamples(
    server,
    createWorkout(athlete, watch, day, trainedSession.template, outcome, random),
  )
  // Links no session that was cut short, because a link marks the session as completely done.
  if (outcome.share === 1 && random.isTrueWithProbability(0.8)) {
    // The links need the stored workout, so they are created after it. About one in five complete
    // sessions stays unlinked.
    for (const link of createWorkoutLinks(trainedSession, workout))
      server.records.save('device-workout-link', link)
  }
  return workout
}

function saveWatchDay(
  { records, timestamp }: Server,
  athlete: DemoAthlete,
  watch: Watch,
  day: AthleteDay,
  workouts: ServerWorkout[],
  random: SeededRandom,
): void {
  // The watch sends the final data of a day on the next morning.
  const syncedAt = day.offset === 0 ? timestamp() : toTimestamp(addDays(day.date, 1), '06:00')
  // Created before the samples, which are derived from this summary and the same workouts.
  const summary = createDaySummary(athlete, watch, day, workouts, syncedAt, random)
  records.save('device-summary', summary)
  for (const samples of createDaySamples(summary, day, workouts, syncedAt, random)) {
    records.save('device-samples', samples)
  }
}

function saveReadiness(
  { records, timestamp }: Server,
  athlete: DemoAthlete,
  { date, offset, answers }: AthleteDay,
): void {
  const answeredAt = toTimestamp(date, '07:05')
  // Before 07:05, today's answers would lie in the future, so the current time is used instead: at
  // 06:30, the entry is dated 06:30.
  const calculatedAt = offset === 0 && answeredAt > timestamp() ? timestamp() : answeredAt
  const observationContext = { observedAt: null, trainingRelation: 'before_training' } as const
  const profile = { athleteId: athlete.id, baselineRestingHr: athlete.restingHr }
  const submission = { entryDate: date, answers, observationContext, calculatedAt }
  records.save('readiness', createReadinessEntry(profile, submission))
}

/** Returns the sessions of the day that are already finished, and how they went. */
function listFinishedSessions(
  athlete: DemoAthlete,
  day: AthleteDay,
  plan: AssignedPlan,
  now: string,
  random: SeededRandom,
): { trainedSession: TrainedSession; outcome: SessionOutcome }[] {
  return listHeldSessions(athlete, day.offset).flatMap(template => {
    // Plan and template are matched by name, so the two have to be identical. A template that the
    // plan doesn't contain is skipped.
    const session = plan.day.sessions.find(({ name }) => name === template.name)
    const startsAt = toTimestamp(day.date, template.startsAt)
    // A session at 10:00 counts from just after 12:00, whatever its planned length. At exactly
    // 12:00 it is still left out. The timestamps are compared as text, which needs the same format
    // on both sides.
    if (!session || addMinutes(startsAt, MAX_SESSION_MINUTES) >= now) return []
    const trainedSession = { plan, session, template }
    return { trainedSession, outcome: createSessionOutcome(athlete, day, trainedSession, startsAt, random) }
  })
}
