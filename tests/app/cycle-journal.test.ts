/*
 * Drives the menstrual journal on the readiness screen through the whole application, with a local
 * server behind it. The tests start from `openJournal`, which signs in one athlete and loads three
 * entries; they then type into the form, press buttons and read the page. `app.server` loses,
 * holds back or refuses chosen requests, so that the phone and the server can disagree about what
 * is saved. What the coach gets is asked of the server itself, in a separate session. A
 * disturbance has to be set up before the press that sends the request.
 */
import { describe, expect, it, vi } from 'vitest'
import type { MenstrualJournalState } from '../../src/types/menstrual-journal'
import { startApp, type TestApp } from './harness'

const JOURNAL = '[data-menstrual-journal]'
const SAVE = '[data-journal-episode] .primary-action'
const EPISODE = 'PUT /menstrual-journal/episodes/*'

async function openJournal(): Promise<TestApp> {
  const app = await startApp({ as: 'vera@kaldrin.example' })
  await app.press('[data-screen=readiness]')
  await app.press('[data-journal-load]')
  return app
}

const countEpisodes = () => document.querySelectorAll(`${JOURNAL} li`).length

it('keeps the loaded journal and an unsaved entry while the athlete opens another tab', async () => {
  const app = await openJournal()
  // `text` reads only the first match, so this is the entry at the top of the list. The duration
  // counts both ends: 2 March to 6 March is 5 days.
  expect(app.text(`${JOURNAL} li`)).toBe(
    '2026-03-02 — 2026-03-06 Bleeding duration: 5 days Start-to-start interval: 29 days ' +
      'Pain 0–10 (optional): 5 · Impact on training: Moderate Edit Delete',
  )

  await app.fill('[name=startDate]', '2026-03-09')
  await app.press('[data-screen=results]')
  expect(app.has(JOURNAL)).toBe(false)
  await app.press('[data-screen=readiness]')
  expect(app.find<HTMLInputElement>('[name=startDate]').value).toBe('2026-03-09')
  expect(countEpisodes()).toBe(3)
  // The one request is that of `openJournal`. Coming back to the tab must show the journal from
  // memory, without loading it again.
  expect(app.server.seen('GET /menstrual-journal')).toHaveLength(1)
})

