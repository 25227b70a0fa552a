/*
 * Supplies the texts for the privacy settings, the outcome of consent changes, and the request to
 * delete an account, in three languages. The Russian object defines the shape, the Bulgarian and
 * English objects are checked against it, and a lookup by resolved language returns one of the
 * three. Nearly all entries are plain strings, but one is a function, because its message contains
 * a number known only at runtime. `AccountActions` and `ConsentActions` read the Russian texts
 * once when their modules load, so their messages stay Russian whatever language a screen asks
 * for.
 */
import type { CopyLanguage } from '../lib/copy-language'
import { resolveHealthDataConsentLocale } from './copy-locale'

/**
 * Some of these texts depend on the code that shows them. `signInForDeletion` is for a user who is
 * online but signed out; a user who is offline gets `internetForDeletion`, even if also signed
 * out. `deletionAccepted` is shown after a successful request, and also when consent is revoked
 * because of a deletion request that was already pending. The tests for consent compare
 * `athleteConsentOnly` word for word and expect both messages about revoked consent to start with
 * the same two words, so a change of wording here can break them.
 */
const russian = {
  menu: 'Конфиденциальность',
  settingsLabel: 'Настройки аккаунта',
  // Soft hyphens let the heading wrap on a narrow phone and at large text.
  title: 'Конфи\u00ADден\u00ADциаль\u00ADность',
  back: 'Назад',
  sourceLabel: 'Apple Health · Health Connect · часы',
  coachHealthTitle: 'Данные здоровья спортсменов',
  coachHealthNote:
    'Доступ к Apple Health, Health Connect и часам спортсмен разрешает на своём устройстве. Тренер не может включить синхронизацию за спортсмена.',
  consentVersion: 'Версия согласия',
  deletionLabel: 'Управление аккаунтом',
  deletionTitle: 'Удаление аккаунта',
  deletionDescription:
    'Аккаунт KALDRIN QEV и связанные с ним личные данные, тренировки и данные здоровья удаляются, кроме записей, которые закон требует хранить.',
  deletionRequested: 'Запрос принят',
  scheduledDeletion: 'Плановый срок удаления',
  cancelRequest: 'Отменить запрос',
  deletionCompleted: 'Удаление аккаунта завершено.',
  confirmTitle: 'Подтвердите удаление всего аккаунта',
  confirmDescription:
    'Запрос остановит новую синхронизацию данных здоровья на этом устройстве. Когда он будет выполнен, восстановить аккаунт и связанные данные нельзя.',
  confirmDeletion: 'Подтвердить удаление аккаунта',
  keepAccount: 'Не удалять',
  requestDeletion: 'Удалить аккаунт и связанные данные',
  privacyPolicy: 'Политика конфиденциальности',
  deletionWithoutApp: 'Удаление аккаунта без доступа к приложению',
  statusRequested: 'Запрошено',
  statusCancelled: 'Отменено',
  statusCompleted: 'Удалено',
  statusNone: 'Нет запроса',
  athleteConsentOnly: 'Синхронизацию health-данных разрешает спортсмен.',
  consentSaved: 'Согласие сохранено. Открываю системные разрешения на health-данные.',
  consentRevoked: 'Согласие отозвано. Новое чтение и отправка health-данных на этом устройстве остановлены.',
  // Used only if at least one unsent record was removed; otherwise `consentRevoked` is shown. The
  // count is also 0 if the shortened queue could not be stored, so the message doesn't report a
  // removal that was not saved. The number stands after a colon at the end, which avoids Russian
  // plural forms: 1, 3 and 5 all fit the same sentence.
  consentRevokedWithQueue: (count: number) =>
    `Согласие отозвано. Неотправленные health-записи этого аккаунта удалены из очереди: ${count}.`,
  consentNotStored:
    'Телефон не смог сохранить ваше решение: освободите место. При следующем запуске приложение может спросить о согласии ещё раз.',
  signInForDeletion: 'Для удаления аккаунта войдите снова.',
  internetForDeletion: 'Для отправки запроса на удаление нужен интернет.',
  sendingDeletion: 'Отправляю запрос на удаление аккаунта...',
  deletionAccepted:
    'Запрос принят. Аккаунт и связанные данные будут удалены в указанный срок, если запрос не отменён.',
  internetForCancellation: 'Для отмены запроса нужен интернет.',
  cancellingDeletion: 'Отменяю запрос на удаление аккаунта...',
  deletionCancelled: 'Запрос на удаление аккаунта отменён.',
}

