import type { ClientErrorReport } from '../types/client-error'

const MESSAGE_LIMIT = 512
const STACK_LIMIT = 2000
/** What is looked through for secrets, as a multiple of what is sent: the search takes long in a long text. */
const SEARCHED_PART = 3
const LONGEST_ADDRESS = 254

/** Whatever was thrown, as two short texts that may leave the phone. */
export function normalizeClientError(error: unknown): Pick<ClientErrorReport, 'message' | 'stack'> {
  const { message, stack = '' } = readThrown(error)
  return { message: shorten(message, MESSAGE_LIMIT), stack: shorten(stack, STACK_LIMIT) }
}

function shorten(text: string, limit: number): string {
  return redactClientErrorText(takeStart(text, limit * SEARCHED_PART)).slice(0, limit)
}

/** Without the word at the cut: no pattern would recognise half an address. */
function takeStart(text: string, length: number): string {
  if (text.length <= length) return text
  const start = text.slice(0, length)
  const lastBlank = start.search(/\s\S*$/)
  return start.slice(0, Math.max(lastBlank, length - LONGEST_ADDRESS))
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
