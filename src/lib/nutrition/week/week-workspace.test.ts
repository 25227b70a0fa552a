/*
 * Runs a save during which one of two days was edited, and checks the workspace that is left.
 */
import { expect, it } from 'vitest'
import { createDefaultNutritionCoachDraft } from '../order/order-draft'
import { applySavedNutritionWeek, createNutritionWeekWorkspace } from './week-workspace'

const WEEK = { athleteId: 'anna', canteenId: 'kitchen', startDate: '2026-03-09' }

it('after a save, keeps only the day that was edited during the request, based on the saved version', () => {
  const createDay = (date: string) => createDefaultNutritionCoachDraft(date, 'anna', 'kitchen', date)
  const [monday, tuesday] = [createDay('2026-03-09'), createDay('2026-03-10')]
  // The note makes Tuesday's JSON differ from the draft that was sent. Monday is the same in both,
  // so it is dropped.
  const typed = { ...tuesday, restrictionNotes: 'Соус отдельно' }
  const workspace = {
    ...createNutritionWeekWorkspace(WEEK),
    drafts: { '2026-03-09': monday, '2026-03-10': typed },
    mutationIntent: { fingerprint: 'f', idempotencyKey: 'k' },
  }
  const stored = { id: 'o', currentVersion: 2, publishedVersion: null, versions: [] }
  const order = { ...stored, athleteId: 'anna', canteenId: 'kitchen', serviceDate: '2026-03-10' }
  const response = { ...WEEK, days: [{ date: '2026-03-10', order: { order } }] }
  // Tuesday keeps its text but takes version 2 and order 'o' from the response. The fresh
  // workspace in the expected value has a null mutationIntent, so the intent of the finished
  // request must be cleared.
  expect(
    applySavedNutritionWeek(workspace, { '2026-03-09': monday, '2026-03-10': tuesday }, response),
  ).toEqual({
    ...createNutritionWeekWorkspace(WEEK),
    drafts: { '2026-03-10': { ...typed, baseVersion: 2, sourceOrderId: 'o' } },
  })
})
