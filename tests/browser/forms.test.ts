/*
 * Checks that forms keep what people typed while the page is rendered again around them, and that
 * a weight field handles a decimal comma. `FORMS` describes where each form is and how it is
 * opened, filled and saved. `checkForm` runs one description: it changes the controls, takes a
 * snapshot of them and compares it after each disturbance. Three workers share the list, each with
 * its own page. The helpers that change and read controls run inside the browser in a single step,
 * so no render can come between two controls.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { PhonePlatform } from '../../phone/phone'
import type { DemoUser } from '../demo-session'
import { BrowserRun, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  // Later than the times that the tests fill in, because the readiness form refuses a time in the future.
  run = await BrowserRun.start(new Date('2026-03-11T21:00:00'))
})
afterAll(() => run.stop())

/**
 * Describes one form as data, so that a new form needs only another entry in `FORMS`. An entry
 * without `phone` is visited without that option.
 */
interface FormCase {
  name: string
  as: DemoUser
  phone?: PhonePlatform
  tab: string
  /** Selectors of the controls that open the form, in the order in which they are pressed. */
  open: string[]
  /**
   * Used again for each read instead of being resolved once, because a render may replace the form
   * element.
   */
  form: string
  /**
   * Looked up inside the form, which is why many entries can share a general selector such as
   * `.primary-action`.
   */
  save: string
  /** The path of the request that saves the form. */
  path: RegExp
}

const SESSION = '[data-mobile-plan-session] > summary'
/**
 * Also used by `reportFirstSession`, which takes the first match, while the entry for a training
 * report below opens the second one.
 */
const REPORT = '[data-execution-session-key]'
const WATCH_SETUP = '[data-keep=watch-setup]'

/** The forms that people fill in while data arrives and the page is rendered again. */
const FORMS: FormCase[] = [
  {
    name: 'report of a training session',
    as: 'athlete',
    tab: 'Факт',
    open: [
      `${REPORT}:nth-of-type(2) > summary`,
      '[data-diary-completion=partial]',
      '[data-diary-blocker=pain_or_restriction]',
    ],
    form: `${REPORT}[open]`,
    save: '[data-execution-save-session]',
    path: /\/execution$/,
  },
  {
    name: 'readiness form',
    // This athlete has no watch, which would fill in some of the fields.
    as: 'timur@kaldrin.example',
    tab: 'Готовность',
    open: [],
    form: '[data-readiness-form]',
    save: '.primary-action',
    path: /\/readiness$/,
  },
  {
    name: 'coach’s correction of a report',
    as: 'coach',
    tab: 'Факт',
    open: ['details:has(> div > [data-coach-execution-correction-form]) > summary'],
    form: '[data-coach-execution-correction-form]',
    save: '.primary-action',
    path: /\/coach\/athletes\/[^/]+\/execution\/[^/]+$/,
  },
  {
    name: 'coach’s comment on a day',
    as: 'coach',
    tab: 'Факт',
    open: [],
    form: '[data-coach-diary-form]',
    save: '.primary-action',
    path: /\/coach\/diary$/,
  },
  {
    name: 'coach’s response to a report',
    as: 'coach',
    tab: 'Входящие',
    open: ['[data-coach-day-shift="-1"]', '[data-coach-inbox-athlete=athlete-magomed]'],
    form: '[data-coach-inbox-response-form]',
    save: '.primary-action',
    path: /\/coach\/diary$/,
  },
  {
    name: 'prescription of an exercise',
    as: 'coach',
    tab: 'Планы',
    open: [SESSION, 'details:has(> [data-assigned-exercise-edit]) > summary'],
    form: '[data-assigned-exercise-edit]',
    save: '.primary-action',
    path: /\/exercises\/[^/]+$/,
  },
  {
    name: 'cancellation of a training session',
    as: 'coach',
    tab: 'Планы',
    open: [SESSION, '[data-session-status-action] > summary'],
    form: '[data-assigned-session-status]',
    save: '.danger-action',
    path: /\/sessions\/[^/]+\/status$/,
  },
  {
    name: 'new recipe',
    as: 'coach',
    tab: 'Питание',
    open: ['[data-nutrition-view=recipes]', '[data-nutrition-recipe-new]'],
    form: '[data-nutrition-recipe-editor]',
    save: 'button.primary-action',
    path: /\/recipes$/,
  },
  {
    name: 'result of a competition',
    as: 'coach',
    tab: 'Старты',
    open: [],
    form: '[data-competition-result-form]',
    save: '.primary-action',
    path: /\/competition-results$/,
  },
  {
    name: 'key of a watch and city of its weather',
    as: 'athlete',
    phone: 'android',
    tab: 'Часы',
    open: ['[data-watch-settings-open]', `${WATCH_SETUP} > summary`],
    form: WATCH_SETUP,
    save: '[data-direct-watch-weather-save]',
    path: /\/v1\/search\?/,
  },
  {
    name: 'new version of a menu',
    as: 'coach',
    tab: 'Питание',
    open: ['[data-nutrition-edit]'],
    form: '[data-nutrition-draft-form]',
    save: '.primary-action',
    path: /\/nutrition\/orders\/[^/]+\/versions$/,
  },
  {
    name: 'daily nutrition targets',
    as: 'coach',
    tab: 'Питание',
    open: [
      '[data-nutrition-daily-target-card] > details > summary',
      'details:has(> [data-nutrition-daily-target-form]) > summary',
    ],
    form: '[data-nutrition-daily-target-form]',
    save: 'fieldset > button',
    path: /\/nutrition\/daily-targets\/[^/]+\/versions$/,
  },
  {
    name: 'invitation of a canteen worker',
    as: 'coach',
    tab: 'Питание',
    open: ['details:has([data-nutrition-invitation-form]) > summary'],
    form: '[data-nutrition-invitation-form]',
    save: '.primary-action',
    path: /\/nutrition\/canteens\/[^/]+\/invitations$/,
  },
]

