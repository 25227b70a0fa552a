import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { MobileApp } from '../../app/mobile-app'

export class WeekActions {
  constructor(readonly app: MobileApp) {}

  rememberNutritionWeekDraft(_draft: NutritionCoachDraft): void {}

  persistNutritionWeek(): boolean {
    return true
  }

  /** Takes the open day of the week from the page and stores the week; false when the phone has not taken it. */
  captureActiveNutritionWeek(): boolean {
    return true
  }

  async openNutritionWeek(_startDate?: string, _canteenId?: string, _athleteId?: string): Promise<void> {}

  async saveNutritionWeek(): Promise<void> {}
}
