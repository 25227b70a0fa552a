import type { MobileApp } from '../app/mobile-app'
import type { AppState } from './state'

/** The patch that ends an operation's hold on the busy flag. */
export type LowerBusyFlag = () => Partial<AppState>

/**
 * Shows that an operation has begun which the user waits for. Ask for the patch when it ends: it is empty once
 * somebody else has set the flag, who will then clear it.
 */
export function raiseBusyFlag(app: MobileApp, patch: Partial<AppState> = {}): LowerBusyFlag {
  app.update({ error: null, message: null, ...patch, isBusy: true })
  const { busyGeneration } = app
  return () => (app.busyGeneration === busyGeneration ? { isBusy: false } : {})
}
