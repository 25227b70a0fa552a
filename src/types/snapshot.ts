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

/** Which part of an athlete's plan history is loaded. The server returns it in pages. */
export interface HistoryCoverage {
  loadedAt: string
  totalCount: number
  nextOffset: number
  hasMore: boolean
  complete: boolean
  pages: { offset: number; ids: string[] }[]
}

/**
 * All data from the server that the app shows. It is never modified in place: every change creates a new
 * snapshot.
 */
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
  /** Today's nutrition data while `nutrition` contains another day. */
  todaysNutrition: NutritionDay | null
  trainingCoverage?: Record<string, string>
  historyCoverage?: Record<string, HistoryCoverage>
  prescriptionChanges?: PrescriptionChange[]
  prescriptionChangesUnavailable?: boolean
}

/** The part of the app state that functions need if they only read the snapshot. */
export interface HasSnapshot {
  data: MobileDataSnapshot
}

export type NutritionLoadState = 'available' | 'empty' | 'unavailable'

export type SnapshotField = Exclude<
  keyof MobileDataSnapshot,
  'savedAt' | 'trainingCoverage' | 'historyCoverage' | 'prescriptionChangesUnavailable'
>

/** Describes what one full refresh has loaded: for which athlete and day, and which fields are missing. */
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

/**
 * The result of loading one athlete's training data. If a domain is missing, it was not loaded or could not
 * be used. It doesn't mean that there is no data.
 */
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
  /** True if the server sent no page information. The list is the complete history then. */
  legacyComplete: boolean
  loadedAt: string
}
