import type { InstalledHealthApp, WatchCandidate } from '../src/types/watch-source'
import { respondAfter } from './responses'

/** The simulated plugin that finds the watches and health apps of an Android phone. */
export class WatchSourceDetector {
  watches: Partial<WatchCandidate>[] = []
  apps: InstalledHealthApp[] = []
  /** The duration of the search. With `Infinity` it never ends. */
  delayMs = 0

  detect() {
    return respondAfter(this.delayMs, () => ({
      reason: this.watches.length > 0 ? null : 'Bluetooth не показывает часов.',
      watchCandidates: this.watches,
      installedHealthApps: this.apps,
    }))
  }
}
