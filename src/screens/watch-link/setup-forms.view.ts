/**
 * Forms for the setup of a watch. The screen can contain the same form twice. `place` distinguishes the two,
 * so that each keeps its own input during a render.
 */
import { getDirectWatchWeatherFallbackCity } from '../../lib/direct-watch/weather-place'
import { html, type Markup } from '../../lib/markup'
import type { DirectWatchConfig } from '../../types/device-health'
import { disableWhileBusy } from '../common/busy-controls'
import type { AppState } from '../common/state'

export function renderWeatherForm({ isBusy }: AppState, config: DirectWatchConfig, place: string): Markup {
  return html`<form class="stack" data-keep="${place}-weather" data-direct-watch-weather-form>
    <label>Запасной город погоды
      <input name="weatherCity" value="${getDirectWatchWeatherFallbackCity(config)}" placeholder="если геолокация недоступна" autocomplete="off" data-direct-watch-weather-city>
    </label>
    <button class="secondary-action" data-direct-watch-weather-save ${disableWhileBusy(isBusy)}>Сохранить запасной город</button>
  </form>`
}

/**
 * Renders the form for the authentication key, without the stored key. The field has no maximum length,
 * because users paste keys with colons.
 */
export function renderKeyForm(
  { isBusy }: AppState,
  { authKeyHex }: DirectWatchConfig,
  place: string,
): Markup {
  return html`<form class="stack" data-keep="${place}-key" data-direct-watch-auth-key-form>
    <label>Ключ часов
      <input name="watchKey" type="password" placeholder="${authKeyHex ? 'ключ сохранён' : '32 hex-символа'}" autocomplete="off" autocapitalize="off" spellcheck="false" data-direct-watch-auth-key>
    </label>
    <button class="secondary-action" data-direct-watch-auth-key-save ${disableWhileBusy(isBusy)}>Сохранить ключ</button>
  </form>`
}
