import { scanDirectWatchDevices } from '../../integrations/direct-watch/plugin'
import { resolveDirectWatchWeatherLocation } from '../../integrations/direct-watch/weather'
import { getErrorMessage, toFriendlyError } from '../../lib/friendly-error'
import {
  linkDirectWatch,
  loadDirectWatchConfig,
  normalizeAuthKey,
  reopenWatchOwnerQuestion,
  saveDirectWatchConfig,
  saveWatchOwnerAnswer,
  withoutDirectWatchErrors,
} from '../../storage/direct-watch-config'
import { getWatchOwnerFields, loadWatchOwner, saveWatchOwner } from '../../storage/watch-owners'
import type { MobileApp } from '../app/mobile-app'
import { createFormReset } from '../common/element-state'
import { beginOperation } from '../common/user-operation'
import { runWatchOperation } from './watch-operation'

/**
 * Operations for the setup of a watch: search for it, link it, store its authentication key and the location
 * for its weather.
 */
export class WatchSetupActions {
  constructor(private readonly app: MobileApp) {}

  async scanDirectWatch(): Promise<void> {
    const { app } = this
    if (app.state.session.user?.role !== 'athlete') {
      const error = 'Прямое подключение часов выполняет спортсмен в своём Android-приложении.'
      app.update({ error, message: null })
      return
    }
    if (!app.consent.requireHealthDataConsent()) return
    const progress = 'Ищу часы рядом с телефоном...'
    await runWatchOperation(app, progress, 'Не удалось выполнить поиск часов.', async () => {
      const { devices, scannedAt } = await scanDirectWatchDevices()
      return {
        diagnosticPatch: {
          devices: devices.filter(({ id }) => id !== ''),
          inspectedDeviceId: null,
          inspection: null,
          scannedAt: scannedAt ?? new Date().toISOString(),
        },
        message:
          devices.length > 0
            ? 'Поиск часов завершён. Выберите Redmi Watch 5 для проверки сервисов.'
            : 'Часы не найдены. Держите Redmi Watch 5 рядом, включите Bluetooth и повторите поиск.',
      }
    })
  }

  selectDirectWatchDevice(deviceId: string): void {
    const { app } = this
    if (!app.consent.requireHealthDataConsent()) return
    if (!deviceId) {
      app.update({ error: 'Выберите часы для прямой синхронизации.', message: null })
      return
    }
    const { name = null } = app.state.directWatchDiagnostic.devices.find(({ id }) => id === deviceId) ?? {}
    this.updateLink(
      () => {
        const config = loadDirectWatchConfig()
        const storedOwner = loadWatchOwner(deviceId, app.state.session.user?.id)
        // Uses the stored key only if no watch was linked before. Otherwise the key belongs to the previous
        // watch.
        const ownerFields = getWatchOwnerFields(storedOwner, config.deviceId ? null : config.authKeyHex)
        const isOtherWatch = linkDirectWatch(deviceId, name, ownerFields)
        if (isOtherWatch) app.updateDirectWatchDiagnostic({ classicProbe: null, serviceStatus: null })
      },
      `${name ?? 'Часы'} выбраны для прямой синхронизации.`,
    )
  }

  /**
   * Stores whether all records on the watch are the athlete's own. The watch can't be read before the athlete
   * has answered this question.
   */
  answerWatchOwnerQuestion(isOwn: boolean): void {
    const { user } = this.app.state.session
    const { deviceId, wearerAskedAt } = loadDirectWatchConfig()
    if (!user || !deviceId || !wearerAskedAt) return
    const message = isOwn
      ? 'Записи на часах считаем вашими.'
      : 'Читаем только то, что часы запишут после подключения. Остальное останется на часах.'
    this.updateLink(() => {
      const ownSince = saveWatchOwnerAnswer(isOwn)
      saveWatchOwner(deviceId, { userId: user.id, ownSince, keyMark: null })
    }, message)
  }

