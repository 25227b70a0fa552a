const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 }

/** Within a list of tabs the arrow keys choose the next one, and the last leads to the first. */
export function choosePeriodByKey(tab: HTMLElement, event: Event): void {
  const { key } = event as KeyboardEvent
  const tabs = [...(tab.parentElement?.querySelectorAll<HTMLElement>('[role="tab"]') ?? [])]
  const step = STEPS[key]
  const next =
    step !== undefined
      ? tabs.at((tabs.indexOf(tab) + step) % tabs.length)
      : key === 'Home'
        ? tabs[0]
        : key === 'End'
          ? tabs.at(-1)
          : null
  if (!next) return
  event.preventDefault()
  next.focus()
  next.click()
}
