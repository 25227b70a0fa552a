import { normalizeDateValue, todayValue } from '../../lib/dates'
import type { MobileApp } from '../app/mobile-app'
import type { ScreenId } from '../common/state'
import { TRAINING_SCREENS } from '../common/tabs'

/** The day, and with it the athlete, that the screens are about. */
export class DayChoiceActions {
  constructor(private readonly app: MobileApp) {}

  /** An athlete given as null is a choice of nobody; left out, the present one stays. */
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
    // The choice keeps the focus, so the page is not drawn again before the meals are there.
    if (isChanged && screen === 'nutrition') app.nutrition.changeUi({ isReadingDay: true })
    app.update({
      // What was said of one athlete would be read as said of the next.
      ...(!isSameAthlete && { error: null, message: null }),
      coachDeviceWorkoutDetailId: null,
      // Whoever chooses a day looks for all of its reports.
      ...(day !== state.selectedDayDate && { coachDiaryInboxSignalId: null }),
      executionDateFilter: day,
      planDateFilter: day,
      selectedAthleteId: athleteId,
      selectedDayDate: day,
      selectedScreen: screen,
    })
    if (isChanged) this.readDay(screen)
    if (screen === 'watches') app.deviceHealth.refreshWatchSourceResolution(day)
  }

  private readDay(screen: ScreenId): void {
    const { app } = this
    if (screen === 'nutrition') {
      app.nutrition.day.refreshNutritionData(true)
    } else if (TRAINING_SCREENS.has(screen)) {
      app.reads.refreshTrainingData({ force: true, planMode: 'day' })
      // Their rows would say of everybody that there is no plan.
      if (screen === 'dashboard' || screen === 'inbox') app.live.team.read()
      app.reads.readShownHistory()
      // Watch data and the adapted plan come with a full refresh only: the next tick brings them.
      app.lastFullRefreshAt = 0
    } else {
      app.refresh.refreshData(true)
    }
  }
}
