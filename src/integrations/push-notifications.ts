import { path } from '../api/paths'
import { normalizeDateValue } from '../lib/dates'
import { isRecord } from '../lib/guards'
import { isUuid } from '../lib/ids'
import type { PushPhase, PushState, PushTarget } from '../types/push'
import { callWithTimeout, PLUGIN_READ_TIMEOUT_MS } from './plugin-call'
import {
  deleteOptIn,
  optedIn,
  type PushApi,
  registerPushDevice,
  saveOptIn,
  unregisterPushDevice,
} from './push-device'
import { PUSH_STATES, TARGET_UNAVAILABLE_MESSAGE } from './push-notifications.copy'
import { isPushConfigured, type PushListener, PushService } from './push-service'

const TOKEN_TIMEOUT_MS = 12_000
const PHASES_BEFORE_ENABLING: ReadonlySet<PushPhase> = new Set<PushPhase>(['off', 'denied', 'error'])

/** The signed-in user, and callbacks for changes and opened notifications. */
export interface PushContext {
  userId: string
  api: PushApi
  onStateChange: (state: PushState) => void
  onTarget: (target: PushTarget) => Promise<void>
}

let context: PushContext | null = null
let state: PushState = PUSH_STATES.off
let listeners: PushListener[] = []
let pendingToken: { resolve: (token: string) => void; reject: (error: Error) => void } | null = null
/**
 * Increased when notifications are connected, disabled or cleared. Steps that began before then stop without
 * an error.
 */
let generation = 0
/** The last call of `connect`. It must have added its listeners before a token is requested. */
let lastConnect: Promise<void> = Promise.resolve()

/** Connects notifications to the signed-in user. Registers the phone again if this user has enabled them. */
export async function resumePush(next: PushContext): Promise<PushState> {
  lastConnect = connect(next)
  await lastConnect
  return getPushState()
}

export async function enablePush(): Promise<PushState> {
  const owner = context
  await lastConnect
  if (owner && owner === context && PHASES_BEFORE_ENABLING.has(state.phase)) await register(owner, true)
  return getPushState()
}

/**
 * Disables notifications for this user. Keeps `context`, so that a notification that is still on the phone
 * can be opened.
 */
export async function disablePush(): Promise<PushState> {
  const owner = context
  beginGeneration()
  if (owner) deleteOptIn(owner.userId)

  const service = PushService.find()
  const isConfigured = await isPushConfigured().catch(() => false)
  const isUnregistered = !service || !isConfigured || (await succeeds(service.unregister()))
  if (service) await succeeds(service.removeDeliveredNotifications())
  const isRemoved = !owner || (await succeeds(unregisterPushDevice(owner.api)))
  // Ignores the outcome if another user has signed in, or nobody is signed in anymore.
  if (context !== owner) return getPushState()
  // Either of the two is enough: no notifications arrive if the phone is unregistered or if the server has
  // removed it.
  publish(isUnregistered || isRemoved ? PUSH_STATES.off : PUSH_STATES.disablingFailed)
  return getPushState()
}

/**
 * Disables notifications and removes all listeners. Never throws and has a time limit, so that it can't block
 * the sign-out.
 */
export async function clearPushBeforeLogout(): Promise<void> {
  await succeeds(callWithTimeout(disablePush, PLUGIN_READ_TIMEOUT_MS, 'The phone does not disable push'))
  beginGeneration()
  context = null
  await succeeds(
    callWithTimeout(removeCurrentListeners, PLUGIN_READ_TIMEOUT_MS, 'The phone does not let go of push'),
  )
}

export function getPushState(): PushState {
  return PushService.find() ? state : PUSH_STATES.unsupported
}

export function parsePushNotificationId(data: unknown): string | null {
  const id = isRecord(data) ? data['notificationId'] : null
  return isUuid(id) ? id : null
}

async function connect(next: PushContext): Promise<void> {
  const isCurrent = beginGeneration()
  context = null
  await removeCurrentListeners()
  if (!isCurrent()) return

  context = next
  state = PUSH_STATES.checking
  const service = PushService.find()
  if (!service) {
    publish(PUSH_STATES.unsupported)
    return
  }
  try {
    const isReady = (await fetchIsPushSupported(service.platform, next.api)) && (await isPushConfigured())
    if (!isCurrent()) return
    if (!isReady) {
      publish(PUSH_STATES.notConfigured)
      return
    }
    const added = await service.listen({
      onToken: token => context === next && pendingToken?.resolve(token),
      onRefusal: () => pendingToken?.reject(new Error('The phone got no push token')),
      onTap: data => openPushTarget(data, next),
    })
    if (!isCurrent()) {
      await removePushListeners(added)
      return
    }
    listeners = added
  } catch {
    if (isCurrent()) publish(PUSH_STATES.checkFailed)
    return
  }
  if (optedIn(next.userId)) await register(next, false)
  else publish(PUSH_STATES.off)
}

