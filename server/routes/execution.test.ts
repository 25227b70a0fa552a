/*
 * Sends requests to a demo API to check when the report of a block is stored, replaced or refused.
 * `prepareReport` picks a block from the plan of `vera` and returns a function that reports it
 * with chosen notes, idempotency key and session revision. The cases then change the session or
 * the report as the coach `trener` and compare statuses and stored results.
 */
import { describe, expect, it } from 'vitest'
import type { ExecutionResult } from '../../src/types/training'
import { createDemoApi } from '../../tests/demo-api'

const { fetchResults, fetchTodaysPlan, request } = createDemoApi()

const EMPTY_VALUES = {
  setsCompleted: null,
  repsCompleted: null,
  weightKg: null,
  durationMinutes: null,
  rpe: null,
}

describe('a report of a block', () => {
  it('stores one report for each idempotency key, and replaces it with a newer report of the same block', async () => {
    const { block, sendReport } = await prepareReport()
    const first = await sendReport('a', 'key-1')
    // The repeated key gets the first response again, although the notes differ.
    expect(await sendReport('changed on the way', 'key-1')).toMatchObject({ status: 200, body: first.body })
    await sendReport('b', 'key-2')
    const results = await fetchResults('vera')
    // Both keys lead to one record, because its ID consists of the plan ID and the block ID.
    expect(results.filter(result => result.assignedBlockId === block.id)).toMatchObject([{ notes: 'b' }])
  })

  it('refuses a report if its session was cancelled or restored after the form was opened', async () => {
    const { plan, session, sendReport } = await prepareReport()
    const path = `PATCH /plans/assigned/${plan.id}/sessions/${session.id}/status`
    const cancel = { as: 'trener', body: { status: 'cancelled', expectedRevision: 0, reason: 'Болезнь' } }
    expect((await request(path, cancel)).body.assignedPlan.day.cancelledSessions).toMatchObject([
      { id: session.id, statusRevision: 1, cancellationReason: 'Болезнь' },
    ])
    // The cancellation has raised the revision from 0 to 1, so repeating it with 0 is a conflict.
    expect((await request(path, cancel)).status).toBe(409)
    expect((await sendReport('c', 'key-3')).status).toBe(409)

    const restored = await request(path, { as: 'trener', body: { status: 'scheduled', expectedRevision: 1 } })
    expect(restored.body.assignedPlan.day.sessions.map(getId)).toEqual(plan.day.sessions.map(getId))
    // Restoring raises the revision to 2. The session is scheduled again, but a form opened at
    // revision 0 is still refused, while one that expects 2 passes.
    expect((await sendReport('c', 'key-4')).status).toBe(409)
    expect((await sendReport('c', 'key-5', 2)).status).toBe(200)
  })

  it('refuses to correct a report with an exercise that its block does not have', async () => {
    const path = 'coach/athletes/athlete-daria/execution'
    const { body } = await request(`GET /${path}?entryDate=2026-03-10`, { as: 'trener' })
    const exercise = { ...EMPTY_VALUES, assignedExerciseId: 'another', completed: true }
    const correction = { correctionReason: 'Уточнено', completed: true, exercises: [exercise] }
    const report = body.results.find(({ exerciseResults }: ExecutionResult) => !exerciseResults?.length)
    const response = await request(`PATCH /${path}/${report.id}`, { as: 'trener', body: correction })
    // `readExercises` refuses the unknown exercise before `correctExecution` runs, hence 409 and
    // not 400.
    expect(response.status).toBe(409)
  })
})

async function prepareReport() {
  const { plan, session, block } = await fetchTodaysPlan('vera', 0)
  const report = { ...EMPTY_VALUES, assignedPlanId: plan.id, assignedBlockId: block.id, completed: true }
  // The default of 0 plays a form that was opened before the status of the session changed.
  const sendReport = (notes: string, key: string, expectedSessionStatusRevision = 0) =>
    request('POST /execution', {
      as: 'vera',
      headers: { 'Idempotency-Key': key },
      body: { ...report, notes, expectedSessionStatusRevision },
    })
  return { plan, session, block, sendReport }
}

function getId({ id }: { id: string }): string {
  return id
}
