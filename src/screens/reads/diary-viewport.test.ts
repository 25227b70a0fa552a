// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { ATHLETE, openSignedInApp } from '../../../tests/signed-in-app'
import { html, setMarkup } from '../../lib/markup'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** The page is 700 pixels high. The keyboard covers its lower 300 pixels. */
it.each([
  ['up for a field behind the keyboard', { top: 500, height: 40 }, 1, 140],
  ['down for a field above the visible area', { top: -20, height: 40 }, 1, -28],
  ['not at all for a high field whose first line is visible', { top: 300, height: 900 }, 1, 0],
  ['not at all if the user has zoomed in', { top: 500, height: 40 }, 2, 0],
])('scrolls %s', (_case, place, scale, shift) => {
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'requestAnimationFrame', 'cancelAnimationFrame'],
  })
  // Without scroll padding, the visible band runs from 8 to min(400, 700) - 8 = 392. A field at
  // 500 must bring its first line, 32 pixels, above 392: 500 + 32 - 392 = 140. One at -20 gives
  // -20 - 8 = -28. One at 300 ends its first line at 332, inside the band.
  vi.stubGlobal('visualViewport', Object.assign(new EventTarget(), { height: 400, pageTop: 0, scale }))
  vi.spyOn(document.documentElement, 'clientHeight', 'get').mockReturnValue(700)
  const scroll = vi.spyOn(window, 'scrollBy').mockReturnValue()

  const { app } = openSignedInApp(ATHLETE, { selectedScreen: 'results' })
  app.diaryViewport.startAthleteDiaryViewportLifecycle()
  const panel = app.root.querySelector('.screen-panel') as HTMLElement
  setMarkup(panel, html`<section data-athlete-session-diary><textarea></textarea></section>`)
  const field = panel.querySelector('textarea') as HTMLTextAreaElement
  // Sets the position by hand, because happy-dom has no layout.
  field.getBoundingClientRect = () => new DOMRect(0, place.top, 300, place.height)
  field.focus()

  window.visualViewport?.dispatchEvent(new Event('resize'))
  // Runs the resize delay and then the animation frame that its callback requests, where the
  // scroll happens.
  vi.runAllTimers()
  expect(scroll.mock.calls).toEqual(shift === 0 ? [] : [[{ top: shift, behavior: 'instant' }]])
})
