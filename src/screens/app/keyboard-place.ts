const CONTROLS = 'a, button, input, select, summary, textarea'

/**
 * A render takes the focus from the control that started it. Keyboards go on from there all the same: the next Tab
 * leads to that control, or to the head of its section once it is gone.
 */
export class KeyboardPlace {
  /** The control and the heads of the sections around it, from the inside out. */
  private places: { tag: string; name: string }[] = []

  /** Call it before the page is drawn anew. */
  remember(root: HTMLElement): void {
    const { activeElement } = document
    // An operation has locked the control: it has lost the focus, and its place is still the user's.
    if (!activeElement || activeElement === document.body) return
    const isControl = root.contains(activeElement) && activeElement.matches(CONTROLS)
    const places = isControl ? [activeElement, ...findHeads(activeElement)] : []
    this.places = places.map(place => ({ tag: place.localName, name: nameControl(place) }))
  }

  restore(root: HTMLElement): void {
    // A button with a name of its own has the focus back already.
    if (document.activeElement !== document.body) return
    for (const { tag, name } of this.places) {
      const control = [...root.querySelectorAll(tag)].find(candidate => nameControl(candidate) === name)
      if (control) {
        beginTabsAt(control)
        return
      }
    }
  }
}

function findHeads(control: Element): Element[] {
  const heads: Element[] = []
  let section = control.closest('details')
  while (section) {
    const head = section.querySelector(':scope > summary')
    if (head && head !== control) heads.push(head)
    section = section.parentElement?.closest('details') ?? null
  }
  return heads
}

/** By its hooks and those of the form or section around it: labels change while something is saved. */
function nameControl(control: Element): string {
  const owner = control.matches('summary') ? control.parentElement : control
  const surroundings = owner?.parentElement?.closest('form, details')
  return JSON.stringify([
    control.tagName,
    control.getAttribute('name'),
    readHooks(owner),
    readHooks(surroundings),
  ])
}

function readHooks(element: Element | null | undefined): unknown {
  return element instanceof HTMLElement ? { ...element.dataset } : null
}

/** Nothing keeps the focus: that would hold back what arrives in the background. */
function beginTabsAt(control: Element): void {
  const mark = document.createElement('span')
  mark.tabIndex = -1
  // For the page nobody has entered or left a control.
  for (const type of ['focusin', 'focusout']) mark.addEventListener(type, event => event.stopPropagation())
  control.before(mark)
  mark.focus({ preventScroll: true })
  mark.blur()
  mark.remove()
}
