export const CONTROLS = 'a, button, input, select, summary, textarea'
/** Their press changes what stands around them, or leads to the next of their kind: heads of sections, filters and boxes. */
const HEADS = 'summary, [aria-pressed], [type=checkbox]'
/** How far up the page another control is looked for when the pressed one is gone. */
const NEIGHBOURS = 60

interface Place {
  name: string
  /** Among controls of the same name. */
  turn: number
  /** Of a section that the control stood in. */
  isHead: boolean
}

/** An operation may take the focus from it before the page is drawn, and not every engine gives it to a tapped button. */
let lastUsed: Element | null = null
/** To what the next Tab leads since the last render, until anything is used: that may be this very control. */
let start: Element | null = null

export function followControlsInUse(root: HTMLElement): void {
  const note = ({ target }: Event) => {
    lastUsed = target instanceof Element ? target.closest(CONTROLS) : null
    start = null
  }
  root.addEventListener('focusin', note)
  // Its own listeners draw the page.
  root.addEventListener('click', note, { capture: true })
}

/** A press has brought about what the page shows now, and that may take a while. */
export function getControlInUse(): Element | null {
  const { activeElement } = document
  return activeElement === document.body ? lastUsed : activeElement
}

/**
 * A render takes the focus from the control that started it. Keyboards go on from there all the same: the next Tab
 * leads to that control, and the head of a section or a link keeps the focus itself. When it is gone, the next Tab
 * leads to what stands in its place now, or to the head of its section once that is closed.
 * A head or a filter stays under the finger besides, whatever opens and closes above it.
 */
export class KeyboardPlace {
  /** The control, then what comes before it on the page, from the nearest on. */
  private places: Place[] = []
  private isFocused = false
  /** Where the pressed head or filter stands on the screen; null for any other control. */
  private headTop: number | null = null

  /** Call it before the page is drawn anew. */
  remember(root: HTMLElement): void {
    const used = getControlInUse()
    this.isFocused = used === document.activeElement && used?.matches(CONTROLS) === true
    this.headTop = used?.isConnected && used.matches(HEADS) ? readTopInSight(used) : null
    // Nothing has been used since: the place is still the user's.
    if (!used?.isConnected || used === start) return
    const controls = findControls(root)
    // From a heading or a form, which a press has led to, the way goes on to the first control behind.
    const at = controls.findIndex(control => control === used || isBehind(control, used))
    const pressed = controls[at]
    if (!pressed) {
      this.places = []
      return
    }
    const before = controls.slice(Math.max(0, at - NEIGHBOURS), at).reverse()
    const heads = findHeads(pressed)
    this.places = [pressed, ...before, ...heads.filter(head => !before.includes(head))].map(control => {
      const name = nameControl(control)
      const isTwin = (other: Element) => isReachable(other) && nameControl(other) === name
      const turn = control === pressed ? controls.slice(0, at).filter(isTwin).length : 0
      return { name, turn, isHead: heads.includes(control) }
    })
  }

  restore(root: HTMLElement): void {
    // A button with a name of its own and the start of a screen have the focus back already.
    const isLed = document.activeElement !== document.body
    const [pressed, ...neighbours] = this.places
    if (!pressed || (isLed && this.headTop === null)) return
    const controls = findControls(root).filter(isReachable)
    const named = groupByName(controls)
    const same = named.get(pressed.name)?.[pressed.turn]
    if (same && this.headTop !== null) {
      window.scrollBy({ top: same.getBoundingClientRect().top - this.headTop, behavior: 'instant' })
    }
    if (isLed) return
    if (same) {
      // These hold no page back, so it may come between a Tab and the Enter that opens them.
      if (this.isFocused && same instanceof HTMLElement && same.matches('a, summary')) {
        same.focus({ preventScroll: true })
      } else {
        this.beginTabsAt(same, controls)
      }
      return
    }
    for (const { name, isHead } of neighbours) {
      const [control, ...twins] = named.get(name) ?? []
      if (!control || twins.length > 0) continue
      const next = isHead && isClosedHead(control) ? control : controls[controls.indexOf(control) + 1]
      if (next) this.beginTabsAt(next, controls)
      return
    }
  }

