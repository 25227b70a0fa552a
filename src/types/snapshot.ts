import type { CoachAiReview, CoachAthlete } from './coach-review'
import type {
  DeviceHealthDailySummary,
  DeviceHealthSample,
  DeviceWorkout,
  DeviceWorkoutLink,
} from './device-health'
import type { NutritionDay } from './nutrition'
import type { ReadinessEntry } from './readiness'
import type {
  AdaptedPlan,
  AssignedPlan,
  CoachDiaryEntry,
  Competition,
  CompetitionPlan,
  ExecutionResult,
  PrescriptionChange,
} from './training'

/** What is known of one athlete's paged plan history. */
export interface HistoryCoverage {
  loadedAt: string
  totalCount: number
  nextOffset: number
  hasMore: boolean
  complete: boolean
  pages: { offset: number; ids: string[] }[]
}

/** Everything the app shows from the server. Never changed in place. */
export interface MobileDataSnapshot {
  savedAt: string | null
  adaptedPlan: AdaptedPlan | null
  athletes: CoachAthlete[]
  assignedPlans: AssignedPlan[]
  assignedPlanHistory: AssignedPlan[]
  coachAiReviews: CoachAiReview[]
  coachDiaryEntries: CoachDiaryEntry[]
  competitions: Competition[]
  competitionPlans: CompetitionPlan[]
  deviceHealthSummaries: DeviceHealthDailySummary[]
  deviceHealthSamples: DeviceHealthSample[]
  deviceWorkoutLinks: DeviceWorkoutLink[]
  deviceWorkouts: DeviceWorkout[]
  readinessEntry: ReadinessEntry | null
  readinessHistory: ReadinessEntry[]
  executionResults: ExecutionResult[]
  nutrition: NutritionDay | null
  /** Put aside while `nutrition` holds another day. */
  todaysNutrition: NutritionDay | null
  trainingCoverage?: Record<string, string>
  historyCoverage?: Record<string, HistoryCoverage>
  prescriptionChanges?: PrescriptionChange[]
  prescriptionChangesUnavailable?: boolean
}

/** Selectors take no more of the state than this. */
export interface HasSnapshot {
  data: MobileDataSnapshot
}

export type NutritionLoadState = 'available' | 'empty' | 'unavailable'

export type SnapshotField = Exclude<
  keyof MobileDataSnapshot,
  'savedAt' | 'trainingCoverage' | 'historyCoverage' | 'prescriptionChangesUnavailable'
>

/** What one reading of all data covered. */
export interface DataLoadScope {
  athleteId: string | null
  entryDate: string
  assignedPlansScoped: boolean
  executionDateScoped: boolean
  historyOmitted: boolean
  unavailableFields: SnapshotField[]
}

export interface AppDataLoadResult
  extends Omit<MobileDataSnapshot, 'savedAt' | 'todaysNutrition' | 'trainingCoverage' | 'historyCoverage'> {
  nutritionLoadState: NutritionLoadState
  loadScope?: DataLoadScope
}

export type TrainingDomain =
  'plans' | 'execution' | 'diary' | 'readiness' | 'prescriptionChanges' | 'adaptedPlan'

export type TrainingPlanMode = 'active' | 'day'

export interface TrainingDataScope {
  athleteId: string
  entryDate: string
  planMode: TrainingPlanMode
}

/** One focused read. A missing domain was not read or not usable, never empty. */
export interface TrainingDataLoadResult {
  scope: TrainingDataScope
  loadedAt: string
  domains: {
    plans?: AssignedPlan[]
    execution?: ExecutionResult[]
    diary?: CoachDiaryEntry[]
    readiness?: ReadinessEntry[]
    prescriptionChanges?: PrescriptionChange[]
    adaptedPlan?: AdaptedPlan | null
  }
  unavailable: TrainingDomain[]
}

export interface AssignedPlanHistoryPageInfo {
  offset: number
  limit: number
  totalCount: number
  hasMore: boolean
}

export interface AssignedPlanHistoryPage {
  athleteId: string
  plans: AssignedPlan[]
  pageInfo: AssignedPlanHistoryPageInfo
  /** The server sent no page information: the list is the whole history. */
  legacyComplete: boolean
  loadedAt: string
}
