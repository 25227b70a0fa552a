// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import type { CoachDiaryInboxStatus } from '../../lib/coach-review/inbox'
import { type Markup, toFragment } from '../../lib/markup'
import type { HealthSyncObservabilityEvent } from '../../types/health-sync-report'
import type { NutritionCanteenOrderView } from '../../types/nutrition'
import type { PartialCoachDaySummary } from '../../types/training-day'
import { renderCoachDiaryInboxStatus } from '../coach-review/inbox-status.view'
import { renderHealthSyncObservabilityEvents } from '../device-health/sync-report.view'
import { renderCanteenNutritionOrder } from '../nutrition/day/canteen-order.view'
import { renderAthleteTodayReadinessOverview } from '../training/home/athlete-home.view'

/**
 * The cast lets the object leave out the other fields of the type. One of the two blocks is
 * completed, so the first case expects `1/2`, followed by the status label in lower case.
 */
const summary = {
  statusLabel: 'Частично',
  blockCount: 2,
  completedBlockCount: 1,
  exerciseCount: 0,
} as PartialCoachDaySummary
/**
 * The expected line of the second case ends with this number of attempts, 2.
 */
const event = { attemptCount: 2, reasonCode: 'queued_retry' } as HealthSyncObservabilityEvent
const order = {
  athleteServiceCode: 'К-17',
  kitchenRestrictionCodes: [] as string[],
  meals: [] as NutritionCanteenOrderView['meals'],
  serviceDate: '2026-03-11',
  status: 'sent',
  version: 3,
} as NutritionCanteenOrderView

// Each row holds the end of the test's name, a function that renders, and a text that must appear.
// The views are wrapped in functions so that they run inside the test, after `navigator` is
// replaced, and not while the table is built.
it.each<[string, () => Markup, string]>([
  [
    'a day by its numbers of completed blocks',
    () => renderAthleteTodayReadinessOverview({ readinessEntry: null, summary }, []),
    'Выполнение 1/2 частично',
  ],
  [
    'an event of a health sync with the source of the data',
    () => renderHealthSyncObservabilityEvents([event], 'health_connect', 'ru'),
    'Health Connect · ещё не было · попыток: 2',
  ],
  [
    'a canteen order outside the list',
    () => renderCanteenNutritionOrder({ isBusy: false, isOnline: true }, order),
    'Принять версию 3',
  ],
  [
    'a report with an unknown status as received',
    () => renderCoachDiaryInboxStatus('filed' as CoachDiaryInboxStatus),
    'Получен',
  ],
])('shows %s', (_, render, text) => {
  // Replaces the whole object, so a view that reads another property of `navigator` gets undefined
  // here. The next line joins runs of whitespace into one space, because the templates contain
  // line breaks.
  vi.stubGlobal('navigator', { language: 'ru' })
  expect(toFragment(render()).textContent?.replace(/\s+/g, ' ')).toContain(text)
})
