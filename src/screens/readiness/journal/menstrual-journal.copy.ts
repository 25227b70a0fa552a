/*
 * Holds the texts of the menstrual journal in Russian, Bulgarian and English. The Russian object
 * sets the keys, and its inferred type makes the compiler check the other two against it. The
 * controller picks a language with `journalCopy[view.locale]` at the moment it needs a message,
 * and stores the resulting string in the view. An error that is already shown therefore keeps its
 * language if the locale changes later.
 */
import type { CopyLanguage } from '../../../lib/copy-language'

/**
 * Has no type annotation, because `JournalCopy` is inferred from it. A new text starts here, and
 * then the other languages don't compile until they have it too. `failure` and `conflict` must not
 * be empty in any language: `sendRequest` takes an empty error for success. With an empty
 * `failure`, a failed attempt to revoke the coach's access would return true, and `saveEpisode`
 * would go on to send the episode.
 */
const russian = {
  title: 'Добровольный журнал цикла',
  privacy:
    'Даты и симптомы — личные данные. Сбор и доступ тренера включаются отдельно. Отключение сохраняет записи приватными; удалить запись можно отдельно. Журнал не меняет индекс готовности или тренировочный план и не определяет фазу цикла.',
  memory:
    'Нужен интернет. Записи не сохраняются в офлайн-кэш или очередь; несохранённый ввод остаётся только в памяти до выхода из аккаунта или закрытия приложения.',
  load: 'Открыть личный журнал',
  reload: 'Обновить журнал',
  enabled: 'Я согласна вести личный журнал цикла',
  share: 'Я разрешаю моему тренеру видеть даты и симптомы',
  saveConsent: 'Сохранить настройки доступа',
  unsavedConsent: 'Изменение не сохранено: пока действуют прежние настройки.',
  start: 'Первый день кровотечения',
  end: 'Последний день кровотечения (если известен)',
  noEnd: 'Дата окончания не указана — завершение не подтверждено',
  pain: 'Боль 0–10 (необязательно)',
  impact: 'Влияние на тренировку',
  unknown: 'Не указано',
  none: 'Нет',
  mild: 'Лёгкое',
  moderate: 'Умеренное',
  severe: 'Сильное',
  save: 'Сохранить запись',
  edit: 'Редактировать',
  cancel: 'Отмена',
  remove: 'Удалить',
  confirm: 'Подтвердить удаление без восстановления',
  empty: 'Записей пока нет',
  duration: 'Длительность кровотечения',
  interval: 'Интервал между началами',
  days: 'дн.',
  offline: 'Для работы с журналом подключитесь к интернету.',
  failure:
    'Не удалось сохранить или загрузить журнал. Проверьте подключение и обновите его перед повторной попыткой.',
  conflict:
    'Данные или согласие изменились. Обновите журнал и повторите изменение; старые значения не перезаписываются автоматически.',
  busy: 'Сохранение…',
  newEntry: 'Новая запись',
  disabled: 'Сбор выключен. Старые записи остаются личными; можно удалить их или снова включить сбор.',
}

/**
 * Without `as const`, each property has the type `string` and not its literal text. With it, a
 * translation would have to repeat the Russian words to compile.
 */
export type JournalCopy = typeof russian

/**
 * The annotation rejects both a missing key and one that Russian doesn't have, so a renamed key
 * has to change in all three objects together. The keys `unknown`, `none`, `mild`, `moderate` and
 * `severe` equal the values of `IMPACTS` in `episodes.ts`, so they are not free to be translated
 * or renamed like the texts.
 */
