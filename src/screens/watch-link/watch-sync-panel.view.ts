import type { Markup } from '../../lib/markup'
import type { AppState } from '../common/state'

/** Setting up and reading the linked watch, on the watch's own settings screen. */
export const renderWatchSyncPanel = (_state: AppState, _date: string): Markup | null => null
