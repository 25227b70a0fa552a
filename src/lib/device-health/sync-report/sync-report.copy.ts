/*
 * Holds the texts of the sync report in Russian, Bulgarian and English, and exports them as one
 * map by language. The functions in `sync-report-texts` pick a language first and then use a
 * metric, status, reason, provider, source or event code as the key. The `Record` types make the
 * compiler demand a text for each code in each language, so a new code needs three translations or
 * a shared name. There is no fallback at run time: a code outside the types would give
 * `undefined`.
 */
import type { HealthSyncProvider } from '../../../types/device-health'
import type {
  HealthSyncMetric,
  HealthSyncMetricReason,
  HealthSyncMetricStatus,
  HealthSyncObservabilityEvent,
  HealthSyncSourceKind,
} from '../../../types/health-sync-report'
import type { CopyLanguage } from '../../copy-language'

/**
 * The texts that don't depend on a code. `getHealthSyncObservabilityCopy` returns them as one
 * object, which is why this type is exported and `SyncReportTexts` isn't.
 */
export interface HealthSyncObservabilityCopy {
  eventHeading: string
  heading: string
  latestSuccessfulSync: string
  noEvents: string
  /**
   * A promise to the user. Anything added to the report has to keep to it: no health values and no
   * identifiers.
   */
  privacyNote: string
  queued: string
  /**
   * Contains no number. `formatHealthSyncObservabilityCount` has its own wording for the sentence
   * with counts, so a change here doesn't reach it.
   */
  received: string
}

interface SyncReportTexts {
  panel: HealthSyncObservabilityCopy
  /**
   * Three of the metrics are heart rates (daily, resting and workout), so their labels have to
   * differ clearly.
   */
  metrics: Record<HealthSyncMetric, string>
  /**
   * Has the same keys as `actions`, so that one status gives both a short label and the advice
   * that belongs to it.
   */
  statuses: Record<HealthSyncMetricStatus, string>
  /** What the user should do next. */
  actions: Record<HealthSyncMetricStatus, string>
  /**
   * Reasons have their own codes, even where they resemble a status: `source_pending` is a reason,
   * `pending_source` a status, and `permission_required` exists as both. The texts start in lower
   * case, unlike the statuses and actions.
   */
  reasons: Record<HealthSyncMetricReason, string>
  /**
   * Names the place the data was read from. These texts also form the right-hand side of "Health
   * Sync → Apple Health", so they must work as plain names.
   */
  providers: Record<HealthSyncProvider, string>
  /**
   * Shares some keys with `providers` but not their meaning: `apple_health` is "Apple Health"
   * there and "Source confirmed by Apple Health" here. Bridge apps need a bare name, because
   * `getHealthSyncSourceLabel` puts an arrow and the provider after it.
   */
  sources: Record<HealthSyncSourceKind, string>
  /**
   * Takes its keys from the event type itself, so a new event code can't be added there without a
   * text here.
   */
  events: Record<HealthSyncObservabilityEvent['reasonCode'], string>
}

/**
 * Names that are the same in all three languages. `direct_watch` and `unknown` are missing because
 * they are descriptions that need translation; each language adds them after the spread. Must be
 * declared above the languages, which read it while the module loads.
 */
const PROVIDER_NAMES = {
  apple_health: 'Apple Health',
  health_connect: 'Health Connect',
  huawei_health: 'HUAWEI Health',
}
/**
 * Kept apart from `PROVIDER_NAMES` because the keys are source kinds. `huawei_health` is in both,
 * so a change to that name has to be made twice.
 */
const SOURCE_NAMES = {
  health_sync_bridge: 'Health Sync',
  huawei_health: 'HUAWEI Health',
  mi_fitness: 'Mi Fitness',
}

/**
 * Some texts rely on rules elsewhere. The advice for `stale` speaks of today because `isStale` is
 * true only for today's summary. The one for `partial_failure` says that other categories remain
 * available because a failure is recorded for each metric separately.
 */
