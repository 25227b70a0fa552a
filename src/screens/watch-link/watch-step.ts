import { readErrorText } from '../../lib/friendly-error'
import type { DirectWatchDiagnosticState } from '../../types/direct-watch'
import type { MobileApp } from '../app/mobile-app'

export interface WatchStepEnd {
  /** What has been learned of the watch. */
  found?: Partial<DirectWatchDiagnosticState>
  message?: string | null
  error?: string | null
}

/**
 * One exchange with the watch that somebody waits for. It may take a minute, in which nothing but another exchange
 * has to wait. On another screen only a failure is told.
 */
export async function runWatchStep(
  app: MobileApp,
  progress: string,
  failure: string,
  step: () => Promise<WatchStepEnd>,
): Promise<void> {
  const { isCurrent } = app.captureTrainingOwner()
  const { selectedScreen } = app.state
  app.update({ error: null, isReadingDevice: true, message: progress })
  const { found, ...said } = await step().catch(
    (error): WatchStepEnd => ({ error: readErrorText(error, failure) }),
  )
  if (!isCurrent()) return
  const isHeard = said.error || app.state.selectedScreen === selectedScreen
  app.updateInBackground({
    directWatchDiagnostic: { ...app.state.directWatchDiagnostic, ...found },
    isReadingDevice: false,
    ...(app.state.message === progress && { message: null }),
    ...(isHeard && said),
  })
}
