import type { NutritionPlanWeek } from '../../lib/nutrition/day/personal-plan'
import type { KnownRestrictions } from '../../lib/nutrition/safety/known-restrictions'
import type { NutritionImportPreview } from '../../lib/nutrition/week/menu-table'
import type { NutritionMutationIntent } from '../../types/nutrition'
import type {
  NutritionRecipeCatalog,
  NutritionRecipeEditor,
  NutritionRecipePortionPreview,
} from '../../types/nutrition-recipe'
import type {
  NutritionWeek,
  NutritionWeeklyTemplate,
  NutritionWeekWorkspace,
} from '../../types/nutrition-week'

export type NutritionSection = 'orders' | 'recipes' | 'week' | 'plan-week'

/** The loaded recipes of a canteen. They are read-only if they come from local storage ("cache"). */
export interface NutritionRecipeCatalogView {
  catalog: NutritionRecipeCatalog
  savedAt: string
  source: 'cache' | 'network'
}

/** The state of the week planner, on which a coach plans seven days for one athlete and one canteen. */
export interface NutritionWeekUi {
  workspace: NutritionWeekWorkspace | null
  /** The week on the server; null until it is loaded. */
  response: NutritionWeek | null
  /**
   * The restrictions of the athlete whose menus are shown. The screen for a single day uses this field too,
   * with the calendar week of that day.
   */
  restrictions: KnownRestrictions | null
  templates: readonly NutritionWeeklyTemplate[]
  loading: boolean
  saving: boolean
  templateName: string
  selectedTemplateId: string
  importText: string
  importPreview: NutritionImportPreview | null
}

/**
 * The state of the section "Неделя" (week), which shows an athlete's personal plans for seven days. Unlike
 * the week planner, it can't change them.
 */
export interface PersonalNutritionWeekUi {
  athleteId: string | null
  startDate: string | null
  response: NutritionPlanWeek | null
  loading: boolean
  error: string | null
}

/** The state of the nutrition screen. It is reset when the user signs out, and never stored. */
export interface NutritionUiState {
  section: NutritionSection
  /** True while the day's meals are being fetched. */
  isLoadingDay: boolean
  week: NutritionWeekUi
  personalWeek: PersonalNutritionWeekUi
  /** By canteen ID. */
  catalogs: ReadonlyMap<string, NutritionRecipeCatalogView>
  editor: NutritionRecipeEditor | null
  /** An error and a status message that are shown only in the recipe section. */
  error: string | null
  message: string | null
  isMutating: boolean
  loadingCanteenId: string | null
  /**
   * The idempotency keys of the last attempts to save the recipe in the editor, and to verify or retire a
   * version. The server recognizes a repeated attempt by its key.
   */
  mutationIntent: NutritionMutationIntent | null
  versionIntent: NutritionMutationIntent | null
  portionPreview: NutritionRecipePortionPreview | null
  selectedCanteenId: string | null
  selectedRecipeId: string | null
  selectedVersionId: string | null
}

export const initialNutritionWeekUi = (): NutritionWeekUi => ({
  workspace: null,
  response: null,
  restrictions: null,
  templates: [],
  loading: false,
  saving: false,
  templateName: '',
  selectedTemplateId: '',
  importText: '',
  importPreview: null,
})

export const initialPersonalNutritionWeek = (): PersonalNutritionWeekUi => ({
  athleteId: null,
  startDate: null,
  response: null,
  loading: false,
  error: null,
})

export const createInitialNutritionUiState = (): NutritionUiState => ({
  section: 'orders',
  isLoadingDay: false,
  week: initialNutritionWeekUi(),
  personalWeek: initialPersonalNutritionWeek(),
  catalogs: new Map(),
  editor: null,
  error: null,
  message: null,
  isMutating: false,
  loadingCanteenId: null,
  mutationIntent: null,
  versionIntent: null,
  portionPreview: null,
  selectedCanteenId: null,
  selectedRecipeId: null,
  selectedVersionId: null,
})
