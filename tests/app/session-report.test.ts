/*
 * Fills in a training report on the results screen and follows it into the requests, the stored
 * snapshot and the offline queue. One report becomes one `POST /execution` per block, so most
 * tests interrupt the series between two blocks: they hold, refuse or falsify an answer, or close
 * the app. `openSession` starts the app and opens the first session, and `openCard` repeats the
 * second half after a restart. Some tests edit the snapshot while the app is closed, because the
 * app reads it when it opens.
 */
import { describe, expect, it, vi } from 'vitest'

import {
  parseAthleteSessionDiary,
  serializeAthleteSessionDiary,
} from '../../src/lib/diary/athlete-session-diary'
import { listKeys } from '../../src/storage/json-records'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import type { PendingSyncAction } from '../../src/types/sync'
import type { AdaptedPlan, AssignedSession, ExecutionResult } from '../../src/types/training'
import { GOOD_MORNING } from '../records'
import { startApp, type TestApp } from './harness'
import { WebStorage } from './web-storage'

const QUEUE = 'kaldrin.mobile.syncQueue'
const SNAPSHOT = 'kaldrin.mobile.snapshot'
/**
 * Start of the storage key for drafts of an old app version. User, plan and session follow it,
 * separated by dots.
 */
const OLDER_DRAFT = 'kaldrin.mobile.athleteSessionDiaryDraft'
const PLAN = 'plan-artyom-2026-03-11'
const SAVE = '[data-execution-save-session]'
const COMMENT = '[data-execution-session-notes]'

