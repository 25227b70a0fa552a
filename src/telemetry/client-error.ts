import type { ClientErrorReport } from '../types/client-error'

const MESSAGE_LIMIT = 512
const STACK_LIMIT = 2000
/**
 * Only the start of a text is searched for secrets, up to this many times the length that is sent, because
 * the search is slow in long texts.
 */
const SEARCH_FACTOR = 3
const MAX_EMAIL_LENGTH = 254

/** Returns the message and stack of a thrown value, shortened and without secrets and email addresses. */
export function normalizeClientError(error: unknown): Pick<ClientErrorReport, 'message' | 'stack'> {
  const { message, stack = '' } = readThrown(error)
  return { message: shorten(message, MESSAGE_LIMIT), stack: shorten(stack, STACK_LIMIT) }
}

function shorten(text: string, limit: number): string {
  return redactClientErrorText(takeStart(text, limit * SEARCH_FACTOR)).slice(0, limit)
}

/**
 * Cuts off a long text before its last word: a part of an email address would not be recognized and removed.
 */
function takeStart(text: string, length: number): string {
  if (text.length <= length) return text
  const start = text.slice(0, length)
  const lastSpace = start.search(/\s\S*$/)
  return start.slice(0, Math.max(lastSpace, length - MAX_EMAIL_LENGTH))
}

function readThrown(error: unknown): { message: string; stack?: string | undefined } {
  if (error instanceof Error) return error
  return { message: typeof error === 'string' ? error : 'Unknown client error' }
}

const REDACTIONS: readonly [RegExp, string][] = [
  [/Bearer\s+[a-z0-9._~+/=-]+/gi, 'Bearer [REDACTED]'],
  [/[a-z0-9._%+-]+@[a-z0-9.-]+\.[a-z]{2,}/gi, '[EMAIL]'],
  [/(^|[?&\s])(token|key|secret|password|invitationToken|nutritionInvitation)=[^&\s]*/gi, '$1$2=[REDACTED]'],
]

function redactClientErrorText(text: string): string {
  return REDACTIONS.reduce((redacted, [pattern, replacement]) => redacted.replace(pattern, replacement), text)
}
