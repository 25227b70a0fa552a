export const CONTROLS = 'a, button, input, select, summary, textarea'
/**
 * Section heads, filters and checkboxes. A render keeps them in the same place of the screen when they are
 * pressed, because the user often presses the next one right after that.
 */
const FIXED_CONTROLS = 'summary, [aria-pressed], [type=checkbox]'
/**
 * How many controls before the used one are stored. If the used control no longer exists after a render, the
 * nearest of them shows where it was.
 */
const MAX_NEIGHBORS = 60

interface StoredControl {
  key: string
  /** The index among the controls with the same key. */
  index: number
  /** True for the head of a section around the used control. */
  isHead: boolean
}

/**
 * The last control that the user has focused or clicked. The focus alone is not reliable: an operation may
 * remove it before the render, and some browsers don't focus a tapped button.
 */
let lastUsed: Element | null = null
/**
 * The control that the Tab key will focus next, as set by the last render. Null as soon as the user uses any
 * control.
 */
let nextTabStop: Element | null = null

export function trackUsedControls(root: HTMLElement): void {
  const storeControl = ({ target }: Event) => {
    lastUsed = target instanceof Element ? target.closest(CONTROLS) : null
    nextTabStop = null
  }
  root.addEventListener('focusin', storeControl)
  // Listens in the capture phase, so that the control is stored before its own click handler renders.
  root.addEventListener('click', storeControl, { capture: true })
}

/** Returns the focused element. If nothing has the focus, returns the control that the user has used last. */
export function getLastUsedControl(): Element | null {
  const { activeElement } = document
  return activeElement === document.body ? lastUsed : activeElement
}

/**
 * The focus position: where the next Tab continues. A render replaces the control that the user has used
 * last, so its position is captured before and restored afterwards. A pressed section head, filter or
 * checkbox also stays in the same place of the screen.
 */
export class FocusPosition {
  /**
   * The control that the user has used last, the controls before it (the nearest first), and the heads of the
   * sections around it.
   */
  private storedControls: StoredControl[] = []
  private isFocused = false
  /** The distance of the last used control from the top of the screen. Null for controls that may move. */
  private fixedTop: number | null = null

  /** Stores the position of the last used control. Call this before a render, and `restore` after it. */
  capture(root: HTMLElement): void {
    const used = getLastUsedControl()
    this.isFocused = used === document.activeElement && used?.matches(CONTROLS) === true
    this.fixedTop = used?.isConnected && used.matches(FIXED_CONTROLS) ? getVisibleTop(used) : null
    // Keeps the stored position if the user hasn't used a control since the last render.
    if (!used?.isConnected || used === nextTabStop) return
    const controls = findControls(root)
    // If the focus is on a heading or a form, stores the first control after it.
    const at = controls.findIndex(control => control === used || isAfter(control, used))
    const pressed = controls[at]
    if (!pressed) {
      this.storedControls = []
      return
    }
    const before = controls.slice(Math.max(0, at - MAX_NEIGHBORS), at).reverse()
    const heads = findHeads(pressed)
    this.storedControls = [pressed, ...before, ...heads.filter(head => !before.includes(head))].map(
      control => {
        const key = getControlKey(control)
        const isDuplicate = (other: Element) => isReachable(other) && getControlKey(other) === key
        const index = control === pressed ? controls.slice(0, at).filter(isDuplicate).length : 0
        return { key, index, isHead: heads.includes(control) }
      },
    )
  }

  restore(root: HTMLElement): void {
    // The focus may already be restored, for example to a button with a `data-keep` attribute.
    const hasFocus = document.activeElement !== document.body
    const [pressed, ...neighbours] = this.storedControls
    if (!pressed || (hasFocus && this.fixedTop === null)) return
    const controls = findControls(root).filter(isReachable)
    const controlsByKey = groupByKey(controls)
    const sameControl = controlsByKey.get(pressed.key)?.[pressed.index]
    if (sameControl && this.fixedTop !== null) {
      window.scrollBy({ top: sameControl.getBoundingClientRect().top - this.fixedTop, behavior: 'instant' })
    }
    if (hasFocus) return
    if (sameControl) {
      // Focuses links and section heads again, so that the Enter key still works after the render. This is
      // possible because, unlike fields and buttons, they don't delay later renders.
      if (this.isFocused && sameControl instanceof HTMLElement && sameControl.matches('a, summary')) {
        sameControl.focus({ preventScroll: true })
      } else {
        this.setNextTabStop(sameControl, controls)
      }
      return
    }
    for (const { key, isHead } of neighbours) {
      const [control, ...duplicates] = controlsByKey.get(key) ?? []
      if (!control || duplicates.length > 0) continue
      const next = isHead && isClosedHead(control) ? control : controls[controls.indexOf(control) + 1]
      if (next) this.setNextTabStop(next, controls)
      return
    }
  }

