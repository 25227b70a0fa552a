/**
 * Lets a finger draw on a chart as a mouse does: the chart component listens to the mouse alone. The page still
 * scrolls when the finger moves up or down (`touch-action: pan-y`), and takes the drag away then.
 */
export function passTouchesAsMouse(surface: HTMLElement): void {
  let start: PointerEvent | null = null
  // The component takes a mouse that has not moved at all for a fault of the browser.
  const pass = (type: string, { clientX, clientY }: PointerEvent) =>
    surface.dispatchEvent(new MouseEvent(type, { bubbles: true, clientX, clientY, movementX: 1 }))

  surface.addEventListener('pointerdown', event => {
    if (event.pointerType === 'mouse' || !event.isPrimary) return
    start = event
    pass('mousemove', event)
    pass('mousedown', event)
  })
  surface.addEventListener('pointermove', event => {
    if (start && event.isPrimary) pass('mousemove', event)
  })
  surface.addEventListener('pointerup', event => {
    if (event.isPrimary) finish(event)
  })
  // The page scrolls instead: back at its start, the drag has chosen nothing.
  surface.addEventListener('pointercancel', () => {
    if (start) finish(start)
  })

  function finish(end: PointerEvent): void {
    if (!start) return
    for (const type of ['mousemove', 'mouseup', 'mouseleave']) pass(type, end)
    start = null
  }
}
