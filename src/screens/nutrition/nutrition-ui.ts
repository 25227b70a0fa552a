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

/** A canteen's recipes as the screens have them; a copy from the phone is for reading alone. */
export interface NutritionRecipeCatalogView {
  catalog: NutritionRecipeCatalog
  savedAt: string
  source: 'cache' | 'network'
}

/** The week that a coach plans with a kitchen. */
export interface NutritionWeekUi {
  workspace: NutritionWeekWorkspace | null
  /** The server's week, once it has come. */
  response: NutritionWeek | null
  /** What the athlete's menus forbid the kitchens; on the day's screen those of the week around that day. */
  restrictions: KnownRestrictions | null
  templates: readonly NutritionWeeklyTemplate[]
  loading: boolean
  saving: boolean
  templateName: string
  selectedTemplateId: string
  importText: string
  importPreview: NutritionImportPreview | null
}

/** The week that a coach has given to an athlete alone. */
export interface PersonalNutritionWeekUi {
  athleteId: string | null
  startDate: string | null
  response: NutritionPlanWeek | null
  loading: boolean
  error: string | null
}

/** What the nutrition screen has open. It ends with the sign-in and is never stored. */
export interface NutritionUiState {
  section: NutritionSection
  /** A read of the day's meals is on its way. */
  isReadingDay: boolean
  week: NutritionWeekUi
  personalWeek: PersonalNutritionWeekUi
  /** By canteen. */
  catalogs: ReadonlyMap<string, NutritionRecipeCatalogView>
  editor: NutritionRecipeEditor | null
  /** The recipe view has an alert line and a status line of its own. */
  error: string | null
  message: string | null
  isMutating: boolean
  loadingCanteenId: string | null
  /** The last try of what stands in the editor, and of a change of a version beside it. */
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
  isReadingDay: false,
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