describe('the report of a session with three blocks', () => {
  it('sends a report block by block, and queues the rest with the same idempotency keys after a failure', async () => {
    const app = await openSession()
    await app.press('[data-diary-completion="completed"]')
    // The two treatments are used up in order: the first block is held and the second one gets
    // 503.
    const first = app.server.hold('POST /execution')
    app.server.refuse('POST /execution', 503)
    await app.press(SAVE)
    // The second request must not leave before the first one is answered.
    expect(app.server.seen('POST /execution')).toHaveLength(1)

    first.release()
    await app.settled()

    const requests = app.server.seen('POST /execution')
    // The third block is not tried after the 503, which is why there are two requests and not
    // three.
    expect(requests).toHaveLength(2)
    expect(listStoredReports(app)).toHaveLength(1)
    const queue = app.stored<PendingSyncAction[]>(QUEUE) ?? []
    // Both remaining blocks are queued with one attempt each, also the third one, which was never
    // sent.
    expect(queue.map(({ attempts }) => attempts)).toEqual([1, 1])
    // The server can recognise the repeated block by this key. A new key could make it store the
    // block twice.
    expect(queue[0]?.idempotencyKey).toBe(requests[1]?.headers.get('Idempotency-Key'))
    // `Object.keys` follows the order of insertion, so this fixes the names of the fields and
    // their order, and an extra field would fail as well.
    expect(Object.keys(queue[0]?.body ?? {}).join(' ')).toBe(
      'assignedBlockId assignedPlanId expectedSessionStatusRevision completed durationMinutes notes repsCompleted rpe setsCompleted weightKg exercises',
    )
    expect(app.text('.status-message')).toBe(
      'Часть тренировки сохранена: 1. Остальное добавлено в офлайн-очередь.',
    )
  })

  it('keeps a comment that the athlete changes while the report is being sent', async () => {
    const app = await openSession()
    await app.press('[data-diary-completion="completed"]')
    await app.fill(COMMENT, 'Хорошо')
    // Each `hold` takes one request, so these two stop the first and second block. The third
    // passes without a pause.
    const first = app.server.hold('POST /execution')
    const second = app.server.hold('POST /execution')
    await app.press(SAVE)
    first.release()
    await app.settled()
    // A confirmed block is stored at once and doesn't wait for the rest of the report.
    expect(listStoredReports(app)).toHaveLength(1)

    await app.fill(COMMENT, 'Хорошо, но колено')
    second.release()
    await app.settled()
    expect(listStoredReports(app)).toHaveLength(3)
    expect(app.text('.status-message')).toBe('Отчёт отправлен. Более поздние изменения остались в черновике.')
    // The blocks were sent with the earlier comment, so the new text has to remain as a draft that
    // can still be saved.
    expect(app.find<HTMLTextAreaElement>(COMMENT).value).toBe('Хорошо, но колено')
    expect(app.has(SAVE)).toBe(true)
  })

  it.each([
    ['has deleted the draft', () => null],
    ['has stored a newer version in the draft', (draft: object) => ({ ...draft, knownVersion: 'later' })],
  ])('shows the report as saved even if another tab %s during the requests', async (_, change) => {
    const app = await openSession()
    await app.press('[data-diary-completion="completed"]')
    const first = app.server.hold('POST /execution')
    await app.press(SAVE)
    // Writes to the storage directly, as another tab would, while the first block is waiting for
    // its answer.
    for (const key of listKeys('kaldrin.mobile.formDraft', app.storage)) {
      const { fields, ...draft } = app.stored<{ fields: object }>(key) ?? {}
      // The first case returns `null`, which leads to `removeItem`. The second keeps the fields
      // but gives them another `knownVersion`.
      const changed = fields && change(fields)
      if (changed) app.storage.setItem(key, JSON.stringify({ ...draft, fields: changed }))
      else app.storage.removeItem(key)
    }
    first.release()
    await app.settled()

    expect(app.text('.status-message')).toBe('Сохранено выполнение тренировки.')
  })

  it.each([1, 3])(
    'completes the report after a restart, and shows it as saved, if the app was closed after block %i',
    async block => {
      const app = await openSession()
      await app.press('[data-diary-completion="completed"]')
      const { server, storage } = app
      let storedCount = 0
      const setItem = vi.spyOn(storage, 'setItem').mockImplementation((key, value) => {
        // Counts the writes of the snapshot. With `block` 1 the first such write is already
        // dropped. With 3, the first two are stored and the third is lost.
        if (key === SNAPSHOT) storedCount += 1
        // Calls the method of the prototype, because `storage.setItem` is the mock itself and
        // would call itself without end.
        if (storedCount < block) return WebStorage.prototype.setItem.call(storage, key, value)
        // The app is closed before it can store this response.
        server.isConnected = false
        // From this moment nothing is written or removed any more, so the storage stays as a
        // closed app would leave it.
        setItem.mockImplementation(() => {})
        vi.spyOn(storage, 'removeItem').mockImplementation(() => {})
      })
      await app.press(SAVE)
      await app.close()
      // Must come before the app opens again, otherwise its writes would still go nowhere.
      vi.restoreAllMocks()
      server.isConnected = true
      await app.open()
      await app.press('[data-screen="results"]')

      expect(app.text('[data-execution-session-key] > summary .chip')).toBe('Отчёт сохранён')
    },
  )

  it('says that a comment is not sent yet if it was typed while the report was being queued', async () => {
    const app = await openSession()
    await app.press('[data-diary-completion="completed"]')
    const first = app.server.hold('POST /execution')
    // The first block succeeds and the second fails, so the rest of the report goes to the queue
    // with the comment it had when it was saved.
    app.server.refuse('POST /execution', 503)
    await app.press(SAVE)
    await app.fill(COMMENT, 'И колено')
    first.release()
    await app.settled()
    // Sends the queued blocks. Their success must not hide that the later comment has not been
    // sent.
    await app.press('[data-sync]')
    expect(app.text('[data-execution-session-content] .note')).toContain(
      'Более поздние изменения ещё не отправлены',
    )

    await app.press('[data-execution-edit-session]')
    expect(app.find<HTMLTextAreaElement>(COMMENT).value).toBe('И колено')
  })

  it('stops at the first rejected block, and keeps the draft', async () => {
    const app = await openSession()
    await app.press('[data-diary-completion="missed"]')
    // The answer is a rejection and not an outage, so repeating the same request would not help.
    app.server.answer('POST /execution', { message: 'The session is cancelled' }, 409)
    await app.press(SAVE)

    expect(app.server.seen('POST /execution')).toHaveLength(1)
    expect(app.text('.status-error')).toMatch(/^The session or its recorded work has changed/)
    expect(app.text('.status-error')).toMatch(/reset the drafts of its blocks and its diary/)
    // `stored` may find no queue at all, and an empty list counts as the same result.
    expect(app.stored(QUEUE) ?? []).toEqual([])
    expect(app.has('[data-diary-completion="missed"][aria-pressed="true"]')).toBe(true)
  })

  it('repeats the request for a block if the response does not contain the report', async () => {
    const app = await openSession()
    await app.press('[data-diary-completion="completed"]')
    // Status 200 without a `result`. The request doesn't reach the server, so the block has to be
    // sent again to be stored.
    app.server.answer('POST /execution', {})
    await app.press(SAVE)

    const keys = app.server.seen('POST /execution').map(({ headers }) => headers.get('Idempotency-Key'))
    // The first block was sent twice, the other two once.
    expect(keys).toHaveLength(4)
    // The second request repeats the first block under its old key, and the other two blocks
    // follow.
    expect(keys[1]).toBe(keys[0])
    expect(listStoredReports(app)).toHaveLength(3)
  })

  it('sends every block if a response lacks the report and a second tab was opened during the request', async () => {
    const app = await openSession()
    await app.press('[data-diary-completion="completed"]')
    // A second tab calls this function when it opens.
    const { queueInterruptedWrites } = await import('../../src/sync/direct-write')
    app.server.answer('POST /execution', {})
    // A plain click returns immediately, so the next line runs while the report is still being
    // sent.
    app.find(SAVE).click()
    // The running write is not interrupted, although it looks unanswered to a tab that has just
    // opened. It must still be repeated after the empty response.
    queueInterruptedWrites()
    await app.settled()

    expect(listStoredReports(app)).toHaveLength(3)
  })

  it('sends the other blocks even if the confirmed report of the first one can’t be stored', async () => {
    const app = await openSession()
    await app.press('[data-diary-completion="completed"]')
    expect(app.text('[data-execution-session-key] > summary .chip')).toBe('Черновик на телефоне')
    // The made-up result has to name the block that is sent first, otherwise it would not count as
    // its confirmation.
    const assignedBlockId = app.find<HTMLInputElement>('[name="assignedBlockId"]').value
    const identity = { id: 'result', athleteId: 'athlete-artyom', assignedPlanId: PLAN, assignedBlockId }
    // `exerciseResults` is a text where a list belongs. The identity is right, so the block counts
    // as saved, but the result can't go into the snapshot.
    app.server.answer('POST /execution', { result: { ...identity, notes: '', exerciseResults: 'all' } })
    await app.press(SAVE)
    expect(app.text('.status-error')).toMatch(/^Результат сохранён на сервере, но не удалось обновить копию/)
    // These are the second and third block. The first one is missing in the phone's copy.
    expect(listStoredReports(app)).toHaveLength(2)
  })
})

