import { type CopyLanguage, readinessLocale } from '../lib/copy-language'

/**
 * Returns the language of the consent texts: Russian, Bulgarian, or English for all other languages. Uses the
 * language of the device by default.
 */
export function resolveHealthDataConsentLocale(languageTag = navigator.language || 'en'): CopyLanguage {
  return readinessLocale(languageTag.trim())
}
