/*
 * Holds the texts about the state of the health sync in Russian, Bulgarian and English. A language
 * has three groups: fixed labels, a short phrase for each status and a full sentence for each
 * reason. The status and the reason of a sync state are the keys into the last two groups. These
 * keys matter beyond display, because the store of that state accepts only codes that have an
 * English text. Nothing here is computed, and no text has a placeholder, so times and counts have
 * to be shown beside the texts.
 */
import type { CopyLanguage } from '../lib/copy-language'
import type { HealthSyncReasonCode, HealthSyncStatus } from '../types/device-health'

/**
 * Texts that don't depend on the state. Each language must supply all of them.
 */
export interface HealthSyncReliabilityLabels {
  actionLabel: string
  automaticLabel: string
  heading: string
  /**
   * Leaves out the noun in each language, as in 'Last successful', so it needs the heading or
   * other context to be understood.
   */
  lastSuccessLabel: string
  nextAttemptLabel: string
  /**
   * Starts in lower case in each language, unlike the other labels, so it reads as a value after a
   * label: 'Last successful', then 'not run yet'.
   */
  noTimestampLabel: string
  /**
   * Differs from the status `queued`: this one is 'Queued', the status reads 'Waiting to upload'.
   */
  queuedLabel: string
}

/**
 * The shape that the three languages share. A new status or reason has to get a text in each of
 * them before the code compiles.
 */
interface HealthSyncReliabilityTexts {
  labels: HealthSyncReliabilityLabels
  /**
   * Short phrases without a full stop. If a key is removed, a stored state that still has this
   * status falls back to `idle` when it is loaded.
   */
  statuses: Record<HealthSyncStatus, string>
  /**
   * Full sentences that say why the status is what it is, or what the user can do. A stored reason
   * without a key here becomes `not_started` on loading.
   */
  details: Record<HealthSyncReasonCode, string>
}

/**
 * The declared type makes TypeScript report a missing key as well as a misspelled one, so no
 * language can lack a text unnoticed. A text with a wrong meaning is not noticed, so the three
 * versions of a key have to be changed together.
 */
const russian: HealthSyncReliabilityTexts = {
  labels: {
    actionLabel: 'Синхронизировать сейчас',
    automaticLabel: 'Автопроверка при открытии приложения',
    heading: 'Надёжность синхронизации',
    lastSuccessLabel: 'Последняя успешная',
    nextAttemptLabel: 'Следующая автопроверка',
    noTimestampLabel: 'ещё не выполнялась',
    queuedLabel: 'В очереди',
  },
  statuses: {
    idle: 'Ожидает первого запуска',
    checking: 'Проверяю источник',
    ready: 'Данные синхронизированы',
    queued: 'Ожидает отправки',
    retry_scheduled: 'Повтор запланирован',
    permission_required: 'Нужно разрешение',
    offline: 'Нет сети',
    manual_required: 'Нужна ручная проверка',
  },
  details: {
    not_started: 'Нажмите синхронизацию один раз, чтобы подтвердить источник.',
    manual_requested: 'Выполняется ручная проверка выбранного дня.',
    automatic_due: 'Приложение проверяет текущий день без повторного запроса разрешений.',
    sync_succeeded: 'Источник прочитан, новые данные безопасно отправлены.',
    queued_for_upload: 'Источник прочитан. Отправка продолжится после восстановления связи.',
    sync_failed: 'Источник временно недоступен. Повтор ограничен безопасным интервалом.',
    permission_missing: 'Разрешите health-данные через экран конфиденциальности.',
    network_unavailable: 'Автопроверка продолжится после появления интернета.',
    athlete_required: 'Синхронизацию выполняет спортсмен в своём приложении.',
    app_not_visible: 'Автопроверка выполняется только при открытом приложении.',
    current_day_only: 'Автопроверка не изменяет выбранные исторические дни.',
    source_evidence_required: 'Сначала выполните одну ручную синхронизацию.',
    sync_in_flight: 'Предыдущая синхронизация ещё выполняется.',
    recent_success: 'Свежие данные уже получены, повтор пока не нужен.',
    retry_not_due: 'Повтор будет выполнен после установленного интервала.',
    source_data_missing: 'Источник ответил, но данных за выбранный день пока нет.',
  },
}

