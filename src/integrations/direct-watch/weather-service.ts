import { isRecord } from '../../lib/guards'

const TIMEOUT_MS = 5000

/** The answer of a weather service, or null for one that refuses or cannot be read. */
export async function askWeatherService(
  address: string,
  query: Record<string, string>,
): Promise<Record<string, unknown> | null> {
  const cancellation = new AbortController()
  const timer = setTimeout(() => cancellation.abort(), TIMEOUT_MS)
  try {
    const response = await fetch(`${address}?${new URLSearchParams(query)}`, { signal: cancellation.signal })
    const answer: unknown = response.ok ? await response.json() : null
    return isRecord(answer) ? answer : null
  } catch (error) {
    if (cancellation.signal.aborted) throw new Error('погодный сервис не ответил за 5 секунд')
    if (error instanceof SyntaxError) return null
    // The browser says it in its own language.
    throw new Error('нет связи с погодным сервисом')
  } finally {
    clearTimeout(timer)
  }
}