const russian: SyncReportTexts = {
  panel: {
    eventHeading: 'Последние события синхронизации',
    heading: 'Что реально синхронизировано',
    latestSuccessfulSync: 'Последний успешный обмен',
    noEvents: 'Событий синхронизации пока нет.',
    privacyNote: 'Показаны только статусы и безопасные метаданные, без значений здоровья и идентификаторов.',
    queued: 'В очереди',
    received: 'категорий получено',
  },
  metrics: {
    sleep: 'Сон',
    steps: 'Шаги',
    heart_rate: 'Пульс за день',
    resting_heart_rate: 'Пульс покоя',
    oxygen_saturation: 'SpO₂',
    workouts: 'Тренировки',
    workout_heart_rate: 'Пульс тренировки',
  },
  statuses: {
    ready: 'Получено',
    permission_required: 'Нужно разрешение',
    pending_source: 'Ожидается от источника',
    no_data: 'Нет данных',
    stale: 'Нужно обновить',
    partial_failure: 'Ошибка чтения',
  },
  actions: {
    ready: 'Дополнительных действий не требуется.',
    permission_required: 'Откройте разрешения здоровья и разрешите чтение нужных категорий.',
    pending_source:
      'Откройте приложение часов, завершите его синхронизацию и повторите обновление KALDRIN QEV.',
    no_data: 'За выбранный день источник не передал эту категорию.',
    stale: 'Повторите синхронизацию, чтобы получить актуальные данные за сегодня.',
    partial_failure: 'Повторите чтение; остальные успешно полученные категории остаются доступными.',
  },
  reasons: {
    source_backed: 'подтверждено источником',
    permission_required: 'нет разрешения на чтение',
    source_pending: 'источник подключён, запись ещё не пришла',
    no_data_for_day: 'нет записи за выбранный день',
    stale_sync: 'последняя синхронизация устарела',
    read_failed: 'категорию не удалось прочитать',
  },
  providers: {
    ...PROVIDER_NAMES,
    direct_watch: 'Прямое подключение часов',
    unknown: 'Источник не определён',
  },
  sources: {
    ...SOURCE_NAMES,
    apple_health: 'Источник подтверждён Apple Health',
    health_connect: 'Источник подтверждён Health Connect',
    direct_watch: 'Источник подтверждён прямым чтением часов',
    unknown: 'Источник за этот день не подтверждён',
  },
  events: {
    source_backed_summary: 'Дневные данные получены',
    queued_offline: 'Обновление ожидает отправки',
    queued_retry: 'Обновление ожидает повторной отправки',
    queue_invalid: 'Обновление отклонено локальной проверкой',
  },
}

/**
 * The source text for `unknown` is also what a metric without records shows, since
 * `buildProviderMetrics` then sets the source kind to `unknown`. It therefore says that no source
 * is confirmed for this day, not that the app is unrecognized.
 */
const bulgarian: SyncReportTexts = {
  panel: {
    eventHeading: 'Последни събития за синхронизация',
    heading: 'Какво действително е синхронизирано',
    latestSuccessfulSync: 'Последен успешен обмен',
    noEvents: 'Все още няма събития за синхронизация.',
    privacyNote: 'Показват се само статуси и безопасни метаданни, без здравни стойности и идентификатори.',
    queued: 'На опашка',
    received: 'получени категории',
  },
  metrics: {
    sleep: 'Сън',
    steps: 'Крачки',
    heart_rate: 'Дневен пулс',
    resting_heart_rate: 'Пулс в покой',
    oxygen_saturation: 'SpO₂',
    workouts: 'Тренировки',
    workout_heart_rate: 'Пулс по време на тренировка',
  },
  statuses: {
    ready: 'Получено',
    permission_required: 'Нужно е разрешение',
    pending_source: 'Очаква се от източника',
    no_data: 'Няма данни',
    stale: 'Нужно е обновяване',
    partial_failure: 'Грешка при четене',
  },
  actions: {
    ready: 'Не е необходимо допълнително действие.',
    permission_required: 'Отворете разрешенията за здравни данни и позволете четене на нужните категории.',
    pending_source:
      'Отворете приложението на часовника, завършете синхронизацията и обновете KALDRIN QEV отново.',
    no_data: 'Източникът не е изпратил тази категория за избрания ден.',
    stale: 'Синхронизирайте отново, за да получите актуални данни за днес.',
    partial_failure: 'Повторете четенето; успешно получените категории остават достъпни.',
  },
  reasons: {
    source_backed: 'потвърдено от източника',
    permission_required: 'няма разрешение за четене',
    source_pending: 'източникът е свързан, записът още не е получен',
    no_data_for_day: 'няма запис за избрания ден',
    stale_sync: 'последната синхронизация е остаряла',
    read_failed: 'категорията не може да бъде прочетена',
  },
  providers: {
    ...PROVIDER_NAMES,
    direct_watch: 'Директна връзка с часовника',
    unknown: 'Неопределен източник',
  },
  sources: {
    ...SOURCE_NAMES,
    apple_health: 'Източникът е потвърден от Apple Health',
    health_connect: 'Източникът е потвърден от Health Connect',
    direct_watch: 'Източникът е потвърден от директно четене на часовника',
    unknown: 'Източникът за този ден не е потвърден',
  },
  events: {
    source_backed_summary: 'Дневните данни са получени',
    queued_offline: 'Обновяването чака изпращане',
    queued_retry: 'Обновяването чака повторно изпращане',
    queue_invalid: 'Обновяването е отхвърлено от локалната проверка',
  },
}

