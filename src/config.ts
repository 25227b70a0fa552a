import { isRecord } from './lib/guards'

export interface RuntimeConfig {
  /** Empty if no server is configured. */
  apiBaseUrl: string
}

/** Reads the configuration that `mobile-config.js` sets before the app starts. */
export function readRuntimeConfig(): RuntimeConfig {
  const config: unknown = Reflect.get(globalThis, '__KALDRIN_MOBILE_CONFIG__')
  const address = isRecord(config) ? config['apiBaseUrl'] : ''
  return { apiBaseUrl: normalizeApiBaseUrl(typeof address === 'string' ? address : '') }
}

/** Returns the server address in the format that is stored: without a slash at the end and with "/api/v1". */
export function normalizeApiBaseUrl(value: string): string {
  const address = value.trim().replace(/\/+$/, '')
  return !address || address.endsWith('/api/v1') ? address : `${address}/api/v1`
}
