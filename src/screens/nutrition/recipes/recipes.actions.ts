import type { MobileApp } from '../../app/mobile-app'

export class RecipeActions {
  constructor(readonly app: MobileApp) {}

  /** True: fresh, or read from the phone's copy without a network. False: there is none. Null: overtaken. */
  async refreshNutritionRecipeCatalog(_canteenId: string, _silent = false): Promise<boolean | null> {
    return null
  }
}
