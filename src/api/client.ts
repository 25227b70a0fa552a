/*
 * Maps the operations of the app to HTTP requests and gives their responses types. The methods
 * build a path, using the path tag for ids and withQuery for parameters, and pass it to the
 * inherited request, requestForScreen or send. Loads that need several requests are delegated to
 * functions that receive the client itself and call back into it. The response types are claims
 * for the compiler, and nothing in this class checks them at run time.
 */
import { todayValue } from '../lib/dates'
import type { ClientErrorReport } from '../types/client-error'
import type { CoachAiReview, CoachDayAiPayload } from '../types/coach-review'
import type {
  DeviceHealthDailySummary,
  DeviceHealthPayload,
  DeviceHealthSample,
  DeviceHealthSampleMetric,
  DeviceWorkout,
  DeviceWorkoutLink,
  DeviceWorkoutLinkPayload,
  DeviceWorkoutsPayload,
} from '../types/device-health'
import type {
  MenstrualConsentInput,
  MenstrualEpisodeInput,
  MenstrualJournalState,
} from '../types/menstrual-journal'
import type { ReadinessEntry, ReadinessPayload } from '../types/readiness'
import type { AccountDeletionRequest, MobileUser, UserRole } from '../types/session'
import type { AppDataLoadResult, AssignedPlanHistoryPage, TrainingDataLoadResult } from '../types/snapshot'
import type {
  AssignedPlan,
  AssignedSessionStatusPayload,
  CoachDiaryEntry,
  CoachDiaryPayload,
  CompetitionResultPayload,
  ExecutionCorrectionPayload,
  ExecutionResult,
  ExercisePrescription,
} from '../types/training'
import { loadAppData } from './app-data'
import { NutritionOperations } from './nutrition-operations'
import { path, withQuery } from './paths'
import { type HistoryPageOptions, loadAssignedPlanHistoryPage } from './plan-history'
import { createExpectedAthleteHeader, type RequestOptions } from './request'
import { loadTrainingData, type TrainingDataOptions } from './training-data'

/**
 * Login and error reports set their own time limits through the request options. The other methods
 * here pass none.
 */
export const LOGIN_REQUEST_TIMEOUT_MS = 15_000
const ERROR_REPORT_TIMEOUT_MS = 5_000

/** `request` is null if the user has not requested the deletion of the account. */
interface DeletionRequestResponse {
  request: AccountDeletionRequest | null
}

interface DeviceWorkoutsResponse {
  workouts: DeviceWorkout[]
  /**
   * May be absent, so callers have to cope with undefined as well as with an empty list.
   */
  links?: DeviceWorkoutLink[]
}

/** All requests to the server, with one method for each endpoint. */
export class MobileApiClient extends NutritionOperations {
  // Sign-in and account

  login(email: string, password: string) {
    // The token is optional in the response, so a caller must handle a login without one. This
    // method only passes the response on and does not store the token.
    return this.send<{ sessionToken?: string; user: MobileUser }>(
      'POST',
      '/auth/login',
      { email, password },
      { timeoutMs: LOGIN_REQUEST_TIMEOUT_MS },
    )
  }

  me() {
    // The callback only casts the response, so a response without a user would get through it
    // unnoticed.
    return this.requestForScreen('/auth/me', response => response as { user: MobileUser })
  }

  logout() {
    return this.send('POST', '/auth/logout')
  }

  getAccountDeletionRequest() {
    // Reading, requesting and cancelling share one path and differ in the HTTP method. All three
    // return the same type, so a caller can treat each response as the current state.
    return this.request<DeletionRequestResponse>('/account/deletion-request')
  }

  requestAccountDeletion() {
    return this.send<DeletionRequestResponse>('POST', '/account/deletion-request')
  }

  cancelAccountDeletion() {
    return this.send<DeletionRequestResponse>('DELETE', '/account/deletion-request')
  }

  reportClientError(payload: ClientErrorReport) {
    return this.send('POST', '/client-errors', payload, { timeoutMs: ERROR_REPORT_TIMEOUT_MS })
  }

  // Loads that consist of several requests

  /** Loads everything that a user sees on a day, for one athlete or for the whole team. */
  loadAppData(
    role: UserRole,
    entryDate: string | null,
    athleteId: string | null,
    options?: { nutritionDate?: string },
  ): Promise<AppDataLoadResult> {
    // Inside the method, this name refers to the imported function, so the call is no recursion. A
    // null date means today: on 11 March 2026 it becomes '2026-03-11'. Without options, the
    // nutrition date is the same day.
    return loadAppData(this, role, entryDate ?? todayValue(), athleteId, options)
  }

