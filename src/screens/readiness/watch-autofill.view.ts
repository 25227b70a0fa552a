import {
  getDeviceRestingHrForReadiness,
  getDeviceSleepHoursForReadiness,
} from '../../lib/device-health/day/readiness-autofill'
import { html, type Markup } from '../../lib/markup'
import type { ReadinessDraft } from '../../lib/readiness/readiness-form'
import type { DeviceHealthDailySummary } from '../../types/device-health'
import type { ReadinessEntry } from '../../types/readiness'
import { formatReadinessDeviceHealthSyncLabel } from '../common/watch-source-texts'

/** The values from the watch that fill in the readiness form. */
export interface ReadinessWatchAutofill {
  restingHr: number | null
  sleepHours: number | null
  syncLabel: string
}

/** True for each field whose value comes from the watch and was not changed by the athlete. */
export type ReadinessWatchFieldSources = Record<'restingHr' | 'sleepHours', boolean>

export function getReadinessWatchAutofill(
  summary: DeviceHealthDailySummary | null,
): ReadinessWatchAutofill | null {
  const restingHr = getDeviceRestingHrForReadiness(summary)
  const sleepHours = getDeviceSleepHoursForReadiness(summary)
  if (restingHr === null && sleepHours === null) return null
  return { restingHr, sleepHours, syncLabel: formatReadinessDeviceHealthSyncLabel(summary) }
}

/**
 * Compares the values in the form with those of the watch. A saved or queued `entry` has no watch fields,
 * because the athlete has confirmed its values.
 */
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
