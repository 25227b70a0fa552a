import { getErrorMessage } from '../../lib/friendly-error'
import type { DirectWatchDiagnosticState } from '../../types/direct-watch'
import type { MobileApp } from '../app/mobile-app'
import { DeviceReading, type ReadingEnd } from '../common/device-reading'
import { captureSignIn } from '../common/sign-in'

export interface WatchStepEnd extends ReadingEnd {
  /** What has been learned of the watch. */
  found?: Partial<DirectWatchDiagnosticState>
}

/** One exchange with the watch that somebody waits for; for a minute no other reading can be asked for. */
export async function runWatchStep(
  app: MobileApp,
  progress: string,
  failure: string,
  step: () => Promise<WatchStepEnd>,
): Promise<void> {
  const reading = new DeviceReading(app, false, captureSignIn(app).isCurrent)
  try {
    reading.begin(progress)
    const { found, ...said } = await step()
    if (found && reading.isCurrent()) app.updateDirectWatchDiagnostic(found)
    reading.end(said)
  } catch (error) {
    reading.end({ error: getErrorMessage(error, failure) })
  } finally {
    reading.leave()
  }
}
