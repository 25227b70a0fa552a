/**
 * The settings of a build. The content security policy allows connections only to `API_ORIGINS`,
 * `WEATHER_ORIGINS` and the app's own origin.
 */

/** The default server and a second one, which can be selected in `mobile-config.js`. */
export const API_ORIGINS = ['https://api.kaldrin.example', 'https://api-reserve.kaldrin.example']

export const WEATHER_ORIGINS = {
  geocoding: 'https://geocoding-api.open-meteo.com',
  forecast: 'https://api.open-meteo.com',
  airQuality: 'https://air-quality-api.open-meteo.com',
}

/** Contact addresses, shown as mail links. */
export const KALDRIN_SUPPORT_EMAIL = 'support@kaldrin.example'
export const KALDRIN_PRIVACY_EMAIL = 'privacy@kaldrin.example'

/** The online menu from which the example dishes were read. Each category has a page below this address. */
export const ZELMOR_MENU_ROOT = 'https://menu.zelmor.example/zelmor-trevossa/products/'

/**
 * Adds a view with technical details of the connection to a watch. If false, the build doesn't contain its
 * code.
 */
export const SHOW_DIRECT_WATCH_DIAGNOSTICS: boolean = false
