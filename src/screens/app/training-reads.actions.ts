/*
 * Declares the options of a training read and a class that holds the app. Its methods return
 * without using their arguments or changing the app, and the promises of the asynchronous ones
 * resolve without a value.
 */
import type { MobileDataSnapshot, TrainingDomain, TrainingPlanMode } from '../../types/snapshot'
import type { MobileApp } from './mobile-app'

export interface TrainingReadOptions {
  athleteId?: string
  entryDate?: string
  planMode?: TrainingPlanMode
  domains?: readonly TrainingDomain[]
  force?: boolean
}

export class TrainingReadActions {
  constructor(readonly app: MobileApp) {}

  applyTrainingSnapshot(_snapshot: MobileDataSnapshot, _ownerId: string): void {}
  async refreshTrainingData(_options: TrainingReadOptions = {}): Promise<void> {}
  async loadPlanHistory(_more = false, _renderResult = true, _force = false): Promise<void> {}
}
