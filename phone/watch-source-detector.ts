import type { InstalledHealthApp, WatchCandidate } from '../src/types/watch-source'
import { answerAfter } from './answers'

/** Tells which watches an Android phone knows, and which health applications it has. */
export class WatchSourceDetector {
  watches: Partial<WatchCandidate>[] = []
  apps: InstalledHealthApp[] = []
  /** It searches as long as this; `Infinity` when it never ends. */
  delayMs = 0

  detect() {
    return answerAfter(this.delayMs, () => ({
      reason: this.watches.length > 0 ? null : 'Bluetooth не показывает часов.',
      watchCandidates: this.watches,
      installedHealthApps: this.apps,
    }))
  }
}
