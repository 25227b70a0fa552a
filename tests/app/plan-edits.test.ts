/*
 * Checks how a coach edits, cancels and removes assigned plans, and how the history shows past
 * days, while answers fail, get lost or come late and other clients change the same data. Most
 * tests start with `openFirstSession`, then prepare the server, act, and compare the screen with
 * the requests in `app.server.seen`. `app.elsewhere` changes the server's data without telling the
 * screen, which is how a conflict arises. A hold, refusal, loss or substitute answer must be set
 * before the press that sends the request.
 */
import { expect, it, vi } from 'vitest'
import { sessionCancellationCopy } from '../../src/lib/training/plans/session-cancellation.copy'
import type { DeviceWorkout } from '../../src/types/device-health'
import type { AssignedPlan } from '../../src/types/training'
import { startApp, type TestApp } from './harness'

/**
 * The asterisks stand for ids, so that a test can prepare or count requests without knowing which
 * plan or exercise the screen has chosen.
 */
const STATUS_CHANGE = 'PATCH /plans/assigned/*/sessions/*/status'
const EXERCISE_CHANGE = 'PATCH /plans/assigned/*/exercises/*'
const STATUS_FORM = '[data-assigned-session-status]'
const EDITOR = '[data-assigned-exercise-edit]'

it('shows an error if another coach has already cancelled the session, and then lets this coach restore it', async () => {
  const app = await openFirstSession()
  const card = app.find('[data-mobile-plan-session]').dataset
  const path = `/plans/assigned/${card['assignedPlanId']}/sessions/${card['mobilePlanSession']}/status`
  // Moves the session from revision 0 to 1 behind the back of the screen. The press below
  // therefore still works with revision 0 and has to be rejected as stale.
  await app.elsewhere('coach', `PATCH ${path}`, { status: 'cancelled', expectedRevision: 0 })
  await app.press(`${STATUS_FORM} .danger-action`)
  expect(app.text('[data-status-error]')).toBe(sessionCancellationCopy.en.stale)
  expect(app.text('[data-mobile-plan-session]')).toContain('Отменена · ')

  await app.press(`${STATUS_FORM} .secondary-action`)
  expect(app.text('[data-status-message]')).toBe(sessionCancellationCopy.en.savedRestore)
  // Revision 1 shows that the app took over the server's state after the conflict. With the old 0,
  // restoring would fail just as cancelling did.
  expect(app.server.seen(STATUS_CHANGE).at(-1)?.body).toEqual({ status: 'scheduled', expectedRevision: 1 })
  expect(app.text('[data-mobile-plan-session]')).not.toContain('Отменена')
})

// A row holds the request that fails, the button that sends it, and the words by which the error
// must name the change. The status row also names the session, while the other two stop at the
// athlete and the date.
it.each([
  [STATUS_CHANGE, `${STATUS_FORM} .danger-action`, 'Алина Соколова, 11 мар. 2026 г., Сила: ноги и хват.'],
  ['DELETE /plans/assigned/*', '[data-remove-assigned-plan]', 'Алина Соколова, 11 мар. 2026 г.'],
  [EXERCISE_CHANGE, `${EDITOR} .primary-action`, 'Алина Соколова, 11 мар. 2026 г.'],
])(
  'names the athlete whose change has failed if the coach has opened the next one: %s',
  async (request, button, subject) => {
    const app = await openFirstSession()
    // Removing a plan asks for a confirmation first. Without a yes, the DELETE row would send
    // nothing that could fail.
    vi.stubGlobal('confirm', () => true)
    await app.fill(`${EDITOR} [name=targetSets]`, '7')
    // The 503 stays pending until the release, which leaves time to switch to another athlete
    // first.
    const answer = app.server.hold(request, 503)
    await app.press(button)
    await app.fill('[data-athlete-select]', 'athlete-ilya')
    app.find<HTMLDetailsElement>('[data-mobile-plan-session]').open = true
    await app.settled()
    // Finds the button anew at each call, because a render can replace the element. After the
    // switch, it is the button of the athlete now shown, so the lock has to reach beyond the plan
    // being changed.
    const isLocked = () => app.find<HTMLButtonElement>(button).disabled
    expect(isLocked()).toBe(true)

    answer.release()
    await app.settled()
    // The space after the subject matters: '2026 г. ' does not match '2026 г., Сила', so a row
    // without a session also proves that none is named.
    expect(app.text('[data-status-error]')).toContain(`Не подтверждено: ${subject} `)
    expect(isLocked()).toBe(false)
  },
)

