import type { MobileApp } from './mobile-app'
import type { ScreenId } from './state'

export class RefreshActions {
  constructor(readonly app: MobileApp) {}

  async refreshData(_silent = false): Promise<void> {}
  /** An athlete given as null is a choice of nobody; left out, the present one stays. */
  updateSelectedDayDate(
    _date: string | null,
    _selectedScreen?: ScreenId,
    _selectedAthleteId?: string | null,
  ): void {}
}
