/**
 * Lets the user drag on a chart with a finger, although the chart component handles only mouse events.
 * Vertical movements still scroll the page (`touch-action: pan-y`) and cancel the drag.
 */
export function forwardTouchAsMouseEvents(surface: HTMLElement): void {
  let start: PointerEvent | null = null
  // Sets `movementX`, because the component ignores mouse events without any movement.
  const dispatchMouseEvent = (type: string, { clientX, clientY }: PointerEvent) =>
    surface.dispatchEvent(new MouseEvent(type, { bubbles: true, clientX, clientY, movementX: 1 }))

  surface.addEventListener('pointerdown', event => {
    if (event.pointerType === 'mouse' || !event.isPrimary) return
    start = event
    dispatchMouseEvent('mousemove', event)
    dispatchMouseEvent('mousedown', event)
  })
  surface.addEventListener('pointermove', event => {
    if (start && event.isPrimary) dispatchMouseEvent('mousemove', event)
  })
  surface.addEventListener('pointerup', event => {
    if (event.isPrimary) finish(event)
  })
  // If the browser scrolls the page instead, ends the drag where it has started, so that it doesn't change
  // the zoom.
  surface.addEventListener('pointercancel', () => {
    if (start) finish(start)
  })

  function finish(end: PointerEvent): void {
    if (!start) return
    for (const type of ['mousemove', 'mouseup', 'mouseleave']) dispatchMouseEvent(type, end)
    start = null
  }
}
