/**
 * The requests that every server supports. A test fails if the application sends another one. Each line has a
 * method, a path (`*` is any segment), and the allowed query parameters or body fields (`?` means optional).
 * `record` allows any body.
 */
const LISTED_REQUESTS = readTable(`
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

/**
 * The requests for the adapted plan of a certain date, which only some servers support. The application sends
 * them if the server has another date than the phone.
 */
const ADAPTED_PLAN_REQUESTS = readTable(`
GET /adapted-plan entryDate
GET /coach/athletes/*/adapted-plan entryDate
`)

/**
 * A request in the form that the tables are compared with. `readRequest` creates it, and
 * `matchesLine` uses its name, query and body but not its headers.
 */
export interface SeenRequest {
  /** The method and the path below `/api/v1`, for example `POST /execution`. */
  name: string
  query: URLSearchParams
  headers: Headers
  /**
   * The parsed JSON, or null if the request had no body.
   */
  body: unknown
}

/**
 * Reads a request without using it up, so that the caller can still send it on. The request's own
 * body must be unread, because a used one can't be cloned. Rejects if the body is neither empty
 * nor JSON.
 */
export async function readRequest(request: Request): Promise<SeenRequest> {
  const { pathname, searchParams, origin } = new URL(request.url)
  // A path outside `/api/v1` is kept together with its origin. Such a name matches no line of the
  // tables, whose paths begin with a slash directly after the method.
  const [, path = origin + pathname] = pathname.match(/^\/api\/v1(\/.*)/) ?? []
  // A body can be read only once, so the text is taken from a copy.
  const text = await request.clone().text()
  return {
    name: `${request.method} ${path}`,
    query: searchParams,
    headers: request.headers,
    body: text ? JSON.parse(text) : null,
  }
}

/**
 * Lines with the same method and path are alternatives, and one of them must fit completely. For
 * example, `GET /plans/assigned` with `scope=history` and `entryDate` is not listed, because no
 * single line allows both.
 */
export const isListed = (request: SeenRequest): boolean =>
  LISTED_REQUESTS.some(line => matchesLine(line, request))
/**
 * Does not overlap with `isListed`: the listed lines for the adapted plan allow no parameters,
 * while these require `entryDate`.
 */
export const isAdaptationOfDay = (request: SeenRequest): boolean =>
  ADAPTED_PLAN_REQUESTS.some(line => matchesLine(line, request))

/**
 * Compares in both directions: everything in the request must be allowed by the line, and
 * everything the line requires must be in the request. Query parameters and the top-level fields
 * of the body are treated alike.
 */
function matchesLine([method, path, ...names]: string[], { name, query, body }: SeenRequest): boolean {
  if (!isNamed(name, `${method} ${path}`)) return false
  // With `record`, one field of that name stands in for the whole body, so any body passes, even a
  // missing one. Query parameters are still checked. Without it, a null body has no fields.
  const fields = names.includes('record') ? ['record'] : Object.keys(body ?? {})
  // A query parameter matches by name or by name and value, for example `scope` or `scope=all`.
  const given = [
    ...[...query].map(([key, value]) => [key, `${key}=${value}`]),
    ...fields.map(field => [field]),
  ]
  // The `?` is only a mark in the table and is removed before the comparison: `entryDate?` allows
  // `entryDate`. An entry with a value, such as `scope=all`, allows only that value.
  const isAllowed = (spellings: string[]) => names.some(known => spellings.includes(known.replace('?', '')))
  // Optional entries count as given. Others must equal one spelling, so `scope=all` is not
  // satisfied by `scope=active`.
  const isGiven = (known: string) => known.endsWith('?') || given.some(spellings => spellings.includes(known))
  return given.every(isAllowed) && names.every(isGiven)
}

/**
 * Turns each line into a method, a path and names, in the order that `matchesLine` takes them
 * apart. Empty lines only separate groups and are dropped. Entries need exactly one space between
 * them, because a second one would produce an empty entry and shift or add to the others.
 */
function readTable(text: string): string[][] {
  return text
    .split('\n')
    .filter(Boolean)
    .map(line => line.split(' '))
}

/** True if `name` matches `wanted`, in which `*` is any path segment: `GET /athletes/*`. */
export function isNamed(name: string, wanted: string): boolean {
  // The method stays in the first part: `GET /diary` becomes `GET ` and `diary`. It is therefore
  // compared together with the path. Since the number of parts must be equal, `*` never covers two
  // segments, and `GET /diary` doesn't match a longer path below it.
  const parts = name.split('/')
  const wantedParts = wanted.split('/')
  return (
    parts.length === wantedParts.length && wantedParts.every((part, i) => part === '*' || part === parts[i])
  )
}
