import type { ClientErrorReport } from '../types/client-error'

const MESSAGE_LIMIT = 512
const STACK_LIMIT = 2000

/** Whatever was thrown, as two short texts that may leave the phone. */
export function normalizeClientError(error: unknown): Pick<ClientErrorReport, 'message' | 'stack'> {
  const { message, stack = '' } = readThrown(error)
  // Cutting first could leave half a secret that no pattern recognises.
  return {
    message: redactClientErrorText(message).slice(0, MESSAGE_LIMIT),
    stack: redactClientErrorText(stack).slice(0, STACK_LIMIT),
  }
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
