import type { SyncFlushResult } from '../../types/sync'
import type { MobileApp } from './mobile-app'

export interface FlushOptions {
  silent?: boolean
  healthDataOnly?: boolean
}

export class FlushActions {
  constructor(readonly app: MobileApp) {}

  /** Nothing when no flush started; null when it failed or its owner left. */
  async tryFlushQueue(_options: FlushOptions = {}): Promise<SyncFlushResult | null | undefined> {
    return undefined
  }
}
