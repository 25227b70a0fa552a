import { normalizeDateValue, todayValue } from '../../lib/dates'
import type { MobileApp } from '../app/mobile-app'
import type { ScreenId } from '../common/state'
import { TRAINING_SCREENS } from '../common/tabs'

/** Changes the selected day and athlete, which most screens share. */
export class DaySelectionActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Selects a day (today if `date` is null), and optionally a screen and an athlete. Fetches the data if the
   * day or the athlete has changed. For the athlete, `null` selects nobody, and `undefined` keeps the
   * selected one.
   */
  updateSelectedDayDate(
    date: string | null,
    selectedScreen?: ScreenId,
    selectedAthleteId?: string | null,
  ): void {
    const { app } = this
    const { state } = app
    const day = normalizeDateValue(date) ?? todayValue()
    const athleteId = selectedAthleteId === undefined ? state.selectedAthleteId : selectedAthleteId
    const screen = selectedScreen ?? state.selectedScreen
    const isSameAthlete = athleteId === state.selectedAthleteId
    const isChanged = day !== state.selectedDayDate || !isSameAthlete
    // Immediately shows that the meals are being loaded. The next render may be delayed, because the date
    // control keeps the focus.
    if (isChanged && screen === 'nutrition') app.nutrition.changeUi({ isLoadingDay: true })
    app.update({
      // Removes the messages, because they belong to the previous athlete.
      ...(!isSameAthlete && { error: null, message: null }),
      coachDeviceWorkoutDetailId: null,
      // Closes the open report, so that the coach sees all reports of the new day.
      ...(day !== state.selectedDayDate && { coachDiaryInboxSignalId: null }),
      executionDateFilter: day,
      planDateFilter: day,
      selectedAthleteId: athleteId,
      selectedDayDate: day,
      selectedScreen: screen,
    })
    if (isChanged) this.fetchDay(screen)
    if (screen === 'watches') app.deviceHealth.refreshWatchSourceResolution(day)
  }

  private fetchDay(screen: ScreenId): void {
    const { app } = this
    if (screen === 'nutrition') {
      app.nutrition.day.refreshNutritionData(true)
    } else if (TRAINING_SCREENS.has(screen)) {
      app.reads.refreshTrainingData({ force: true, planMode: 'day' })
      // These screens list all athletes, so they need the data of the whole team.
      if (screen === 'dashboard' || screen === 'inbox') app.live.team.refreshTeam()
      app.reads.refreshVisibleHistory()
      // Makes the next live refresh start a full refresh, which also fetches the watch data and the adapted
      // plan.
      app.lastFullRefreshAt = 0
    } else {
      app.refresh.refreshData(true)
    }
  }
}