  /** Asks again whose records are on the watch, so that the athlete can correct the answer. */
  reopenOwnerQuestion(): void {
    this.updateLink(reopenWatchOwnerQuestion, null)
  }

  /**
   * Changes the stored link to the watch with `change`, then shows the message. Shows an error if the storage
   * fails.
   */
  private updateLink(change: () => void, message: string | null): void {
    try {
      change()
    } catch (error) {
      this.app.update({ error: toFriendlyError(error), message: null })
      return
    }
    this.applyLinkChange()
    this.app.update({ error: null, message })
  }

  /**
   * Stores the entered authentication key, or shows why it is not valid. Throws if the protected storage
   * fails.
   */
  async saveDirectWatchAuthKey(form: HTMLFormElement): Promise<void> {
    const { app } = this
    if (!app.consent.requireHealthDataConsent()) return
    const input = form.querySelector<HTMLInputElement>('[data-direct-watch-auth-key]')?.value ?? ''
    const authKeyHex = normalizeAuthKey(input)
    if (!authKeyHex) {
      app.update(describeInvalidKey(input))
      return
    }
    const { isCurrent } = app.captureSignedInUser()
    const clearKeptForm = createFormReset(app.root, form)
    const config = withoutDirectWatchErrors(loadDirectWatchConfig())
    const storedOwner = loadWatchOwner(config.deviceId ?? '', app.state.session.user?.id)
    // Leaves an open question about the owner unchanged if the same key is entered again. The timestamp of
    // this question decides from when the records are the athlete's.
    const isOtherKey = config.authKeyHex !== authKeyHex
    const ownerFields = isOtherKey && storedOwner?.keyMark && getWatchOwnerFields(storedOwner, authKeyHex)
    await saveDirectWatchConfig({ ...config, ...ownerFields, authKeyHex })
    if (!isCurrent()) return
    this.applyLinkChange()
    clearKeptForm()
    app.update({ error: null, message: 'Ключ часов сохранён только на этом телефоне.' })
  }

  /** Tells the phone which watch it may read now, and updates the source from which health data is read. */
  private applyLinkChange(): void {
    this.app.directWatch.service.syncDirectWatchNativeCoordinatorConfig()
    this.app.deviceHealth.refreshWatchSourceResolution()
  }

  async saveDirectWatchWeatherLocation(form: HTMLFormElement): Promise<void> {
    const { app } = this
    const clearKeptForm = createFormReset(app.root, form)
    const city = form.querySelector<HTMLInputElement>('[data-direct-watch-weather-city]')?.value ?? ''
    const operation = beginOperation(app, 'saveDirectWatchWeatherLocation', {
      describeView: ({ selectedScreen }) => selectedScreen,
      patch: { message: 'Ищу город для погоды часов...' },
    })
    try {
      const place = await resolveDirectWatchWeatherLocation(city)
      if (!operation.owner.isCurrent()) return operation.end()
      await saveDirectWatchConfig({
        ...loadDirectWatchConfig(),
        weatherCity: place.city,
        weatherLatitude: place.latitude,
        weatherLongitude: place.longitude,
      })
      clearKeptForm()
      operation.end({}, { error: null, message: `Город погоды сохранён: ${place.city}.` })
    } catch (error) {
      operation.end(
        {},
        { error: getErrorMessage(error, 'Не удалось сохранить город погоды.'), message: null },
      )
    }
  }
}

/**
 * Returns the message for input that is not a valid key. Input without any hexadecimal digit counts as empty.
 */
function describeInvalidKey(input: string) {
  if (/[0-9a-f]/i.test(input)) return { error: 'Ключ часов должен быть 32 hex-символа.', message: null }
  return loadDirectWatchConfig().authKeyHex
    ? {
        error: null,
        message: 'Ключ часов уже сохранён. Введите новый ключ только если нужно заменить старый.',
      }
    : { error: 'Введите ключ часов, чтобы включить прямую синхронизацию.', message: null }
}
