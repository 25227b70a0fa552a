import type { MobileApp } from '../../app/mobile-app'

export class PersonalWeekActions {
  constructor(readonly app: MobileApp) {}

  async openPersonalNutritionWeek(_startDate?: string, _athleteId?: string): Promise<void> {}
}