it('keeps a half-typed report overnight, and can send it the next day', async () => {
  const app = await openSession({ now: '2026-03-11T23:50:00' })
  await app.press('[data-diary-completion="completed"]')
  await app.fill(COMMENT, 'Поздняя тренировка')
  vi.setSystemTime(new Date('2026-03-12T07:00:00'))
  // The clock has moved past midnight, and the wait gives the app time to notice the new day while
  // the report is open.
  await app.wait(10_000)
  expect(app.find<HTMLTextAreaElement>(COMMENT).value).toBe('Поздняя тренировка')

  await app.close()
  await app.open()
  await app.press('[data-screen=results]')
  // After the restart the results show today, so the test selects the day of the report first.
  await app.fill('[data-athlete-execution-date]', '2026-03-11')
  await app.press('[data-execution-session-key] > summary')
  expect(app.find<HTMLTextAreaElement>(COMMENT).value).toBe('Поздняя тренировка')
  // The day is not treated as archived while its report is unsent. The label appears after the
  // save, together with the loss of the save button.
  expect(app.text('main')).not.toContain('Архивный день')

  await app.press(SAVE)
  expect(app.text('.status-message')).toBe('Сохранено выполнение тренировки.')
  expect(app.has(SAVE)).toBe(false)
  expect(app.text('main')).toContain('Архивный день')
})

