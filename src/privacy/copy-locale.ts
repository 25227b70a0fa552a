import { type CopyLanguage, readinessLocale } from '../lib/copy-language'

/** The device's own language when none is given. Whoever reads neither Russian nor Bulgarian gets English. */
export function resolveHealthDataConsentLocale(languageTag = navigator.language || 'en'): CopyLanguage {
  return readinessLocale(languageTag.trim())
}
