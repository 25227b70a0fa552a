/** What a plugin says after it has thought for so long; `Infinity` when it never answers. */
export async function answerAfter<Answer>(delayMs: number, give: () => Answer): Promise<Answer> {
  if (delayMs === Infinity) await new Promise(() => {})
  if (delayMs > 0) await new Promise(resolve => setTimeout(resolve, delayMs))
  return give()
}
