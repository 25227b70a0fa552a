import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { PhonePlatform } from '../../phone/phone'
import type { DemoUser } from '../demo-session'
import { BrowserRun, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  // What is filled in has happened by then.
  run = await BrowserRun.start(new Date('2026-03-11T21:00:00'))
})
afterAll(() => run.stop())

interface FormCase {
  name: string
  as: DemoUser
  phone?: PhonePlatform
  tab: string
  /** What has to be pressed until the form is on the page. */
  open: string[]
  form: string
  save: string
  /** Where a save goes. */
  path: RegExp
}

const SESSION = '[data-mobile-plan-session] > summary'
const REPORT = '[data-execution-session-key]'
const WATCH_SETUP = '[data-keep=watch-setup]'

/** Every form that is filled in while the application goes on around it. */
const FORMS: FormCase[] = [
  {
    name: 'the report of a session',
    as: 'athlete',
    tab: 'Факт',
    open: [
      `${REPORT}:nth-of-type(2) > summary`,
      '[data-diary-completion=modified]',
      '[data-diary-blocker=pain_or_restriction]',
    ],
    form: `${REPORT}[open]`,
    save: '[data-execution-save-session]',
    path: /\/execution$/,
  },
  {
    name: 'the questionnaire of the morning',
    // Without a watch every answer is typed.
    as: 'timur@kaldrin.example',
    tab: 'Готовность',
    open: [],
    form: '[data-readiness-form]',
    save: '.primary-action',
    path: /\/readiness$/,
  },
  {
    name: 'the correction of a report',
    as: 'coach',
    tab: 'Факт',
    open: ['details:has(> div > [data-coach-execution-correction-form]) > summary'],
    form: '[data-coach-execution-correction-form]',
    save: '.primary-action',
    path: /\/coach\/athletes\/[^/]+\/execution\/[^/]+$/,
  },
  {
    name: 'the comment on a day',
    as: 'coach',
    tab: 'Факт',
    open: [],
    form: '[data-coach-diary-form]',
    save: '.primary-action',
    path: /\/coach\/diary$/,
  },
  {
    name: 'the answer to a report',
    as: 'coach',
    tab: 'Входящие',
    open: ['[data-coach-day-shift="-1"]', '[data-coach-inbox-athlete=athlete-magomed]'],
    form: '[data-coach-inbox-response-form]',
    save: '.primary-action',
    path: /\/coach\/diary$/,
  },
  {
    name: 'a new prescription',
    as: 'coach',
    tab: 'Планы',
    open: [SESSION, 'details:has(> [data-assigned-exercise-edit]) > summary'],
    form: '[data-assigned-exercise-edit]',
    save: '.primary-action',
    path: /\/exercises\/[^/]+$/,
  },
  {
    name: 'the cancellation of a session',
    as: 'coach',
    tab: 'Планы',
    open: [SESSION, '[data-session-status-action] > summary'],
    form: '[data-assigned-session-status]',
    save: '.danger-action',
    path: /\/sessions\/[^/]+\/status$/,
  },
  {
    name: 'a new recipe',
    as: 'coach',
    tab: 'Питание',
    open: ['[data-nutrition-view=recipes]', '[data-nutrition-recipe-new]'],
    form: '[data-nutrition-recipe-editor]',
    save: 'button.primary-action',
    path: /\/recipes$/,
  },
  {
    name: 'the result of a start',
    as: 'coach',
    tab: 'Старты',
    open: [],
    form: '[data-competition-result-form]',
    save: '.primary-action',
    path: /\/competition-results$/,
  },
  {
    name: 'the key of a watch, and the city of its weather',
    as: 'athlete',
    phone: 'android',
    tab: 'Часы',
    open: ['[data-watch-settings-open]', `${WATCH_SETUP} > summary`],
    form: WATCH_SETUP,
    save: '[data-direct-watch-weather-save]',
    path: /\/v1\/search\?/,
  },
  {
    name: 'a new version of a menu',
    as: 'coach',
    tab: 'Питание',
    open: ['[data-nutrition-edit]'],
    form: '[data-nutrition-draft-form]',
    save: '.primary-action',
    path: /\/nutrition\/orders\/[^/]+\/versions$/,
  },
  {
    name: 'what an athlete should eat',
    as: 'coach',
    tab: 'Питание',
    open: ['details:has(> [data-nutrition-daily-target-form]) > summary'],
    form: '[data-nutrition-daily-target-form]',
    save: 'fieldset > button',
    path: /\/nutrition\/daily-targets\/[^/]+\/versions$/,
  },
  {
    name: 'the invitation of a cook',
    as: 'coach',
    tab: 'Питание',
    open: ['details:has([data-nutrition-invitation-form]) > summary'],
    form: '[data-nutrition-invitation-form]',
    save: '.primary-action',
    path: /\/nutrition\/canteens\/[^/]+\/invitations$/,
  },
]

test('every form stays as it was typed, ticked and chosen', async () => {
  await reportFirstSession()
  // More pages at once would wait for each other longer than the application waits for an answer.
  const waiting = [...FORMS]
  const checkWaiting = async () => {
    for (let next = waiting.shift(); next; next = waiting.shift()) await checkForm(next)
  }
  await Promise.all([checkWaiting(), checkWaiting(), checkWaiting()])
})