  /** For a way back: a control with a name of its own has the focus again. False when the control is gone. */
  focus(root: HTMLElement): boolean {
    const [pressed] = this.places
    const controls = findControls(root).filter(isReachable)
    const same = pressed && groupByName(controls).get(pressed.name)?.[pressed.turn]
    if (!same) return false
    if (same instanceof HTMLButtonElement && same.dataset['keep']) same.focus({ preventScroll: true })
    else this.beginTabsAt(same, controls)
    return true
  }

  private beginTabsAt(control: Element, controls: readonly Element[]): void {
    beginTabsAt(control, controls)
    start = control
    lastUsed = control
  }
}

/** Null for what is above or below the screen. */
export function readTopInSight(control: Element): number | null {
  const { bottom, top } = control.getBoundingClientRect()
  return bottom > 0 && top < window.innerHeight ? top : null
}

function findControls(root: HTMLElement): Element[] {
  return [...root.querySelectorAll(CONTROLS)]
}

export function isBehind(control: Element, other: Element): boolean {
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

/** Nothing in a closed section can be reached but its head. */
function isReachable(control: Element): boolean {
  const section = control.matches('summary') ? control.parentElement?.parentElement : control
  return !section?.closest('details:not([open]), [hidden]')
}

function groupByName(controls: readonly Element[]): Map<string, Element[]> {
  const groups = new Map<string, Element[]>()
  for (const control of controls) {
    const name = nameControl(control)
    groups.set(name, [...(groups.get(name) ?? []), control])
  }
  return groups
}

/** By its hooks and those of the form or section around it: labels change while something is saved. */
function nameControl(control: Element): string {
  const ownName = control instanceof HTMLButtonElement && control.dataset['keep']
  if (ownName) return ownName
  const owner = control.matches('summary') ? control.parentElement : control
  const surroundings = owner?.parentElement?.closest('form, details')
  return JSON.stringify([
    control.tagName,
    control.getAttribute('name'),
    readHooks(owner),
    readHooks(surroundings),
  ])
}

/** But those that come and go: what is saved has another version afterwards, and an operation locks more than itself. */
function readHooks(element: Element | null | undefined): unknown {
  if (!(element instanceof HTMLElement)) return null
  return Object.entries(element.dataset).filter(([hook]) => !/^locked|(Version|Revision)$/.test(hook))
}

function isClosedHead(control: Element | undefined): control is HTMLElement {
  const section = control?.matches('summary') && control.parentElement
  return section instanceof HTMLDetailsElement && !section.open
}

/** Nothing keeps the focus: that would hold back what arrives in the background. */
function beginTabsAt(control: Element, controls: readonly Element[]): void {
  const before = controls[controls.indexOf(control) - 1]
  // From behind a closed section browsers go back to its head.
  const mark = isClosedHead(before) ? before : createMark(control)
  // For the page nobody has entered or left a control.
  const hide = (event: Event) => event.stopPropagation()
  for (const type of ['focusin', 'focusout']) mark.addEventListener(type, hide)
  mark.focus({ preventScroll: true })
  mark.blur()
  for (const type of ['focusin', 'focusout']) mark.removeEventListener(type, hide)
  if (mark !== before) mark.remove()
}

function createMark(control: Element): HTMLElement {
  const mark = document.createElement('span')
  mark.tabIndex = -1
  // Out of the flow: in a grid it would take a gap for a moment, and browsers would scroll after what has moved.
  mark.className = 'for-readers'
  // In a closed section nothing but its head takes the focus.
  const place = control.matches('summary') ? control.parentElement : control
  place?.before(mark)
  return mark
}