it('keeps the typed values of an exercise until the server has confirmed them', async () => {
  const app = await openFirstSession()
  await app.fill(`${EDITOR} [name=targetSets]`, '7')
  // The request succeeds, but the plan in the answer is empty and does not show the 7 sets. The
  // app must not take this for a confirmation, and so the draft has to stay.
  app.server.answer(EXERCISE_CHANGE, { assignedPlan: {} })
  await app.press(`${EDITOR} .primary-action`)
  expect(app.text('[data-status-error]')).toBe(
    'Не удалось подтвердить сохранение задания. Черновик сохранён.',
  )
  expect(app.find<HTMLInputElement>(`${EDITOR} [name=targetSets]`).value).toBe('7')

  const answer = app.server.hold(EXERCISE_CHANGE)
  await app.press(`${EDITOR} .primary-action`)
  // Collects the save buttons of the exercises on the screen, not just that of the one being
  // saved, since they have to be locked together while a save is running.
  const buttons = [...document.querySelectorAll<HTMLButtonElement>(`${EDITOR} .primary-action`)]
  expect(buttons.every(button => button.disabled)).toBe(true)

  answer.release()
  await app.settled()
  expect(app.text('[data-status-message]')).toBe('Задание спортсмена обновлено. Исходный шаблон не изменён.')
  // The 7 is the typed value. The 4 was not touched and has to survive the save.
  expect(app.text('[data-plan-exercise]')).toContain('7×4')
  expect(app.find<HTMLButtonElement>(`${EDITOR} .primary-action`).disabled).toBe(false)
  // The discard button is visible as long as there is a draft, so its absence means that the
  // confirmed draft is gone.
  expect(app.has(`${EDITOR} [data-discard-form-draft]:not([hidden])`)).toBe(false)
})

// The count includes the request whose response was lost. In the first two rows the second press
// finds the 7 sets already saved and sends nothing, so the total stays at 1. In the last row the
// added note is a real change, which makes it 2.
it.each([
  ['at once', false, 1],
  ['after a refresh', true, 1],
  ['after a refresh and with another change', true, 2],
])(
  'recognizes its own change if the response was lost and the coach saves it again %s',
  async (_case, isRefreshed, requestCount) => {
    const app = await openFirstSession()
    await app.fill(`${EDITOR} [name=targetSets]`, '7')
    // The server carries out the change and only the response is missing. The coach sees an error
    // although the 7 sets are saved.
    app.server.lose(EXERCISE_CHANGE)
    await app.press(`${EDITOR} .primary-action`)
    expect(app.text('[data-status-error]')).not.toBe('')

    if (isRefreshed) await app.press('[data-refresh]')
    // Applies to the last row alone, the one that expects a second request.
    if (requestCount > 1) await app.fill(`${EDITOR} [name=notes]`, 'Без рывка')
    await app.press(`${EDITOR} .primary-action`)
    expect(app.text('[data-status-message]')).toBe(
      'Задание спортсмена обновлено. Исходный шаблон не изменён.',
    )
    expect(app.server.seen(EXERCISE_CHANGE)).toHaveLength(requestCount)
    expect(app.text('[data-plan-exercise]')).toContain('7×4')
    expect(app.has(`${EDITOR} [data-discard-form-draft]:not([hidden])`)).toBe(false)
  },
)

