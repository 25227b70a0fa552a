import {
  type MobileConnectionState,
  type MobileUser,
  type RequestOutcome,
  USER_ROLES,
} from '../types/session'
import { CONNECTION_COPY, type ConnectionCopy } from './connection-status.copy'
import { type CopyLanguage, readinessLocale } from './copy-language'
import { createTimestampFormat } from './dates'
import { isOneOf, isRecord } from './guards'

export interface ConnectionStatusInput {
  connection: MobileConnectionState
  isOnline: boolean
  isSyncing: boolean
  pendingCount: number
  failedCount: number
  /** When the data was last saved to local storage. */
  savedAt: string | null
}

export interface ConnectionStatus {
  primary: string
  detail: string
  tone: 'warning' | 'neutral'
  /** True if the phone is online and the server has confirmed the signed-in user. */
  isConfirmed: boolean
}

/**
 * Requests that don't change the connection state, because they say nothing about the current session or the
 * data. The adapted plan of a certain day is included because not every server supports this request.
 */
const UNOBSERVED_PATHS = /^\/auth\/log(in|out)$|^\/client-errors$|\/adapted-plan\?/

export function createMobileConnectionState(verified = false): MobileConnectionState {
  return { session: verified ? 'verified' : 'unverified', failedReads: [] }
}

/** Returns the connection state after a response. An expired session stays expired until the next sign-in. */
export function observeMobileConnection(
  state: MobileConnectionState,
  { path, method, statusCode }: RequestOutcome,
): MobileConnectionState {
  if (UNOBSERVED_PATHS.test(path) || state.session === 'expired') return state
  if (statusCode === 401) return { ...state, session: 'expired' }
  if (method !== 'GET') return state

  const others = state.failedReads.filter(failed => failed !== path)
  if (isSuccess(statusCode)) return { ...state, failedReads: others }
  const isNewFailure = isFailedRefresh(statusCode) && others.length === state.failedReads.length
  return isNewFailure ? { ...state, failedReads: [...others, path] } : state
}

/** True if the server's response is a complete record of the signed-in user. */
export function isMobileSessionIdentity(user: unknown, ownerId: string): user is MobileUser {
  if (!isRecord(user)) return false
  const { id, fullName, email, role, athleteId } = user
  return (
    id === ownerId &&
    typeof fullName === 'string' &&
    typeof email === 'string' &&
    isOneOf(USER_ROLES, role) &&
    (athleteId === null || typeof athleteId === 'string')
  )
}

export function confirmMobileSessionIdentity(state: MobileConnectionState): MobileConnectionState {
  return state.session === 'expired' ? state : { ...state, session: 'verified' }
}

/** Returns the text of the connection status, by default in the language of the phone. */
export function getMobileConnectionStatus(input: ConnectionStatusInput, language?: string): ConnectionStatus {
  const locale = readinessLocale(language)
  const copy = CONNECTION_COPY[locale]
  const primary = PRIMARY_TEXTS.find(([, applies]) => applies(input))?.[0] ?? 'verified'
  const network = input.isOnline ? copy.network : copy.offline
  const { connection, failedCount } = input
  const needsAttention =
    connection.session === 'expired' || connection.failedReads.length > 0 || failedCount > 0
  return {
    primary: copy[primary],
    detail: [network, describeQueue(input, copy), describeLocalCopy(input.savedAt, locale)].join(' · '),
    tone: needsAttention ? 'warning' : 'neutral',
    isConfirmed: input.isOnline && connection.session === 'verified',
  }
}

/** Sorted by priority: the first text that applies is shown. */
const PRIMARY_TEXTS: readonly [keyof ConnectionCopy, (input: ConnectionStatusInput) => boolean][] = [
  ['expired', ({ connection }) => connection.session === 'expired'],
  ['offline', ({ isOnline }) => !isOnline],
  ['unverified', ({ connection }) => connection.session === 'unverified'],
  ['incomplete', ({ connection }) => connection.failedReads.length > 0],
  ['failed', ({ failedCount }) => failedCount > 0],
  ['syncing', ({ isSyncing }) => isSyncing],
  ['pending', ({ pendingCount }) => pendingCount > 0],
]

function describeQueue({ pendingCount, failedCount }: ConnectionStatusInput, copy: ConnectionCopy): string {
  const counts = [
    pendingCount > 0 && `${copy.waiting}: ${pendingCount}`,
    failedCount > 0 && `${copy.errors}: ${failedCount}`,
  ]
  return counts.filter(Boolean).join(' · ') || copy.empty
}

function describeLocalCopy(savedAt: string | null, locale: CopyLanguage): string {
  const copy = CONNECTION_COPY[locale]
  const time = SAVED_AT_FORMATS[locale](savedAt)
  return time === '-' ? copy.noCache : `${copy.cached}: ${time}`
}

const SAVED_AT: Intl.DateTimeFormatOptions = {
  day: '2-digit',
  month: '2-digit',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
}
const SAVED_AT_FORMATS: Record<CopyLanguage, (value: string | null) => string> = {
  ru: createTimestampFormat('ru-RU', SAVED_AT),
  bg: createTimestampFormat('bg-BG', SAVED_AT),
  en: createTimestampFormat('en-GB', SAVED_AT),
}

function isSuccess(statusCode: number | null): boolean {
  return statusCode !== null && statusCode >= 200 && statusCode <= 299
}

/**
 * True if the data could not be refreshed. Other errors, for example 404, don't count: the data is then as
 * current as it can be.
 */
function isFailedRefresh(statusCode: number | null): boolean {
  return statusCode === null || statusCode >= 500 || statusCode === 403 || statusCode === 429
}