/**
 * For example, sleep with the status `stale` and the reason `stale_sync` gives "Sleep", "Refresh
 * required", "last synchronization is stale" and "Sync again to get current data for today."
 */
const english: SyncReportTexts = {
  panel: {
    eventHeading: 'Recent synchronization events',
    heading: 'What was actually synchronized',
    latestSuccessfulSync: 'Latest successful exchange',
    noEvents: 'No synchronization events yet.',
    privacyNote: 'Only statuses and safe metadata are shown, without health values or identifiers.',
    queued: 'Queued',
    received: 'categories received',
  },
  metrics: {
    sleep: 'Sleep',
    steps: 'Steps',
    heart_rate: 'Daily heart rate',
    resting_heart_rate: 'Resting heart rate',
    oxygen_saturation: 'SpO₂',
    workouts: 'Workouts',
    workout_heart_rate: 'Workout heart rate',
  },
  statuses: {
    ready: 'Received',
    permission_required: 'Permission required',
    pending_source: 'Waiting for source',
    no_data: 'No data',
    stale: 'Refresh required',
    partial_failure: 'Read failed',
  },
  actions: {
    ready: 'No further action is required.',
    permission_required: 'Open health permissions and allow the required read categories.',
    pending_source: 'Open the watch app, finish its sync, then refresh KALDRIN QEV again.',
    no_data: 'The source did not provide this category for the selected day.',
    stale: 'Sync again to get current data for today.',
    partial_failure: 'Retry the read; other successfully received categories remain available.',
  },
  reasons: {
    source_backed: 'confirmed by source',
    permission_required: 'read permission is missing',
    source_pending: 'source is connected but the record has not arrived',
    no_data_for_day: 'no record for the selected day',
    stale_sync: 'last synchronization is stale',
    read_failed: 'category could not be read',
  },
  providers: {
    ...PROVIDER_NAMES,
    direct_watch: 'Direct watch connection',
    unknown: 'Unknown source',
  },
  sources: {
    ...SOURCE_NAMES,
    apple_health: 'Source confirmed by Apple Health',
    health_connect: 'Source confirmed by Health Connect',
    direct_watch: 'Source confirmed by direct watch read',
    unknown: 'No source confirmed for this day',
  },
  events: {
    source_backed_summary: 'Daily data received',
    queued_offline: 'Update is waiting to be sent',
    queued_retry: 'Update is waiting for retry',
    queue_invalid: 'Update was rejected by local validation',
  },
}

/**
 * Stands below the three languages because it reads them as soon as the module loads. A new
 * `CopyLanguage` fails to compile until it has an entry here.
 */
export const syncReportCopy: Record<CopyLanguage, SyncReportTexts> = {
  ru: russian,
  bg: bulgarian,
  en: english,
}
