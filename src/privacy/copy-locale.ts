import { type CopyLanguage, readinessLocale } from '../lib/copy-language'

/**
 * Uses the language of the device by default. Returns English for all languages except Russian and Bulgarian.
 */
export function resolveHealthDataConsentLocale(languageTag = navigator.language || 'en'): CopyLanguage {
  return readinessLocale(languageTag.trim())
}
