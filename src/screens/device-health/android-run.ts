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
import { completeOpenDays, noteMissingWorkouts, type StoreDay, syncStoreDays } from './store-days'
import type { SyncRun, SyncRunEnd } from './sync-run'
import { gatherWatchSourceEvidence, type WatchSourceEvidence } from './watch-source.actions'

/** Tries the sources in the order that promises most; the first that holds anything of the day decides. */
export async function runAndroidSync(run: SyncRun): Promise<SyncRunEnd> {
  const { app, entryDate } = run
  const evidence = await gatherWatchSourceEvidence(app, entryDate)
  const plan = resolvePreferredWatchSource(evidence)
  if (run.isCurrent()) {
    logWatchSourceResolutionDecision('sync', plan, { ...evidence, watchSourceDetection: evidence.detection })
    app.updateInBackground({ watchSourceResolution: plan })
  }
  const failures: HealthSourceFailure[] = []
  let foreignDay: SyncRunEnd | null = null
  for (const source of plan.attempts) {
    if (!run.isCurrent()) break
    try {
      if (source === 'health-connect') return await readHealthConnect(run, plan)
      const end = await readWatch(run, plan, evidence)
      if (end.said.message === DIRECT_WATCH_NOTHING_NEW_MESSAGE && mayBelongToPreviousOwner(run.entryDate)) {
        foreignDay = end
        continue
      }
      // The store may know an evening before the watch was linked, or while it lies elsewhere.
      if (run.isSilent && evidence.healthConnectAvailability.available) {
        await completeOpenDays(run, 'health-connect', date => readStoreDay(run, date))
      }
      return end
    } catch (error) {
      logWatchSourceFailure(source, error)
      failures.push({ source, error })
    }
  }
  if (foreignDay) return foreignDay
  const unusable = findUnusableSources(evidence)
  const [first] = plan.attempts
  // Whoever borrows a phone has no watch to set up there.
  const foreignPhone = first ? null : explainOtherUsersPhone(app.state.healthDataConsent)
  return {
    outcome: classifyTogether(first ? failures : unusable),
    provider: first ? PROVIDERS[first] : 'unknown',
    said: { error: foreignPhone ?? formatAutoDeviceHealthSyncError([...failures, ...unusable]) },
  }
}

const PROVIDERS = { 'direct-watch': 'direct_watch', 'health-connect': 'health_connect' } as const

async function readWatch(
  run: SyncRun,
  { attempts, displayLabel }: WatchSourceResolution,
  { directWatchConfig: { deviceId } }: WatchSourceEvidence,
): Promise<SyncRunEnd> {
  const { directWatch } = run.app
  if (!deviceId) throw new Error('не выбраны часы для прямой синхронизации')
  run.provider = 'direct_watch'
  if (!run.isSilent) directWatch.service.clearStopped()
  if (directWatch.service.isStoppedByUser)
    throw new Error('пока нет данных: автообновление часов остановлено')
  run.tell(`${displayLabel}. Читаю день напрямую с часов...`)
  const read = await directWatch.day.readDirectWatchDailyWithServiceSession(run.entryDate)
  const { isUpToDate, payload, payloadError, serviceBusy, serviceResult } = read
  if (isUpToDate) {
    const said = { message: DIRECT_WATCH_NOTHING_NEW_MESSAGE }
    return { outcome: 'succeeded', provider: 'direct_watch', said }
  }
  if (!payload) {
    if (!serviceBusy || attempts.length > 1) {
      throw payloadError ?? new Error('Не удалось считать день с часов.')
    }
    const said = { message: DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE }
    return { outcome: 'queued', provider: 'direct_watch', said }
  }
  assertAutoDeviceHealthPayloadHasData('direct-watch', payload.summary, payload.workouts)
  const options = { probe: serviceResult, isCurrent: run.isCurrent }
  const outcomes = [await directWatch.delivery.submitDirectWatchSyncPayload(payload, options)]
  await run.readAgain(outcomes)
  const { state } = run.app
  const held = countStoredDirectWatchWorkouts(state, state.session.user?.athleteId, run.entryDate)
  return run.conclude(outcomes, isQueued =>
    formatDirectWatchDailySyncResultMessage(payload, serviceResult, held, isQueued),
  )
}

async function readHealthConnect(run: SyncRun, { displayLabel }: WatchSourceResolution): Promise<SyncRunEnd> {
  run.provider = 'health_connect'
  run.tell(`${displayLabel}. Проверяю Health Connect...`)
  const { day, outcomes } = await syncStoreDays(run, 'health-connect', date => readStoreDay(run, date))
  return run.conclude(outcomes, isQueued => {
    const saved = isQueued
      ? 'Данные Health Connect сохранены локально. Отправим при появлении интернета.'
      : 'Health Connect синхронизирован.'
    return day.workouts ? saved : noteMissingWorkouts(saved)
  })
}

async function readStoreDay({ isSilent }: SyncRun, date: string): Promise<StoreDay> {
  const options = { requestAuthorization: !isSilent }
  const summary = await readHealthConnectDailySummary(date, options)
  const workouts = await readHealthConnectDeviceWorkouts(date, options).catch(() => null)
  assertAutoDeviceHealthPayloadHasData('health-connect', summary, workouts)
  return { summary, workouts }
}

function findUnusableSources(evidence: WatchSourceEvidence): HealthSourceFailure[] {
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
 * Only a phone that permits nothing waits for its owner. One that may be read and was not has its own reason, and
 * its own pause before the next attempt.
 */
function classifyTogether(failures: readonly HealthSourceFailure[]): HealthSyncOutcome {
  const outcomes = failures.map(({ error }) => classifyHealthSyncFailure(error))
  const others = outcomes.filter(outcome => outcome !== 'permission_required')
  if (outcomes.length > 0 && others.length === 0) return 'permission_required'
  return others.length > 0 && others.every(outcome => outcome === 'no_data') ? 'no_data' : 'failed'
}