it('keeps an exercise with unsaved changes open until the coach closes it', async () => {
  const app = await openFirstSession()
  // Looks at the exercise's own `details` element, the direct parent of the editor, and not at the
  // session around it.
  const isShown = () => app.has(`details[open] > ${EDITOR}`)
  // Leaving the screen and coming back has it built anew, so an open exercise has to be restored
  // from what the app remembers.
  const openOtherTabAndReturn = async () => {
    await app.press('.bottom-nav [data-screen=calendar]')
    await app.press('.bottom-nav [data-screen=plans]')
  }
  app.find<HTMLDetailsElement>(`details:has(> ${EDITOR})`).open = true
  await app.fill(`${EDITOR} [name=targetWeightKg]`, '60')
  // Offline, the save can't be confirmed, and the typed weight remains an unsaved draft.
  await app.goOffline()
  await app.press(`${EDITOR} .primary-action`)
  await openOtherTabAndReturn()
  expect(isShown()).toBe(true)

  // A restart leaves nothing in memory, so both the open state and the 60 have to come from the
  // storage.
  await app.close()
  await app.open()
  await app.press('.bottom-nav [data-screen=plans]')
  expect(isShown()).toBe(true)
  expect(app.find<HTMLInputElement>(`${EDITOR} [name=targetWeightKg]`).value).toBe('60')

  // The draft still exists here, but the coach's decision to close the exercise outweighs it.
  app.find<HTMLDetailsElement>(`details:has(> ${EDITOR})`).open = false
  await openOtherTabAndReturn()
  expect(isShown()).toBe(false)
  // The same goes for the session around it: a draft inside must not open it again.
  app.find<HTMLDetailsElement>('[data-mobile-plan-session]').open = false
  await app.settled()
  await openOtherTabAndReturn()
  expect(app.has('[data-mobile-plan-session][open]')).toBe(false)
})

it('lets the coach change a saved exercise again while a focused field prevents the next render', async () => {
  const app = await openFirstSession()
  await app.fill(`${EDITOR} [name=targetSets]`, '7')
  const answer = app.server.hold(EXERCISE_CHANGE)
  await app.press(`${EDITOR} .primary-action`)
  // Puts the focus into the notes of the next exercise before the answer arrives. This holds back
  // the render that would otherwise follow the save.
  app.find(`details:has(${EDITOR}) + details [name=notes]`).focus()
  answer.release()
  await app.settled()
  // The card still shows the old number of sets, which proves that no render has happened. The
  // draft mark must be gone all the same, because the server has confirmed the 7.
  expect(app.text('[data-plan-exercise]')).not.toContain('7×')
  expect(app.has(`${EDITOR} [data-form-draft-status]:not([hidden])`)).toBe(false)

  type(app, '9')
  // A direct click does not move the focus, so the render is still held back. The discard must go
  // back to the confirmed 7, and not to the number with which the form was rendered.
  app.find(`${EDITOR} [data-discard-form-draft]`).click()
  expect(app.find<HTMLInputElement>(`${EDITOR} [name=targetSets]`).value).toBe('7')

  // The second save has to be compared with the confirmed 7. Measured against the state before it,
  // the coach's own first save would look like somebody else's change.
  await app.fill(`${EDITOR} [name=targetSets]`, '8')
  await app.press(`${EDITOR} .primary-action`)
  expect(app.text('[data-plan-exercise]')).toContain('8×')
})

it('marks an invalid weight, and restores the saved one when the changes are discarded', async () => {
  const app = await openFirstSession()
  const { assignedPlanId = '' } = app.find('[data-mobile-plan-session]').dataset
  const { value: exerciseId } = app.find<HTMLInputElement>(`${EDITOR} [name=assignedExerciseId]`)
  // The server accepts 62.3, but the form considers it invalid. The field is thus marked although
  // this coach has typed nothing.
  await app.elsewhere('coach', `PATCH /plans/assigned/${assignedPlanId}/exercises/${exerciseId}`, {
    targetWeightKg: 62.3,
  })
  await app.press('[data-refresh]')
  // Like a screen reader, clicks without a pointer and without moving the focus.
  app.find(`${EDITOR} .primary-action`).click()
  expect(app.find(`${EDITOR} [aria-invalid=true]`).getAttribute('name')).toBe('targetWeightKg')

  await app.fill(`${EDITOR} [name=targetWeightKg]`, '60')
  await app.press(`${EDITOR} [data-discard-form-draft]`)
  // Discarding brings back the saved weight exactly, even though the form would not let the coach
  // save it.
  expect(app.find<HTMLInputElement>(`${EDITOR} [name=targetWeightKg]`).value).toBe('62.3')
})

