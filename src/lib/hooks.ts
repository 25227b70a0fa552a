import type { Markup } from './markup'

/**
 * A hook is an attribute, "data-refresh", that ties an element of the markup to its handler. A fresh page is
 * bound once; its listeners leave with its elements.
 */
type Handler<Target extends HTMLElement> = (element: Target, event: Event) => void

/** For what a page shows once: only the first element with the hook is bound. */
export function onFirst<Target extends HTMLElement = HTMLElement>(
  scope: ParentNode,
  hook: string,
  event: string,
  handler: Handler<Target>,
): void {
  if (isMissing(hook)) return
  const element = scope.querySelector<Target>(`[${hook}]`)
  if (element) element.addEventListener(event, happened => handler(element, happened))
}

export function onEach<Target extends HTMLElement = HTMLElement>(
  scope: ParentNode,
  hook: string,
  event: string,
  handler: Handler<Target>,
): void {
  if (isMissing(hook)) return
  for (const element of scope.querySelectorAll<Target>(`[${hook}]`)) {
    element.addEventListener(event, happened => handler(element, happened))
  }
}

/** The page never leaves for a form: the handler gets it instead of the browser. */
export function onSubmit(scope: ParentNode, hook: string, handler: (form: HTMLFormElement) => void): void {
  onEach<HTMLFormElement>(scope, hook, 'submit', (form, event) => {
    event.preventDefault()
    handler(form)
  })
}

/**
 * For a date field that opens another day. A date from the picker counts at once, a typed one with Enter or
 * when the field is left: the browser reports a change at every digit, and the page would go to another day
 * under the first one.
 */
export function onDateChosen(scope: ParentNode, hook: string, handler: (date: string) => void): void {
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

/** The hooks of the page that is being bound; null when a part of the page is bound alone. */
let hooksOfPage: ReadonlySet<string> | null = null

/**
 * Runs the binders of every screen over a fresh page. Most of their hooks belong to screens that are closed,
 * and a search for each would cost more than drawing a small page: one look through its text spares them.
 */
export function bindPage(page: Markup, bind: () => void): void {
  hooksOfPage = new Set(page.toString().match(/data-[a-z0-9-]+/g))
  try {
    bind()
  } finally {
    hooksOfPage = null
  }
}

function isMissing(hook: string): boolean {
  return hooksOfPage !== null && !hooksOfPage.has(hook)
}