// The steps for a single form are in `checkForm`. This test only prepares a report and spreads the
// forms over the pages.
test('every form keeps its input offline, after a refresh, during an operation and after a refused save', async () => {
  // Finished before any form is opened, so that all pages start from the same saved report.
  await reportFirstSession()
  // A copy, because `shift` empties the array while the workers run.
  const remainingForms = [...FORMS]
  const checkRemainingForms = async () => {
    // `shift` removes the entry at once, so two workers can't get the same form. They start with
    // the first three entries, and whoever finishes first takes the fourth. An empty list gives
    // undefined and ends the loop.
    for (let next = remainingForms.shift(); next; next = remainingForms.shift()) await checkForm(next)
  }
  // Checks three forms at the same time. More pages would slow each other down until requests time out.
  await Promise.all([checkRemainingForms(), checkRemainingForms(), checkRemainingForms()])
})

test('a weight can be typed with a decimal comma, and is refused if it isn’t a multiple of the step of 0,5', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.getByRole('button', { name: 'Планы', exact: true }).click()
  await page.getByLabel('Выбрать спортсмена').selectOption('athlete-artyom')
  await page.locator('[data-mobile-plan-session] > summary').first().click()
  await page.getByText('Изменить задание').first().click()

  const weight = page.getByLabel('Вес, кг').first()
  // Clears the field and then types key by key, so that the comma reaches the page as it would
  // from a keyboard. Enter submits the form.
  const type = async (text: string) => {
    await weight.fill('')
    await weight.pressSequentially(text)
    await weight.press('Enter')
  }

  // 72,3 divided by 0,5 is 144,6 and therefore not a whole number of steps. The 72,5 below is
  // exactly 145 steps.
  await type('72,3')
  await page.getByText('Проверьте значение этого поля.').waitFor()
  expect(await weight.evaluate((field: HTMLInputElement) => field.validationMessage)).toBe(
    'Число от 0 до 1000 с шагом 0,5',
  )

  // Starts listening before the weight is typed and is awaited only afterwards. A listener added
  // after Enter could miss the request.
  const sent = page.waitForRequest(request => request.method() === 'PATCH')
  await type('72,5')
  // The comma has become a decimal point: the request carries the number 72.5 and not the typed
  // text.
  expect((await sent).postDataJSON()).toMatchObject({ targetWeightKg: 72.5 })
})

