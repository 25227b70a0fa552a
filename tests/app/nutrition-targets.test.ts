/*
 * Drives the coach's nutrition screen and checks what becomes of typed but unsaved values of a
 * daily target after a conflict, a change of athlete, a restart, a full storage or a failed save.
 * The tests start from `openDraft` and act through `TestApp`. The other coach is played by `post`,
 * which calls the API directly, so the open form still holds the old version. Hence the usual
 * order: type, change the target behind the form, then save or refresh.
 */
import { expect, it } from 'vitest'
import { NUTRITION_DRAFT_STORAGE_ERROR } from '../../src/lib/nutrition/messages'
import { startApp, type TestApp } from './harness'

const FORM = '[data-nutrition-daily-target-form]'
const SAVE = `${FORM} fieldset > button`
const ENERGY = `${FORM} [name=energyKcal]`
const PROTEIN = `${FORM} [name=proteinG]`
const REVISE = 'POST /nutrition/daily-targets/*/versions'
/**
 * The note can be in the page while hidden, so `has` with this selector tells whether it is shown.
 */
const OUTDATED = '[data-nutrition-daily-target-outdated]:not([hidden])'

it('keeps the typed values if another coach has saved a newer target, until the coach saves or resets them', async () => {
  const app = await openDraft()
  // A decimal comma is accepted. The text stays as typed until a save succeeds; then the request
  // has the number 2450.5 and the field shows it with a point.
  await app.fill(ENERGY, '2450,5')
  await reviseAsOtherCoach(app)
  await app.press(SAVE)
  expect(app.text('[data-status-error]')).toContain('Рацион уже обновлён')
  expect([app.find(ENERGY), app.find(PROTEIN)]).toMatchObject([{ value: '2450,5' }, { value: '99' }])
  expect(app.text(OUTDATED)).toContain('появилась версия 2')

  // The note about the newer version stays as long as there are unsaved values.
  await app.press('[data-refresh]')
  expect(app.has(OUTDATED)).toBe(true)
  await app.press(SAVE)
  // By now the form expects version 2, so saving again replaces it knowingly. `at(-1)` takes the
  // request of this second press.
  expect(app.server.seen(REVISE).at(-1)?.body).toMatchObject({
    expectedVersion: 2,
    values: { energyKcal: 2450.5, proteinG: 99 },
  })
  expect(app.has(OUTDATED)).toBe(false)
  expect(app.find(ENERGY)).toMatchObject({ value: '2450.5' })

  await app.fill(ENERGY, '2600')
  await reviseAsOtherCoach(app)
  await app.press('[data-refresh]')
  // This coach's own 2450.5 was saved before the other coach followed with 2300. Reset drops the
  // typed 2600 and has to show the newest saved value, not the one this coach saved.
  await app.press('[data-nutrition-daily-target-reset]')
  expect(app.find(ENERGY)).toMatchObject({ value: '2300' })
})

it('leaves the form open if another coach publishes the target while it has unsaved values', async () => {
  const app = await openDraft()
  await app.fill(ENERGY, '2450')
  const { nutritionDailyTargetId: id, nutritionDailyTargetVersionId: versionId } = app.find(
    '[data-nutrition-daily-target-action=publish]',
  ).dataset
  await post(`${id}/versions/${versionId}/publish`, { expectedVersion: 1 })
  await app.press('[data-refresh]')

  expect(app.find(ENERGY)).toMatchObject({ value: '2450' })
  // The form is in a section of the target, which can also be collapsed.
  expect(app.has('details[open] > .folds > details[open] form')).toBe(true)
})

it('keeps unsaved values for their athlete and date while the coach opens other ones', async () => {
  const app = await openDraft()
  await app.fill(ENERGY, '2450')
  await app.fill('[data-athlete-select]', 'athlete-ilya')
  expect(app.find(ENERGY)).not.toMatchObject({ value: '2450' })

  await app.press('[data-screen=plans]')
  await app.press('[data-screen=nutrition]')
  await app.fill('[data-athlete-select]', 'athlete-alina')
  expect(app.find(ENERGY)).toMatchObject({ value: '2450' })

  await app.press(SAVE)
  await app.press('[data-nutrition-daily-target-action=cancel]')
  await app.press('[data-refresh]')
  // `defaultValue` comes from the HTML. Equal values mean that no leftover draft was put over the
  // rendered target.
  expect(app.find<HTMLInputElement>(ENERGY).value).toBe(app.find<HTMLInputElement>(ENERGY).defaultValue)
})