/**
 * Includes the signature of `consentRevokedWithQueue`, a function from a number to a string. A
 * translation that supplies a plain string for that key doesn't compile.
 */
export type PrivacyAccountCopy = typeof russian

/**
 * The annotation makes a missing or misspelt key a compile error. It can't check the language or
 * meaning of a text: a Russian sentence pasted here would still compile.
 */
const bulgarian: PrivacyAccountCopy = {
  menu: 'Поверителност',
  settingsLabel: 'Настройки на профила',
  title: 'Поверителност',
  back: 'Назад',
  sourceLabel: 'Apple Health · Health Connect · часовник',
  coachHealthTitle: 'Здравни данни на спортистите',
  coachHealthNote:
    'Спортистът разрешава достъпа до Apple Health, Health Connect и часовника на своето устройство. Треньорът не може да включи синхронизацията вместо него.',
  consentVersion: 'Версия на съгласието',
  deletionLabel: 'Управление на профила',
  deletionTitle: 'Изтриване на профила',
  deletionDescription:
    'Профилът в KALDRIN QEV и свързаните с него лични, тренировъчни и здравни данни се изтриват, освен записите, които законът изисква да се пазят.',
  deletionRequested: 'Заявката е приета',
  scheduledDeletion: 'Планиран срок за изтриване',
  cancelRequest: 'Отмени заявката',
  deletionCompleted: 'Изтриването на профила е завършено.',
  confirmTitle: 'Потвърдете изтриването на целия профил',
  confirmDescription:
    'Заявката спира новата синхронизация на здравни данни на това устройство. Щом бъде изпълнена, профилът и свързаните данни не могат да се възстановят.',
  confirmDeletion: 'Потвърди изтриването на профила',
  keepAccount: 'Не изтривай',
  requestDeletion: 'Изтрий профила и свързаните данни',
  privacyPolicy: 'Политика за поверителност',
  deletionWithoutApp: 'Изтриване на профила без достъп до приложението',
  statusRequested: 'Заявено',
  statusCancelled: 'Отменено',
  statusCompleted: 'Изтрито',
  statusNone: 'Няма заявка',
  athleteConsentOnly: 'Синхронизацията на здравните данни се разрешава от спортиста.',
  consentSaved: 'Съгласието е запазено. Отварям системните разрешения за здравни данни.',
  consentRevoked:
    'Съгласието е оттеглено. Новото четене и изпращане на здравни данни на това устройство е спряно.',
  // `count` gets its type from `PrivacyAccountCopy`, so it needs no annotation of its own. That
  // works only as long as the object is declared with that type.
  consentRevokedWithQueue: count =>
    `Съгласието е оттеглено. Неизпратените здравни записи на този профил са премахнати от опашката: ${count}.`,
  consentNotStored:
    'Телефонът не успя да запази решението ви: освободете място. При следващото стартиране приложението може да поиска съгласие отново.',
  signInForDeletion: 'За да изтриете профила, влезте отново.',
  internetForDeletion: 'За изпращане на заявката за изтриване е нужен интернет.',
  sendingDeletion: 'Изпращам заявката за изтриване на профила...',
  deletionAccepted:
    'Заявката е приета. Профилът и свързаните данни ще бъдат изтрити в посочения срок, ако заявката не бъде отменена.',
  internetForCancellation: 'За отмяна на заявката е нужен интернет.',
  cancellingDeletion: 'Отменям заявката за изтриване на профила...',
  deletionCancelled: 'Заявката за изтриване на профила е отменена.',
}

