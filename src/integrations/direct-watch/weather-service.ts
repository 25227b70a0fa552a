import { isRecord } from '../../lib/guards'

const TIMEOUT_MS = 5000

/**
 * Returns the response of a weather service. Returns null if the service refuses the request or sends invalid
 * data. Throws with a text for the user if there is no connection or no response within five seconds.
 */
export async function fetchFromWeatherService(
  address: string,
  query: Record<string, string>,
): Promise<Record<string, unknown> | null> {
  const cancellation = new AbortController()
  const timer = setTimeout(() => cancellation.abort(), TIMEOUT_MS)
  try {
    const response = await fetch(`${address}?${new URLSearchParams(query)}`, { signal: cancellation.signal })
    const data: unknown = response.ok ? await response.json() : null
    return isRecord(data) ? data : null
  } catch (error) {
    if (cancellation.signal.aborted) throw new Error('погодный сервис не ответил за 5 секунд')
    if (error instanceof SyntaxError) return null
    // Replaces the message of the browser, which may be in another language.
    throw new Error('нет связи с погодным сервисом')
  } finally {
    clearTimeout(timer)
  }
}
