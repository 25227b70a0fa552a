/**
 * The server keeps the value that arrives last, so two writes of one record must not travel side by side:
 * a direct write waits for a queued one, and the pass leaves a record alone that is being written directly.
 */

const directRecords: string[] = []
let queuedSend: { record: string | null; end: Promise<unknown> } | null = null

export function isBeingWrittenDirectly(record: string): boolean {
  return directRecords.includes(record)
}

export async function takeDirectTurn<Answer>(record: string, write: () => Promise<Answer>): Promise<Answer> {
  directRecords.push(record)
  try {
    if (queuedSend?.record === record) await queuedSend.end
    return await write()
  } finally {
    directRecords.splice(directRecords.indexOf(record), 1)
  }
}

/** Queued writes go one after another, so there is one at most. */
export async function takeQueuedTurn<Answer>(
  record: string | null,
  send: () => Promise<Answer>,
): Promise<Answer> {
  const sending = send()
  queuedSend = { record, end: sending.catch(() => undefined) }
  try {
    return await sending
  } finally {
    queuedSend = null
  }
}