it('does not save an exercise that another coach has changed after this one had begun to type', async () => {
  const app = await openFirstSession()
  await app.fill(`${EDITOR} [name=notes]`, 'Без рывка')
  const { assignedPlanId = '' } = app.find('[data-mobile-plan-session]').dataset
  const { value: exerciseId } = app.find<HTMLInputElement>(`${EDITOR} [name=assignedExerciseId]`)
  await app.elsewhere('coach', `PATCH /plans/assigned/${assignedPlanId}/exercises/${exerciseId}`, {
    targetSets: 3,
  })
  // Loads the other coach's 3 sets while the note is still a draft. The card shows the new number,
  // but the draft keeps the state from which the typing began.
  await app.press('[data-refresh]')
  expect(app.text('[data-plan-exercise]')).toContain('3 подх.')

  // Counted just before the press, so that the comparison below covers this one attempt.
  const sent = app.server.seen(EXERCISE_CHANGE).length
  await app.press(`${EDITOR} .primary-action`)
  expect(app.text('[data-status-error]')).toMatch(/^Задание изменилось после начала редактирования\./)
  expect(app.server.seen(EXERCISE_CHANGE)).toHaveLength(sent)
  expect(app.find<HTMLTextAreaElement>(`${EDITOR} [name=notes]`).value).toBe('Без рывка')
})

it('does not replace a weight from another device when the coach saves only a note', async () => {
  const app = await openFirstSession()
  const { assignedPlanId = '' } = app.find('[data-mobile-plan-session]').dataset
  const { value: exerciseId } = app.find<HTMLInputElement>(`${EDITOR} [name=assignedExerciseId]`)
  const path = `/plans/assigned/${assignedPlanId}/exercises/${exerciseId}`
  // No refresh follows, so the screen does not know about the 80. The app has to look up the
  // current plan by itself before it sends anything.
  await app.elsewhere('coach', `PATCH ${path}`, { targetWeightKg: 80 })
  await app.fill(`${EDITOR} [name=notes]`, 'Без рывка')
  await app.press(`${EDITOR} .primary-action`)
  expect(app.text('[data-status-error]')).toMatch(/^Задание изменилось после начала редактирования\./)
  // Changes made through `elsewhere` are not counted here, so zero means that the press sent no
  // PATCH.
  expect(app.server.seen(EXERCISE_CHANGE)).toHaveLength(0)
  expect(app.text('[data-plan-exercise]')).toContain('80')

  // Gives up the outdated starting point together with the note. The note typed next builds on the
  // weight of 80.
  await app.press(`${EDITOR} [data-discard-form-draft]`)
  await app.fill(`${EDITOR} [name=notes]`, 'Без рывка')
  await app.press(`${EDITOR} .primary-action`)
  // The body carries the weight along with the note. This is why saving from an outdated form
  // would have overwritten the 80.
  expect(app.server.seen(EXERCISE_CHANGE).at(-1)?.body).toMatchObject({
    targetWeightKg: 80,
    notes: 'Без рывка',
  })
})

