/*
 * Runs single steps of a watch connection through the native plugin and puts what they return into
 * the diagnostic state. An action that needs a device first checks its id, and usually the consent
 * to health data, then passes its step to run, which hands it to runWatchOperation with a progress
 * and a failure text. A step returns a patch for the diagnostic state and a message. The refresh
 * of the session skips that path and updates the state directly.
 */
import {
  getDirectWatchSessionStatus,
  inspectDirectWatchDevice,
  pairDirectWatchDevice,
  probeDirectWatchClassicSession,
  startDirectWatchSession,
  stopDirectWatchSession,
  unpairDirectWatchDevice,
} from '../../../integrations/direct-watch/plugin'
import type { DirectWatchDevice, DirectWatchPairing } from '../../../lib/direct-watch/device-records'
import { isDefined } from '../../../lib/guards'
import type { MobileApp } from '../../app/mobile-app'
import { runWatchOperation, type WatchOperationResult } from '../watch-operation'
import {
  formatDirectWatchClassicProbeMessage,
  formatDirectWatchInspectionMessage,
  formatDirectWatchSessionMessage,
  formatDirectWatchUnpairMessage,
} from './messages'

/** Lets engineers run each step of the connection to a watch separately. */
export class WatchDiagnosticsActions {
  constructor(private readonly app: MobileApp) {}

  async inspectDirectWatch(deviceId: string): Promise<void> {
    if (!this.requireConsentAndDevice(deviceId, 'Выберите часы для проверки.')) return
    // Clears the former inspection before the step starts, so that after a failure the result of
    // another device is not shown under this id.
    this.app.updateDirectWatchDiagnostic({ inspectedDeviceId: deviceId, inspection: null })
    await this.run(
      'Подключаюсь к часам и читаю служебные каналы...',
      'Не удалось проверить сервисы часов.',
      async () => {
        const inspection = await inspectDirectWatchDevice(deviceId)
        return { diagnosticPatch: { inspection }, message: formatDirectWatchInspectionMessage(inspection) }
      },
    )
  }

  async pairDirectWatch(deviceId: string): Promise<void> {
    if (!this.requireConsentAndDevice(deviceId, 'Выберите часы для сопряжения.')) return
    const progress = 'Откройте системное окно сопряжения, подтвердите код на телефоне и часах.'
    await this.run(progress, 'Не удалось выполнить системное сопряжение часов.', async () => {
      const pairing = await pairDirectWatchDevice(deviceId)
      // The former probe was made under the old pairing state, so it is dropped together with the
      // update of the device.
      return {
        diagnosticPatch: { classicProbe: null, devices: this.getDevicesWithPairing(deviceId, pairing) },
        message:
          pairing.bondState === 'bonded'
            ? 'Сопряжение выполнено. Теперь нажмите “Проверить”, чтобы прочитать служебные каналы часов.'
            : 'Сопряжение не завершено. Проверьте системное окно Bluetooth и подтвердите запрос на часах.',
      }
    })
  }

  async unpairDirectWatch(deviceId: string): Promise<void> {
    // Checks only the device, not the consent, so that a pairing can be removed without consent to
    // health data.
    if (!this.requireDevice(deviceId, 'Выберите часы для сброса привязки.')) return
    const progress = 'Сбрасываю системную привязку часов на телефоне...'
    await this.run(progress, 'Не удалось сбросить системную привязку часов.', async () => {
      const pairing = await unpairDirectWatchDevice(deviceId)
      // Drops the session as well as the probe, because both describe a connection made with the
      // pairing that was just reset.
      return {
        diagnosticPatch: {
          classicProbe: null,
          devices: this.getDevicesWithPairing(deviceId, pairing),
          session: null,
        },
        message: formatDirectWatchUnpairMessage(pairing.status),
      }
    })
  }

