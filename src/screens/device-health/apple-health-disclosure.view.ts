import { isAppleHealthRuntime } from '../../integrations/apple-health'
import { html, type Markup } from '../../lib/markup'
import type { DeviceHealthDailySummary } from '../../types/device-health'

/**
 * Renders the notice about which data is read from Apple Health and why. It must be on every screen that can
 * show this data.
 */
export function renderAppleHealthDisclosure(
  summary: DeviceHealthDailySummary | null,
  variant: 'watch' | 'full',
): Markup | null {
  if (summary?.provider !== 'apple-health' && !isAppleHealthRuntime()) return null
  return html`<section class="apple-health-disclosure ${variant === 'watch' && 'is-watch'}" aria-label="Apple Health и HealthKit">
    <strong>Apple Health / HealthKit</strong>
    <p class="muted">
      KALDRIN QEV запрашивает только чтение сна, пульса, SpO₂, шагов и тренировок из Apple Health.
      Huawei-часы передают эти данные через HUAWEI Health напрямую или через Health Sync.
      Эти данные используются в готовности спортсмена, карточке дня и тренерском разборе.
      KALDRIN QEV не ставит медицинские диагнозы и не заменяет консультацию врача.
    </p>
  </section>`
}
