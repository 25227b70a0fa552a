/** The texts that follow the device's language exist in these three. */
export type CopyLanguage = 'ru' | 'bg' | 'en'

export function readinessLocale(language = getDeviceLanguage()): CopyLanguage {
  const tag = language.toLowerCase()
  if (tag.startsWith('bg')) return 'bg'
  return tag.startsWith('ru') ? 'ru' : 'en'
}

function getDeviceLanguage(): string {
  return (typeof navigator === 'undefined' ? '' : navigator.language) || 'ru'
}