/** Fills in the form, disturbs it in four ways, and checks after each that the input is still there. */
async function checkForm(formCase: FormCase): Promise<void> {
  const { as, form, name, open, path, phone, save, tab } = formCase
  // Spreading an undefined value adds nothing, so `phone` is left out entirely for cases without
  // one.
  const { page, errors } = await run.visit({
    as,
    ...(phone && { phone }),
  })
  await page.getByRole('button', { name: tab, exact: true }).click()
  // For the inbox, the coach picks no athlete, because there the signal opened by the case decides
  // whose report it is.
  const hasAthleteSelect = as === 'coach' && tab !== 'Входящие'
  if (hasAthleteSelect) await page.locator('[data-athlete-select]').first().selectOption('athlete-artyom')
  // Pressed one after another, because a later control may exist only after an earlier one has
  // opened its section.
  for (const selector of open) await page.locator(selector).first().click()
  await settled(page)
  await fillIn(page, form)
  // The snapshot is read back from the page, not built from the values that were set, so it holds
  // what the controls accepted.
  const filled = await readControls(page, form)
  // A selector that matches nothing would give two empty lists, and all comparisons below would
  // pass. This check rules that out.
  expect(filled, name).not.toEqual([])
  // Each comparison uses the same first snapshot, so a loss at any point also shows later. The
  // message names the form and the moment.
  const expectFilled = async (when: string) =>
    expect(await readControls(page, form), `${name}, ${when}`).toEqual(filled)

  await page.context().setOffline(true)
  await expectFilled('without a network')
  // Registered while still offline, because the return of the network sets off the refresh and its
  // response could arrive before a later listener.
  const refreshed = page.waitForResponse(/\/plans\/assigned/)
  await page.context().setOffline(false)
  await refreshed
  await settled(page)
  await expectFilled('after a background refresh')

  // Holds back the session check until the controls have been read. The comparison thus falls in
  // the middle of the operation that the refresh button starts, not before or after it.
  await page.route(/\/auth\/me$/, async route => {
    await expectFilled('while an operation runs')
    await route.continue()
  })
  const sessionChecked = page.waitForResponse(/\/auth\/me$/)
  await page.locator('[data-refresh]').first().dispatchEvent('click')
  await sessionChecked
  // The button is enabled again when the operation is over, so the save below doesn't compete with
  // it.
  await expect.poll(() => page.locator('[data-refresh]').first().isEnabled()).toBe(true)

  // Added only now, so that everything loaded before came from the real service. The save is
  // answered here with a refusal and never reaches it.
  await page.route(path, route => route.fulfill({ status: 422, json: { message: 'Нет' } }))
  const refused = page.waitForResponse(path)
  await page.locator(form).first().locator(save).click()
  await refused
  // The visible error shows that the page has handled the refusal. The response alone would not
  // prove that it has rendered again.
  await page.locator('.status-error').waitFor()
  await expectFilled('after a refusal')
  // Frees the page before the worker takes its next form, which keeps the number of open pages
  // low.
  await page.close()
  // The browser logs the refused save as an error.
  errors.splice(0, errors.length, ...errors.filter(error => !error.includes('422')))
}

async function reportFirstSession(): Promise<void> {
  const { page } = await run.visit({ as: 'athlete' })
  await page.getByRole('button', { name: 'Факт', exact: true }).click()
  await page.locator(`${REPORT} > summary`).first().click()
  await page.getByRole('button', { name: 'По плану' }).click()
  await page.getByRole('button', { name: 'Сохранить тренировку' }).click()
  // Returns only after the confirmation, so the callers can rely on a saved report.
  await page.getByText('Отчёт сохранён').waitFor()
}

