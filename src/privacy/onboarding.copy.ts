/*
 * Supplies the texts that guide an athlete through connecting health data, in Russian, Bulgarian
 * and English. The Russian object sets the shape that the two translations must match, and a map
 * keyed by language leads from the resolved language to one complete object. `ConsentActions`
 * takes two of the Russian messages when its module loads, so those two don't follow a later
 * change of language.
 */
import type { CopyLanguage } from '../lib/copy-language'
import { resolveHealthDataConsentLocale } from './copy-locale'

/**
 * `systemPermissionGranted` appears before the first sync starts and is cleared if that sync
 * fails. `systemPermissionNotGranted` is the message after a refusal, and also the error if the
 * phone gives no reason.
 */
const russian = {
  eyebrow: 'Первый запуск',
  title: 'Подключите данные здоровья',
  summary:
    'KALDRIN QEV может показывать сон, пульс, SpO₂, шаги и тренировки из Apple Health или Health Connect.',
  consentStep: 'Прочитайте условия и явно разрешите KALDRIN QEV доступ к данным здоровья.',
  permissionStep: 'В системном окне разрешите чтение нужных показателей.',
  dataStep:
    'Откройте вкладку «Часы» (на iPhone — «Здоровье») и нажмите на ней кнопку обновления, чтобы проверить каждый показатель.',
  grantAndContinue: 'Согласиться и открыть системные разрешения',
  openPermissions: 'Открыть системные разрешения',
  continueWithoutSync: 'Продолжить без синхронизации',
  explicitAction:
    'KALDRIN QEV не может принять за вас условия конфиденциальности или выдать системные разрешения. Что разрешить, выбираете вы.',
  systemPermissionGranted: 'Системные разрешения готовы. Проверяю данные здоровья...',
  systemPermissionNotGranted:
    'Системные разрешения не выданы. Можно повторить или продолжить без синхронизации.',
}

/**
 * Derived from the Russian texts, so a key added there must be added to both translations before
 * the code compiles. Without `as const`, each value has the type `string`; with it, only the
 * Russian wording would fit.
 */
export type HealthDataOnboardingCopy = typeof russian

const bulgarian: HealthDataOnboardingCopy = {
  eyebrow: 'Първо стартиране',
  title: 'Свържете здравните данни',
  summary:
    'KALDRIN QEV може да показва сън, пулс, SpO₂, крачки и тренировки от Apple Health или Health Connect.',
  consentStep: 'Прочетете условията и изрично разрешете на KALDRIN QEV достъп до здравните данни.',
  permissionStep: 'В системния прозорец разрешете четенето на нужните показатели.',
  dataStep:
    'Отворете раздела с часовника (на iPhone — със здравето) и натиснете бутона за обновяване, за да проверите всеки показател.',
  grantAndContinue: 'Съгласен съм, отвори системните разрешения',
  openPermissions: 'Отвори системните разрешения',
  continueWithoutSync: 'Продължи без синхронизация',
  explicitAction:
    'KALDRIN QEV не може да приеме вместо вас условията за поверителност или да даде системни разрешения. Вие избирате какво да разрешите.',
  systemPermissionGranted: 'Системните разрешения са готови. Проверявам здравните данни...',
  systemPermissionNotGranted:
    'Системните разрешения не са дадени. Можете да опитате отново или да продължите без синхронизация.',
}

const english: HealthDataOnboardingCopy = {
  eyebrow: 'First start',
  title: 'Connect your health data',
  summary:
    'KALDRIN QEV can show sleep, heart rate, SpO₂, steps and workouts from Apple Health or Health Connect.',
  consentStep: 'Read the terms and explicitly allow KALDRIN QEV to access your health data.',
  permissionStep: 'In the system window, allow reading of the metrics you need.',
  dataStep:
    'Open the watch tab (the health tab on an iPhone) and press its refresh button to check each metric.',
  grantAndContinue: 'Agree and open system permissions',
  openPermissions: 'Open system permissions',
  continueWithoutSync: 'Continue without synchronisation',
  explicitAction:
    'KALDRIN QEV cannot accept privacy terms or grant system permissions for you. You choose what to allow.',
  systemPermissionGranted: 'System permissions are ready. Checking health data...',
  systemPermissionNotGranted:
    'System permissions were not granted. You can try again or continue without synchronisation.',
}

/**
 * `Record` requires an entry for each `CopyLanguage`, so a language added to that type causes a
 * compile error here instead of an undefined result at runtime.
 */
const onboardingCopyByLocale: Record<CopyLanguage, HealthDataOnboardingCopy> = {
  ru: russian,
  bg: bulgarian,
  en: english,
}

export function getHealthDataOnboardingCopy(languageTag?: string): HealthDataOnboardingCopy {
  // A missing tag is passed on as undefined, so the choice of language in that case is left to the
  // resolver.
  return onboardingCopyByLocale[resolveHealthDataConsentLocale(languageTag)]
}
