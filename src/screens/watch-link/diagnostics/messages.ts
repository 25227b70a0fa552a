/** Texts for the status message after each diagnostic step. */
import type {
  DirectWatchInspection,
  DirectWatchSessionStatus,
} from '../../../lib/direct-watch/device-records'
import type { DirectWatchProbeResult } from '../../../lib/direct-watch/result-records'
import { isAnyStandardDataReadable, isSppResponse } from './texts'

/**
 * A readable heart rate is tested first, because it allows the most specific next step. The weaker
 * test for any standard data only chooses between the remaining two texts.
 */
export function formatDirectWatchInspectionMessage(inspection: DirectWatchInspection): string {
  if (inspection.canSubscribeHeartRate) {
    return 'Диагностика готова: часы отдают стандартный канал живого пульса. Следующий шаг — тестовое чтение пульса и запись в приложение.'
  }
  return isAnyStandardDataReadable(inspection)
    ? 'Диагностика готова: часы отвечают по Bluetooth, но пульс/сон могут быть закрыты протоколом Xiaomi.'
    : 'Часы подключились, но стандартные данные здоровья не найдены. Скорее всего, основные показатели закрыты протоколом Xiaomi.'
}

export function formatDirectWatchSessionMessage(session: DirectWatchSessionStatus): string {
  if (!session.connected) {
    return 'Прямая синхронизация не удержала подключение к часам. Повторите, когда часы в режиме сопряжения и рядом с телефоном.'
  }
  // A connection alone is not enough: with a subscribedCount of 0 or none, no packets can be
  // expected, so the text names the failed notifications.
  return session.subscribedCount
    ? 'Часы подключены: служебные каналы открыты. Теперь ждём пакеты от часов для разбора протокола.'
    : 'Приложение подключилось к часам, но Android не смог включить уведомления служебных каналов.'
}

export function formatDirectWatchClassicProbeMessage(probe: DirectWatchProbeResult): string {
  // An error outranks everything else in the probe, even if connected is true.
  if (probe.error) {
    return 'Прямое подключение проверено, но канал не открылся. Подробность показана в диагностике.'
  }
  if (isSppResponse(probe)) return describeAuthorization(probe)
  // Reached only without an SPP response, so an open connection here means that the watch did not
  // answer with its protocol version.
  return probe.connected
    ? 'Прямой канал открылся, но часы не вернули версию протокола.'
    : 'Прямой канал не подтвердился.'
}

/**
 * Tests the furthest stage first and falls back step by step, so the order of the conditions
 * matters.
 */
function describeAuthorization(probe: DirectWatchProbeResult): string {
  const { authKeyStatus, authStage, decryptedPackets, sentPostAuthProbe } = probe
  // Needs both the sent request and a decrypted packet. With an empty packet list, an
  // authenticated watch falls through to the next text.
  if (sentPostAuthProbe && decryptedPackets?.length) {
    return 'Auth прошёл, зашифрованный запрос после авторизации расшифрован. Можно переходить к чтению health-данных.'
  }
  if (authStage === 'authenticated') {
    return 'Ключ принят: Xiaomi Auth прошёл. Следующий шаг — пробное чтение данных здоровья.'
  }
  // Covers a missing stage too. Below this line the stage is watch-nonce, and only the check of
  // the key remains to be told.
  if (authStage !== 'watch-nonce') {
    return 'Прямой канал часов отвечает. Следующий шаг — авторизация через ключ.'
  }
  return authKeyStatus === 'valid'
    ? 'Ключ совпал с ответом часов. Следующий шаг — завершить авторизацию.'
    : 'Часы отдали первый ответ авторизации. Следующий шаг — проверить сохранённый ключ.'
}

export function formatDirectWatchUnpairMessage(status: string | null | undefined): string {
  switch (status) {
    case 'unpaired':
    case 'already-unpaired':
      return 'Привязка часов сброшена. Переведите часы в режим нового сопряжения и нажмите “Найти часы”.'
    case 'timeout':
      return 'Android не подтвердил сброс привязки. Проверьте системное окно Bluetooth или сбросьте пару в настройках телефона.'
    case 'still-bonded':
      return 'Часы снова остались в системной паре. Для прямой синхронизации нужно удалить пару и включить режим нового сопряжения на часах.'
    default:
      // Also used for a null, missing or unknown status, so the text claims only that the reset
      // has started.
      return 'Сброс привязки запущен. Если часы не найдутся в BLE, переведите их в режим нового сопряжения.'
  }
}
