/** Shows how the watch has responded to each step of the connection. */

import { formatDateTime } from '../../../lib/dates'
import type {
  DirectWatchInspection,
  DirectWatchSessionPacket,
  DirectWatchSessionStatus,
} from '../../../lib/direct-watch/device-records'
import { formatDirectWatchBondState } from '../../../lib/direct-watch/device-texts'
import type { DirectWatchDecryptedPacket } from '../../../lib/direct-watch/packet-record'
import type { DirectWatchProbeResult } from '../../../lib/direct-watch/result-records'
import { html, type Markup } from '../../../lib/markup'
import { type Fact, renderFacts } from '../facts.view'
import {
  formatCommand,
  formatDirectWatchCapabilityTitle,
  formatDirectWatchClassicProbeSummary,
  formatDirectWatchClassicProbeTitle,
  formatDirectWatchDecryptedPacketSummary,
  formatDirectWatchInspectionSummary,
  formatDirectWatchReadingValue,
  formatDirectWatchSessionSummary,
  formatDirectWatchSubscriptionStatus,
  isAnyStandardDataReadable,
} from './texts'

/**
 * An undefined `isGood` counts as a warning, so callers can pass optional flags without converting
 * them.
 */
function renderState(isGood: boolean | undefined, title: string, summary: string): Markup {
  return html`<p class="note is-${isGood ? 'ok' : 'warning'}"><strong>${title}</strong> ${summary}</p>`
}

/**
 * Shows the result of inspecting the services of a device: a verdict, the main facts, the values
 * that were read, and a folded list of services. Each part copes with missing fields, so an
 * incomplete inspection still renders.
 */
export function renderDirectWatchInspection(inspection: DirectWatchInspection): Markup {
  const { canReadBatteryLevel, canReadDeviceInfo, canSubscribeHeartRate, services = [] } = inspection
  // Drops missing and empty names as well as the placeholder `Unknown`. If nothing is left, `join`
  // returns an empty string, which is why the fallback below uses `||` and not `??`.
  const known = services.map(({ name }) => name).filter(name => name && name !== 'Unknown')
  // The reported service count takes precedence over the length of the list. The folded list stops
  // at 12 entries, so the count can be higher than the number of rows.
  return html`<section class="stack">
    ${renderState(
      isAnyStandardDataReadable(inspection),
      formatDirectWatchCapabilityTitle(inspection),
      formatDirectWatchInspectionSummary(inspection),
    )}
    ${renderFacts([
      ['Устройство', inspection.deviceName ?? 'Redmi Watch 5'],
      ['Сопряжение', formatDirectWatchBondState(inspection.bondState)],
      ['Сервисов', inspection.serviceCount ?? services.length],
      ['Живой пульс', canSubscribeHeartRate ? 'можно читать' : 'нет доступа'],
      ['Батарея', canReadBatteryLevel ? 'читается' : 'не читается'],
      ['Инфо часов', canReadDeviceInfo ? 'читается' : 'не читается'],
      ['Закрытые сервисы', inspection.proprietaryServiceCount ?? 0],
      ['Известные сервисы', known.join(', ') || 'не найдены'],
    ])}
    ${renderDirectWatchStandardReadings(inspection)}
    ${
      services.length > 0 &&
      html`<details data-keep="watch-services"><summary>Показать служебные каналы</summary>${renderFacts(
        services.slice(0, 12).map(({ name, uuid }) => [name ?? 'Unknown', uuid]),
      )}</details>`
    }
  </section>`
}

/**
 * Lists the standard values, with one row for each reading. Failed and closed readings keep their
 * row too, because `formatDirectWatchReadingValue` turns their status into text.
 */
export function renderDirectWatchStandardReadings({
  standardReadings = [],
}: DirectWatchInspection): Markup | null {
  // Returns null so that no empty list is rendered.
  if (standardReadings.length === 0) return null
  return renderFacts(
    standardReadings.map(reading => [
      reading.name ?? 'значение часов',
      formatDirectWatchReadingValue(reading),
    ]),
  )
}

/**
 * Takes the packets separately from the session, because the panel chooses between the packets it
 * has collected and those the session brought along.
 */
