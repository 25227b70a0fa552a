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

it('keeps the journal on the page alone, through every render and until the athlete signs out', async () => {
  const app = await openJournal()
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
  expect(app.server.seen('GET /menstrual-journal')).toHaveLength(1)

  const answer = app.server.hold('GET /menstrual-journal')
  await app.press('[data-journal-load]')
  expect(app.text('[data-journal-load]')).toBe('Saving…')
  const ask = vi.fn(() => true)
  vi.stubGlobal('confirm', ask)
  await app.press('[data-logout]')
  expect(ask).toHaveBeenCalledWith(expect.stringContaining('запись в журнале'))
  answer.release()
  await app.settled()
  expect(app.text()).not.toContain('bleeding')
  const records = Array.from(app.storage, (_, index) => app.storage.getItem(app.storage.key(index) ?? ''))
  expect(records.length).toBeGreaterThan(0)
  expect(records.join()).not.toMatch(/menstrual|painLevel":5|2026-03-09/)
})

it.each([
  ['as it was sent', null, { start: '', title: 'New entry' }],
  ['corrected since', '2026-03-08', { start: '2026-03-08', title: 'Edit' }],
])('finds a new episode whose reply was lost: %s', async (_case, correction, { start, title }) => {
  const app = await openJournal()
  await app.fill('[name=startDate]', '2026-03-09')
  app.server.lose(EPISODE)
  await app.press(SAVE)
  expect(app.text(`${JOURNAL} [role=alert]`)).toContain('Could not save or load the journal')
  expect(app.find<HTMLInputElement>('[name=startDate]').value).toBe('2026-03-09')

  if (correction) await app.fill('[name=startDate]', correction)
  await app.press('[data-journal-load]')
  expect(countEpisodes()).toBe(4)
  expect(app.text('[data-journal-episode] h4')).toBe(title)
  expect(app.find<HTMLInputElement>('[name=startDate]').value).toBe(start)

  await app.fill('[name=startDate]', '2026-03-08')
  await app.press(SAVE)
  expect(countEpisodes()).toBe(correction ? 4 : 5)
  expect(app.text(`${JOURNAL} li strong`)).toContain(correction ? '2026-03-08' : '2026-03-09')
})

it('does not offer a new episode again that has arrived while another was edited', async () => {
  const app = await openJournal()
  await app.fill('[name=startDate]', '2026-03-09')
  app.server.lose(EPISODE)
  await app.press(SAVE)
  await app.press('[data-journal-edit]')
  await app.press('[data-journal-load]')
  expect(countEpisodes()).toBe(4)

  // The newest one stands first: it is the new one that is corrected now.
  await app.press('[data-journal-edit]')
  await app.fill('[name=startDate]', '2026-03-10')
  await app.press(SAVE)
  expect(app.text(`${JOURNAL} li strong`)).toContain('2026-03-10')
  expect(app.text('[data-journal-episode] h4')).toBe('New entry')
  expect(app.find<HTMLInputElement>('[name=startDate]').value).toBe('')
})

it('gives a new entry back after another episode was edited', async () => {
  const app = await openJournal()
  await app.fill('[name=startDate]', '2026-03-09')
  await app.press('[data-journal-edit]')
  expect(app.find<HTMLInputElement>('[name=endDate]').value).toBe('2026-03-06')
  await app.fill('[data-journal-episode] [name=painLevel]', '')
  await app.press(SAVE)
  expect(app.text(`${JOURNAL} li`)).toContain('Pain 0–10 (optional): Not reported')
  expect(app.find<HTMLInputElement>('[name=startDate]').value).toBe('2026-03-09')
})

it('deletes at the second press, which a double tap is not', async () => {
  const app = await openJournal()
  await app.press('[data-journal-delete]')
  await app.press('[data-journal-delete]')
  expect(app.text('[data-journal-delete]')).toBe('Confirm permanent deletion')
  expect(countEpisodes()).toBe(3)

  await app.wait(500)
  await app.press('[data-journal-delete]')
  expect(countEpisodes()).toBe(2)
})

it('leaves the boxes of the access as the athlete has set them until she saves them', async () => {
  const app = await openJournal()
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

describe('a journal that the coach may see', () => {
  const CONSENT = 'PUT /menstrual-journal/consent'
  const SHARE = '[data-journal-consent] [name=shareWithCoach]'
  const isUnsaved = (app: TestApp) => !app.find('[data-journal-unsaved]').hidden
  const countForCoach = async (app: TestApp) => {
    const answer = await app.elsewhere('coach', 'GET /coach/athletes/athlete-vera/menstrual-journal')
    return (answer as MenstrualJournalState).episodes.length
  }
  async function share(): Promise<TestApp> {
    const app = await openJournal()
    await app.press(SHARE)
    expect(isUnsaved(app)).toBe(true)
    expect(await countForCoach(app)).toBe(0)
    await app.press('[data-journal-consent] button')
    expect(isUnsaved(app)).toBe(false)
    expect(await countForCoach(app)).toBe(3)
    await app.press(SHARE)
    expect(isUnsaved(app)).toBe(true)
    await app.fill('[name=startDate]', '2026-03-09')
    return app
  }

  it('is closed to the coach before the next entry goes out, once she has unticked it', async () => {
    const app = await share()
    await app.press(SAVE)
    expect(countEpisodes()).toBe(4)
    expect(await countForCoach(app)).toBe(0)
    expect(isUnsaved(app)).toBe(false)
  })

  it('gets no further entry while it could not be closed', async () => {
    const app = await share()
    app.server.refuse(CONSENT, 503)
    await app.press(SAVE)
    expect(app.text(`${JOURNAL} [role=alert]`)).toContain('Could not save')
    expect(app.server.seen(EPISODE)).toEqual([])
    expect(app.find<HTMLInputElement>('[name=startDate]').value).toBe('2026-03-09')
    expect(app.find<HTMLInputElement>(SHARE).checked).toBe(false)

    const answer = app.server.hold(CONSENT)
    await app.press(SAVE)
    vi.stubGlobal('confirm', () => true)
    await app.press('[data-logout]')
    answer.release()
    await app.settled()
    expect(app.server.seen(EPISODE)).toEqual([])
    expect(await countForCoach(app)).toBe(0)
  })
})

it('shares nothing that is not collected, and hides what is refused', async () => {
  const app = await openJournal()
  const [enabled, share] = document.querySelectorAll<HTMLInputElement>('[data-journal-consent] input')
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

  app.server.answer('GET /menstrual-journal', { episodes: [] } satisfies Partial<MenstrualJournalState>)
  await app.press('[data-journal-load]')
  expect(app.text(`${JOURNAL} [role=alert]`)).toContain('Could not save')
  expect(countEpisodes()).toBe(3)
  app.server.refuse('GET /menstrual-journal', 403)
  await app.press('[data-journal-load]')
  expect(countEpisodes()).toBe(0)
})