it('never stores the journal on the phone, and removes it from the screen at the sign-out', async () => {
  const app = await openJournal()
  await app.fill('[name=startDate]', '2026-03-09')
  // Keeps the refresh under way during the sign-out, so that its response arrives when nobody is
  // signed in any more.
  const answer = app.server.hold('GET /menstrual-journal')
  await app.press('[data-journal-load]')
  expect(app.text('[data-journal-load]')).toBe('Saving…')

  const confirm = vi.fn(() => true)
  vi.stubGlobal('confirm', confirm)
  await app.press('[data-logout]')
  expect(confirm).toHaveBeenCalledWith(expect.stringContaining('запись в журнале'))

  answer.release()
  await app.settled()
  expect(app.text()).not.toContain('bleeding')
  const records = Array.from(app.storage, (_, index) => app.storage.getItem(app.storage.key(index) ?? ''))
  // Without any record, the next check would pass without having looked at anything.
  expect(records.length).toBeGreaterThan(0)
  // Looks for the name of the journal, the pain level of a loaded entry, and the date of the
  // unsaved one.
  expect(records.join()).not.toMatch(/menstrual|painLevel":5|2026-03-09/)
})

it.each([
  ['clears the form', null, { start: '', title: 'New entry' }],
  ['keeps a later correction in the form', '2026-03-08', { start: '2026-03-08', title: 'Edit' }],
])(
  '%s when a refresh shows that a new entry was saved, although its response was lost',
  async (_case, correction, { start, title }) => {
    const app = await openJournal()
    await app.fill('[name=startDate]', '2026-03-09')
    app.server.lose(EPISODE)
    await app.press(SAVE)
    expect(app.text(`${JOURNAL} [role=alert]`)).toContain('Could not save or load the journal')
    // The phone can't know that the server has saved the entry, so the draft has to stay until a
    // refresh shows it.
    expect(app.find<HTMLInputElement>('[name=startDate]').value).toBe('2026-03-09')

    if (correction) await app.fill('[name=startDate]', correction)
    await app.press('[data-journal-load]')
    expect(countEpisodes()).toBe(4)
    // With a correction, the form now edits the saved entry instead of creating another one.
    expect(app.text('[data-journal-episode] h4')).toBe(title)
    expect(app.find<HTMLInputElement>('[name=startDate]').value).toBe(start)

    await app.fill('[name=startDate]', '2026-03-08')
    await app.press(SAVE)
    // Three entries were loaded and the lost one makes four. After a correction, this save changes
    // that fourth entry; with a cleared form, it adds a fifth.
    expect(countEpisodes()).toBe(correction ? 4 : 5)
    expect(app.text(`${JOURNAL} li strong`)).toContain(correction ? '2026-03-08' : '2026-03-09')
  },
)

it('discards the draft of a new entry when a refresh shows it as saved, even if another entry is open', async () => {
  const app = await openJournal()
  await app.fill('[name=startDate]', '2026-03-09')
  app.server.lose(EPISODE)
  await app.press(SAVE)
  // The list still lacks the new entry, so this opens an older one and puts the draft aside.
  await app.press('[data-journal-edit]')
  await app.press('[data-journal-load]')
  expect(countEpisodes()).toBe(4)

  // The newest entry is the first in the list, so this edits the new one.
  await app.press('[data-journal-edit]')
  await app.fill('[name=startDate]', '2026-03-10')
  await app.press(SAVE)
  expect(app.text(`${JOURNAL} li strong`)).toContain('2026-03-10')
  // After an edit, the form goes back to the draft of a new entry if there is one. An empty form
  // therefore shows that the refresh has discarded the draft of 2026-03-09.
  expect(app.text('[data-journal-episode] h4')).toBe('New entry')
  expect(app.find<HTMLInputElement>('[name=startDate]').value).toBe('')
})

it('restores the unsaved new entry after another entry was edited and saved', async () => {
  const app = await openJournal()
  await app.fill('[name=startDate]', '2026-03-09')
  await app.press('[data-journal-edit]')
  expect(app.find<HTMLInputElement>('[name=endDate]').value).toBe('2026-03-06')

  await app.fill('[data-journal-episode] [name=painLevel]', '')
  await app.press(SAVE)
  // An emptied field means that no pain level was given, which differs from a level of 0.
  expect(app.text(`${JOURNAL} li`)).toContain('Pain 0–10 (optional): Not reported')
  expect(app.find<HTMLInputElement>('[name=startDate]').value).toBe('2026-03-09')
})

it('deletes an entry only after a second tap, and does not count a double tap', async () => {
  const app = await openJournal()
  await app.press('[data-journal-delete]')
  // `press` doesn't move the clock on, so the second tap comes 0 ms after the first and must not
  // count as the confirmation.
  await app.press('[data-journal-delete]')
  expect(app.text('[data-journal-delete]')).toBe('Confirm permanent deletion')
  expect(countEpisodes()).toBe(3)

  await app.wait(500)
  await app.press('[data-journal-delete]')
  expect(countEpisodes()).toBe(2)
})

it('keeps an unsaved change of the sharing checkbox when an entry is saved', async () => {
  const app = await openJournal()
  // Looks up the checkbox on each call, so that the test reads the one on the page even if a
  // render has replaced it.
  const share = () => app.find<HTMLInputElement>('[data-journal-consent] [name=shareWithCoach]')
  const isShared = share().checked
  share().click()
  await app.fill('[name=startDate]', '2026-03-09')
  await app.press(SAVE)
  expect(countEpisodes()).toBe(4)
  expect(share().checked).toBe(!isShared)

  await app.press('[data-journal-consent] button')
  expect(app.server.seen('PUT /menstrual-journal/consent')[0]?.body).toMatchObject({
    shareWithCoach: !isShared,
  })
  expect(share().checked).toBe(!isShared)
})

describe('if the athlete switches off the sharing without saving this change', () => {
  const CONSENT = 'PUT /menstrual-journal/consent'
  const SHARE = '[data-journal-consent] [name=shareWithCoach]'
  // `find` throws if the marker is missing, so it has to be on the page even when it is hidden.
  const isUnsaved = (app: TestApp) => !app.find('[data-journal-unsaved]').hidden
  // Counts what the server gives the coach, whatever the phone shows. `elsewhere` throws on an
  // error status, so 0 means a successful response with an empty list.
  const countForCoach = async (app: TestApp) => {
    const answer = await app.elsewhere('coach', 'GET /coach/athletes/athlete-vera/menstrual-journal')
    return (answer as MenstrualJournalState).episodes.length
  }
  /** Shares the journal, then unchecks the sharing without saving this change, and types a new entry. */
  async function openSharedJournal(): Promise<TestApp> {
    const app = await openJournal()
    await app.press(SHARE)
    expect(isUnsaved(app)).toBe(true)
    // Checking the box shares nothing yet; only the button below sends the choice.
    expect(await countForCoach(app)).toBe(0)
    await app.press('[data-journal-consent] button')
    expect(isUnsaved(app)).toBe(false)
    expect(await countForCoach(app)).toBe(3)
    await app.press(SHARE)
    expect(isUnsaved(app)).toBe(true)
    await app.fill('[name=startDate]', '2026-03-09')
    return app
  }

  it('hides the journal from the coach before it sends a new entry', async () => {
    const app = await openSharedJournal()
    await app.press(SAVE)
    expect(countEpisodes()).toBe(4)
    // The athlete pressed only the button of the entry. A count of 0 instead of 4 shows that the
    // unchecked box was sent too.
    expect(await countForCoach(app)).toBe(0)
    expect(isUnsaved(app)).toBe(false)
  })

  it('does not send a new entry if the sharing can’t be switched off', async () => {
    const app = await openSharedJournal()
    app.server.refuse(CONSENT, 503)
    await app.press(SAVE)

    expect(app.text(`${JOURNAL} [role=alert]`)).toContain('Could not save')
    // The entry has to wait until the server confirms that the sharing is off. Sent earlier, it
    // would be visible to the coach.
    expect(app.server.seen(EPISODE)).toEqual([])
    expect(app.find<HTMLInputElement>('[name=startDate]').value).toBe('2026-03-09')
    expect(app.find<HTMLInputElement>(SHARE).checked).toBe(false)
  })

  it.each([
    ['has reached', (app: TestApp) => app.server.lose(CONSENT)],
    ['can still reach', (app: TestApp) => app.server.refuse(CONSENT, 504)],
  ])(
    'shows the form as unsaved if consent that got no response %s the server',
    async (_case, loseResponse) => {
      const app = await openJournal()
      loseResponse(app)
      await app.press(SHARE)
      await app.press('[data-journal-consent] button')
      // The box is back at its first value, but the server may have stored the sharing in the
      // meantime, so the form must not count as saved.
      await app.press(SHARE)
      expect(isUnsaved(app)).toBe(true)

      await app.press('[data-journal-load]')
      // Even a refresh that shows the sharing as off doesn't settle this, because the unanswered
      // request could still arrive later.
      expect(isUnsaved(app)).toBe(true)
      await app.fill('[name=startDate]', '2026-03-09')
      await app.press(SAVE)
      expect(isUnsaved(app)).toBe(false)
      expect(app.server.seen(CONSENT).at(-1)?.body).toMatchObject({ shareWithCoach: false })
      expect(await countForCoach(app)).toBe(0)
    },
  )

  it('does not send a new entry after a sign-out, but still switches off the sharing', async () => {
    const app = await openSharedJournal()
    const answer = app.server.hold(CONSENT)
    await app.press(SAVE)
    vi.stubGlobal('confirm', () => true)
    await app.press('[data-logout]')
    // The consent is answered only after the sign-out. The entry that was waiting for this answer
    // must then be dropped.
    answer.release()
    await app.settled()

    expect(app.server.seen(EPISODE)).toEqual([])
    expect(await countForCoach(app)).toBe(0)
  })
})

it('switches off the sharing together with the journal, and keeps the old entries', async () => {
  const app = await openJournal()
  const [enabled, share] = document.querySelectorAll<HTMLInputElement>('[data-journal-consent] input')
  // Checks the sharing first, so that the next click has something to switch off.
  share?.click()
  enabled?.click()
  expect([share?.checked, share?.disabled]).toEqual([false, true])

  await app.press('[data-journal-consent] button')
  expect(app.server.seen('PUT /menstrual-journal/consent')[0]?.body).toEqual({
    enabled: false,
    shareWithCoach: false,
    expectedVersion: 1,
  })
  expect(app.has('[data-journal-episode], [data-journal-edit]')).toBe(false)
  expect(countEpisodes()).toBe(3)
})

it('keeps the entries after an invalid response, and hides them if access is denied', async () => {
  const app = await openJournal()
  // The body lacks the other fields of the state. Its empty list must not replace the three loaded
  // entries.
  app.server.answer('GET /menstrual-journal', { episodes: [] } satisfies Partial<MenstrualJournalState>)
  await app.press('[data-journal-load]')
  expect(app.text(`${JOURNAL} [role=alert]`)).toContain('Could not save')
  expect(countEpisodes()).toBe(3)

  app.server.refuse('GET /menstrual-journal', 403)
  await app.press('[data-journal-load]')
  expect(countEpisodes()).toBe(0)
})