it('does not save an exercise whose session another coach has cancelled in the meantime', async () => {
  const app = await openFirstSession()
  const { assignedPlanId, mobilePlanSession } = app.find('[data-mobile-plan-session]').dataset
  const path = `/plans/assigned/${assignedPlanId}/sessions/${mobilePlanSession}/status`
  // Cancelling changes the session and not the values of the exercise, so a comparison of those
  // values alone would miss it. It also happens before the typing: what counts is the state that
  // the screen has loaded.
  await app.elsewhere('coach', `PATCH ${path}`, { status: 'cancelled', expectedRevision: 0 })
  await app.fill(`${EDITOR} [name=targetSets]`, '7')
  await app.press(`${EDITOR} .primary-action`)

  expect(app.text('[data-status-error]')).toMatch(/^Задание изменилось после начала редактирования\./)
  expect(app.server.seen(EXERCISE_CHANGE)).toHaveLength(0)
})

it('does not save an exercise that another coach has changed back to this coach’s earlier weight', async () => {
  const app = await openFirstSession()
  const { assignedPlanId = '' } = app.find('[data-mobile-plan-session]').dataset
  const { value: exerciseId } = app.find<HTMLInputElement>(`${EDITOR} [name=assignedExerciseId]`)
  const path = `/plans/assigned/${assignedPlanId}/exercises/${exerciseId}`
  await app.fill(`${EDITOR} [name=targetWeightKg]`, '60')
  await app.press(`${EDITOR} .primary-action`)
  const { body: firstChange } = app.server.seen(EXERCISE_CHANGE)[0] ?? {}
  await app.elsewhere('coach', `PATCH ${path}`, { targetWeightKg: 80 })
  await app.press('[data-refresh]')
  // Repeats the body of this coach's first save, so the weight goes from 60 to 80 and back to 60,
  // while the screen still has 80. The app must not mistake this 60 for its own change whose
  // response was lost, as it may in the test of lost responses.
  await app.elsewhere('coach', `PATCH ${path}`, firstChange as object)
  const sent = app.server.seen(EXERCISE_CHANGE).length
  await app.fill(`${EDITOR} [name=notes]`, 'Без рывка')
  await app.press(`${EDITOR} .primary-action`)

  expect(app.server.seen(EXERCISE_CHANGE)).toHaveLength(sent)
})

it('removes a plan only after a confirmation, and keeps that of today in the history', async () => {
  const app = await openPlans()
  // Reads the plan's id before the removal, because the button that carries it disappears. The
  // history uses the same id.
  const { removeAssignedPlan: today } = app.find('[data-remove-assigned-plan]').dataset
  vi.stubGlobal('confirm', () => false)
  await app.press('[data-remove-assigned-plan]')
  expect(app.server.seen('DELETE /plans/assigned/*')).toHaveLength(0)

  vi.stubGlobal('confirm', () => true)
  await app.press('[data-remove-assigned-plan]')
  expect(app.text('[data-status-message]')).toBe('Назначение снято с расписания и сохранено в истории.')
  expect(app.has(`[data-remove-assigned-plan="${today}"]`)).toBe(false)

  await app.press('[data-mobile-plans-section=history]')
  expect(app.has(`[data-mobile-assigned-plan-history-day="${today}"]`)).toBe(true)
})

/** Types without leaving the field, so that the screen is not rendered. */
function type(app: TestApp, sets: string): void {
  const field = app.find<HTMLInputElement>(`${EDITOR} [name=targetSets]`)
  field.focus()
  field.value = sets
  // Setting `value` from a script fires no event, so the app would not notice the typing. The
  // event has to bubble to reach a listener on an ancestor.
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

async function openPlans(): Promise<TestApp> {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=plans]')
  return app
}

/**
 * Opens the first session on the plans screen, where the exercise editors are. The toggle event of
 * a `details` element fires asynchronously, so the app needs the wait to learn that the session is
 * open.
 */
async function openFirstSession(): Promise<TestApp> {
  const app = await openPlans()
  app.find<HTMLDetailsElement>('[data-mobile-plan-session]').open = true
  await app.settled()
  return app
}