  /**
   * Continues at the stored control when the user returns to a view: the next Tab reaches this control, or it
   * gets the focus itself if it is a button with `data-keep`. Returns false if the control no longer exists.
   */
  focus(root: HTMLElement): boolean {
    const [pressed] = this.storedControls
    const controls = findControls(root).filter(isReachable)
    const sameControl = pressed && groupByKey(controls).get(pressed.key)?.[pressed.index]
    if (!sameControl) return false
    if (sameControl instanceof HTMLButtonElement && sameControl.dataset['keep'])
      sameControl.focus({ preventScroll: true })
    else this.setNextTabStop(sameControl, controls)
    return true
  }

  private setNextTabStop(control: Element, controls: readonly Element[]): void {
    setNextTabStop(control, controls)
    nextTabStop = control
    lastUsed = control
  }
}

/** Returns the distance from the top of the screen, or null if the control is outside the visible area. */
export function getVisibleTop(control: Element): number | null {
  const { bottom, top } = control.getBoundingClientRect()
  return bottom > 0 && top < window.innerHeight ? top : null
}

function findControls(root: HTMLElement): Element[] {
  return [...root.querySelectorAll(CONTROLS)]
}

export function isAfter(control: Element, other: Element): boolean {
  return Boolean(other.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING)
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

/** True if the control is visible. In a closed section, only the head is visible. */
function isReachable(control: Element): boolean {
  const section = control.matches('summary') ? control.parentElement?.parentElement : control
  return !section?.closest('details:not([open]), [hidden]')
}

function groupByKey(controls: readonly Element[]): Map<string, Element[]> {
  const groups = new Map<string, Element[]>()
  for (const control of controls) {
    const key = getControlKey(control)
    groups.set(key, [...(groups.get(key) ?? []), control])
  }
  return groups
}

/**
 * Returns a key that identifies the control after a render. It consists of data attributes of the control and
 * of the form or section around it. The label is not used, because it changes while something is saved.
 */
function getControlKey(control: Element): string {
  const ownName = control instanceof HTMLButtonElement && control.dataset['keep']
  if (ownName) return ownName
  const owner = control.matches('summary') ? control.parentElement : control
  const surroundings = owner?.parentElement?.closest('form, details')
  return JSON.stringify([
    control.tagName,
    control.getAttribute('name'),
    getDataAttributes(owner),
    getDataAttributes(surroundings),
  ])
}

/**
 * Returns the data attributes of the element. Leaves out versions and `data-locked-…`, which a save or an
 * operation changes.
 */
function getDataAttributes(element: Element | null | undefined): unknown {
  if (!(element instanceof HTMLElement)) return null
  return Object.entries(element.dataset).filter(([name]) => !/^locked|(Version|Revision)$/.test(name))
}

function isClosedHead(control: Element | undefined): control is HTMLElement {
  const section = control?.matches('summary') && control.parentElement
  return section instanceof HTMLDetailsElement && !section.open
}

/**
 * Makes the next Tab reach the control. Doesn't focus the control itself, because this would delay renders in
 * the background. Instead, an element right before the control (the marker) gets the focus for a moment.
 */
function setNextTabStop(control: Element, controls: readonly Element[]): void {
  const before = controls[controls.indexOf(control) - 1]
  // If the head of a closed section comes right before the control, uses this head as the marker. After a new
  // marker at this place, browsers would go back to the head instead of the control.
  const marker = isClosedHead(before) ? before : insertMarker(control)
  // Hides the focus events from the app, because the user has not moved the focus.
  const hideEvent = (event: Event) => event.stopPropagation()
  for (const type of ['focusin', 'focusout']) marker.addEventListener(type, hideEvent)
  marker.focus({ preventScroll: true })
  marker.blur()
  for (const type of ['focusin', 'focusout']) marker.removeEventListener(type, hideEvent)
  if (marker !== before) marker.remove()
}

function insertMarker(control: Element): HTMLElement {
  const marker = document.createElement('span')
  marker.tabIndex = -1
  // Takes the marker out of the layout. In a grid, it would create a gap for a moment, and browsers would
  // scroll.
  marker.className = 'visually-hidden'
  // Inserts the marker for a section head before the whole section. In a closed section, nothing but the head
  // can get the focus.
  const target = control.matches('summary') ? control.parentElement : control
  target?.before(marker)
  return marker
}
