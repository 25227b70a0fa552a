import type { MobileApp } from '../app/mobile-app'
import type { SignedInUser } from './sign-in'
import type { AppState } from './state'

export interface OperationOptions {
  /** Names what it is about: its end is told while that stays the same. The chosen athlete and day by default. */
  describeView?: (state: AppState) => string | null
  /** What changes with the press, such as the first message. */
  patch?: Partial<AppState>
  /** Nobody waits for it: the page, the busy flag and the status lines stay as they are. */
  isSilent?: boolean
}

/**
 * Begins something that the user waits for. This draws the page, so whatever the operation needs of a form has to
 * be read before. The name is for whoever looks for the operation that never ended; see `busyWith`.
 */
export function beginOperation(app: MobileApp, name: string, options: OperationOptions = {}): UserOperation {
  const operation = new UserOperation(
    app,
    name,
    options.describeView ?? describeDay,
    options.isSilent ?? false,
  )
  if (!options.isSilent) operation.show(options.patch)
  return operation
}

/** Something that the user has started, from the press of the button to its end. */
export class UserOperation {
  readonly owner: SignedInUser
  readonly #view: string | null
  /** The value of `busyGeneration` under its own flag; null while it holds none. */
  #flag: number | null = null

  constructor(
    private readonly app: MobileApp,
    private readonly name: string,
    private readonly describeView: (state: AppState) => string | null,
    private readonly isSilent: boolean,
  ) {
    this.owner = app.captureSignedInUser()
    this.#view = describeView(app.state)
  }

  /** While another operation runs, the busy flag is that one's to clear: this one leaves it alone. */
  show(patch: Partial<AppState> = {}): void {
    const isFirst = !this.app.state.isBusy
    this.app.update({
      error: null,
      message: null,
      ...patch,
      ...(isFirst && { isBusy: true, busyWith: this.name }),
    })
    if (isFirst) this.#flag = this.app.busyGeneration
  }

  /** False when the user has gone on to something else, or has signed out. */
  isInView(): boolean {
    return this.owner.isCurrent() && this.describeView(this.app.state) === this.#view
  }

  /** `said` is for the user who still looks at what the operation was about. */
  end(patch: Partial<AppState> = {}, said: Partial<AppState> = {}): void {
    const isHeard = !this.isSilent && this.isInView()
    const whole = { ...patch, ...(isHeard && said), ...this.release() }
    if (Object.keys(whole).length > 0) this.app.updateInBackground(whole)
  }

  /** The patch that clears its busy flag, for whoever shows the end in a way of their own. */
  release(): Partial<AppState> {
    const isHeld = this.#flag !== null && this.#flag === this.app.busyGeneration
    this.#flag = null
    return isHeld ? { isBusy: false } : {}
  }
}

/** The chosen athlete and day. */
function describeDay({ selectedAthleteId, selectedDayDate, executionDateFilter }: AppState): string {
  return JSON.stringify([selectedAthleteId, selectedDayDate, executionDateFilter])
}
