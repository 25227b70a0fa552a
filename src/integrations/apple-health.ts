import type { HealthAuthorization } from './health-authorization'
import { shellPlatform, shellPlugin } from './shell'

/** Whether this phone's health store is Apple Health. */
export function isAppleHealthRuntime(): boolean {
  return shellPlatform() === 'ios' || shellPlugin('AppleHealth') !== null
}

export const requestAppleHealthAuthorization = async (): Promise<HealthAuthorization> => ({
  granted: false,
  reason: 'Apple Health ещё не подключён в iOS-сборке KALDRIN QEV.',
})
