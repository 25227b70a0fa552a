// @vitest-environment happy-dom
import { describe, expect, it, vi } from 'vitest'
import { blockOf, makePlan, sessionOf } from '../../../tests/records'
import { ATHLETE, COACH, openSignedInApp } from '../../../tests/signed-in-app'
import { loadFormDraft, saveFormDraft } from '../../storage/form-drafts'
import { createEmptySnapshot } from '../../storage/snapshot'
import { createPendingAction } from '../../sync/pending-action'
import type { MobileUser } from '../../types/session'
import type { PendingSyncAction, SyncActionKind } from '../../types/sync'

/**
 * The plan in `openAppWithWrite` lies on this day, and the readiness form is opened for it.
 */
const YESTERDAY = '2025-03-10'

describe('a refused readiness entry of yesterday', () => {
  // The time is built from local parts (month 2 is March), so the expected 07:05 holds in each
  // time zone in which the tests run.
  const body = {
    entryDate: YESTERDAY,
    painLevel: 0,
    illnessFlag: true,
    feverFlag: false,
    observationContext: {
      observedAt: new Date(2025, 2, 10, 7, 5).toISOString(),
      trainingRelation: 'rest_day',
    },
  }

  it('restores a refused readiness entry with all answers in the form of its day', () => {
    const { app, scope, press } = openAppWithWrite('readiness', body)
    press()
    // The answers come back as text, and 0 and `false` must not turn into empty fields.
    expect(loadFormDraft(scope)).toEqual({
      entryDate: YESTERDAY,
      painLevel: '0',
      illnessFlag: 'true',
      feverFlag: 'false',
      observedAt: '2025-03-10T07:05:00',
      trainingRelation: 'rest_day',
    })
    expect(app.state).toMatchObject({
      selectedScreen: 'readiness',
      readinessSelectedDate: YESTERDAY,
      readinessEditMode: true,
      selectedDayDate: YESTERDAY,
    })
    // Restoring only copies the input into a draft. The write itself must stay in the queue.
    expect(app.state.queue).toHaveLength(1)
  })

  it('does not replace newer input with a refused readiness entry if the athlete declines', () => {
    const { app, scope, press } = openAppWithWrite('readiness', body)
    // Differs from the queued `painLevel` of 0, which is what makes `openQueuedWrite` ask before
    // it overwrites the draft.
    const typed = { painLevel: '4' }
    saveFormDraft(scope, typed)
    vi.stubGlobal('confirm', () => false)
    press()
    expect(loadFormDraft(scope)).toEqual(typed)
    // Declining stops before the state is updated, so the screen doesn't change either.
    expect(app.state.selectedScreen).toBe('dashboard')
  })
})

it('opens the day and the athlete of the plan for a coach, and closes an open workout', () => {
  // `entryDate` deliberately differs from the day of the plan: the expected date below shows that
  // the plan's day takes precedence.
  const body = { assignedPlanId: 'plan', entryDate: '2025-01-01' }
  // A pending coach entry is not restored into a form, so the athlete's day opens instead of the
  // inbox or the results.
  const { app, press } = openAppWithWrite('coach-diary', body, COACH, 'pending')
  // Sets another athlete and an open workout first, so that the expectations can't pass on the
  // initial state.
  app.update({ coachDeviceWorkoutDetailId: 'run', selectedAthleteId: 'boris' })
  press()
  expect(app.state).toMatchObject({
    coachDeviceWorkoutDetailId: null,
    selectedScreen: 'athletes',
    selectedAthleteId: 'anna',
    selectedDayDate: YESTERDAY,
    executionDateFilter: YESTERDAY,
  })
})

it('opens the training session of a queued report for an athlete', () => {
  const { app, press } = openAppWithWrite('execution', {
    assignedPlanId: 'plan',
    assignedBlockId: 'strength',
  })
  press()
  // The queued block belongs to the second session of the day, so opening merely the first one
  // would fail here.
  const open = app.root.querySelector<HTMLElement>('[data-execution-session-key][open]')
  expect(open?.dataset['executionSessionId']).toBe('evening')
})

/** Opens the app with one write in the queue. `press` presses the button that opens this write. */
function openAppWithWrite(
  kind: SyncActionKind,
  body: object,
  user: MobileUser = ATHLETE,
  status: PendingSyncAction['status'] = 'invalid',
) {
  const plan = makePlan('plan', YESTERDAY)
  // Two sessions on one day, each with one block, so that a session must be found by its block.
  const sessions = [sessionOf([blockOf('run')]), sessionOf([blockOf('strength')], { id: 'evening' })]
  const { app } = openSignedInApp(user, {
    data: {
      ...createEmptySnapshot(),
      assignedPlans: [{ ...plan, day: { ...plan.day, sessions } }],
    },
    queue: [{ ...createPendingAction(kind, body, user.id, user.role), status }],
  })
  // The scope of the athlete's readiness form, even if the app is opened for a coach. Only the
  // readiness tests use it.
  const scope = {
    apiBaseUrl: app.state.session.apiBaseUrl,
    ownerUserId: ATHLETE.id,
    athleteId: 'anna',
    kind: 'readiness',
    day: YESTERDAY,
  } as const
  // Looks up the button at the time of the press, after any update of the app. A missing button is
  // not reported here, but leaves the state unchanged.
  const press = () => app.root.querySelector<HTMLElement>('[data-queue-open]')?.click()
  return { app, scope, press }
}