it('continues to load an athlete’s history when the coach returns from another athlete', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=plans]')
  const READ = 'GET /coach/athletes/athlete-kirill/execution'
  await app.fill('[data-athlete-select]', 'athlete-kirill')
  // Keeps four reads of this athlete's history pending until the coach has moved on. Their answers
  // then arrive while another athlete is selected.
  const held = Array.from({ length: 4 }, () => app.server.hold(READ))
  await app.press('[data-mobile-plans-section=history]')
  await app.fill('[data-athlete-select]', 'athlete-artyom')
  for (const answer of held) answer.release()
  await app.settled()
  await app.fill('[data-athlete-select]', 'athlete-kirill')
  await app.wait(2000)

  const labels = [...document.querySelectorAll('.plan-history-status')].map(({ textContent }) => textContent)
  // More than four labels means that there are days beyond the four held reads. None may keep the
  // neutral label of a day whose report has not been loaded.
  expect(labels.length).toBeGreaterThan(4)
  expect(labels).not.toContain('Прошедшее назначение')
})

it('shows a past day as completed if all its blocks are linked to a workout of the watch', async () => {
  const app = await startApp({ as: 'coach' })
  const timur = 'timur@kaldrin.example'
  const day = '2026-03-10'
  // Reads the plan as the athlete, because the links below need the ids of its blocks.
  const { assignedPlans } = (await app.elsewhere(
    timur,
    `GET /plans/assigned?scope=all&entryDate=${day}`,
  )) as {
    assignedPlans: AssignedPlan[]
  }
  const [plan] = assignedPlans
  const time = `${day}T17:00:00.000Z`
  const run = {
    sourceWorkoutId: 'run',
    workoutType: 'running',
    startTime: time,
    endTime: time,
    syncedAt: time,
  }
  const { workouts } = (await app.elsewhere(timur, 'POST /device-health/workouts', {
    entryDate: day,
    provider: 'apple-health',
    workouts: [run],
  })) as { workouts: DeviceWorkout[] }
  // Links each block of the day to the same workout. One block left out would break the condition
  // for a completed day.
  for (const { id } of plan?.day.sessions.flatMap(({ blocks }) => blocks) ?? []) {
    await app.elsewhere(timur, 'POST /device-health/workout-links', {
      assignedPlanId: plan?.id,
      assignedBlockId: id,
      deviceWorkoutId: workouts[0]?.id,
    })
  }

  const READ = 'GET /coach/athletes/athlete-timur/device-workouts'
  await app.press('[data-screen=plans]')
  await app.fill('[data-athlete-select]', 'athlete-timur')
  app.server.refuse(READ, 500)
  await app.press('[data-mobile-plans-section=history]')
  await app.wait(2000)
  const status = `[data-mobile-assigned-plan-history-day="${plan?.id}"]`
  // While the workouts are unknown, the day must get the neutral label and not be called completed
  // or missed.
  expect(app.text(`${status} .plan-history-status`)).toBe('Прошедшее назначение')

  // Opening the day repeats the failed request.
  app.find<HTMLDetailsElement>(status).open = true
  await app.settled()
  expect(app.text(`${status} .plan-history-status`)).toBe('Выполнено')
  expect(app.text(`${status} .plan-history-figures`)).not.toContain('ещё не загружено')
})

it('shows the status of past days from their reports, but not if a report could not be loaded', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=plans]')
  const openHistory = async () => {
    await app.press('[data-mobile-plans-section=history]')
    await app.wait(2000)
    const labels = document.querySelectorAll('.plan-history-status')
    return [...labels].map(({ textContent }) => textContent)
  }
  await app.fill('[data-athlete-select]', 'athlete-kirill')
  // Refuses a single read, so exactly one day may end up with the neutral label while the others
  // keep the status from their reports.
  app.server.refuse('GET /coach/athletes/*/execution', 500)
  const labels = await openHistory()
  expect(labels.filter(label => label === 'Прошедшее назначение')).toHaveLength(1)
  expect(labels).toContain('Выполнено')

  // This athlete never reports.
  await app.fill('[data-athlete-select]', 'athlete-timur')
  expect(new Set(await openHistory())).toEqual(new Set(['Не выполнено']))
})
