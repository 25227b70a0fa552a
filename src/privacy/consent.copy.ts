/*
 * Holds the texts with which an athlete is asked for consent to the use of health data, in three
 * languages, and picks one set by language tag. The Russian object sets the shape, the other two
 * are checked against it, and a table maps each supported language to its set. The lookup goes
 * through resolveHealthDataConsentLocale, so the choice of language is made there and not here.
 * health-data-consent.ts calls the lookup while it loads, so this module must be able to answer
 * without anything from that one.
 */
import type { CopyLanguage } from '../lib/copy-language'
import { resolveHealthDataConsentLocale } from './copy-locale'

/**
 * The terms to which an athlete agrees. If you change their meaning, change `HEALTH_DATA_CONSENT_VERSION`
 * too.
 */
const russian = {
  title: 'Доступ к данным здоровья',
  summary: 'KALDRIN QEV читает выбранные данные здоровья и активности только после вашего явного согласия.',
  dataHeading: 'Какие данные читаются',
  dataItems: [
    'Сон, шаги и тренировки',
    'Пульс и пульс в покое',
    'SpO₂, дистанция, скорость и калории тренировки, если они есть',
  ],
  purposeHeading: 'Как используются данные',
  purposeItems: [
    'Оценка готовности и тренировочной нагрузки на каждый день',
    'Показ вам и вашему тренеру внутри KALDRIN QEV',
    'Защищённая синхронизация с сервером KALDRIN QEV',
  ],
  disclosure:
    'KALDRIN QEV ничего не записывает в Apple Health и Health Connect, не продаёт данные здоровья и не использует их для рекламы и слежения между сервисами.',
  noAi: 'Исходные записи о здоровье не передаются внешнему ИИ. Если внешний ИИ когда-нибудь понадобится, мы отдельно расскажем об этом и отдельно спросим согласие.',
  controls:
    'Согласие можно отозвать в любой момент. Отзыв останавливает новое чтение и отправку на этом устройстве, но не удаляет то, что уже синхронизировано. На другом устройстве согласие даётся и отзывается отдельно. Системные разрешения меняются в Apple Health или Health Connect.',
  grant: 'Разрешить синхронизацию health-данных',
  checkPermissions: 'Проверить системные разрешения',
  revoke: 'Отозвать согласие KALDRIN QEV',
  statusGranted: 'Синхронизация health-данных разрешена',
  statusNotGranted: 'Синхронизация health-данных выключена',
  statusRevoked: 'Согласие на health-данные отозвано',
  phoneQuestion: 'Это ваш телефон?',
  phoneReason:
    'До вас приложением на нём пользовался другой спортсмен. Сон, пульс и тренировки в чужом телефоне — не ваши, поэтому до ответа мы их не читаем.',
  phoneYes: 'Да, телефон мой',
  phoneNo: 'Нет, телефон чужой',
  phoneOwn: 'Вы ответили, что это ваш телефон.',
  phoneBorrowed: 'Телефон чужой: читать из него сон, пульс и тренировки не разрешено.',
  phoneAskAgain: 'Изменить ответ',
  phoneUnread: 'Чтение ещё не разрешено: ответьте в «Конфиденциальности», ваш ли это телефон.',
}

/**
 * Derived from the Russian texts, so a new key there is a type error in the other languages until
 * they have it too. The values are typed as plain strings and string arrays, not as literals,
 * which lets translations differ. The compiler therefore doesn't notice a list with fewer items or
 * a text that is out of date: a fourth entry in the Russian dataItems has to be added to the
 * others by hand.
 */
export type HealthDataConsentCopy = typeof russian

/**
 * Must say the same as the Russian text, point by point. A stored consent keeps the version of the
 * terms but not the language in which they were shown, so a change of meaning in this translation
 * alone also needs a new HEALTH_DATA_CONSENT_VERSION. Otherwise athletes who agreed to the former
 * wording would still count as having agreed.
 */
