/**
 * Addresses that a build is made for. The page's content security policy lets it connect to these and to
 * its own origin, nowhere else.
 */

/** The default server and one more that it can be pointed at in `mobile-config.js`. */
export const API_ORIGINS = ['https://api.kaldrin.example', 'https://api-reserve.kaldrin.example']

export const WEATHER_ORIGINS = {
  geocoding: 'https://geocoding-api.open-meteo.com',
  forecast: 'https://api.open-meteo.com',
  airQuality: 'https://air-quality-api.open-meteo.com',
}

/** Whom users write to; shown as mail links. */
export const KALDRIN_SUPPORT_EMAIL = 'support@kaldrin.example'
export const KALDRIN_PRIVACY_EMAIL = 'privacy@kaldrin.example'

/** The menu that the example dishes were read from; each of its categories has a page below this address. */
export const ZELMOR_MENU_ROOT = 'https://menu.zelmor.example/zelmor-trevossa/products/'

/** The engineers' view of the link to a watch; a build without it carries nothing of it. */
export const SHOW_DIRECT_WATCH_DIAGNOSTICS: boolean = false
