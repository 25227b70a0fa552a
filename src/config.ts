import { isRecord } from './lib/guards'

export interface RuntimeConfig {
  /** Empty when the page names no server. */
  apiBaseUrl: string
}

/** What `mobile-config.js` has put on the page before the application runs. */
export function readRuntimeConfig(): RuntimeConfig {
  const config: unknown = Reflect.get(globalThis, '__KALDRIN_MOBILE_CONFIG__')
  const address = isRecord(config) ? config['apiBaseUrl'] : ''
  return { apiBaseUrl: normalizeApiBaseUrl(typeof address === 'string' ? address : '') }
}

/** Every stored and typed address takes the one form that a path can follow at once. */
export function normalizeApiBaseUrl(value: string): string {
  const address = value.trim().replace(/\/+$/, '')
  return !address || address.endsWith('/api/v1') ? address : `${address}/api/v1`
}
