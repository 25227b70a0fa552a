/** Within a list of tabs the arrow keys choose the next one, and the last leads to the first. */
export function choosePeriodByKey(tab: HTMLElement, event: Event): void {
  const tabs = [...(tab.parentElement?.querySelectorAll<HTMLElement>('[role="tab"]') ?? [])]
  const place = tabs.indexOf(tab)
  const places: Readonly<Record<string, number>> = {
    ArrowLeft: place - 1,
    ArrowRight: (place + 1) % tabs.length,
    Home: 0,
    End: -1,
  }
  const next = places[(event as KeyboardEvent).key]
  if (next === undefined) return
  event.preventDefault()
  tabs.at(next)?.focus()
  tabs.at(next)?.click()
}
