/*
 * Holds the texts of the connection status in three languages. The Russian object defines the
 * keys, and the types force the other languages to have exactly the same ones. `CONNECTION_COPY`
 * makes them available by language.
 */
import type { CopyLanguage } from './copy-language'

/**
 * Has no type annotation because `ConnectionCopy` is derived from it. To add a text, add it here
 * first: the compiler then reports each language that lacks it.
 */
const russian = {
  expired: 'Сессия истекла. Войдите снова',
  offline: 'Нет сети',
  unverified: 'Вход ещё не проверен',
  incomplete: 'Не все данные обновлены',
  failed: 'Есть ошибки отправки',
  syncing: 'Отправка данных…',
  pending: 'Есть неотправленные данные',
  verified: 'Вход подтверждён',
  network: 'Сеть доступна',
  waiting: 'К отправке',
  errors: 'Ошибки отправки',
  empty: 'Очередь отправки пуста',
  cached: 'Локальная копия',
  noCache: 'Локальной копии пока нет',
}

/**
 * Keeps only the keys and widens the values to `string`, so translations may differ from the
 * Russian wording.
 */
export type ConnectionCopy = Record<keyof typeof russian, string>

const bulgarian: ConnectionCopy = {
  expired: 'Сесията е изтекла. Влезте отново',
  offline: 'Няма мрежа',
  unverified: 'Входът още не е проверен',
  incomplete: 'Не всички данни са обновени',
  failed: 'Има грешки при изпращане',
  syncing: 'Изпращане на данни…',
  pending: 'Има неизпратени данни',
  verified: 'Входът е потвърден',
  network: 'Мрежата е достъпна',
  waiting: 'За изпращане',
  errors: 'Грешки при изпращане',
  empty: 'Няма данни за изпращане',
  cached: 'Локално копие',
  noCache: 'Все още няма локално копие',
}

const english: ConnectionCopy = {
  expired: 'Session expired. Sign in again',
  offline: 'No network',
  unverified: 'Sign-in not yet verified',
  incomplete: 'Some data could not refresh',
  failed: 'Some data could not be sent',
  syncing: 'Sending data…',
  pending: 'Some data is waiting to send',
  verified: 'Sign-in verified',
  network: 'Network available',
  waiting: 'Waiting to send',
  errors: 'Send errors',
  empty: 'Nothing waiting to send',
  cached: 'Local copy',
  noCache: 'No local copy yet',
}

/**
 * A new `CopyLanguage` doesn't compile until it has an entry here.
 */
export const CONNECTION_COPY: Record<CopyLanguage, ConnectionCopy> = {
  ru: russian,
  bg: bulgarian,
  en: english,
}