it('keeps a report open for editing while that of another session is being saved', async () => {
  const app = await openSession()
  const [first, second] = [1, 2].map(place => `[data-execution-session-key]:nth-of-type(${place})`)
  await app.press('[data-diary-completion="completed"]')
  await app.press(SAVE)
  await app.press(`${second} > summary`)
  await app.press('[data-diary-completion="completed"]')
  // Holds the first block of the second report. The first report was saved before and is not
  // affected.
  const answer = app.server.hold('POST /execution')
  await app.press(SAVE)
  // The athlete returns to the first session while the second one is still being sent.
  await app.press(`${first} > summary`)
  await app.press('[data-execution-edit-session]')
  answer.release()
  await app.settled()

  expect(app.text('.status-message')).toBe('Сохранено выполнение тренировки.')
  // The end of the other save redraws the page and must not close this form.
  expect(app.has(`${first} ${SAVE}`)).toBe(true)
})

it('keeps the save button in view after all blocks are checked or the session is marked as done', async () => {
  const app = await openSession()
  const checkboxes = [
    ...document.querySelectorAll<HTMLInputElement>('[data-execution-form] [type="checkbox"]'),
  ]
  // The button counts as sticky when its direct parent has the class `is-at-hand`.
  const isButtonSticky = () => app.has(`.is-at-hand > ${SAVE}`)
  expect(checkboxes.length).toBeGreaterThan(1)

  for (const checkbox of checkboxes) {
    // Checked before each click, so the button may not become sticky until the last checkbox is
    // set.
    expect(isButtonSticky()).toBe(false)
    checkbox.click()
  }
  expect(isButtonSticky()).toBe(true)

  // One checkbox is cleared again, but the button stays where it is so that it doesn't jump.
  checkboxes[0]?.click()
  expect(isButtonSticky()).toBe(true)

  await app.close()
  await app.open()
  await openCard(app)
  // The checkboxes alone don't bring the sticky button back after a restart, whereas choosing
  // “partial” does.
  expect(isButtonSticky()).toBe(false)

  await app.press('[data-diary-completion="partial"]')
  expect(isButtonSticky()).toBe(true)
  await app.press(SAVE)
  await app.press('[data-execution-edit-session]')
  expect(isButtonSticky()).toBe(true)
})

it('clears the checkboxes that “По плану” has checked when the athlete selects another option', async () => {
  const countChecked = () =>
    document.querySelectorAll('[data-execution-form] [type="checkbox"]:checked').length
  const app = await openSession()
  // This one is checked by the athlete, the others by “По плану” in the next step. Later steps
  // depend on this difference.
  await app.press('[data-execution-form] [type="checkbox"]')
  await app.press('[data-diary-completion="completed"]')
  expect(countChecked()).toBeGreaterThan(1)

  // The restart shows that the draft remembers which checkboxes were set automatically.
  await app.close()
  await app.open()
  await openCard(app)
  await app.press('[data-diary-completion="partial"]')
  // The one that is left is the athlete's own.
  expect(countChecked()).toBe(1)

  await app.press('[data-diary-completion="completed"]')
  await app.press(SAVE)
  await app.press('[data-execution-edit-session]')
  await app.press('[data-diary-completion="partial"]')
  // After a save as “По плану”, the checkboxes come from the report and no longer count as the
  // athlete's own, so the first one is cleared too.
  expect(countChecked()).toBe(0)
})

it('clears the checkboxes that “По плану” has checked when the athlete discards the diary', async () => {
  const countChecked = () =>
    document.querySelectorAll('[data-execution-form] [type="checkbox"]:checked').length
  // Uses `app`, which is declared further down. That works because the function is called only
  // after the app has started.
  const discard = async () => {
    await app.press('[data-diary-completion="completed"]')
    await app.press('[data-discard-session-diary-draft]')
    // Returns the number of checked boxes, the state shown on the open card and whether the save
    // button is sticky.
    return [countChecked(), app.text('[open] > summary .chip'), app.has('.is-at-hand')]
  }
  const app = await openSession()
  expect(await discard()).toEqual([0, 'Не заполнено', false])

  await app.press('[data-execution-form] [type="checkbox"]')
  // The athlete's own checkbox survives the discard, and so the session is still a draft.
  expect(await discard()).toEqual([1, 'Черновик на телефоне', false])
})