  /** Loads the training data of one athlete and day. Kinds of data that fail are listed in the result. */
  loadTrainingData(role: UserRole, options: TrainingDataOptions): Promise<TrainingDataLoadResult> {
    return loadTrainingData(this, role, options)
  }

  loadAssignedPlanHistoryPage(role: UserRole, options: HistoryPageOptions): Promise<AssignedPlanHistoryPage> {
    return loadAssignedPlanHistoryPage(this, role, options)
  }

  // Training

  removeAssignedPlan(assignedPlanId: string) {
    // The path tag encodes the id, so that 'a/b?' becomes 'a%2Fb%3F' and stays one segment.
    // Building the path from a plain template string would send such an id to another endpoint.
    return this.send<{ historyPreserved: boolean }>('DELETE', path`/plans/assigned/${assignedPlanId}`)
  }

  updateAssignedSessionStatus(
    assignedPlanId: string,
    assignedSessionId: string,
    payload: AssignedSessionStatusPayload,
  ) {
    // Returns the whole plan and not just the session, so a caller can replace its copy.
    return this.send<{ assignedPlan: AssignedPlan }>(
      'PATCH',
      path`/plans/assigned/${assignedPlanId}/sessions/${assignedSessionId}/status`,
      payload,
    )
  }

  updateAssignedExercisePrescription(
    assignedPlanId: string,
    assignedExerciseId: string,
    payload: ExercisePrescription,
  ) {
    return this.send<{ assignedPlan: AssignedPlan }>(
      'PATCH',
      path`/plans/assigned/${assignedPlanId}/exercises/${assignedExerciseId}`,
      payload,
    )
  }

  /**
   * The payload type is just object, so the compiler does not check its fields and the caller is
   * responsible for them. An idempotency key lets a server recognise a repeated request, so a
   * retry has to reuse the key of the first attempt, and a new result needs a new key.
   */
  submitExecution(payload: object, idempotencyKey: string) {
    return this.send<{ result: ExecutionResult }>('POST', '/execution', payload, { idempotencyKey })
  }

  submitCompetitionResult(payload: CompetitionResultPayload, idempotencyKey: string) {
    return this.send('POST', '/competition-results', payload, { idempotencyKey })
  }

  acknowledgeCoachDiaryResponse(coachDiaryEntryId: string, idempotencyKey: string) {
    // The undefined holds the place of the body. Without it, the options would become the third
    // argument and be sent as the body.
    return this.send('POST', path`/diary/${coachDiaryEntryId}/acknowledgement`, undefined, { idempotencyKey })
  }

  acknowledgePrescriptionChange(changeId: string) {
    return this.send('POST', path`/plans/assigned-changes/${changeId}/acknowledgement`)
  }

  // Readiness and the cycle journal

  submitReadiness(payload: ReadinessPayload, idempotencyKey: string, expectedAthleteId: string | null) {
    // The expected athlete goes into a header, because neither the path nor the other arguments
    // name one. With null the header is left out, so an entry can be sent before the athlete is
    // known.
    return this.send<{ entry: ReadinessEntry }>('POST', '/readiness', payload, {
      idempotencyKey,
      headers: createExpectedAthleteHeader(expectedAthleteId),
    })
  }

  getMenstrualJournal(expectedAthleteId: string) {
    return this.request<MenstrualJournalState>('/menstrual-journal', journalOptions(expectedAthleteId))
  }

  saveMenstrualConsent(input: MenstrualConsentInput, expectedAthleteId: string) {
    // This and the other journal writes return the complete journal state, like the read, so a
    // caller can replace its state without loading it again.
    return this.send<MenstrualJournalState>(
      'PUT',
      '/menstrual-journal/consent',
      input,
      journalOptions(expectedAthleteId),
    )
  }

  /**
   * The caller supplies the id, and PUT addresses that episode directly. Repeating the call
   * therefore targets the same episode and does not add another.
   */
  saveMenstrualEpisode(id: string, input: MenstrualEpisodeInput, expectedAthleteId: string) {
    return this.send<MenstrualJournalState>(
      'PUT',
      path`/menstrual-journal/episodes/${id}`,
      input,
      journalOptions(expectedAthleteId),
    )
  }

