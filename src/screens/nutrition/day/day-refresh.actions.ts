import { withTimeout } from '../../../api/request'
import { formatDateTime } from '../../../lib/dates'
import { toFriendlyError } from '../../../lib/friendly-error'
import { getMatchingNutritionDay, getNutritionSavedAt } from '../../../lib/nutrition/day/day-rules'
import { isCoachRole } from '../../../lib/selection'
import { restoreTodaysNutrition, withNutritionDay } from '../../../storage/nutrition/todays-nutrition'
import { normalizeMobileDataSnapshot } from '../../../storage/snapshot'
import type { NutritionDay } from '../../../types/nutrition'
import type { MobileApp } from '../../app/mobile-app'
import type { AppState } from '../../common/state'
import { beginOperation } from '../../common/user-operation'

/**
 * Returns a string that identifies the user's role, the athlete and the date. A response is ignored if this
 * string has changed during the request.
 */
export function getNutritionDayKey({
  selectedAthleteId,
  selectedDayDate,
  session,
}: Pick<AppState, 'selectedAthleteId' | 'selectedDayDate' | 'session'>): string {
  return JSON.stringify([session.user?.role, selectedAthleteId, selectedDayDate])
}

export class DayReadActions {
  /** The number of the latest request. Only this request resets `isLoadingDay`. */
  private loadingSequence = 0

  constructor(private readonly app: MobileApp) {}

  /**
   * Fetches the meals of the selected day. Returns true if they were loaded, and false if the request failed
   * and the stored meals stay on the screen. Returns null if the response was ignored because of a later
   * request, another day or another user.
   */
  async refreshNutritionData(silent = false): Promise<boolean | null> {
    const { app } = this
    const { selectedAthleteId, selectedDayDate, session } = app.state
    if (!session.user) return false
    app.nutrition.nutritionRefreshSequence += 1
    const sequence = app.nutrition.nutritionRefreshSequence
    // Accepts the response if no athlete was selected when the request started, because it then contains the
    // orders of the whole team. The first refresh of the app may select an athlete in the meantime.
    const describeView = (state: AppState) =>
      getNutritionDayKey(selectedAthleteId ? state : { ...state, selectedAthleteId })
    const operation = beginOperation(app, 'refreshNutritionData', { describeView, isSilent: silent })
    const isCurrent = (): boolean =>
      sequence === app.nutrition.nutritionRefreshSequence && operation.isSameView()
    const showEnd = this.beginLoading()
    const { error: formerError } = app.state

    try {
      const athleteId = isCoachRole(session.user.role) ? selectedAthleteId : null
      const { nutrition = null } =
        (await withTimeout(operation.owner.api.loadNutritionDay(selectedDayDate, athleteId))) ?? {}
      showEnd()
      if (!isCurrent()) {
        operation.end()
        return null
      }
      const savedAt = new Date().toISOString()
      app.changeData(data =>
        normalizeMobileDataSnapshot({ ...withNutritionDay(data, selectedDayDate, nutrition), savedAt }),
      )
      app.nutrition.conflicts.removeSavedDrafts()
      const isNewError = app.state.error !== formerError
      // Keeps an error that appeared during the request, because the user has not seen it yet.
      const error = isNewError ? app.state.error : app.nutrition.getStorageError()
      operation.end({ data: app.state.data, error })
      return true
    } catch (error) {
      showEnd()
      if (!isCurrent()) {
        operation.end()
        return null
      }
      operation.end({ error: toFriendlyError(error), message: this.describeStoredDay() })
      app.statusLines.isFetchError = true
      return false
    }
  }

  private describeStoredDay(): string | null {
    const stored = this.findStoredDay()
    const savedAt = getNutritionSavedAt(this.app.state.data)
    return stored && savedAt ? `Показано сохранённое меню от ${formatDateTime(savedAt)}` : null
  }

  private findStoredDay(): NutritionDay | null {
    const { data, selectedDayDate, session } = this.app.state
    return getMatchingNutritionDay(data.nutrition, session.user?.role ?? 'athlete', selectedDayDate)
  }

  /**
   * Shows the stored meals of the day, or that the day is being loaded if none are stored. Returns a function
   * that ends the loading state.
   */
  private beginLoading(): () => void {
    const { app } = this
    this.loadingSequence += 1
    const reading = this.loadingSequence
    app.nutrition.changeUi({ isLoadingDay: true })
    const { data, selectedDayDate, selectedScreen } = app.state
    const isEmpty = !this.findStoredDay()
    const stored = restoreTodaysNutrition(data, selectedDayDate)
    if (stored !== data) app.changeData(() => stored)
    if (selectedScreen === 'nutrition' && isEmpty) app.renderInBackground()
    return () => {
      if (reading === this.loadingSequence) app.nutrition.changeUi({ isLoadingDay: false })
    }
  }
}