it('changes “По плану” to “Выполнена частично” if the athlete unchecks an exercise', async () => {
  const app = await openSession()
  await app.press('[data-diary-completion="completed"]')
  await app.press(SAVE)
  await app.press('[data-execution-edit-session]')
  // The report was saved with all exercises done, so this press removes the first check mark.
  await app.press('[name^=exerciseCompleted]')
  await app.press(SAVE)

  expect(app.text('.status-message')).toBe('Сохранено выполнение тренировки.')
  expect(app.has('[name^=exerciseCompleted]:not(:checked)')).toBe(true)
  // The athlete has not touched this choice. It follows from the exercise that is no longer
  // checked.
  expect(app.text('[data-diary-completion][aria-pressed=true]')).toBe('Выполнена частично')
})

it.each(['completed', 'modified'])(
  'keeps the coach’s correction to “not done” if the athlete then adds a comment to a “%s” report',
  async completion => {
    const app = await openSession()
    await app.press(`[data-diary-completion="${completion}"]`)
    await app.press(SAVE)
    // The correction needs the id of a stored report, so the report has to be saved first.
    const [block] = listStoredReports(app)
    // Goes to the server without passing through the app, which learns of the correction only with
    // the refresh below.
    await app.elsewhere('coach', `PATCH /coach/athletes/athlete-artyom/execution/${block?.id}`, {
      completed: false,
      correctionReason: 'Без разминки',
    })
    await app.press('[data-refresh]')

    await app.press('[data-execution-edit-session]')
    await app.fill(COMMENT, 'Спешил')
    await app.press(SAVE)

    expect(app.text('.status-message')).toBe('Сохранено выполнение тренировки.')
    const note = parseAthleteSessionDiary(listStoredReports(app)[0]?.notes ?? '')
    // The block is now marked as not done, so the old “completed” or “modified” must not come back
    // with the comment.
    expect(note).toMatchObject({ completion: 'partial', comment: 'Спешил' })
  },
)

it('keeps an unchecked exercise of a saved report “С изменениями” when the day is loaded again', async () => {
  const app = await openSession()
  await app.press('[data-diary-completion="modified"]')
  await app.press(SAVE)
  await app.press('[data-execution-edit-session]')
  await app.press('[name^=exerciseCompleted]')
  // Long enough for the day to be loaded again. The saved report on the server still has the
  // exercise as done.
  await app.wait(70_000)

  expect(app.has('[name^=exerciseCompleted]:not(:checked)')).toBe(true)
})

it.each(['[name="weightKg"]', '[data-diary-duration]'])(
  'keeps text that is not a number in %s of a saved report when the app is restarted',
  async field => {
    const app = await openSession()
    await app.press('[data-diary-completion="completed"]')
    await app.press(SAVE)
    await app.press('[data-execution-edit-session]')
    // The text can't be read as one number. It has to be kept as typed, because a conversion would
    // lose it before the athlete can correct it.
    await app.fill(field, '80-85')
    await app.close()
    await app.open()
    await openCard(app)
    await app.press('[data-execution-edit-session]')

    expect(app.find<HTMLInputElement>(field).value).toBe('80-85')
  },
)

it('keeps a checked block without exercises in a report “Выполнена частично”', async () => {
  const app = await openSession()
  // `completed` belongs to a block as a whole, while the exercises have names that start with
  // `exerciseCompleted`.
  await app.press('[name=completed]')
  await app.press('[data-diary-completion="partial"]')
  await app.press(SAVE)

  expect(app.text('.status-message')).toBe('Сохранено выполнение тренировки.')
  expect(app.has('[name=completed]:checked')).toBe(true)
  // A visible draft note would mean that the form differs from the report that was just saved.
  expect(app.has('[data-form-draft-status]:not([hidden])')).toBe(false)
})

it('shows the changed report of an adapted session as a draft, although it has one block less', async () => {
  const app = await openSession()
  await app.press('[data-diary-completion="completed"]')
  await app.press(SAVE)
  // Offline, the server can't replace the shortened plan that is written to the storage below.
  await app.goOffline()
  await app.close()
  removeLastBlock(app)
  await app.open()
  await openCard(app)
  await app.press('[data-execution-edit-session]')
  await app.fill(COMMENT, 'Легко')

  // The saved report covers fewer blocks than the assigned plan, and the new comment still has to
  // count as a change.
  expect(app.text('[data-execution-session-key] > summary .chip')).toBe('Черновик на телефоне')
})

