/*
 * Checks through the API how comments of a coach affect other records: an acknowledged response
 * changes the athlete's reports, and a comment preserves a plan that is deleted. All tests use the
 * one demo API created below, with athletes and plans from its demo data.
 */
import { describe, expect, it } from 'vitest'
import { createDemoApi } from '../../tests/demo-api'

const TODAY = '2026-03-11'
const { fetchResults, request } = createDemoApi()

it('adds the ID of an acknowledged coach response to all reports of the session', async () => {
  const yesterday = await request(`GET /coach/athletes/athlete-magomed/execution?entryDate=2026-03-10`, {
    as: 'trener',
  })
  // One report is enough as the source, although the session has several.
  const [source] = yesterday.body.results
  const coachResponse = {
    recordType: 'coach_diary_response',
    schemaVersion: 1,
    sourceExecutionResultId: source.id,
    decision: 'no_change',
    message: 'Хорошо',
    sourceAuthority: 'coach_entered',
    requiresAcknowledgement: true,
    noAutoApply: true,
  }
  // The notes contain the response as JSON after a marker. With plain text, the entry would be an
  // ordinary comment and the acknowledgement below would get a 404.
  const saved = await request('POST /coach/diary', {
    as: 'trener',
    body: {
      athleteId: 'athlete-magomed',
      assignedPlanId: source.assignedPlanId,
      entryDate: '2026-03-10',
      scope: 'tasks',
      assignedBlockIds: [source.assignedBlockId],
      assignedExerciseIds: [],
      notes: `KALDRIN_COACH_RESPONSE_V1:${JSON.stringify(coachResponse)}`,
    },
  })
  const { id } = saved.body.entry
  // Another athlete is refused, and only then does the recipient acknowledge the same entry.
  expect((await request(`POST /diary/${id}/acknowledgement`, { as: 'artyom' })).status).toBe(404)
  expect((await request(`POST /diary/${id}/acknowledgement`, { as: 'magomed' })).status).toBe(200)
  const after = await fetchResults('magomed', '2026-03-10')
  // The response names a single report, but all three reports of that day must contain the ID of
  // the entry.
  expect(after).toHaveLength(3)
  for (const result of after) expect(result.notes).toContain(`"acknowledgedCoachResponseIds":["${id}"]`)
})

describe('a comment on the day of a future plan', () => {
  const [athleteId, entryDate] = ['athlete-timur', '2026-03-13']
  const assignedPlanId = `plan-timur-${entryDate}`
  const comment = { athleteId, assignedPlanId, entryDate, scope: 'day', notes: 'Отдохни' }
  const sendComment = (body: object) => request('POST /coach/diary', { as: 'trener', body })

  it('refuses a comment on a plan if the comment has another date than the plan', async () => {
    // The plan is for 2026-03-13 and the comment for 2026-03-11, so the request is invalid
    // although the plan exists.
    expect((await sendComment({ ...comment, entryDate: TODAY })).status).toBe(400)
  })

  it('keeps a removed future plan in the history if a coach has commented on it', async () => {
    // The comment must be saved before the plan is deleted, because it is the reason for keeping
    // the plan.
    expect((await sendComment(comment)).status).toBe(200)
    expect((await request(`DELETE /plans/assigned/${assignedPlanId}`, { as: 'trener' })).body).toEqual({
      historyPreserved: true,
    })
    // With `limit=1`, the removed plan has to be the one that the history returns.
    const { body } = await request('GET /plans/assigned?scope=history&limit=1', { as: 'timur' })
    expect(body.assignedPlans.map(getId)).toEqual([assignedPlanId])
  })
})

function getId({ id }: { id: string }): string {
  return id
}