const bulgarian: JournalCopy = {
  title: 'Доброволен дневник на цикъла',
  privacy:
    'Датите и симптомите са лични данни. Събирането и достъпът на треньора се включват отделно. Изключването запазва записите лични; изтриват се отделно. Дневникът не променя индекса или тренировъчния план и не определя фаза на цикъла.',
  memory:
    'Нужен е интернет. Записите не се пазят в офлайн кеш или опашка; незапазеният текст остава само в паметта до излизане от профила или затваряне на приложението.',
  load: 'Отвори личния дневник',
  reload: 'Обнови дневника',
  enabled: 'Съгласна съм да водя личен дневник на цикъла',
  share: 'Разрешавам на моя треньор да вижда датите и симптомите',
  saveConsent: 'Запази настройките за достъп',
  unsavedConsent: 'Промяната не е запазена: засега важат предишните настройки.',
  start: 'Първи ден на кървенето',
  end: 'Последен ден на кървенето (ако е известен)',
  noEnd: 'Няма крайна дата — приключването не е потвърдено',
  pain: 'Болка 0–10 (по желание)',
  impact: 'Влияние върху тренировката',
  unknown: 'Не е посочено',
  none: 'Няма',
  mild: 'Леко',
  moderate: 'Умерено',
  severe: 'Силно',
  save: 'Запази записа',
  edit: 'Редактирай',
  cancel: 'Отказ',
  remove: 'Изтрий',
  confirm: 'Потвърди изтриване без възстановяване',
  empty: 'Все още няма записи',
  duration: 'Продължителност на кървенето',
  interval: 'Интервал между началата',
  days: 'дни',
  offline: 'Свържете се с интернет за работа с дневника.',
  failure:
    'Дневникът не може да се запази или зареди. Проверете връзката и го обновете, преди да опитате отново.',
  conflict:
    'Данните или съгласието са променени. Обновете дневника и повторете промяната; старите стойности не се презаписват автоматично.',
  busy: 'Запазване…',
  newEntry: 'Нов запис',
  disabled:
    'Събирането е изключено. Старите записи остават лични; можете да ги изтриете или да включите събирането отново.',
}

/**
 * `end` is more than a label here and in the other languages. `saveEpisode` also passes it to
 * `setCustomValidity` if the last day is before the first, for example 2 May after a start on 5
 * May. It must not be empty, because the browser treats an empty message as a valid field and
 * would show nothing.
 */
const english: JournalCopy = {
  title: 'Voluntary cycle journal',
  privacy:
    'Dates and symptoms are private. Collection and coach access are separate choices. Disabling keeps existing entries private; delete them individually. The journal does not change the readiness index or training plan and does not infer cycle phases.',
  memory:
    'Internet required. Entries are not stored in an offline cache or queue. Unsaved input stays in memory only until logout or closing the app.',
  load: 'Open private journal',
  reload: 'Refresh journal',
  enabled: 'I agree to keep a private cycle journal',
  share: 'I allow my coach to see dates and symptoms',
  saveConsent: 'Save access settings',
  unsavedConsent: 'Not saved yet: the former settings still hold.',
  start: 'First day of bleeding',
  end: 'Last day of bleeding (if known)',
  noEnd: 'End date not reported — completion is unconfirmed',
  pain: 'Pain 0–10 (optional)',
  impact: 'Impact on training',
  unknown: 'Not reported',
  none: 'None',
  mild: 'Mild',
  moderate: 'Moderate',
  severe: 'Severe',
  save: 'Save entry',
  edit: 'Edit',
  cancel: 'Cancel',
  remove: 'Delete',
  confirm: 'Confirm permanent deletion',
  empty: 'No entries yet',
  duration: 'Bleeding duration',
  interval: 'Start-to-start interval',
  days: 'days',
  offline: 'Connect to the internet to use the journal.',
  failure: 'Could not save or load the journal. Check your connection and refresh before retrying.',
  conflict:
    'Entries or consent changed. Refresh and repeat your change; older values are not overwritten automatically.',
  busy: 'Saving…',
  newEntry: 'New entry',
  disabled:
    'Collection is off. Existing entries stay private; delete them individually or enable collection again.',
}

/**
 * `Record` requires an entry for each `CopyLanguage`, so a lookup by locale needs no fallback. A
 * language added to that type causes a compile error here until it has its own texts.
 */
export const journalCopy: Record<CopyLanguage, JournalCopy> = { ru: russian, bg: bulgarian, en: english }