/** Changes every control of the form. Checkboxes and radio buttons come first, because some enable other fields. */
async function fillIn(page: Page, form: string): Promise<void> {
  // Both calls query the form anew, so a field that a checkbox has enabled or added in the first
  // call is found by the second.
  await changeControls(page, form, 'checkboxes')
  await changeControls(page, form, 'other fields')
}

/**
 * Changes all enabled controls of one kind in one step. Between two steps, a response could render the form again, and
 * the test would fill in the removed one.
 */
function changeControls(page: Page, form: string, kind: 'checkboxes' | 'other fields'): Promise<void> {
  // The function is sent to the browser and can't see variables of this file. The selectors and
  // the kind therefore travel as an argument.
  return page.evaluate(
    ([selector, controls, wantedKind]) => {
      for (const control of document.querySelector(selector)?.querySelectorAll<Control>(controls) ?? []) {
        const isCheckbox = control.type === 'checkbox' || control.type === 'radio'
        // Skips controls of the other kind: in the pass for checkboxes, a text field compares
        // false with true. Disabled controls are left as they are, since a person couldn't change
        // them either.
        if (isCheckbox !== (wantedKind === 'checkboxes') || control.disabled) continue
        if (isCheckbox) {
          // Turns a checkbox over. In a group of radio buttons, each is clicked in turn, so the
          // last enabled one ends up chosen.
          control.click()
          continue
        }
        // Takes the last option, which differs from a preselected first one as soon as there are
        // two.
        if (control instanceof HTMLSelectElement) control.selectedIndex = control.options.length - 1
        else if (control.type === 'datetime-local') {
          // A field with a `step` gets seconds as well. Both values are earlier than the 21:00 at
          // which the run starts, so they don't lie in the future.
          control.value = control.getAttribute('step') ? '2026-03-11T18:30:15' : '2026-03-11T18:30'
        } else if (control.type === 'time') control.value = '18:30'
        else if (control.type === 'email') control.value = 'povar@kaldrin.example'
        else if (control instanceof HTMLInputElement && control.type === 'date') control.value = control.max
        else if (control instanceof HTMLInputElement && 'number' in control.dataset) {
          // Takes 7 or the minimum, whichever is larger: a minimum of 40 gives 40. A missing
          // minimum is an empty string, which counts as 0 and gives 7.
          control.value = String(Math.max(7, Number(control.min)))
        } else control.value = 'Колено беспокоит'
        // Setting a value by script fires no events, so the page wouldn't notice the change. Both
        // events bubble, so listeners on the form or above it hear them too.
        control.dispatchEvent(new Event('input', { bubbles: true }))
        control.dispatchEvent(new Event('change', { bubbles: true }))
      }
    },
    [form, CONTROLS, kind] as const,
  )
}

/**
 * The three elements share `type`, `value` and `disabled`. What only one of them has, such as
 * `options` or `max`, needs an `instanceof` check first.
 */
type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement
/** Leaves out controls whose change links a workout, fills in other fields or unchecks the confirmations. */
const CONTROLS =
  ':is(input, select, textarea):not([type=hidden], [readonly], [data-device-workout-link], [data-nutrition-catalog-recipe], [data-nutrition-kitchen-restriction])'

/** Returns the name and the value of each control, and for checkboxes and radio buttons whether they are checked. */
function readControls(page: Page, form: string): Promise<string[]> {
  // Reads all controls in one browser step, so the list shows a single moment. If the form is
  // gone, the list is empty and differs from the snapshot. Radio buttons with the same name each
  // get an entry, so a changed choice shows as well.
  return page.evaluate(
    ([selector, controls]) =>
      Array.from(
        document.querySelector(selector)?.querySelectorAll<HTMLInputElement>(controls) ?? [],
        ({ checked, name, type, value }) =>
          `${name}: ${type === 'checkbox' || type === 'radio' ? checked : value}`,
      ),
    [form, CONTROLS] as const,
  )
}