const bulgarian: HealthSyncReliabilityTexts = {
  labels: {
    actionLabel: 'Синхронизирай сега',
    automaticLabel: 'Автоматична проверка при отваряне',
    heading: 'Надеждност на синхронизацията',
    lastSuccessLabel: 'Последна успешна',
    nextAttemptLabel: 'Следваща автоматична проверка',
    noTimestampLabel: 'още не е изпълнявана',
    queuedLabel: 'В опашката',
  },
  statuses: {
    idle: 'Очаква първо стартиране',
    checking: 'Проверка на източника',
    ready: 'Данните са синхронизирани',
    queued: 'Очаква изпращане',
    retry_scheduled: 'Повторът е планиран',
    permission_required: 'Необходимо е разрешение',
    offline: 'Няма мрежа',
    manual_required: 'Необходима е ръчна проверка',
  },
  details: {
    not_started: 'Синхронизирайте веднъж, за да потвърдите източника.',
    manual_requested: 'Изпълнява се ръчна проверка на избрания ден.',
    automatic_due: 'Приложението проверява текущия ден без ново искане за разрешения.',
    sync_succeeded: 'Източникът е прочетен и новите данни са изпратени безопасно.',
    queued_for_upload: 'Източникът е прочетен. Изпращането ще продължи след възстановяване на връзката.',
    sync_failed: 'Източникът временно не е достъпен. Повторът е ограничен с безопасен интервал.',
    permission_missing: 'Разрешете health данните от екрана за поверителност.',
    network_unavailable: 'Автоматичната проверка ще продължи при наличие на интернет.',
    athlete_required: 'Синхронизацията се извършва от спортиста в неговото приложение.',
    app_not_visible: 'Автоматичната проверка работи само при отворено приложение.',
    current_day_only: 'Автоматичната проверка не променя избрани исторически дни.',
    source_evidence_required: 'Първо изпълнете една ръчна синхронизация.',
    sync_in_flight: 'Предишната синхронизация още се изпълнява.',
    recent_success: 'Вече има свежи данни и нова проверка още не е нужна.',
    retry_not_due: 'Повторът ще се изпълни след определения интервал.',
    source_data_missing: 'Източникът отговори, но още няма данни за избрания ден.',
  },
}

/**
 * The store reads the keys of `statuses` and `details` from this object at run time to check saved
 * codes. Changing a text has no effect on that, but renaming a key makes states saved under the
 * old name fall back to the defaults.
 */
const english: HealthSyncReliabilityTexts = {
  labels: {
    actionLabel: 'Sync now',
    automaticLabel: 'Automatic check when the app opens',
    heading: 'Sync reliability',
    lastSuccessLabel: 'Last successful',
    nextAttemptLabel: 'Next automatic check',
    noTimestampLabel: 'not run yet',
    queuedLabel: 'Queued',
  },
  statuses: {
    idle: 'Waiting for first run',
    checking: 'Checking source',
    ready: 'Data synchronized',
    queued: 'Waiting to upload',
    retry_scheduled: 'Retry scheduled',
    permission_required: 'Permission required',
    offline: 'Offline',
    manual_required: 'Manual check required',
  },
  details: {
    not_started: 'Run one manual sync to establish the source.',
    manual_requested: 'Checking the selected day manually.',
    automatic_due: 'Checking the current day without requesting permissions again.',
    sync_succeeded: 'The source was read and new data was uploaded safely.',
    queued_for_upload: 'The source was read. Upload will continue when connectivity returns.',
    sync_failed: 'The source is temporarily unavailable. Retry is bounded by a safe interval.',
    permission_missing: 'Allow health data from the privacy screen.',
    network_unavailable: 'Automatic checks will continue when connectivity returns.',
    athlete_required: 'The athlete runs synchronization in their app.',
    app_not_visible: 'Automatic checks run only while the app is open.',
    current_day_only: 'Automatic checks do not change selected historical days.',
    source_evidence_required: 'Run one manual synchronization first.',
    sync_in_flight: 'The previous synchronization is still running.',
    recent_success: 'Fresh data is already available, so another check is not due.',
    retry_not_due: 'The retry will run after the configured interval.',
    source_data_missing: 'The source responded but has no data for the selected day yet.',
  },
}

/**
 * Gives the texts for a language code. The type demands an entry for each `CopyLanguage`, so a
 * lookup with such a code needs no fallback, and a new language has to be added here too.
 */
export const healthSyncReliabilityCopy: Record<CopyLanguage, HealthSyncReliabilityTexts> = {
  ru: russian,
  bg: bulgarian,
  en: english,
}