  /**
   * Connects to the watch without its authentication key, and shows which steps of the connection succeed.
   * With `authStep1`, also starts the authentication.
   */
  async probeDirectWatchClassic(deviceId: string, authStep1 = false): Promise<void> {
    if (!this.requireConsentAndDevice(deviceId, 'Выберите часы для проверки подключения.')) return
    const progress = authStep1 ? 'Проверяю авторизацию часов...' : 'Проверяю прямое подключение часов...'
    this.app.updateDirectWatchDiagnostic({ classicProbe: null })
    await this.run(progress, 'Не удалось проверить прямое подключение часов.', async () => {
      const classicProbe = await probeDirectWatchClassicSession(deviceId, authStep1)
      const message = formatDirectWatchClassicProbeMessage(classicProbe)
      // A probe can return normally and still carry an error. That error is then passed on beside
      // the message; an empty or missing one adds no key.
      return {
        diagnosticPatch: { classicProbe },
        message,
        ...(classicProbe.error && { error: classicProbe.error }),
      }
    })
  }

  async startDirectWatchConnection(deviceId: string): Promise<void> {
    if (!this.requireConsentAndDevice(deviceId, 'Выберите часы для прямой синхронизации.')) return
    const progress = 'Открываю прямое подключение и слушаю каналы часов...'
    await this.run(progress, 'Не удалось открыть прямое подключение часов.', async () => {
      const session = await startDirectWatchSession(deviceId)
      // Takes the packets from the new session, so that those of an earlier connection do not stay
      // in the list.
      return {
        diagnosticPatch: { session, packets: session.packets },
        message: formatDirectWatchSessionMessage(session),
      }
    })
  }

  async stopDirectWatchConnection(): Promise<void> {
    const progress = 'Отключаю прямую синхронизацию от часов...'
    // Needs no device id, because the plugin call takes none. The patch names only the session and
    // leaves out the packets.
    await this.run(progress, 'Не удалось остановить прямое подключение часов.', async () => ({
      diagnosticPatch: { session: await stopDirectWatchSession() },
      message: 'Прямое подключение часов остановлено.',
    }))
  }

  async refreshDirectWatchSession(): Promise<void> {
    // A failed status request counts as no session: the state stays as it is and no error is
    // shown.
    const session = await getDirectWatchSessionStatus().catch(() => null)
    if (!session) return
    const { packets } = session
    // An empty packet list is left out of the patch. If two packets are shown and the status comes
    // with none, the two stay visible.
    this.app.updateDirectWatchDiagnostic({ session, ...(packets.length > 0 && { packets }) })
  }

  /**
   * Takes the step as a function, so that the plugin is not called before runWatchOperation starts
   * it.
   */
  private run(progress: string, failure: string, step: () => Promise<WatchOperationResult>): Promise<void> {
    return runWatchOperation(this.app, progress, failure, step)
  }

  /**
   * The consent comes first. If it is refused, the device is not checked and emptyText is not
   * shown.
   */
  private requireConsentAndDevice(deviceId: string, emptyText: string): boolean {
    return this.app.consent.requireHealthDataConsent() && this.requireDevice(deviceId, emptyText)
  }

  /**
   * Also shows emptyText when the id is empty, so callers only have to return on false.
   */
  private requireDevice(deviceId: string, emptyText: string): boolean {
    if (!deviceId) this.app.update({ error: emptyText, message: null })
    return deviceId !== ''
  }

  /**
   * Returns the found devices, with the new pairing state of one of them. Keeps the old value of each field
   * that the response lacks.
   */
  private getDevicesWithPairing(
    deviceId: string,
    { bondState, bondStateCode, deviceName }: DirectWatchPairing,
  ): DirectWatchDevice[] {
    // Builds a new array and leaves the other devices untouched; an id that is not listed changes
    // nothing. The code is tested with isDefined because a bondStateCode of 0 would be dropped by
    // the plain truth test used for the other two fields.
    return this.app.state.directWatchDiagnostic.devices.map(device =>
      device.id === deviceId
        ? {
            ...device,
            ...(bondState && { bondState }),
            ...(isDefined(bondStateCode) && { bondStateCode }),
            ...(deviceName && { name: deviceName }),
          }
        : device,
    )
  }
}