/**
 * Registers the phone for notifications of this user. If the permission is missing, unregisters it. Opens the
 * phone's permission dialog only if `canAskUser` is true.
 */
async function register({ api, userId }: PushContext, canAskUser: boolean): Promise<void> {
  const service = PushService.find()
  if (!service) return
  const isCurrent = captureGeneration()
  publish(PUSH_STATES.enabling)
  try {
    const permission = await service.readPermission(canAskUser)
    if (!isCurrent()) return
    if (permission !== 'granted') {
      deleteOptIn(userId)
      await succeeds(unregisterPushDevice(api))
      if (isCurrent()) publish(permission === 'denied' ? PUSH_STATES.denied : PUSH_STATES.off)
      return
    }
    await service.createChannel()
    if (!isCurrent()) return
    const token = await requestToken(service)
    if (!isCurrent()) return
    await registerPushDevice(api, service.platform, token)
    if (!isCurrent()) {
      await succeeds(unregisterPushDevice(api))
      return
    }
    saveOptIn(userId)
    publish(PUSH_STATES.enabled)
  } catch {
    if (isCurrent()) publish(PUSH_STATES.enablingFailed)
  }
}

async function requestToken(service: PushService): Promise<string> {
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    return await new Promise((resolve, reject) => {
      timer = setTimeout(() => reject(new Error('No push token has arrived')), TOKEN_TIMEOUT_MS)
      pendingToken = { resolve, reject }
      service.register().catch(reject)
    })
  } finally {
    clearTimeout(timer)
  }
}

/**
 * Opens the training plan of a notification. Fetches the target from the server for the signed-in user,
 * because the data in a notification can't be trusted.
 */
async function openPushTarget(data: unknown, owner: PushContext): Promise<void> {
  const isSameGeneration = captureGeneration()
  const isCurrent = () => context === owner && isSameGeneration()
  const id = parsePushNotificationId(data)
  if (!id || !isCurrent()) return
  try {
    const target = parseTarget(await owner.api.request(path`/notifications/${id}/target`))
    if (isCurrent()) await owner.onTarget(target)
  } catch {
    if (isCurrent()) owner.onStateChange({ ...state, message: TARGET_UNAVAILABLE_MESSAGE })
  }
}

function parseTarget(response: unknown): PushTarget {
  const target = isRecord(response) && isRecord(response['target']) ? response['target'] : {}
  const { athleteId, assignedPlanId, entryDate, sourceId, kind } = target
  if (typeof athleteId !== 'string' || typeof assignedPlanId !== 'string') {
    throw new Error('The notification leads to no plan')
  }
  return {
    athleteId,
    assignedPlanId,
    entryDate: typeof entryDate === 'string' ? normalizeDateValue(entryDate) : null,
    sourceId: typeof sourceId === 'string' ? sourceId : null,
    kind: String(kind),
  }
}

async function fetchIsPushSupported(platform: 'android' | 'ios', api: PushApi): Promise<boolean> {
  const response = await api.request('/notifications/capabilities')
  const platforms = isRecord(response) && response['platforms']
  if (!isRecord(platforms)) throw new Error('The server does not say where it delivers notifications')
  return platforms[platform] === true
}

function publish(next: PushState): void {
  state = next
  context?.onStateChange(getPushState())
}

/**
 * Marks all running push operations as outdated, and rejects the pending request for a push token. Returns a
 * function that returns true until `beginGeneration` is called again.
 */
function beginGeneration(): () => boolean {
  generation += 1
  pendingToken?.reject(new Error('Nobody waits for the push token any more'))
  pendingToken = null
  return captureGeneration()
}

/** Returns a function that returns true until `beginGeneration` is called. */
function captureGeneration(): () => boolean {
  const started = generation
  return () => started === generation
}

async function removeCurrentListeners(): Promise<void> {
  const currentListeners = listeners
  listeners = []
  await removePushListeners(currentListeners)
}

async function removePushListeners(pushListeners: PushListener[]): Promise<void> {
  await Promise.allSettled(pushListeners.map(async listener => listener.remove()))
}

function succeeds(step: Promise<unknown>): Promise<boolean> {
  return step.then(
    () => true,
    () => false,
  )
}