it('restores unsaved values after a restart', async () => {
  const app = await openDraft()
  await app.fill(ENERGY, '2450')
  await app.fill(`${FORM} [name="referenceBodyMass.valueKg"]`, '71,5')
  await app.close()
  await app.open()
  await app.press('[data-screen=nutrition]')
  await app.fill('[data-nutrition-date]', '2026-03-13')
  expect(app.find(ENERGY)).toMatchObject({ value: '2450' })
  const weight = app.find(`${FORM} [name="referenceBodyMass.valueKg"]`)
  // The text comes back with its comma, not as a number, and the collapsible section around the
  // field is open so that the coach sees it.
  expect([weight, weight.closest('details')]).toMatchObject([{ value: '71,5' }, { open: true }])
})

it('keeps unsaved values in memory if the storage is full, and shows an error until they are stored', async () => {
  const app = await openDraft()
  app.storage.isFull = true
  await app.fill(ENERGY, '2450')
  expect(app.text('[data-status-error]')).toBe(NUTRITION_DRAFT_STORAGE_ERROR)

  // Going to another athlete and back shows the form anew. The value could not be stored, so it
  // must come from memory.
  await app.fill('[data-athlete-select]', 'athlete-ilya')
  await app.fill('[data-athlete-select]', 'athlete-alina')
  expect(app.find(ENERGY)).toMatchObject({ value: '2450' })
  app.storage.isFull = false
  await app.fill(ENERGY, '2460')
  expect(app.text('[data-status-error]')).toBe('')
})

it('repeats a failed save with the same idempotency key, so that there is only one new version', async () => {
  const app = await openDraft()
  await app.fill(ENERGY, '2450')
  app.server.refuse(REVISE, 503)
  await app.press(SAVE)
  expect(app.find(ENERGY)).toMatchObject({ value: '2450' })

  // The server handles this request, but its answer is lost. With a new key, the next press could
  // create a second version.
  app.server.lose(REVISE)
  await app.press(SAVE)
  await app.press(SAVE)
  expect(app.text('[data-status-message]')).toBe('Новая версия суточной цели сохранена как черновик.')
  const keys = app.server.seen(REVISE).map(({ headers }) => headers.get('Idempotency-Key'))
  expect(keys).toEqual([expect.stringMatching(/^nutrition-daily-target-/), keys[0], keys[0]])
})

it('focuses the card of a target that was published or cancelled, unless the coach is typing elsewhere', async () => {
  const app = await openDraft()
  for (const action of ['publish', 'cancel']) {
    await app.press(`[data-nutrition-daily-target-action=${action}]`)
    expect(document.activeElement).toBe(app.find('[data-nutrition-daily-target-card]'))
  }

  // Saving after the cancellation gives a draft that can be published again. The answer is held so
  // that the focus can move to the email field before it arrives.
  await app.press(SAVE)
  const answer = app.server.hold('POST /nutrition/daily-targets/*/versions/*/publish')
  await app.press('[data-nutrition-daily-target-action=publish]')
  const email = app.find('[name=email]')
  email.focus()
  answer.release()
  await app.settled()
  expect(document.activeElement).toBe(email)
})

/** Opens a date whose daily target is saved, but not published. */
async function openDraft(): Promise<TestApp> {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=nutrition]')
  await app.fill('[data-nutrition-date]', '2026-03-13')
  return app
}

/** Saves a new version of the target, as another coach would. */
async function reviseAsOtherCoach(app: TestApp): Promise<void> {
  // The version is read from the form at the time of the call. The form must know the newest one,
  // or the request is refused and `post` fails.
  const { nutritionDailyTargetId: id, nutritionDailyTargetExpectedVersion } = app.find(FORM).dataset
  const values = {
    energyKcal: 2300,
    proteinG: 99,
    carbohydrateG: 300,
    fatG: 60,
    fiberG: null,
    sodiumMg: null,
  }
  await post(`${id}/versions`, {
    dayContext: 'travel',
    expectedVersion: Number(nutritionDailyTargetExpectedVersion),
    privateCoachNote: null,
    referenceBodyMass: null,
    values,
  })
}

async function post(path: string, body: object): Promise<void> {
  const answer = await fetch(`${location.origin}/api/v1/nutrition/daily-targets/${path}`, {
    method: 'POST',
    headers: { 'X-Kaldrin-Mobile': '1' },
    body: JSON.stringify(body),
  })
  expect(answer.status).toBe(200)
}
