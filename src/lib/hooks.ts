import type { Markup } from './markup'

/**
 * Event handlers are connected to elements by data attributes, such as "data-refresh". Such an attribute is
 * called a hook. The handlers are bound after each render and disappear together with their elements.
 */
type Handler<Target extends HTMLElement> = (element: Target, event: Event) => void

/**
 * Binds a handler to the first element with this data attribute. Use it for elements that exist once on the
 * page.
 */
export function onFirst<Target extends HTMLElement = HTMLElement>(
  scope: ParentNode,
  hook: string,
  event: string,
  handler: Handler<Target>,
): void {
  if (isNotRendered(hook)) return
  const element = scope.querySelector<Target>(`[${hook}]`)
  if (element) element.addEventListener(event, happened => handler(element, happened))
}

export function onEach<Target extends HTMLElement = HTMLElement>(
  scope: ParentNode,
  hook: string,
  event: string,
  handler: Handler<Target>,
): void {
  if (isNotRendered(hook)) return
  for (const element of scope.querySelectorAll<Target>(`[${hook}]`)) {
    element.addEventListener(event, happened => handler(element, happened))
  }
}

/** Calls the handler when a form is submitted, and prevents the browser from leaving the page. */
export function onSubmit(scope: ParentNode, hook: string, handler: (form: HTMLFormElement) => void): void {
  onEach<HTMLFormElement>(scope, hook, 'submit', (form, event) => {
    event.preventDefault()
    handler(form)
  })
}

/**
 * Calls the handler when the user has selected a date. A typed date counts only after Enter or when the field
 * loses the focus. The browser reports a change after every digit, so the first digit would already open
 * another day.
 */
export function onDateSelected(scope: ParentNode, hook: string, handler: (date: string) => void): void {
  let isTyped = false
  let isWaiting = false
  const finish = (field: HTMLInputElement): void => {
    if (!isWaiting) return
    isWaiting = false
    handler(field.value)
  }
  onFirst<HTMLInputElement>(scope, hook, 'keydown', (field, event) => {
    if (!(event instanceof KeyboardEvent)) return
    if (event.key === 'Enter') finish(field)
    else isTyped ||= !event.altKey && CHANGES_DATE.test(event.key)
  })
  onFirst<HTMLInputElement>(scope, hook, 'change', field => {
    isWaiting = true
    if (!isTyped) finish(field)
  })
  onFirst<HTMLInputElement>(scope, hook, 'blur', field => {
    isTyped = false
    finish(field)
  })
}

const CHANGES_DATE = /^(\d|Arrow.+|Backspace|Delete)$/

/** The data attributes that the rendered page contains. Null while only a part of the page is bound. */
let renderedHooks: ReadonlySet<string> | null = null

/**
 * Binds the event handlers of all screens after a full render. Most of their data attributes belong to
 * screens that aren't open. Finding all attributes in the markup first is faster than searching the page for
 * each of them.
 */
export function bindScreens(page: Markup, bind: () => void): void {
  renderedHooks = new Set(page.toString().match(/data-[a-z0-9-]+/g))
  try {
    bind()
  } finally {
    renderedHooks = null
  }
}

function isNotRendered(hook: string): boolean {
  return renderedHooks !== null && !renderedHooks.has(hook)
}
