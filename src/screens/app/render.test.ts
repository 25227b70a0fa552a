// @vitest-environment happy-dom
import { beforeEach, describe, expect, it } from 'vitest'
import { answerRequests } from '../../../tests/api-answers'
import { createDefaultHealthSyncReliabilityState } from '../../integrations/health-sync-reliability-store'
import { html, type Markup, setMarkup } from '../../lib/markup'
import { createEmptySnapshot } from '../../storage/snapshot'
import type { MobileUser } from '../../types/session'
import { MobileApp } from './mobile-app'
import { createAppState } from './state'

const ATHLETE: MobileUser = {
  id: 'user-1',
  fullName: 'Тимур Алиханов',
  email: 'timur@kaldrin.example',
  role: 'athlete',
  athleteId: 'athlete-1',
}

let app: MobileApp

beforeEach(() => {
  answerRequests({})
  document.body.innerHTML = '<div id="app"></div>'
  app = openApp(ATHLETE)
})

describe('a render while the athlete types in the session diary', () => {
  let field: HTMLTextAreaElement

  beforeEach(() => {
    app.update({ selectedScreen: 'results' })
    field = openField(html`<section data-athlete-session-diary><textarea></textarea></section>`)
    field.value = 'abc'
    field.setSelectionRange(2, 2)
  })

  it('leaves the field alone, shows the message and owes one render', () => {
    app.update({ isOnline: false, message: 'Офлайн-режим включён' })
    app.updateInBackground({ isOnline: true, message: 'Интернет появился', error: 'Сервер недоступен' })
    app.update({ isOnline: false })

    expect(document.activeElement).toBe(field)
    expect([field.value, field.selectionStart]).toEqual(['abc', 2])
    expect(readLines()).toEqual(['Интернет появился', 'Сервер недоступен'])
    expect(app.deferredTrainingRender).toBe(true)

    field.blur()
    app.render()
    expect(field.isConnected).toBe(false)
    expect(app.deferredTrainingRender).toBe(false)
  })

  it.each([
    ['an error of what the athlete did', { error: 'Выберите, как прошла тренировка.' }],
    ['the start of an operation', { isBusy: true }],
    ['another day', { selectedDayDate: '2024-02-29' }],
  ])('draws %s at once', (_case, patch) => {
    app.update(patch)
    expect(field.isConnected).toBe(false)
  })
})

it('keeps a pressed button until its click has been handled', () => {
  const button = app.root.querySelector('[data-screen="results"]') as HTMLButtonElement
  app.trainingPointerActive = true
  app.update({ message: 'x' })
  expect(button.isConnected).toBe(true)
  expect(readLines()).toEqual(['x', ''])

  app.trainingPointerActive = false
  button.click()
  expect(app.state.selectedScreen).toBe('results')
  expect(button.isConnected).toBe(false)
})

it('never takes a field from the user for a result that nobody waits for', () => {
  const field = openField(html`<input name="key">`)
  app.updateInBackground({ isOnline: false })
  expect(document.activeElement).toBe(field)
  app.update({ isOnline: true })
  expect(field.isConnected).toBe(false)
})

it('shows a page even when stored records hold unreadable times', () => {
  app.update({ data: { ...app.state.data, savedAt: 'вчера' } })
  expect(app.root.querySelector('.bottom-nav')).not.toBeNull()
})

function openApp(user: MobileUser): MobileApp {
  const root = document.querySelector('#app') as HTMLElement
  const started = new MobileApp(
    root,
    createAppState({
      aiReviewByDay: {},
      coachReadinessChartMetrics: [],
      coachReadinessChartPeriod: 30,
      connection: { session: 'verified', failedReads: [] },
      data: createEmptySnapshot(),
      healthDataConsent: {
        version: '1',
        status: 'declined',
        grantedAt: null,
        declinedAt: null,
        revokedAt: null,
        rawExternalAiAllowed: false,
        purposes: [],
      },
      healthSyncReliability: createDefaultHealthSyncReliabilityState(),
      nutritionDrafts: {},
      nutritionInvitationAcceptanceDraft: null,
      queue: [],
      selectedAthleteId: null,
      selectedScreen: 'dashboard',
      session: { apiBaseUrl: 'https://api.kaldrin.example/api/v1', sessionToken: 'token', user },
    }),
  )
  started.render()
  return started
}

/** Stands for a form of the open screen: the shell knows no field of its own. */
function openField<Field extends HTMLElement>(markup: Markup): Field {
  const panel = app.root.querySelector('.screen-panel') as HTMLElement
  setMarkup(panel, markup)
  const field = panel.querySelector('input, textarea') as Field
  field.focus()
  return field
}

function readLines(): (string | undefined)[] {
  const lines = app.root.querySelectorAll('[data-status-message], [data-status-error]')
  return [...lines].map(line => line.textContent?.trim())
}
