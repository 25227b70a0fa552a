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
  vi.unstubAllGlobals()
})

const toWatch: WatchSourceResolution = {
  attempts: ['direct-watch'],
  confidence: 'high',
  displayLabel: 'Источник: Band',
  preferredProvider: 'direct-watch',
  reason: 'Band рядом.',
}
const huawei = makeSummary({ provider: 'apple-health', sourceDevice: 'HUAWEI Band' })

const ofMonday = makeSummary({ syncedAt: new Date('2025-03-10T20:00:00').toISOString() })

type Case = [string, DeviceHealthDailySummary | null, WatchSourceResolution | null, string, string, RegExp]

it.each<Case>([
  ['ios', null, toWatch, 'Apple Health', 'Apple Health и разрешения iPhone', /^iPhone отдаёт/],
  ['ios', ofMonday, null, 'Health Connect', 'Health Connect · 10 мар', /^iPhone отдаёт/],
  ['android', huawei, null, 'Huawei Health через Apple Health', 'Huawei Health через', /^iPhone отдаёт/],
  ['android', ofMonday, toWatch, 'Health Connect', 'Health Connect · 10 мар', /^Android читает/],
  ['android', null, toWatch, 'Часы', 'Источник: Band', /^Band рядом. Если источник не отдаст/],
  ['android', null, null, 'Health Connect', 'Health Connect и приложения здоровья', /^После первой/],
])('on %s, case %#', (platform, summary, resolution, label, hint, description) => {
  vi.stubGlobal('Capacitor', { getPlatform: () => platform })
  expect(formatWatchProviderLabel(summary, resolution)).toBe(label)
  expect(formatWatchSourceHint(summary, resolution)).toContain(hint)
  expect(formatWatchSourceDescription(summary, resolution)).toMatch(description)
})
