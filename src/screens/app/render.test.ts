// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { ATHLETE, COACH, openSignedInApp } from '../../../tests/signed-in-app'
import { html, type Markup, setMarkup } from '../../lib/markup'
import { createEmptySnapshot } from '../../storage/snapshot'
import { createPendingAction } from '../../sync/pending-action'
import type { MobileApp } from './mobile-app'
import { listenToPage } from './page-events'

let app: MobileApp

describe('while the athlete types in the session diary', () => {
  let field: HTMLTextAreaElement

  // The caret stands in the middle of the text, so a field that was replaced or filled again would
  // show by its position as well as by its value.
  beforeEach(() => {
    app = openSignedInApp(ATHLETE, { selectedScreen: 'results' }).app
    field = openField(app, html`<section data-athlete-session-diary><textarea></textarea></section>`)
    field.value = 'abc'
    field.setSelectionRange(2, 2)
  })

  it('shows at once that the phone is offline, and renders only after the field has lost the focus', async () => {
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
    listenToPage(app)
    app.live.startLiveDataRefreshLifecycle()
    const render = vi.spyOn(app, 'render')

    window.dispatchEvent(new Event('offline'))
    expect(document.activeElement).toBe(field)
    expect([field.value, field.selectionStart]).toEqual(['abc', 2])
    expect(readStatusLines(app)).toEqual(['Офлайн-режим включён', ''])

    // Calls before this point do not count. The single call expected below is the render that
    // waited for the field to lose the focus.
    render.mockClear()
    field.blur()
    await nextTurn()
    expect(field.isConnected).toBe(false)
    expect(render).toHaveBeenCalledOnce()
  })

  // The message and the error have separate lines, so the later message leaves the earlier error
  // in place.
  it('keeps the field when a new message appears, even if an error was shown in the background before', () => {
    app.updateInBackground({ error: 'Сервер недоступен' })
    app.update({ message: 'Сохранено на сервере' })
    expect(document.activeElement).toBe(field)
    expect(readStatusLines(app)).toEqual(['Сохранено на сервере', 'Сервер недоступен'])
  })

  it.each([
    ['a validation error', { error: 'Выберите, как прошла тренировка.' }],
    ['the start of an operation', { isBusy: true }],
    ['a change of the day', { selectedDayDate: '2024-02-29' }],
  ])('replaces the field at once after %s', (_case, patch) => {
    app.update(patch)
    expect(field.isConnected).toBe(false)
  })
})

// A click reaches a button only while it is on the page. A render between pressing and releasing
// would remove it, so the update shows its message at once but leaves the button until the click
// is handled.
it('does not replace a pressed button before its click was handled', async () => {
  app = openSignedInApp(COACH).app
  app.live.startLiveDataRefreshLifecycle()
  const button = app.root.querySelector<HTMLButtonElement>('[data-screen="plans"]')
  const switched = vi.spyOn(app, 'scrollToScreenTop')

  button?.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  app.update({ message: 'x' })
  expect(button?.isConnected).toBe(true)
  expect(readStatusLines(app)).toEqual(['x', ''])

  button?.dispatchEvent(new Event('pointerup', { bubbles: true }))
  button?.click()
  await nextTurn()
  // Shows that the click took effect exactly once, although a render was waiting at the same time.
  expect(switched).toHaveBeenCalledOnce()
  expect(app.state.selectedScreen).toBe('plans')
})

// Both calls change only isOnline, so the method that is called decides whether the focused field
// survives.
it('replaces a field in use after an action of the user, but not after an event in the background', () => {
  app = openSignedInApp(COACH).app
  const field = openField(app, html`<input name="key">`)
  app.updateInBackground({ isOnline: false })
  expect(document.activeElement).toBe(field)
  app.update({ isOnline: true })
  expect(field.isConnected).toBe(false)
})

it('restores the scroll position of the plans for each athlete', () => {
  app = openSignedInApp(COACH, { selectedScreen: 'plans', selectedAthleteId: 'anna' }).app
  const switchTo = (selectedAthleteId: string) => {
    app.update({ selectedAthleteId })
    return window.scrollY
  }
  window.scrollTo(0, 300)
  // Boris has no stored position and starts at 0; going back to Anna brings back her 300.
  expect([switchTo('boris'), switchTo('anna')]).toEqual([0, 300])
})

// Neither the empty createdAt nor the word in savedAt is a time. The top bar shows "-" for the
// time of saving and still counts the record in the queue.
it('renders although stored records contain invalid times', () => {
  const queue = [{ ...createPendingAction('coach-diary', {}, COACH.id, COACH.role), createdAt: '' }]
  app = openSignedInApp(COACH, { data: { ...createEmptySnapshot(), savedAt: 'вчера' }, queue }).app
  expect(app.root.querySelector('.top-bar-actions')?.textContent).toContain('сохранено - · очередь 1')
})

/** Inserts a field into the open screen, which has none in this test, and focuses it. */
function openField<Field extends HTMLElement>(app: MobileApp, markup: Markup): Field {
  // The markup goes straight into the page and the app state knows nothing of it. The next full
  // render therefore removes the field, which is why the tests use isConnected as the sign of a
  // render.
  const panel = app.root.querySelector('.screen-panel') as HTMLElement
  setMarkup(panel, markup)
  const field = panel.querySelector('input, textarea') as Field
  field.focus()
  return field
}

/**
 * Returns the message first and the error second, with an empty string for a line that has no
 * text.
 */
function readStatusLines(app: MobileApp): (string | undefined)[] {
  const lines = app.root.querySelectorAll('[data-status-message], [data-status-error]')
  return [...lines].map(line => line.textContent?.trim())
}

/**
 * Waits 5 ms so that work put off to a later turn, such as a delayed render, can run before the
 * test goes on.
 */
function nextTurn(): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, 5))
}
