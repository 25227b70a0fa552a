import type { MobileApp } from '../app/mobile-app'
import type { SignedInUser } from './sign-in'
import type { AppState } from './state'

export interface OperationOptions {
  /**
   * Returns a key for what the operation is about, by default the selected athlete and day. If the key is
   * different at the end, the user has moved on and doesn't see the result message.
   */
  describeView?: (state: AppState) => string | null
  /** Changes of the state at the start, for example the first message. */
  patch?: Partial<AppState>
  /**
   * True if the user doesn't wait for the operation. A silent operation doesn't set the busy flag and shows
   * no messages.
   */
  isSilent?: boolean
}

/**
 * Begins an operation: sets the busy flag, removes old messages and renders the app. Read the form before
 * this call, because the render may replace it. `name` identifies the operation in `busyWith`, for example if
 * it never ends.
 */
export function beginOperation(app: MobileApp, name: string, options: OperationOptions = {}): UserOperation {
  const operation = new UserOperation(
    app,
    name,
    options.describeView ?? describeDay,
    options.isSilent ?? false,
  )
  if (!options.isSilent) operation.begin(options.patch)
  return operation
}

/**
 * Manages the busy flag and the messages of an operation, such as a save. Shows the result only if the same
 * user is still signed in and on the same view as at the start. Finish the operation with `end`, or apply the
 * change that `release` returns.
 */
export class UserOperation {
  readonly owner: SignedInUser
  readonly #view: string | null
  /**
   * The value of `busyGeneration` after this operation has set the busy flag. Null if it hasn't set the flag.
   */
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

  /**
   * Sets the busy flag, removes old messages, applies `patch` and renders. If another operation has already
   * set the busy flag, only that operation can clear it.
   */
  begin(patch: Partial<AppState> = {}): void {
    const isFirst = !this.app.state.isBusy
    this.app.update({
      error: null,
      message: null,
      ...patch,
      ...(isFirst && { isBusy: true, busyWith: this.name }),
    })
    if (isFirst) this.#flag = this.app.busyGeneration
  }

  /** True if the same user is signed in and still sees what the operation is about. */
  isSameView(): boolean {
    return this.owner.isCurrent() && this.describeView(this.app.state) === this.#view
  }

  /**
   * Clears the busy flag and applies `patch`. Applies `result`, for example a message, only if the user still
   * sees what the operation is about.
   */
  end(patch: Partial<AppState> = {}, result: Partial<AppState> = {}): void {
    const isShown = !this.isSilent && this.isSameView()
    const allChanges = { ...patch, ...(isShown && result), ...this.release() }
    if (Object.keys(allChanges).length > 0) this.app.updateInBackground(allChanges)
  }

  /**
   * Returns the change of the state that clears the busy flag, without applying it. Returns {} if this
   * operation doesn't hold the flag.
   */
  release(): Partial<AppState> {
    const hasFlag = this.#flag !== null && this.#flag === this.app.busyGeneration
    this.#flag = null
    return hasFlag ? { isBusy: false } : {}
  }
}

function describeDay({ selectedAthleteId, selectedDayDate, executionDateFilter }: AppState): string {
  return JSON.stringify([selectedAthleteId, selectedDayDate, executionDateFilter])
}
