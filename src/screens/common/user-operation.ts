import type { MobileApp } from '../app/mobile-app'
import { type LowerBusyFlag, raiseBusyFlag } from './busy-flag'
import type { AppState } from './state'
import type { TrainingOwner } from './training-owner'

/** Something that the user has started and waits for, from the press of the button to its end. */
export class UserOperation {
  readonly owner: TrainingOwner
  readonly #view: string | null
  readonly #lowerBusyFlag: LowerBusyFlag

  /** `describeView` names what the operation is about: while that stays the same, its end is told. */
  constructor(
    protected readonly app: MobileApp,
    private readonly describeView: (state: AppState) => string | null = describeDay,
  ) {
    this.owner = app.captureTrainingOwner()
    this.#view = describeView(app.state)
    this.#lowerBusyFlag = raiseBusyFlag(app)
  }

  /** False when the user has gone on to something else, or has signed out. */
  isInView(): boolean {
    return this.owner.isCurrent() && this.describeView(this.app.state) === this.#view
  }

  /** `said` is for the user who still looks at what the operation was about. */
  end(patch: Partial<AppState> = {}, said: Partial<AppState> = {}): void {
    const whole = { ...patch, ...(this.isInView() && said), ...this.#lowerBusyFlag() }
    if (Object.keys(whole).length > 0) this.app.updateInBackground(whole)
  }
}

/** The chosen athlete and day. */
function describeDay({ selectedAthleteId, selectedDayDate, executionDateFilter }: AppState): string {
  return JSON.stringify([selectedAthleteId, selectedDayDate, executionDateFilter])
}