/**
 * The texts about deletion make the same statements in all three languages: records that the law
 * requires are kept, and a completed deletion can't be undone. The compiler doesn't compare
 * meanings, so a change to such a statement must be made in each object by hand.
 * `deletionAccepted` refers to a date without containing it; the action stores the request in the
 * state together with the message.
 */
const english: PrivacyAccountCopy = {
  menu: 'Privacy',
  settingsLabel: 'Account settings',
  title: 'Privacy',
  back: 'Back',
  sourceLabel: 'Apple Health · Health Connect · watch',
  coachHealthTitle: 'Health data of athletes',
  coachHealthNote:
    'Athletes allow access to Apple Health, Health Connect and the watch on their own device. A coach cannot switch synchronisation on for an athlete.',
  consentVersion: 'Consent version',
  deletionLabel: 'Account management',
  deletionTitle: 'Account deletion',
  deletionDescription:
    'The KALDRIN QEV account and the personal, training and health data linked to it are deleted, except for records that the law requires us to keep.',
  deletionRequested: 'Request received',
  scheduledDeletion: 'Planned deletion date',
  cancelRequest: 'Cancel the request',
  deletionCompleted: 'The account has been deleted.',
  confirmTitle: 'Confirm the deletion of the whole account',
  confirmDescription:
    'The request stops new synchronisation of health data on this device. Once it has been carried out, the account and the data linked to it cannot be restored.',
  confirmDeletion: 'Confirm account deletion',
  keepAccount: 'Keep the account',
  requestDeletion: 'Delete the account and linked data',
  privacyPolicy: 'Privacy policy',
  deletionWithoutApp: 'Deleting the account without access to the app',
  statusRequested: 'Requested',
  statusCancelled: 'Cancelled',
  statusCompleted: 'Deleted',
  statusNone: 'No request',
  athleteConsentOnly: 'Synchronisation of health data is allowed by the athlete.',
  consentSaved: 'Consent saved. Opening the system permissions for health data.',
  consentRevoked: 'Consent withdrawn. New reading and sending of health data has stopped on this device.',
  // The count after the colon also spares English a choice between singular and plural: for 1 the
  // sentence ends in "removed from the queue: 1."
  consentRevokedWithQueue: count =>
    `Consent withdrawn. Unsent health records of this account removed from the queue: ${count}.`,
  consentNotStored:
    'The phone could not save your decision: free some space. At the next start the app may ask for your consent again.',
  signInForDeletion: 'To delete the account, sign in again.',
  internetForDeletion: 'Sending the deletion request needs an internet connection.',
  sendingDeletion: 'Sending the account deletion request...',
  deletionAccepted:
    'Request received. The account and linked data will be deleted on the date shown unless the request is cancelled.',
  internetForCancellation: 'Cancelling the request needs an internet connection.',
  cancellingDeletion: 'Cancelling the account deletion request...',
  deletionCancelled: 'The account deletion request has been cancelled.',
}

/**
 * Each language maps to a whole object. There is no fallback for a single key, so a text left
 * empty in one language is shown empty and not replaced by another language's text.
 */
const privacyAccountCopyByLocale: Record<CopyLanguage, PrivacyAccountCopy> = {
  ru: russian,
  bg: bulgarian,
  en: english,
}

/**
 * Returns the shared object itself, not a copy. A caller that changed a text would change it for
 * all later callers with the same language.
 */
export function getPrivacyAccountCopy(languageTag?: string): PrivacyAccountCopy {
  // Uses the same resolver as the onboarding texts, so both sets follow one rule for turning a tag
  // into a language.
  return privacyAccountCopyByLocale[resolveHealthDataConsentLocale(languageTag)]
}
