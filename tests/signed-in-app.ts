import { expect, onTestFinished, vi } from 'vitest'
import { createMobileConnectionState } from '../src/lib/connection-status'
import { MobileApp } from '../src/screens/app/mobile-app'
import { loadStoredState } from '../src/screens/app/stored-state'
import { type AppState, createAppState } from '../src/screens/common/state'
import { SESSION_KEY } from '../src/storage/signed-in-user'
import type { MobileUser } from '../src/types/session'
import { ServerLine } from './app/server-line'

export const COACH: MobileUser = {
  id: 'coach',
  fullName: 'Асель Нурланова',
  email: 'asel@kaldrin.example',
  role: 'coach',
  athleteId: null,
}

export const ATHLETE: MobileUser = {
  id: 'user-anna',
  fullName: 'Анна Ким',
  email: 'anna@kaldrin.example',
  role: 'athlete',
  athleteId: 'anna',
}

/**
 * The response bodies of the server by path. Other paths get status 500. A test may change them at any time.
 */
export type ServerRecords = Record<string, object>

export interface SignedInApp {
  app: MobileApp
  server: ServerLine
  records: ServerRecords
}

/**
 * Starts the application on the test's own DOM for a signed-in user, with a server that has only a few
 * records.
 */
export function openSignedInApp(user: MobileUser, state: Partial<AppState> = {}): SignedInApp {
  localStorage.clear()
  document.body.innerHTML = '<div id="app"></div>'
  const records: ServerRecords = { '/auth/me': { user } }
  const server = new ServerLine(request => {
    const record = records[new URL(request.url).pathname.replace('/api/v1', '')]
    return record ? Response.json(record) : new Response(null, { status: 500 })
  })
  vi.stubGlobal('fetch', server.fetch)
  onTestFinished(() => {
    vi.unstubAllGlobals()
    expect(server.unlisted).toEqual([])
  })

  const session = { apiBaseUrl: `${location.origin}/api/v1`, sessionToken: 'token', user }
  localStorage.setItem(SESSION_KEY, JSON.stringify({ ...session, sessionToken: null }))
  const root = document.querySelector('#app') as HTMLElement
  const connection = createMobileConnectionState(true)
  const app = new MobileApp(root, createAppState({ ...loadStoredState(), connection, session }))
  // Stops timers that would run after the test, when the DOM is gone.
  onTestFinished(() => {
    app.nutrition.draftStore.cancelNutritionDraftPersistence()
    app.state.message = null
    app.statusLines.beginStay()
    // Makes operations that still run stop before their next request.
    app.sessionGeneration += 1
  })
  app.update({ selectedScreen: 'dashboard', ...state })
  return { app, server, records }
}

/** Waits until the application has processed all responses, except those that the test holds back. */
export async function settle(server: ServerLine): Promise<void> {
  for (let quietTurns = 0; quietTurns < 3; quietTurns += 1) {
    await new Promise(resolve => setImmediate(resolve))
    if (server.underWay.size > 0) quietTurns = 0
  }
}
