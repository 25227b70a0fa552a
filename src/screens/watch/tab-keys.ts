/**
 * Selects another tab of a list if the pressed key is Home, End or a horizontal arrow key. The arrow keys
 * continue at the other end of the list.
 */
export function selectPeriodByKey(tab: HTMLElement, event: Event): void {
  const tabs = [...(tab.parentElement?.querySelectorAll<HTMLElement>('[role="tab"]') ?? [])]
  const index = tabs.indexOf(tab)
  const indexByKey: Readonly<Record<string, number>> = {
    ArrowLeft: index - 1,
    ArrowRight: (index + 1) % tabs.length,
    Home: 0,
    End: -1,
  }
  const next = indexByKey[(event as KeyboardEvent).key]
  if (next === undefined) return
  event.preventDefault()
  tabs.at(next)?.focus()
  tabs.at(next)?.click()
}
