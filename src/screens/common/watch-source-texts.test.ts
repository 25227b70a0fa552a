// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { makeSummary } from '../../../tests/records'
import type { DeviceHealthDailySummary, WatchSourceResolution } from '../../types/device-health'
import {
  formatWatchProviderLabel,
  formatWatchSourceDescription,
  formatWatchSourceHint,
} from './watch-source-texts'

afterEach(() => {
  // Removes the stubbed platform, so that one row can't affect the next.
  vi.unstubAllGlobals()
})

/**
 * The hint shows `displayLabel` and the description starts with `reason`, so the last columns of
 * the linked-watch row depend on these texts.
 */
const fromWatch: WatchSourceResolution = {
  attempts: ['direct-watch'],
  confidence: 'high',
  displayLabel: 'Источник: Band',
  preferredProvider: 'direct-watch',
  reason: 'Band рядом.',
}
const huaweiInAppleHealth = makeSummary({ provider: 'apple-health', sourceDevice: 'HUAWEI Band' })

/**
 * Without a zone suffix the time is parsed as local, so the local date is 10 March in whichever
 * zone the test runs.
 */
const healthConnect = makeSummary({ syncedAt: new Date('2025-03-10T20:00:00').toISOString() })

/**
 * The order must match the parameters of the test callback, because each row is spread into them.
 */
type Case = [
  condition: string,
  platform: string,
  summary: DeviceHealthDailySummary | null,
  resolution: WatchSourceResolution | null,
  label: string,
  hint: string,
  description: RegExp,
]

// The rows pin down which input wins. On an iPhone without data, the platform beats a resolution
// that prefers the watch. With Health Connect data on an iPhone, the label and hint follow the
// data, but the description still follows the platform. Apple Health data on Android gets the
// iPhone description.
it.each<Case>([
  [
    'no data on an iPhone',
    'ios',
    null,
    fromWatch,
    'Apple Health',
    'Apple Health и разрешения iPhone',
    /^iPhone отдаёт/,
  ],
  [
    'data from Health Connect on an iPhone',
    'ios',
    healthConnect,
    null,
    'Health Connect',
    'Health Connect · 10 мар',
    /^iPhone отдаёт/,
  ],
  [
    'a Huawei watch in Apple Health',
    'android',
    huaweiInAppleHealth,
    null,
    'Huawei Health через Apple Health',
    'Huawei Health через',
    /^iPhone отдаёт/,
  ],
  [
    'data from Health Connect on Android',
    'android',
    healthConnect,
    fromWatch,
    'Health Connect',
    'Health Connect · 10 мар',
    /^Android читает/,
  ],
  [
    'no data, but a linked watch',
    'android',
    null,
    fromWatch,
    'Часы',
    'Источник: Band',
    /^Band рядом. Если источник не отдаст/,
  ],
  [
    'no data and no source',
    'android',
    null,
    null,
    'Health Connect',
    'Health Connect и приложения здоровья',
    /^После первой/,
  ],
])(
  'names the source and how to get data: %s',
  (_case, platform, summary, resolution, label, hint, description) => {
    // Must come before the calls below, because they ask for the platform while they run.
    vi.stubGlobal('Capacitor', { getPlatform: () => platform })
    expect(formatWatchProviderLabel(summary, resolution)).toBe(label)
    // Compares only a part, because a hint for existing data continues with the time of the
    // update.
    expect(formatWatchSourceHint(summary, resolution)).toContain(hint)
    expect(formatWatchSourceDescription(summary, resolution)).toMatch(description)
  },
)
