import type { NutritionCanteen, NutritionMeal, NutritionMutationIntent, NutritionOrder } from './nutrition'
import type { NutritionCoachDraft } from './nutrition-draft'

/** Identifies a week of menus by its athlete, its canteen and the first of its seven days. */
export interface NutritionWeekIdentity {
  athleteId: string
  canteenId: string
  startDate: string
}

/** A coach's unsaved changes of a week. They are stored only on the phone. */
export interface NutritionWeekWorkspace extends NutritionWeekIdentity {
  /** The drafts by date, in the order in which the days were first changed. */
  drafts: Record<string, NutritionCoachDraft>
  /** Identifies a save of the week whose outcome is not known yet. */
  mutationIntent: NutritionMutationIntent | null
  /** Identifies the creation of a template whose outcome is not known yet. */
  templateMutationIntent?: NutritionMutationIntent | null
}

/** A week of menus as it is stored on the server. */
export interface NutritionWeek extends NutritionWeekIdentity {
  facilities?: NutritionCanteen[]
  days: { date: string; order: { order: NutritionOrder } | null }[]
}

/** A menu for up to seven days that belongs to no athlete and no date. It never changes. */
export interface NutritionWeeklyTemplate {
  id: string
  name: string
  canteenId: string
  days: { dayOffset: number; menu: { meals: NutritionMeal[] } }[]
}