it('shows the sent report of an adapted session as saved, although it has one block less', async () => {
  const app = await startApp({ as: 'athlete' })
  const tired = { ...GOOD_MORNING, entryDate: '2026-03-11', fatigueLevel: 3, muscleSoreness: 3 }
  // The tired answers are sent from elsewhere, so that the server has an adapted plan to return.
  await app.elsewhere('athlete', 'POST /readiness', tired)
  const answer = (await app.elsewhere('athlete', 'GET /adapted-plan')) as { adaptedPlan: AdaptedPlan }
  answer.adaptedPlan.sessions[0]?.blocks.pop()
  // Each answer serves one request, and the app asks for the plan again and again during the
  // waits. Without enough of them, the full plan would return.
  for (let read = 0; read < 9; read += 1) app.server.answer('GET /adapted-plan', answer)
  await app.wait(60_000)
  await openCard(app)
  await app.goOffline()
  await app.press('[data-diary-completion="completed"]')
  await app.press(SAVE)
  // Two blocks are queued, since the third was removed from the adapted plan.
  expect(app.stored(QUEUE)).toHaveLength(2)

  await app.goOnline()
  await app.wait(60_000)
  expect(app.text('[data-execution-session-key] > summary .chip')).toBe('Отчёт сохранён')
})

describe('a report without a network', () => {
  it('does not queue a report with a value that the server would reject', async () => {
    const app = await openSession()
    await app.goOffline()
    await app.press('[data-diary-completion="completed"]')
    // Ten times the weight used below, as if the comma in `110,5` had been left out.
    await app.fill('[name="weightKg"]', '1105')
    await app.press(SAVE)
    expect(app.stored(QUEUE) ?? []).toEqual([])

    await app.fill('[name="weightKg"]', '110,5')
    await app.press(SAVE)
    // The comma is converted before the report is queued, so the body holds the number 110.5.
    expect(app.stored<PendingSyncAction[]>(QUEUE)?.[0]?.body['weightKg']).toBe(110.5)
  })

  it('queues all blocks of a report or none if the storage is full, so that the athlete can repeat it', async () => {
    const app = await openSession()
    await app.goOffline()
    await app.press('[data-diary-completion="completed"]')
    const setItem = vi.spyOn(app.storage, 'setItem').mockImplementation(function (this: Storage, key, value) {
      // Fails for a queue of two or more actions, and silently drops the other writes. An app that
      // stores the blocks one by one would get past its first write and then fail halfway.
      if (key === QUEUE && JSON.parse(value).length > 1) throw new DOMException('', 'QuotaExceededError')
    })
    await app.press(SAVE)
    expect(app.text('.status-error')).toMatch(/^Не удалось сохранить тренировку в очередь/)

    setItem.mockRestore()
    await app.press(SAVE)
    expect(app.text('.status-message')).toBe('Сохранено локально. Отправим при появлении интернета.')
    // Exactly three: the failed attempt has left nothing behind that would double a block.
    expect(app.stored(QUEUE)).toHaveLength(3)
  })

  it('queues a report with the session revision that was current when its draft was started', async () => {
    const app = await openSession()
    await app.goOffline()
    await app.press('[data-diary-completion="completed"]')
    await app.close()
    // The revision changes from 0 to 2 after the draft was started, as if the coach had changed
    // the session meanwhile.
    changeSessions(app, session => ({ ...session, statusRevision: 2 }))
    await app.open()
    await openCard(app)
    await app.press(SAVE)

    // The old revision lets the server notice that the athlete reported on an earlier state.
    // Sending 2 would hide this.
    expect(listQueuedRevisions(app)).toEqual([0, 0, 0])
  })

  it('queues a report with the current session revision after its earlier drafts were discarded', async () => {
    const app = await openSession()
    await app.goOffline()
    await app.press('[data-diary-completion="completed"]')
    await app.close()
    changeSessions(app, session => ({ ...session, statusRevision: 2 }))
    await app.open()
    await openCard(app)
    // The drafts of the blocks and of the diary have separate reset buttons, and both kinds have
    // to go before a new draft can start from revision 2.
    for (const reset of document.querySelectorAll<HTMLElement>('[data-discard-form-draft]')) reset.click()
    await app.press('[data-discard-session-diary-draft]')
    await app.press('[data-diary-completion="completed"]')
    await app.press(SAVE)

    expect(listQueuedRevisions(app)).toEqual([2, 2, 2])
  })

  it('queues a report without a session revision if its draft comes from an old app version', async () => {
    const app = await startApp({ as: 'athlete' })
    await app.goOffline()
    const diary = serializeAthleteSessionDiary({ completion: 'completed' })
    // Writes the draft under the older key, which has no place for a revision. The last part is
    // the id of the session, here `plan-artyom-2026-03-11-1`.
    app.storage.setItem(`${OLDER_DRAFT}.${app.user?.id}.${PLAN}.${PLAN}-1`, diary)
    await openCard(app)
    await app.press(SAVE)

    // The revision at the start of this draft is unknown, so the field is left out and not filled
    // with the current one.
    expect(listQueuedRevisions(app)).toEqual([undefined, undefined, undefined])
  })
})

