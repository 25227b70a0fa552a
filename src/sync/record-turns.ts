/**
 * The server keeps the value that arrives last, so two writes of one turn must not travel side by side:
 * a direct write waits for a queued one, and the pass leaves a record alone that is being written directly.
 */

const directTurns: string[] = []
let queuedSend: { turn: string; end: Promise<unknown> } | null = null

const lastDirectWrites = new Map<string, number>()
let directCount = 0

/** The direct writes so far: a moment to ask about later. */
export function countDirectWrites(): number {
  return directCount
}

/** What was read of the server before is out of date then. */
export function wasWrittenDirectlySince(turn: string, count: number): boolean {
  return (lastDirectWrites.get(turn) ?? 0) > count
}

export function isBeingWrittenDirectly(turn: string): boolean {
  return directTurns.includes(turn)
}

export async function takeDirectTurn<Answer>(turn: string, write: () => Promise<Answer>): Promise<Answer> {
  directTurns.push(turn)
  try {
    if (queuedSend?.turn === turn) await queuedSend.end
    return await write()
  } finally {
    directTurns.splice(directTurns.indexOf(turn), 1)
    directCount += 1
    lastDirectWrites.set(turn, directCount)
  }
}

/** Queued writes go one after another, so there is one at most. */
export async function takeQueuedTurn<Answer>(turn: string, send: () => Promise<Answer>): Promise<Answer> {
  const sending = send()
  queuedSend = { turn, end: sending.catch(() => undefined) }
  try {
    return await sending
  } finally {
    queuedSend = null
  }
}
