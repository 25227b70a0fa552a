import type { HealthAuthorization } from './health-authorization'

export const requestHealthConnectAuthorization = async (): Promise<HealthAuthorization> => ({
  granted: false,
  reason: 'Health Connect ещё не подключён в Android-сборке KALDRIN QEV.',
})
