import type { NutritionCanteen, NutritionMeal, NutritionMutationIntent, NutritionOrder } from './nutrition'
import type { NutritionCoachDraft } from './nutrition-draft'

/** Whose seven days at which kitchen. */
export interface NutritionWeekIdentity {
  athleteId: string
  canteenId: string
  startDate: string
}

/** What a coach has changed of a week and not yet saved; it lives on the phone. */
export interface NutritionWeekWorkspace extends NutritionWeekIdentity {
  /** By date, in the order in which the days were first changed. */
  drafts: Record<string, NutritionCoachDraft>
  /** The save under way. */
  mutationIntent: NutritionMutationIntent | null
  /** The template under way. */
  templateMutationIntent?: NutritionMutationIntent | null
}

/** The same week as the server has it. */
export interface NutritionWeek extends NutritionWeekIdentity {
  facilities?: NutritionCanteen[]
  days: { date: string; order: { order: NutritionOrder } | null }[]
}

/** A menu of up to seven days without a person or a date; it never changes once it exists. */
export interface NutritionWeeklyTemplate {
  id: string
  name: string
  canteenId: string
  days: { dayOffset: number; menu: { meals: NutritionMeal[] } }[]
}
