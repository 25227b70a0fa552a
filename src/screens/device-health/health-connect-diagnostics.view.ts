/*
 * Turns the raw payload of a Health Connect summary into a collapsible table and one sentence of
 * guidance. Most record types have two counts, one for supported sources and one for all sources.
 * Comparing them shows whether the data is absent or was only written by an unsupported app. The
 * table and the guidance are both derived from the same payload, and nothing is stored between
 * renders.
 */
import {
  formatDeviceHealthRawTimeRange,
  isEstimatedRestingHrSource,
} from '../../lib/device-health/day/device-health-texts'
import {
  readDeviceHealthRawBoolean,
  readDeviceHealthRawCount,
  readDeviceHealthRawNumber,
  readDeviceHealthRawOptionalCount,
  readDeviceHealthRawText,
} from '../../lib/device-health/device-health-values'
import { html, type Markup } from '../../lib/markup'
import { formatLoadValue } from '../../lib/training/day/execution-texts'
import type { DeviceHealthDailySummary, RawHealthPayload } from '../../types/device-health'

/**
 * Shows which records Health Connect has returned for the day, and the most likely reason for missing data.
 */
export function renderHealthConnectDiagnostics(summary: DeviceHealthDailySummary | null): Markup | null {
  if (summary?.provider !== 'health-connect') return null
  // Without a raw payload the panel is still shown, filled with the fallback values.
  const raw = summary.rawPayload ?? {}
  return html`<details class="device-health-diagnostics is-collapsible" data-keep="health-connect-diagnostics">
    <summary><span>Диагностика Health Connect <small>источники, счётчики и разрешения</small></span></summary>
    <div class="stack">
      <dl class="rows device-health-diagnostics-grid">${describeDay(raw).map(
        ([label, value]) => html`<div class="row"><dt>${label}</dt> <dd>${value}</dd></div>`,
      )}</dl>
      <p class="note">${getGuidance(raw)}</p>
    </div>
  </details>`
}

function describeDay(raw: RawHealthPayload): [string, string][] {
  // Only an explicit `false` counts as unknown, so a payload without this flag shows the source as
  // found. The Huawei flag below works the other way: without an explicit `true` it shows as not
  // found.
  const isSourceUnknown = readDeviceHealthRawBoolean(raw, 'hasKnownHealthSource') === false
  const hasHuawei = readDeviceHealthRawBoolean(raw, 'hasHuaweiHealth') === true
  // Builds both keys from one name: `sleep` gives `sleepRecordCount` and `allSleepRecordCount`.
  // The names in the list below must therefore match the payload keys exactly.
  const count = (name: string) =>
    formatHealthConnectDiagnosticCount(raw, `${name}RecordCount`, `all${capitalize(name)}RecordCount`)
  return [
    ['Источник', readDeviceHealthRawText(raw, 'dataOrigin') ?? 'Health Connect'],
    ['Поддержанный источник', isSourceUnknown ? 'не найден' : 'найден'],
    ['Huawei', hasHuawei ? 'найден' : 'не найден'],
    ['Сон', count('sleep')],
    ['Пульс покоя', count('restingHeartRate')],
    ['Расчёт покоя', formatHealthConnectRestingHrEstimate(raw)],
    ['Пульс', count('heartRate')],
    ['SpO2', count('oxygenSaturation')],
    ['Тренировки', count('exercise')],
    ['Дистанция', count('distance')],
    ['Калории', `${count('activeCalories')} активных`],
    ['Все источники', readDeviceHealthRawText(raw, 'allDataOrigins') ?? 'появятся после новой синхронизации'],
  ]
}

function capitalize(name: string): string {
  return name.charAt(0).toUpperCase() + name.slice(1)
}

/**
 * Returns the number of records from supported sources and the number from all sources, for example "2 Health
 * Sync / 5 всего" (in total).
 */
export function formatHealthConnectDiagnosticCount(
  raw: RawHealthPayload,
  supportedKey: string,
  allKey: string,
): string {
  const source = readDeviceHealthRawText(raw, 'supportedHealthSources') ?? 'источник'
  const supported = `${readDeviceHealthRawCount(raw, supportedKey)} ${source}`
  // Null means that the payload has no total, so only the supported count is shown. A total of 0
  // is still shown.
  const all = readDeviceHealthRawOptionalCount(raw, allKey)
  return all === null ? supported : `${supported} / ${all} всего`
}

/** Describes how the resting heart rate was determined. */
export function formatHealthConnectRestingHrEstimate(raw: RawHealthPayload): string {
  const source = readDeviceHealthRawText(raw, 'restingHeartRateSource')
  // A direct record wins over any estimate in the payload.
  if (source === 'health-connect-resting-record') return 'получен напрямую'
  const estimate = readDeviceHealthRawNumber(raw, 'estimatedRestingHeartRate')
  if (estimate === null) return 'нет данных'
  const samples = `${readDeviceHealthRawCount(raw, 'sleepHeartRateSampleCount')} зам.`
  if (source === 'calculated-from-sleep-heart-rate') {
    // `filter` drops an empty time range, so 40 samples without a range give "40 зам." with no
    // trailing comma.
    const details = [samples, formatDeviceHealthRawTimeRange(raw)].filter(Boolean).join(', ')
    return `≈${formatLoadValue(estimate)} средний за сон (${details})`
  }
  // An estimate whose source is neither of the two known ones is shown as no data.
  return source === 'estimated-from-sleep-heart-rate'
    ? `≈${formatLoadValue(estimate)} по сну (${samples})`
    : 'нет данных'
}

/**
 * Returns only the first reason that applies, and checks sleep before the resting heart rate. If
 * both come from unsupported sources, only sleep is mentioned.
 */
function getGuidance(raw: RawHealthPayload): string {
  const hasSleep = readDeviceHealthRawCount(raw, 'sleepRecordCount') > 0
  const hasRest = readDeviceHealthRawCount(raw, 'restingHeartRateRecordCount') > 0
  const sources = readDeviceHealthRawText(raw, 'supportedHealthSources') ?? 'Xiaomi/Huawei'
  // Example: with 0 supported and 3 total sleep records, sleep exists but comes from an
  // unsupported source. With 0 and 0 this case is skipped.
  if (!hasSleep && readDeviceHealthRawCount(raw, 'allSleepRecordCount') > 0) {
    return `Сон есть в Health Connect, но источник не входит в поддерживаемые источники KALDRIN QEV (${sources}). Проверьте, какое приложение записало сон.`
  }
  if (!hasRest && readDeviceHealthRawCount(raw, 'allRestingHeartRateRecordCount') > 0) {
    return `Пульс покоя есть в Health Connect, но источник не входит в поддерживаемые источники KALDRIN QEV (${sources}). Проверьте источник записи пульса покоя.`
  }
  // Reached only if there are no resting records from other sources either, so the estimate is the
  // only value to explain.
  if (!hasRest && isEstimatedRestingHrSource(readDeviceHealthRawText(raw, 'restingHeartRateSource'))) {
    return 'Отдельного пульса покоя нет, поэтому KALDRIN QEV рассчитал средний пульс только по замерам внутри интервала сна. Для аналитики это помечено как оценка.'
  }
  // The second text also covers a day on which just one of the two types is missing.
  return hasSleep && hasRest
    ? 'Health Connect отдал ключевые записи для разбора дня.'
    : 'Если разрешения включены, но счётчик поддержанного источника 0, значит приложение-источник не передало этот тип данных в Health Connect за выбранный день.'
}