  deleteMenstrualEpisode(id: string, expectedVersion: number, expectedAthleteId: string) {
    // Sends a body with a DELETE, for example {"expectedVersion":3}. The version names the state
    // of the episode that the caller has seen.
    return this.send<MenstrualJournalState>(
      'DELETE',
      path`/menstrual-journal/episodes/${id}`,
      { expectedVersion },
      journalOptions(expectedAthleteId),
    )
  }

  // The athlete's own device health

  submitDeviceHealthSummary(payload: DeviceHealthPayload, idempotencyKey: string) {
    return this.send<{ summary: DeviceHealthDailySummary }>(
      'POST',
      '/device-health/daily-summaries',
      payload,
      { idempotencyKey },
    )
  }

  /**
   * Covers one metric per call, and heart rate if none is given. A caller that needs several
   * metrics has to call it once for each.
   */
  listDeviceHealthSamples(entryDate: string, metric: DeviceHealthSampleMetric = 'heart_rate') {
    return this.request<{ samples: DeviceHealthSample[] }>(
      withQuery('/device-health/samples', { entryDate, metric }),
    )
  }

  /**
   * Samples are included unless the caller declines them. A false is sent as includeSamples=false
   * and not dropped from the query.
   */
  listDeviceWorkouts(entryDate: string, includeSamples = true) {
    return this.request<DeviceWorkoutsResponse>(
      withQuery('/device-health/workouts', { entryDate, includeSamples }),
    )
  }

  submitDeviceWorkouts(payload: DeviceWorkoutsPayload, idempotencyKey: string) {
    return this.send<DeviceWorkoutsResponse>('POST', '/device-health/workouts', payload, { idempotencyKey })
  }

  linkOwnDeviceWorkout(payload: DeviceWorkoutLinkPayload) {
    return this.send<{ link: DeviceWorkoutLink }>('POST', '/device-health/workout-links', payload)
  }

  /**
   * Takes the id of the link, not that of the workout. The path names no athlete, unlike its
   * counterpart for coaches.
   */
  unlinkOwnDeviceWorkout(linkId: string) {
    return this.send('DELETE', path`/device-health/workout-links/${linkId}`)
  }

  // Coach

  correctExecutionResult(athleteId: string, executionResultId: string, payload: ExecutionCorrectionPayload) {
    // Changes a result that already exists, so both the athlete and the result are part of the
    // path.
    return this.send<{ result: ExecutionResult }>(
      'PATCH',
      path`/coach/athletes/${athleteId}/execution/${executionResultId}`,
      payload,
    )
  }

  submitCoachDiary(payload: CoachDiaryPayload, idempotencyKey: string) {
    return this.send<{ entry: CoachDiaryEntry }>('POST', '/coach/diary', payload, { idempotencyKey })
  }

  listCoachDeviceWorkouts(athleteId: string, entryDate: string, includeSamples = true) {
    // The same query and response type as for the athlete's own workouts, but the athlete is named
    // in the path.
    return this.request<DeviceWorkoutsResponse>(
      withQuery(path`/coach/athletes/${athleteId}/device-workouts`, { entryDate, includeSamples }),
    )
  }

  linkDeviceWorkout(athleteId: string, payload: DeviceWorkoutLinkPayload) {
    return this.send<{ link: DeviceWorkoutLink }>(
      'POST',
      path`/coach/athletes/${athleteId}/device-workout-links`,
      payload,
    )
  }

  unlinkDeviceWorkout(athleteId: string, linkId: string) {
    return this.send('DELETE', path`/coach/athletes/${athleteId}/device-workout-links/${linkId}`)
  }

  getCoachAiReviewStatus() {
    // The type unknown forces callers to check the status before they use it.
    return this.request<{ status: unknown }>('/coach/ai-day-review/status')
  }

  testCoachAiReview() {
    return this.send('POST', '/coach/ai-day-review/test')
  }

  generateCoachDayAiReview(athleteId: string, entryDate: string, dayPayload: CoachDayAiPayload) {
    // The day data is nested under dayPayload with the date beside it, while the athlete is named
    // only in the path.
    return this.send<{ review: CoachAiReview }>('POST', path`/coach/athletes/${athleteId}/ai-day-review`, {
      dayPayload,
      entryDate,
    })
  }
}

/**
 * Accepts no null, so every journal method here requires a known athlete, whereas submitReadiness
 * also works without one.
 */
function journalOptions(expectedAthleteId: string): RequestOptions {
  return { headers: createExpectedAthleteHeader(expectedAthleteId) }
}
