import { normalizeClientError } from '../../telemetry/client-error'
import type { ClientErrorReport } from '../../types/client-error'
import type { MobileApp } from './mobile-app'

const REPORT_LIMIT = 10
const PLATFORM_LIMIT = 128

/**
 * Reports uncaught errors to the server. Until the app is started again, reports each error only one time and
 * at most ten errors.
 */
export class ErrorReports {
  private readonly reported = new Set<string>()

  constructor(private readonly app: MobileApp) {}

  reportClientError(source: ClientErrorReport['source'], error: unknown): void {
    const { selectedScreen, session } = this.app.state
    if (!session.user || !session.sessionToken || !navigator.onLine) return

    const { message, stack } = normalizeClientError(error)
    const fingerprint = `${source}:${message}:${selectedScreen}`
    if (this.reported.has(fingerprint) || this.reported.size >= REPORT_LIMIT) return

    this.reported.add(fingerprint)
    const platform = navigator.userAgent.slice(0, PLATFORM_LIMIT)
    this.app.connection
      .client()
      .reportClientError({ context: selectedScreen, message, platform, source, stack })
      .catch(() => {})
  }
}
