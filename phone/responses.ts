/** Waits before it returns the response of a plugin. With `Infinity` the promise is never resolved. */
export async function respondAfter<Answer>(delayMs: number, getResponse: () => Answer): Promise<Answer> {
  if (delayMs === Infinity) await new Promise(() => {})
  if (delayMs > 0) await new Promise(resolve => setTimeout(resolve, delayMs))
  return getResponse()
}
