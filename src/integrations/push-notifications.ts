import { path } from '../api/paths'
import { normalizeDateValue } from '../lib/dates'
import { isRecord } from '../lib/guards'
import { isUuid } from '../lib/ids'
import type { PushPhase, PushState, PushTarget } from '../types/push'
import { answerInTime, PLUGIN_READ_TIMEOUT_MS } from './plugin-call'
import { addDevice, forgetOptIn, optedIn, type PushApi, rememberOptIn, removeDevice } from './push-device'
import { PUSH_STATES, TARGET_UNAVAILABLE } from './push-notifications.copy'
import { isPushConfigured, type PushListener, PushService } from './push-service'

const TOKEN_TIMEOUT_MS = 12_000
const CAN_ENABLE: ReadonlySet<PushPhase> = new Set<PushPhase>(['off', 'denied', 'error'])

/** The sign-in that notifications are for. */
export interface PushContext {
  userId: string
  api: PushApi
  onStateChange: (state: PushState) => void
  onTarget: (target: PushTarget) => Promise<void>
}

let context: PushContext | null = null
let state: PushState = PUSH_STATES.off
let listeners: PushListener[] = []
let tokenWait: { resolve: (token: string) => void; reject: (error: Error) => void } | null = null
/** Raised by every connect, disabling and sign-out: what began before stops without a word. */
let generation = 0
/** The last connect, whose listeners have to stand before a token is asked for. */
let connected: Promise<void> = Promise.resolve()

/** Binds notifications to a sign-in, and registers the phone again for a user who has them enabled. */
export async function resumePush(next: PushContext): Promise<PushState> {
  connected = connect(next)
  await connected
  return getPushState()
}

export async function enablePush(): Promise<PushState> {
  const owner = context
  await connected
  if (owner && owner === context && CAN_ENABLE.has(state.phase)) await register(owner, true)
  return getPushState()
}

/** The context stays: notifications that have arrived can still be opened. */
export async function disablePush(): Promise<PushState> {
  const owner = context
  overtake()
  if (owner) forgetOptIn(owner.userId)

  const service = PushService.find()
  const isConfigured = await isPushConfigured().catch(() => false)
  const isUnregistered = !service || !isConfigured || (await succeeds(service.unregister()))
  if (service) await succeeds(service.removeDeliveredNotifications())
  const isRemoved = !owner || (await succeeds(removeDevice(owner.api)))
  // Of a phone that has answered too late nobody is waiting any more.
  if (context !== owner) return getPushState()
  // Either of the two is enough for nothing more to arrive.
  publish(isUnregistered || isRemoved ? PUSH_STATES.off : PUSH_STATES.disablingFailed)
  return getPushState()
}

/** Never fails and always ends, so that no notification keeps a user signed in, or the next one out. */
export async function clearPushBeforeLogout(): Promise<void> {
  await succeeds(answerInTime(disablePush, PLUGIN_READ_TIMEOUT_MS, 'The phone does not disable push'))
  overtake()
  context = null
  await succeeds(answerInTime(removeListeners, PLUGIN_READ_TIMEOUT_MS, 'The phone does not let go of push'))
}

export function getPushState(): PushState {
  return PushService.find() ? state : PUSH_STATES.unsupported
}

export function parsePushNotificationId(data: unknown): string | null {
  const id = isRecord(data) ? data['notificationId'] : null
  return isUuid(id) ? id : null
}

async function connect(next: PushContext): Promise<void> {
  const isCurrent = overtake()
  context = null
  await removeListeners()
  if (!isCurrent()) return

  context = next
  state = PUSH_STATES.checking
  const service = PushService.find()
  if (!service) {
    publish(PUSH_STATES.unsupported)
    return
  }
  try {
    const isReady = (await isDeliveredTo(service.platform, next.api)) && (await isPushConfigured())
    if (!isCurrent()) return
    if (!isReady) {
      publish(PUSH_STATES.notConfigured)
      return
    }
    const added = await service.listen({
      onToken: token => context === next && tokenWait?.resolve(token),
      onRefusal: () => tokenWait?.reject(new Error('The phone got no push token')),
      onTap: data => openPushTarget(data, next),
    })
    if (!isCurrent()) {
      await removeAll(added)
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

/** Without `mayAsk` a user who has not decided yet is left in peace. */
async function register({ api, userId }: PushContext, mayAsk: boolean): Promise<void> {
  const service = PushService.find()
  if (!service) return
  const isCurrent = watchGeneration()
  publish(PUSH_STATES.enabling)
  try {
    const permission = await service.readPermission(mayAsk)
    if (!isCurrent()) return
    if (permission !== 'granted') {
      forgetOptIn(userId)
      await succeeds(removeDevice(api))
      if (isCurrent()) publish(permission === 'denied' ? PUSH_STATES.denied : PUSH_STATES.off)
      return
    }
    await service.createChannel()
    if (!isCurrent()) return
    const token = await requestToken(service)
    if (!isCurrent()) return
    await addDevice(api, service.platform, token)
    if (!isCurrent()) {
      await succeeds(removeDevice(api))
      return
    }
    rememberOptIn(userId)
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
      tokenWait = { resolve, reject }
      service.register().catch(reject)
    })
  } finally {
    clearTimeout(timer)
  }
}

/**
 * What the notification carries never decides where to go: the server does, for the user who is signed in.
 */
async function openPushTarget(data: unknown, owner: PushContext): Promise<void> {
  const isSameGeneration = watchGeneration()
  const isCurrent = () => context === owner && isSameGeneration()
  const id = parsePushNotificationId(data)
  if (!id || !isCurrent()) return
  try {
    const target = readTarget(await owner.api.request(path`/notifications/${id}/target`))
    if (isCurrent()) await owner.onTarget(target)
  } catch {
    if (isCurrent()) owner.onStateChange({ ...state, message: TARGET_UNAVAILABLE })
  }
}

function readTarget(answer: unknown): PushTarget {
  const target = isRecord(answer) && isRecord(answer['target']) ? answer['target'] : {}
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

async function isDeliveredTo(platform: 'android' | 'ios', api: PushApi): Promise<boolean> {
  const answer = await api.request('/notifications/capabilities')
  const platforms = isRecord(answer) && answer['platforms']
  if (!isRecord(platforms)) throw new Error('The server does not say where it delivers notifications')
  return platforms[platform] === true
}

function publish(next: PushState): void {
  state = next
  context?.onStateChange(getPushState())
}

function overtake(): () => boolean {
  generation += 1
  tokenWait?.reject(new Error('Nobody waits for the push token any more'))
  tokenWait = null
  return watchGeneration()
}

function watchGeneration(): () => boolean {
  const started = generation
  return () => started === generation
}

async function removeListeners(): Promise<void> {
  const former = listeners
  listeners = []
  await removeAll(former)
}

async function removeAll(former: PushListener[]): Promise<void> {
  await Promise.allSettled(former.map(async listener => listener.remove()))
}

function succeeds(step: Promise<unknown>): Promise<boolean> {
  return step.then(
    () => true,
    () => false,
  )
}