export function renderDirectWatchSession(
  session: DirectWatchSessionStatus | null,
  packets: readonly DirectWatchSessionPacket[],
): Markup | null {
  // A session that has ended but still names its device is shown, as disconnected. Only a session
  // with neither a connection nor a device id is left out.
  if (!session || (!session.connected && !session.deviceId)) return null
  const { connected, subscribed } = session
  // The subscription fact compares active with listed subscriptions, for example "3/5". At most
  // six subscriptions and six packets are shown, while the packet fact prefers the reported
  // `packetCount` and can be much higher. Packets that arrive as events are stored newest first,
  // so the cut drops the oldest of them.
  return html`<section class="stack">
    ${renderState(
      connected,
      connected ? 'Часы подключены' : 'Часы отключены',
      formatDirectWatchSessionSummary(session),
    )}
    ${renderFacts([
      ['Часы', session.deviceName ?? session.deviceId ?? 'не выбраны'],
      ['Подписки', `${session.subscribedCount ?? 0}/${subscribed.length}`],
      ['Пакеты', session.packetCount ?? packets.length],
      ['Сервисов', session.serviceCount ?? 0],
      ...subscribed
        .slice(0, 6)
        .map(
          ({ error, name, status, uuid }): Fact => [
            name ?? uuid,
            formatDirectWatchSubscriptionStatus(status, error),
          ],
        ),
    ])}
    ${
      packets.length === 0
        ? html`<p class="muted">Сессия открыта. Если часы отправят данные, здесь появятся сырые пакеты для разбора протокола.</p>`
        : packets.slice(0, 6).map(packet => {
            const { byteLength, characteristicUuid, name, rawHex, receivedAt } = packet
            const moment = receivedAt ? formatDateTime(receivedAt) : 'только что'
            return renderPacket(
              name ?? characteristicUuid ?? 'пакет часов',
              `${moment} · ${byteLength ?? 0} байт`,
              rawHex,
            )
          })
    }
  </section>`
}

/**
 * Shows how far the classic Bluetooth probe got: the verdict, one fact for each step, then raw and
 * decrypted packets.
 */
export function renderDirectWatchClassicProbe(probe: DirectWatchProbeResult | null): Markup | null {
  // The probe is null as long as there is no result to show.
  if (!probe) return null
  const { authStage, decryptedPackets = [], packets = [] } = probe
  // A probe that connected but then reported an error counts as a warning, which matches the title
  // and summary, as both check the error first. For the first auth step, a sent step wins over a
  // sent session config, and "не отправлен" means neither happened. Unknown auth stages appear
  // verbatim. At most four raw and ten decrypted packets are listed.
  return html`<section class="stack">
    ${renderState(
      probe.connected && !probe.error,
      formatDirectWatchClassicProbeTitle(probe),
      formatDirectWatchClassicProbeSummary(probe),
    )}
    ${renderFacts([
      ['Канал', probe.detectedProtocol ?? 'не определён'],
      ['Сопряжение', formatDirectWatchBondState(probe.bondState)],
      ['Запрос версии', probe.sentVersionRequest ? 'отправлен' : 'не отправлен'],
      [
        'Auth step 1',
        probe.sentAuthStep1 ? 'отправлен' : probe.sentSessionConfig ? 'session v2' : 'не отправлен',
      ],
      ['Auth step 2', probe.sentAuthStep2 ? 'отправлен' : 'ожидает ключ'],
      ['Проба данных', probe.sentPostAuthProbe ? 'отправлена' : 'не запускалась'],
      [
        'Файл активности',
        probe.sentActivityFileProbe ? `запрошено ${probe.activityFileProbeCount ?? 0}` : 'не запрашивался',
      ],
      ['Пакеты', probe.packetCount ?? packets.length],
      ['Ответ Auth', authStage === 'watch-nonce' ? 'watch nonce' : (authStage ?? 'нет')],
    ])}
    ${
      packets.length === 0
        ? html`<p class="muted">Прямое подключение открылось без входящих пакетов. Если это повторится, часы могут ждать авторизацию или канал занят другим приложением.</p>`
        : packets
            .slice(0, 4)
            .map(({ byteLength, rawHex, receivedAt }) =>
              renderPacket(
                receivedAt ? formatDateTime(receivedAt) : 'SPP packet',
                `${byteLength ?? 0} байт`,
                rawHex,
              ),
            )
    }
    ${decryptedPackets.slice(0, 10).map(renderDecryptedPacket)}
  </section>`
}

function renderDecryptedPacket(packet: DirectWatchDecryptedPacket): Markup {
  // Without a label, the command numbers identify the packet: type 8 and subtype 2 give "command
  // 8:2".
  const title = packet.label ?? `command ${formatCommand(packet)}`
  return renderPacket(title, formatDirectWatchDecryptedPacketSummary(packet), packet.rawHex)
}

/**
 * The common layout for session, probe and decrypted packets. The word `empty` replaces only a
 * null or undefined `rawHex`; an empty string stays empty.
 */
function renderPacket(title: string, summary: string, rawHex: string | null | undefined): Markup {
  return html`<p class="muted"><strong>${title}</strong> <small>${summary}</small> <code>${rawHex ?? 'empty'}</code></p>`
}
