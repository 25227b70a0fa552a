import {
  getDeviceRestingHrForReadiness,
  getDeviceSleepHoursForReadiness,
} from '../../lib/device-health/day/readiness-autofill'
import { html, type Markup } from '../../lib/markup'
import type { ReadinessDraft } from '../../lib/readiness/readiness-form'
import type { DeviceHealthDailySummary } from '../../types/device-health'
import type { ReadinessEntry } from '../../types/readiness'
import { formatReadinessDeviceHealthSyncLabel } from '../common/watch-source-texts'

/** What the watch can answer of a morning. */
export interface ReadinessWatchAutofill {
  restingHr: number | null
  sleepHours: number | null
  syncLabel: string
}

/** Which answers of the form are the watch's and not the athlete's. */
export type ReadinessWatchFieldSources = Record<'restingHr' | 'sleepHours', boolean>

export function getReadinessWatchAutofill(
  summary: DeviceHealthDailySummary | null,
): ReadinessWatchAutofill | null {
  const restingHr = getDeviceRestingHrForReadiness(summary)
  const sleepHours = getDeviceSleepHoursForReadiness(summary)
  if (restingHr === null && sleepHours === null) return null
  return { restingHr, sleepHours, syncLabel: formatReadinessDeviceHealthSyncLabel(summary) }
}

/** `values` is what the form shows, typed answers included. What was saved is the athlete's own. */
export function getReadinessWatchFieldSources(
  entry: Pick<ReadinessEntry, 'entryDate'> | null,
  values: Pick<ReadinessDraft, 'restingHr' | 'sleepHours'>,
  autofill: ReadinessWatchAutofill | null,
): ReadinessWatchFieldSources {
  const isFromWatch = (field: keyof ReadinessWatchFieldSources) =>
    !entry && areReadinessNumbersClose(values[field], autofill?.[field] ?? null)
  return { restingHr: isFromWatch('restingHr'), sleepHours: isFromWatch('sleepHours') }
}

export function renderReadinessWatchAutofillStatus(
  { restingHr, sleepHours }: ReadinessWatchFieldSources,
  autofill: ReadinessWatchAutofill | null,
): Markup | null {
  const parts = [sleepHours && 'сон', restingHr && 'пульс'].filter(Boolean)
  if (!autofill || parts.length === 0) return null
  return html`<p class="muted" data-readiness-watch-status>Часы: ${parts.join(' и ')} подставлены · <span class="figure-part">${autofill.syncLabel}</span></p>`
}

function areReadinessNumbersClose(value: number | null, watchValue: number | null): boolean {
  return value !== null && watchValue !== null && Math.abs(value - watchValue) < 0.05
}
