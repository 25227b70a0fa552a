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

/** What a day's meals are read for: an answer for another athlete, day or role has no place on the page. */
export function describeNutritionDay({
  selectedAthleteId,
  selectedDayDate,
  session,
}: Pick<AppState, 'selectedAthleteId' | 'selectedDayDate' | 'session'>): string {
  return JSON.stringify([session.user?.role, selectedAthleteId, selectedDayDate])
}

export class DayReadActions {
  /** Raised by each read of its own, for the sign that one is on its way. */
  private reading = 0

  constructor(private readonly app: MobileApp) {}

  /**
   * Reads the meals of the chosen day. True: they are fresh. False: the stored ones stay, and the page says why.
   * Null: a later read, another day or another user has taken its place, and nothing was changed.
   */
  async refreshNutritionData(silent = false): Promise<boolean | null> {
    const { app } = this
    const { selectedAthleteId, selectedDayDate, session } = app.state
    if (!session.user) return false
    app.nutrition.nutritionRefreshSequence += 1
    const sequence = app.nutrition.nutritionRefreshSequence
    // What was read for no athlete holds everybody's day: the first refresh may choose one meanwhile.
    const describeView = (state: AppState) =>
      describeNutritionDay(selectedAthleteId ? state : { ...state, selectedAthleteId })
    const operation = beginOperation(app, 'refreshNutritionData', { describeView, isSilent: silent })
    const isCurrent = (): boolean =>
      sequence === app.nutrition.nutritionRefreshSequence && operation.isInView()
    const showEnd = this.showReading()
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
      app.nutrition.conflicts.forgetArrivedDrafts()
      const isNewError = app.state.error !== formerError
      // What was refused while the day was read has yet to be seen.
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
      app.statusLines.isOfRead = true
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

  /** Shows what the phone has of the day. An empty day says whether to wait for it. */
  private showReading(): () => void {
    const { app } = this
    this.reading += 1
    const reading = this.reading
    app.nutrition.changeUi({ isReadingDay: true })
    const { data, selectedDayDate, selectedScreen } = app.state
    const isEmpty = !this.findStoredDay()
    const stored = restoreTodaysNutrition(data, selectedDayDate)
    if (stored !== data) app.changeData(() => stored)
    if (selectedScreen === 'nutrition' && isEmpty) app.renderInBackground()
    return () => {
      if (reading === this.reading) app.nutrition.changeUi({ isReadingDay: false })
    }
  }
}
