/*
 * Runs one sync on Android and turns it into an outcome, a provider and a status text. The
 * evidence about the day is resolved into an ordered plan, whose sources are tried in turn. A
 * source without usable data throws, which passes the day on to the next one. The errors are
 * collected on the way, and are classified and joined into one message only if no source has
 * returned a result. Each source sets the provider on the shared run before it reads, so that the
 * caller can still name it after an unexpected error.
 */
import { mayBelongToPreviousOwner } from '../../integrations/direct-watch/current-owner-files'
import { isDirectWatchRuntime } from '../../integrations/direct-watch/plugin'
import {
  readHealthConnectDailySummary,
  readHealthConnectDeviceWorkouts,
} from '../../integrations/health-connect'
import { classifyHealthSyncFailure } from '../../integrations/health-sync-failure'
import type { HealthSyncOutcome } from '../../integrations/health-sync-reliability'
import { logWatchSourceFailure, logWatchSourceResolutionDecision } from '../../integrations/watch-source-log'
import { countStoredDirectWatchWorkouts } from '../../lib/device-health/day/device-health-day'
import {
  assertAutoDeviceHealthPayloadHasData,
  formatAutoDeviceHealthSyncError,
  type HealthSourceFailure,
} from '../../lib/device-health/sync-report/health-sync-errors'
import { resolvePreferredWatchSource } from '../../lib/device-health/watch-source-resolution'
import {
  DIRECT_WATCH_NOTHING_NEW_MESSAGE,
  DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE,
  formatDirectWatchDailySyncResultMessage,
} from '../../lib/direct-watch/results'
import { explainOtherUsersPhone } from '../../privacy/health-data-consent'
import type { WatchSourceResolution } from '../../types/device-health'
import {
  type HealthStoreDay,
  syncHealthStoreDays,
  syncIncompleteDays,
  withMissingWorkoutsNote,
} from './health-store-days'
import type { SyncRun, SyncRunResult } from './sync-run'
import { gatherWatchSourceEvidence, type WatchSourceEvidence } from './watch-source.actions'

/**
 * Syncs one day on an Android phone. Tries the linked watch and Health Connect in the preferred order, until
 * one of them returns data.
 */
export async function runAndroidSync(run: SyncRun): Promise<SyncRunResult> {
  const { app, entryDate } = run
  const evidence = await gatherWatchSourceEvidence(app, entryDate)
  const plan = resolvePreferredWatchSource(evidence)
  // The run may have ended while the evidence was gathered, for example because another user has
  // signed in. Its plan must not get into the state then.
  if (run.isCurrent()) {
    logWatchSourceResolutionDecision('sync', plan, { ...evidence, watchSourceDetection: evidence.detection })
    app.updateInBackground({ watchSourceResolution: plan })
  }
  const failures: HealthSourceFailure[] = []
  // Keeps the success of the watch while Health Connect is read too. If Health Connect then fails,
  // this result is returned, so the sync still counts as succeeded.
  let previousOwnerResult: SyncRunResult | null = null
  for (const source of plan.attempts) {
    // The failure that is built after this break is not shown, because the caller drops the result
    // of a run that isn't current.
    if (!run.isCurrent()) break
    try {
      // The `await` is needed: without it a rejection would leave this function instead of
      // reaching the `catch`, and the next source would not be tried.
      if (source === 'health-connect') return await syncFromHealthConnect(run, plan)
      const result = await syncFromWatch(run, plan, evidence)
      // Also reads the next source if the athlete took over the watch on this day or later. Health Connect
      // may have the athlete's data from the time before.
      if (result.outcome === 'succeeded' && mayBelongToPreviousOwner(run.entryDate)) {
        previousOwnerResult = result
        continue
      }
      // Also syncs earlier incomplete days from Health Connect, which may have data from before the watch was
      // linked, or from times when it was not worn.
      if (run.isSilent && evidence.healthConnectAvailability.available) {
        await syncIncompleteDays(run, 'health-connect', date => readHealthConnectDay(run, date))
      }
      return result
    } catch (error) {
      logWatchSourceFailure(source, error)
      failures.push({ source, error })
    }
  }
  if (previousOwnerResult) return previousOwnerResult
  // These reasons always go into the message, but they decide the outcome only if there was no
  // attempt. Example: no watch is linked and Health Connect lacks its permission. If Health
  // Connect was attempted, the outcome is `permission_required`, and the missing watch is only
  // passed to the message.
  const unavailableSources = listUnavailableSources(evidence)
  const [first] = plan.attempts
  // On another user's phone, shows that its data can't be read, instead of the advice to link a watch.
  const otherUsersPhoneError = first ? null : explainOtherUsersPhone(app.state.healthDataConsent)
  return {
    outcome: classifyFailures(first ? failures : unavailableSources),
    provider: first ? PROVIDERS[first] : 'unknown',
    status: {
      error: otherUsersPhoneError ?? formatAutoDeviceHealthSyncError([...failures, ...unavailableSources]),
    },
  }
}

const PROVIDERS = { 'direct-watch': 'direct_watch', 'health-connect': 'health_connect' } as const

/**
 * Returns a result if the day is up to date, if the payload was submitted, or if a busy watch is
 * the only source. Otherwise it throws, so that the loop in `runAndroidSync` goes on.
 */
