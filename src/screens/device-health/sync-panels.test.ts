// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { makeSummary } from '../../../tests/records'
import { ATHLETE, openSignedInApp } from '../../../tests/signed-in-app'
import { html, type Markup, setMarkup } from '../../lib/markup'
import { grantHealthDataConsent } from '../../privacy/health-data-consent'
import { createPendingAction } from '../../sync/pending-action'
import { renderHealthConnectDiagnostics } from './health-connect-diagnostics.view'
import { renderHealthSyncObservabilityPanel } from './sync-report.view'

const DAY = '2026-03-11'

/**
 * Collapses each run of whitespace to one space, so one expected string can span neighbouring
 * elements, such as a label, its value and the next row. textContent ignores styling, so visually
 * hidden text and closed details are included too.
 */
function read(markup: Markup | null): string {
  const page = document.createElement('div')
  setMarkup(page, html`${markup}`)
  return (page.textContent ?? '').replace(/\s+/g, ' ').trim()
}

it('shows a day without data, and counts only the athlete’s own queued writes', () => {
  vi.stubGlobal('navigator', { language: 'ru-RU', onLine: true })
  // The two writes differ only in their owner, and the panel must show 1 in the queue, not 2.
  const queue = ['user-anna', 'another'].map(owner =>
    createPendingAction('device-health', { provider: 'apple-health' }, owner, 'athlete'),
  )
  const { app } = openSignedInApp(ATHLETE, { healthDataConsent: grantHealthDataConsent(), queue })
  vi.stubGlobal('Capacitor', { getPlatform: () => 'ios', Plugins: {} })
  const text = read(renderHealthSyncObservabilityPanel(app.state, null, DAY))
  expect(text).toContain('Что реально синхронизировано Apple Health · 0 из 7 категорий получено')
  expect(text).toContain('Последний успешный обмен ещё не было В очереди 1 Сон Нет данных')
  expect(text).toContain('Источник подтверждён Apple Health нет записи за выбранный день · 0 записей')
  // With the g flag, match returns all occurrences, or null if there are none. The check therefore
  // fails both when the other owner's write gets into the panel and when the athlete's own is
  // absent.
  expect(text.match(/Обновление ожидает отправки/g)).toHaveLength(1)
})

it.each([
  [
    { allSleepRecordCount: 3 },
    'Сон 0 источник / 3 всего',
    '(Xiaomi/Huawei). Проверьте, какое приложение записало сон.',
  ],
  [{ allSleepRecordCount: null }, 'Сон 0 источник / 0 всего', 'Если разрешения включены'],
  [
    {
      sleepRecordCount: 2,
      restingHeartRateSource: 'calculated-from-sleep-heart-rate',
      estimatedRestingHeartRate: 54.26,
    },
    'Расчёт покоя ≈54.3 средний за сон (0 зам.)',
    'Отдельного пульса покоя нет',
  ],
  [{ hasKnownHealthSource: 'FALSE' }, 'Поддержанный источник не найден', 'Если разрешения включены'],
])('shows record counts and advice for the Health Connect data %j', (rawPayload, fact, guidance) => {
  const text = read(renderHealthConnectDiagnostics(makeSummary({ rawPayload })))
  expect(text).toContain(fact)
  expect(text).toContain(guidance)
})