const bulgarian: HealthDataConsentCopy = {
  title: 'Достъп до здравните данни',
  summary: 'KALDRIN QEV чете избраните данни за здраве и активност само след вашето изрично съгласие.',
  dataHeading: 'Какви данни се четат',
  dataItems: [
    'Сън, крачки и тренировки',
    'Пулс и пулс в покой',
    'SpO₂, разстояние, скорост и калории на тренировката, когато ги има',
  ],
  purposeHeading: 'Как се използват данните',
  purposeItems: [
    'Оценка на готовността и тренировъчното натоварване за всеки ден',
    'Показване на вас и на вашия треньор в KALDRIN QEV',
    'Защитена синхронизация със сървъра на KALDRIN QEV',
  ],
  disclosure:
    'KALDRIN QEV не записва нищо в Apple Health и Health Connect, не продава здравни данни и не ги използва за реклама или проследяване между услуги.',
  noAi: 'Изходните здравни записи не се изпращат на външен ИИ. Ако някога потрябва външен ИИ, ще ви уведомим отделно и ще поискаме отделно съгласие.',
  controls:
    'Можете да оттеглите съгласието по всяко време. Оттеглянето спира новото четене и изпращане на това устройство, но не изтрива вече синхронизираното. На друго устройство съгласието се дава и оттегля отделно. Системните разрешения се променят в Apple Health или Health Connect.',
  grant: 'Разреши синхронизация на здравните данни',
  checkPermissions: 'Провери системните разрешения',
  revoke: 'Оттегли съгласието за KALDRIN QEV',
  statusGranted: 'Синхронизацията на здравните данни е разрешена',
  statusNotGranted: 'Синхронизацията на здравните данни е изключена',
  statusRevoked: 'Съгласието за здравни данни е оттеглено',
  phoneQuestion: 'Това вашият телефон ли е?',
  phoneReason:
    'Преди вас приложението на него е използвал друг спортист. Сънят, пулсът и тренировките в чужд телефон не са ваши, затова не ги четем, преди да отговорите.',
  phoneYes: 'Да, телефонът е мой',
  phoneNo: 'Не, телефонът е чужд',
  phoneOwn: 'Отговорихте, че телефонът е ваш.',
  phoneBorrowed: 'Телефонът е чужд: не е разрешено да се четат сънят, пулсът и тренировките в него.',
  phoneAskAgain: 'Промени отговора',
  phoneUnread: 'Четенето още не е разрешено: отговорете в „Поверителност“ дали телефонът е ваш.',
}

/**
 * Some of these sentences describe what health-data-consent.ts does, so text and code have to
 * change together. For noAi, a consent counts as granted only while rawExternalAiAllowed is false.
 * For controls, getHealthWritePermission forbids queued health writes as soon as the consent is
 * revoked. phoneBorrowed and phoneUnread belong to the answers "borrowed" and "unanswered": the
 * first forbids writes from the phone's health store, the second makes them wait.
 */
const english: HealthDataConsentCopy = {
  title: 'Access to health data',
  summary: 'KALDRIN QEV reads selected health and activity data only after you have explicitly agreed.',
  dataHeading: 'What is read',
  dataItems: [
    'Sleep, steps and workouts',
    'Heart rate and resting heart rate',
    'SpO₂, distance, speed and calories of a workout, when available',
  ],
  purposeHeading: 'What it is used for',
  purposeItems: [
    'Assessing your readiness and training load each day',
    'Showing it to you and your coach inside KALDRIN QEV',
    'Protected synchronisation with the KALDRIN QEV server',
  ],
  disclosure:
    'KALDRIN QEV writes nothing to Apple Health or Health Connect, does not sell health data and does not use it for advertising or for tracking across services.',
  noAi: 'Raw health records are not sent to an external AI. Should one ever be needed, we will tell you about it separately and ask for a separate consent.',
  controls:
    'You can withdraw your consent at any time. That stops new reading and sending on this device and deletes nothing that is already synchronised. Consent on another device is given and withdrawn there. System permissions are changed in Apple Health or Health Connect.',
  grant: 'Allow synchronisation of health data',
  checkPermissions: 'Check system permissions',
  revoke: 'Withdraw consent for KALDRIN QEV',
  statusGranted: 'Synchronisation of health data is allowed',
  statusNotGranted: 'Synchronisation of health data is off',
  statusRevoked: 'Consent for health data withdrawn',
  phoneQuestion: 'Is this your phone?',
  phoneReason:
    'Another athlete has used the application on it before you. Sleep, heart rate and workouts in somebody else’s phone are not yours, so we do not read them before you answer.',
  phoneYes: 'Yes, it is mine',
  phoneNo: 'No, it is not mine',
  phoneOwn: 'You have said that this phone is yours.',
  phoneBorrowed: 'Not your phone: there is no permission to read sleep, heart rate and workouts in it.',
  phoneAskAgain: 'Change the answer',
  phoneUnread: 'No permission to read yet: say under “Privacy” whether this phone is yours.',
}

/**
 * The Record type demands an entry for each CopyLanguage, so a language that is added there
 * doesn't compile until it has its texts here. That is why the lookup needs no fallback.
 */
const copyByLocale: Record<CopyLanguage, HealthDataConsentCopy> = {
  ru: russian,
  bg: bulgarian,
  en: english,
}

/**
 * Without an argument, the language of the device decides. Only undefined has this effect: an
 * empty string is passed on as it is. A caller that needs a fixed language names it, as
 * health-data-consent.ts does with "ru". The result is the shared object itself and not a copy, so
 * callers must not change it.
 */
export function getHealthDataConsentCopy(languageTag?: string): HealthDataConsentCopy {
  return copyByLocale[resolveHealthDataConsentLocale(languageTag)]
}