/** Opens the first training session of today in the athlete's results. */
async function openSession(options: Parameters<typeof startApp>[0] = {}): Promise<TestApp> {
  const app = await startApp({ as: 'athlete', ...options })
  await openCard(app)
  return app
}

async function openCard(app: TestApp): Promise<void> {
  await app.press('[data-screen="results"]')
  await app.press('[data-execution-session-key] > summary')
}

/**
 * Call it between `close` and `open`: an app that is running could overwrite the change with its
 * own snapshot.
 */
function changeSessions(app: TestApp, change: (session: AssignedSession) => AssignedSession): void {
  const snapshot = app.stored<MobileDataSnapshot>(SNAPSHOT)
  for (const { day } of snapshot?.assignedPlans ?? []) day.sessions = day.sessions.map(change)
  app.storage.setItem(SNAPSHOT, JSON.stringify(snapshot))
}

/** Changes the stored data as if a yellow readiness had removed the last block of the first session. */
function removeLastBlock(app: TestApp): void {
  const snapshot = app.stored<MobileDataSnapshot>(SNAPSHOT)
  const plan = snapshot?.assignedPlans.find(({ id }) => id === PLAN)
  const { athleteId = '', day } = plan ?? {}
  // Only the first session loses a block. The others are passed on unchanged.
  const [first, ...others] = day?.sessions ?? []
  const removed = first?.blocks.at(-1)
  const readiness = { athleteId, entryDate: '2026-03-11', score: 60, status: 'yellow', explanation: [] }
  const adaptedPlan = {
    assignedPlanId: PLAN,
    athleteId,
    dayDate: '2026-03-11',
    readinessStatus: 'yellow',
    readinessScore: 60,
    explanation: [],
    sessions: [{ ...first, blocks: first?.blocks.slice(0, -1) }, ...others],
    removedBlocks: [removed?.name],
    reducedBlocks: [],
    replacedBlocks: [],
  }
  // The report of the removed block goes too, otherwise the stored data would hold a result that
  // the adapted plan doesn't mention.
  const executionResults = snapshot?.executionResults.filter(
    ({ assignedBlockId }) => assignedBlockId !== removed?.id,
  )
  // Plan and readiness are replaced together, so that both have the same athlete, date, status and
  // score of 60.
  const changed = {
    ...snapshot,
    adaptedPlan,
    executionResults,
    readinessEntry: readiness,
    readinessHistory: [],
  }
  app.storage.setItem(SNAPSHOT, JSON.stringify(changed))
}

function listQueuedRevisions(app: TestApp): unknown[] {
  const queue = app.stored<PendingSyncAction[]>(QUEUE) ?? []
  // An action without the field gives `undefined`, which is how a test recognises a report without
  // a revision.
  return queue.map(({ body }) => body['expectedSessionStatusRevision'])
}

/** Returns the reports of today that are in local storage, one for each block. */
function listStoredReports(app: TestApp): ExecutionResult[] {
  // Without a snapshot the list is empty, so a test fails on its length and not with an exception.
  const results = app.stored<MobileDataSnapshot>(SNAPSHOT)?.executionResults ?? []
  return results.filter(({ trainingDate }) => trainingDate === '2026-03-11')
}
