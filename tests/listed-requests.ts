/**
 * What every server of a team answers. `*` is any one part of a path. Behind it stand the names in the query of a read or
 * in the body of a write, where that is no record of its own; one with a `?` may be missing.
 */
const LISTED = readTable(`
GET /auth/me
POST /auth/login email password
POST /auth/logout
GET /account/deletion-request
POST /account/deletion-request
DELETE /account/deletion-request
POST /client-errors context message platform source stack

GET /plans/assigned athleteId?
GET /plans/assigned scope=active athleteId
GET /plans/assigned scope=all athleteId entryDate
GET /plans/assigned scope=history athleteId limit offset
DELETE /plans/assigned/*
PATCH /plans/assigned/*/sessions/*/status status expectedRevision reason?
PATCH /plans/assigned/*/exercises/* targetSets targetReps targetWeightKg targetDurationMinutes targetRpe notes
GET /plans/assigned-changes athleteId?
GET /plans/assigned-changes athleteId entryDate
POST /plans/assigned-changes/*/acknowledgement
GET /execution scope=all entryDate
POST /execution record
GET /diary
GET /diary athleteId entryDate
POST /diary/*/acknowledgement coachDiaryEntryId?
GET /competitions athleteId?
GET /competition-plans athleteId?
POST /competition-results record

GET /readiness/today
GET /readiness/recent
GET /readiness/day date
POST /readiness record
GET /adapted-plan
GET /menstrual-journal
PUT /menstrual-journal/consent record
PUT /menstrual-journal/episodes/* startDate endDate painLevel impact expectedVersion consentVersion
DELETE /menstrual-journal/episodes/* expectedVersion

GET /device-health/daily-summaries
POST /device-health/daily-summaries record
GET /device-health/samples metric entryDate?
GET /device-health/workouts includeSamples entryDate?
POST /device-health/workouts record
POST /device-health/workout-links assignedBlockId assignedPlanId deviceWorkoutId assignedExerciseId?
DELETE /device-health/workout-links/*

GET /coach/athletes
GET /coach/diary
GET /coach/diary athleteId entryDate
POST /coach/diary record
GET /coach/ai-day-reviews
GET /coach/ai-day-review/status
POST /coach/ai-day-review/test
POST /coach/athletes/*/ai-day-review dayPayload entryDate
GET /coach/athletes/*/adapted-plan
GET /coach/athletes/*/execution scope=all entryDate?
PATCH /coach/athletes/*/execution/* completed correctionReason durationMinutes exercises? notes repsCompleted rpe setsCompleted weightKg
GET /coach/athletes/*/readiness entryDate?
GET /coach/athletes/*/device-health entryDate?
GET /coach/athletes/*/device-workouts includeSamples entryDate?
POST /coach/athletes/*/device-workout-links assignedBlockId assignedPlanId deviceWorkoutId assignedExerciseId?
DELETE /coach/athletes/*/device-workout-links/*

GET /nutrition/day date athleteId?
GET /nutrition/athlete-plan/week startDate athleteId?
GET /nutrition/week athleteId canteenId startDate
POST /nutrition/week/drafts record
GET /nutrition/weekly-templates canteenId
POST /nutrition/weekly-templates record
POST /nutrition/daily-targets record
POST /nutrition/daily-targets/*/versions dayContext expectedVersion privateCoachNote referenceBodyMass values
POST /nutrition/daily-targets/*/versions/*/publish expectedVersion
POST /nutrition/daily-targets/*/versions/*/cancel expectedVersion
POST /nutrition/canteens record
POST /nutrition/canteens/*/invitations email expiresInHours
POST /nutrition/invitations/accept fullName password token
GET /nutrition/canteens/*/recipes
POST /nutrition/canteens/*/recipes record
POST /nutrition/canteens/*/recipes/*/versions draft expectedVersion
POST /nutrition/canteens/*/recipes/*/versions/*/verify expectedVersion
POST /nutrition/canteens/*/recipes/*/versions/*/retire expectedVersion
POST /nutrition/canteens/*/recipes/*/versions/*/calculate-portion portionGrams
POST /nutrition/orders record
POST /nutrition/orders/*/versions confirmations dailyTargetVersionId? expectedVersion kitchenRestrictionCodes menu restrictionNotes
POST /nutrition/orders/*/send expectedVersion
POST /nutrition/orders/*/accept expectedVersion
POST /nutrition/orders/*/meals/*/issue clientRequestId expectedVersion
POST /nutrition/orders/*/meals/*/intake clientRequestId expectedVersion status

GET /notifications/capabilities
GET /notifications/*/target
POST /notifications/devices installationId platform token
DELETE /notifications/devices/*
`)

/** For a phone whose today is not the server's: some servers tell the adaptation of each day, and none of the above does. */
const ADAPTATIONS = readTable(`
GET /adapted-plan entryDate
GET /coach/athletes/*/adapted-plan entryDate
`)

export interface SeenRequest {
  /** For example `POST /execution`: the method and the path behind the server's address. */
  name: string
  query: URLSearchParams
  headers: Headers
  body: unknown
}

export async function readRequest(request: Request): Promise<SeenRequest> {
  const { pathname, searchParams, origin } = new URL(request.url)
  const [, path = origin + pathname] = pathname.match(/^\/api\/v1(\/.*)/) ?? []
  const text = await request.clone().text()
  return {
    name: `${request.method} ${path}`,
    query: searchParams,
    headers: request.headers,
    body: text ? JSON.parse(text) : null,
  }
}

export const isListed = (request: SeenRequest): boolean => LISTED.some(line => isAskedBy(line, request))
export const isAdaptationOfDay = (request: SeenRequest): boolean =>
  ADAPTATIONS.some(line => isAskedBy(line, request))

function isAskedBy([method, path, ...names]: string[], { name, query, body }: SeenRequest): boolean {
  if (!isNamed(name, `${method} ${path}`)) return false
  const fields = names.includes('record') ? ['record'] : Object.keys(body ?? {})
  const given = [
    ...[...query].map(([key, value]) => [key, `${key}=${value}`]),
    ...fields.map(field => [field]),
  ]
  const hasPlace = (spellings: string[]) => names.some(known => spellings.includes(known.replace('?', '')))
  const isGiven = (known: string) => known.endsWith('?') || given.some(spellings => spellings.includes(known))
  return given.every(hasPlace) && names.every(isGiven)
}

function readTable(text: string): string[][] {
  return text
    .split('\n')
    .filter(Boolean)
    .map(line => line.split(' '))
}

/** `*` in the wanted name stands for any one part: `GET /athletes/*`. */
export function isNamed(name: string, wanted: string): boolean {
  const parts = name.split('/')
  const wantedParts = wanted.split('/')
  return (
    parts.length === wantedParts.length && wantedParts.every((part, i) => part === '*' || part === parts[i])
  )
}
