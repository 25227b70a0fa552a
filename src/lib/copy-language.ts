/** The languages in which some texts are available. They follow the language of the device. */
export type CopyLanguage = 'ru' | 'bg' | 'en'

/**
 * Returns the language of the texts for a language tag such as "ru-RU", by default for the language of the
 * device.
 */
export function readinessLocale(language = getDeviceLanguage()): CopyLanguage {
  const tag = language.toLowerCase()
  if (tag.startsWith('bg')) return 'bg'
  return tag.startsWith('ru') ? 'ru' : 'en'
}

function getDeviceLanguage(): string {
  return (typeof navigator === 'undefined' ? '' : navigator.language) || 'ru'
}
