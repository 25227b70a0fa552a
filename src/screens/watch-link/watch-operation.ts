import { getErrorMessage } from '../../lib/friendly-error'
import type { MobileApp } from '../app/mobile-app'
import { DeviceReadOperation, type DeviceReadOutcome } from '../common/device-read'
import { captureSignIn } from '../common/sign-in'
import type { DirectWatchDiagnosticState } from '../common/state'

export interface WatchOperationResult extends DeviceReadOutcome {
  /** Changes to the diagnostic data of the watch. */
  diagnosticPatch?: Partial<DirectWatchDiagnosticState>
}

/**
 * Runs an operation on the watch, and shows its progress and outcome. Until it ends, the user can't start
 * another device read.
 */
export async function runWatchOperation(
  app: MobileApp,
  progress: string,
  failure: string,
  step: () => Promise<WatchOperationResult>,
): Promise<void> {
  const reading = new DeviceReadOperation(app, false, captureSignIn(app).isCurrent)
  try {
    reading.begin(progress)
    const { diagnosticPatch, ...status } = await step()
    if (diagnosticPatch && reading.isCurrent()) app.updateDirectWatchDiagnostic(diagnosticPatch)
    reading.end(status)
  } catch (error) {
    reading.end({ error: getErrorMessage(error, failure) })
  } finally {
    reading.releaseLock()
  }
}