async function syncFromWatch(
  run: SyncRun,
  { attempts, displayLabel }: WatchSourceResolution,
  { directWatchConfig: { deviceId } }: WatchSourceEvidence,
): Promise<SyncRunResult> {
  const { directWatch } = run.app
  if (!deviceId) throw new Error('не выбраны часы для прямой синхронизации')
  run.provider = 'direct_watch'
  // Must come before the check below. A manual sync lifts the stop set by the user, while a silent
  // sync respects it and fails.
  if (!run.isSilent) directWatch.service.clearStopped()
  if (directWatch.service.isStoppedByUser)
    throw new Error('пока нет данных: автообновление часов остановлено')
  run.showProgress(`${displayLabel}. Читаю день напрямую с часов...`)
  const read = await directWatch.day.readDirectWatchDailyWithServiceSession(run.entryDate)
  const { isUpToDate, payload, payloadError, serviceBusy, serviceResult } = read
  // Checked before the payload, so that a day with nothing new is a success even if `payload` is
  // null.
  if (isUpToDate) {
    const status = { message: DIRECT_WATCH_NOTHING_NEW_MESSAGE }
    return { outcome: 'succeeded', provider: 'direct_watch', status }
  }
  if (!payload) {
    // Counts all planned sources, including those already tried. With two attempts a busy watch
    // throws, even as the last one. With one attempt the sync is reported as `queued`, since the
    // sync that is already running will deliver the data.
    if (!serviceBusy || attempts.length > 1) {
      throw payloadError ?? new Error('Не удалось считать день с часов.')
    }
    const status = { message: DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE }
    return { outcome: 'queued', provider: 'direct_watch', status }
  }
  // Throws if the payload has no data, before anything is submitted.
  assertAutoDeviceHealthPayloadHasData('direct-watch', payload.summary, payload.workouts)
  const options = { probe: serviceResult, isCurrent: run.isCurrent }
  const outcomes = [await directWatch.delivery.submitDirectWatchSyncPayload(payload, options)]
  await run.refreshAfterWrites(outcomes)
  // Read after the refresh, so that the workout count includes what was just written.
  const { state } = run.app
  const workoutCount = countStoredDirectWatchWorkouts(state, state.session.user?.athleteId, run.entryDate)
  return run.createResult(outcomes, isQueued =>
    formatDirectWatchDailySyncResultMessage(payload, serviceResult, workoutCount, isQueued),
  )
}

async function syncFromHealthConnect(
  run: SyncRun,
  { displayLabel }: WatchSourceResolution,
): Promise<SyncRunResult> {
  run.provider = 'health_connect'
  run.showProgress(`${displayLabel}. Проверяю Health Connect...`)
  // The callback is called with a date, because earlier days may be read as well as the selected
  // one.
  const { day, outcomes } = await syncHealthStoreDays(run, 'health-connect', date =>
    readHealthConnectDay(run, date),
  )
  return run.createResult(outcomes, isQueued => {
    const saved = isQueued
      ? 'Данные Health Connect сохранены локально. Отправим при появлении интернета.'
      : 'Health Connect синхронизирован.'
    return day.workouts ? saved : withMissingWorkoutsNote(saved)
  })
}

/**
 * Fails if the summary can't be read, or if the day has no data. Unreadable workouts become null
 * instead, so that a usable summary is still saved and the message can mention the gap.
 */
async function readHealthConnectDay({ isSilent }: SyncRun, date: string): Promise<HealthStoreDay> {
  // A silent sync must not ask for permission, because the user didn't start it.
  const options = { requestAuthorization: !isSilent }
  const summary = await readHealthConnectDailySummary(date, options)
  const workouts = await readHealthConnectDeviceWorkouts(date, options).catch(() => null)
  assertAutoDeviceHealthPayloadHasData('health-connect', summary, workouts)
  return { summary, workouts }
}

/**
 * Lists why a source could not be used at all, in contrast to the errors of sources that were
 * tried. A missing watch is listed only where the app can read a watch directly.
 */
function listUnavailableSources(evidence: WatchSourceEvidence): HealthSourceFailure[] {
  const { directWatchAvailable, healthConnectFailure } = evidence
  const failures: HealthSourceFailure[] = []
  if (isDirectWatchRuntime() && !directWatchAvailable) {
    const error = new Error('не выбраны часы или не сохранён ключ прямой синхронизации')
    failures.push({ source: 'direct-watch', error })
  }
  if (healthConnectFailure) failures.push({ source: 'health-connect', error: healthConnectFailure })
  return failures
}

/**
 * Returns the outcome of a sync in which all sources have failed. It determines when the sync is tried again,
 * so it is `permission_required` only if every source lacks a permission.
 */
function classifyFailures(failures: readonly HealthSourceFailure[]): HealthSyncOutcome {
  // Examples: a missing permission and `no_data` give `no_data`, because the permission is left
  // out of the comparison. A missing permission and `failed` give `failed`. An empty list also
  // gives `failed`, which is why both conditions check the length.
  const outcomes = failures.map(({ error }) => classifyHealthSyncFailure(error))
  const otherOutcomes = outcomes.filter(outcome => outcome !== 'permission_required')
  if (outcomes.length > 0 && otherOutcomes.length === 0) return 'permission_required'
  return otherOutcomes.length > 0 && otherOutcomes.every(outcome => outcome === 'no_data')
    ? 'no_data'
    : 'failed'
}