test('a comma is a decimal sign, whatever the language of the phone, and bounds and steps hold', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.getByRole('button', { name: 'Планы', exact: true }).click()
  await page.getByLabel('Выбрать спортсмена').selectOption('athlete-artyom')
  await page.locator('[data-mobile-plan-session] > summary').first().click()
  await page.getByText('Изменить задание').first().click()

  const weight = page.getByLabel('Вес, кг').first()
  const type = async (text: string) => {
    await weight.fill('')
    await weight.pressSequentially(text)
    await weight.press('Enter')
  }
  await type('72,3')
  await page.getByText('Проверьте значение этого поля.').waitFor()
  expect(await weight.evaluate((field: HTMLInputElement) => field.validationMessage)).toBe(
    'Число от 0 до 1000 с шагом 0,5',
  )
  const sent = page.waitForRequest(request => request.method() === 'PATCH')
  await type('72,5')
  expect((await sent).postDataJSON()).toMatchObject({ targetWeightKg: 72.5 })
})

async function checkForm(formCase: FormCase): Promise<void> {
  const { as, form, name, open, path, phone, save, tab } = formCase
  const { page, errors } = await run.visit({
    as,
    ...(phone && { phone }),
  })
  await page.getByRole('button', { name: tab, exact: true }).click()
  const isOfAthlete = as === 'coach' && tab !== 'Входящие'
  if (isOfAthlete) await page.locator('[data-athlete-select]').first().selectOption('athlete-artyom')
  for (const selector of open) await page.locator(selector).first().click()
  await settled(page)
  await fillIn(page, form)
  const filled = await readControls(page, form)
  expect(filled, name).not.toEqual([])
  const expectFilled = async (when: string) =>
    expect(await readControls(page, form), `${name}, ${when}`).toEqual(filled)

  await page.context().setOffline(true)
  await expectFilled('without a network')
  const refreshed = page.waitForResponse(/\/plans\/assigned/)
  await page.context().setOffline(false)
  await refreshed
  await settled(page)
  await expectFilled('after a background refresh')

  await page.route(/\/auth\/me$/, async route => {
    await expectFilled('while an operation runs')
    await route.continue()
  })
  const asked = page.waitForResponse(/\/auth\/me$/)
  await page.locator('[data-refresh]').first().dispatchEvent('click')
  await asked
  await expect.poll(() => page.locator('[data-refresh]').first().isEnabled()).toBe(true)

  await page.route(path, route => route.fulfill({ status: 422, json: { message: 'Нет' } }))
  const refused = page.waitForResponse(path)
  await page.locator(form).first().locator(save).click()
  await refused
  await page.locator('.status-error').waitFor()
  await expectFilled('after a refusal')
  await page.close()
  // The browser itself logs every refusal.
  errors.splice(0, errors.length, ...errors.filter(error => !error.includes('422')))
}

async function reportFirstSession(): Promise<void> {
  const { page } = await run.visit({ as: 'athlete' })
  await page.getByRole('button', { name: 'Факт', exact: true }).click()
  await page.locator(`${REPORT} > summary`).first().click()
  await page.getByRole('button', { name: 'По плану' }).click()
  await page.getByRole('button', { name: 'Сохранить тренировку' }).click()
  await page.getByText('Отчёт сохранён').waitFor()
}

/** Boxes first: some of them let other fields take an answer. */
async function fillIn(page: Page, form: string): Promise<void> {
  await fill(page, form, true)
  await fill(page, form, false)
}

/** In one turn of the page: between two, a read may have drawn the form anew, and the old one would be filled in. */
function fill(page: Page, form: string, isForBoxes: boolean): Promise<void> {
  return page.evaluate(
    ([selector, controls, wantsBoxes]) => {
      for (const control of document.querySelector(selector)?.querySelectorAll<Control>(controls) ?? []) {
        const isBox = control.type === 'checkbox' || control.type === 'radio'
        if (isBox !== wantsBoxes || control.disabled) continue
        if (wantsBoxes) {
          control.click()
          continue
        }
        if (control instanceof HTMLSelectElement) control.selectedIndex = control.options.length - 1
        else if (control.type === 'datetime-local') {
          control.value = control.getAttribute('step') ? '2026-03-11T18:30:15' : '2026-03-11T18:30'
        } else if (control.type === 'time') control.value = '18:30'
        else if (control.type === 'email') control.value = 'povar@kaldrin.example'
        else if (control instanceof HTMLInputElement && control.type === 'date') control.value = control.max
        else if (control instanceof HTMLInputElement && 'number' in control.dataset) {
          control.value = String(Math.max(7, Number(control.min)))
        } else control.value = 'Колено беспокоит'
        control.dispatchEvent(new Event('input', { bubbles: true }))
        control.dispatchEvent(new Event('change', { bubbles: true }))
      }
    },
    [form, CONTROLS, isForBoxes] as const,
  )
}

type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement
/** What links a record, fills in others or forbids them is left alone. */
const CONTROLS =
  ':is(input, select, textarea):not([type=hidden], [readonly], [data-device-workout-link], [data-nutrition-catalog-recipe], [data-nutrition-kitchen-restriction])'

function readControls(page: Page, form: string): Promise<string[]> {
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
