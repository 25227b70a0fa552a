/*
 * Opens a week of an athlete's published plans, or one day out of it. Opening a week first writes
 * the athlete, the date and the loading flag to the shared nutrition state, and then fetches the
 * plans if there is a connection. Both ways of navigating raise the same sequence number, and a
 * response that comes back under an older number is dropped, so the latest navigation wins.
 */
import { toFriendlyError } from '../../../lib/friendly-error'
import { readNutritionPlanWeek } from '../../../lib/nutrition/day/personal-plan'
import { getWeekStartError } from '../../../lib/nutrition/week/week'
import { getCoachContextAthlete, isCoachRole } from '../../../lib/selection'
import { tryToStore } from '../../../storage/json-records'
import { saveSelectedAthleteId } from '../../../storage/local-store'
import type { MobileApp } from '../../app/mobile-app'
import { initialPersonalNutritionWeek, type PersonalNutritionWeekUi } from '../nutrition-ui'

/**
 * Shows an athlete's personal plans for seven days: menus that the coach has published, and that no canteen
 * cooks.
 */
export class PersonalWeekActions {
  constructor(private readonly app: MobileApp) {}

  async openPersonalNutritionWeek(
    startDate = this.app.state.selectedDayDate,
    athleteId?: string,
  ): Promise<void> {
    const { app } = this
    const { isBusy, isOnline, session } = app.state
    const { user } = session
    if (!user || user.role === 'canteen') return
    if (isBusy || !app.nutrition.week.captureActiveNutritionWeek()) {
      // Resets the date and the athlete to the week that is still shown.
      app.render()
      return
    }
    const isCoach = isCoachRole(user.role)
    // An athlete gets their own ID whatever was passed as `athleteId`; the argument has an effect
    // for a coach alone.
    const weekAthleteId = isCoach
      ? getCoachContextAthlete(app.state, athleteId ?? null)?.athleteId
      : user.athleteId
    const error = weekAthleteId ? getWeekStartError(startDate) : 'Сначала выберите спортсмена.'
    if (!weekAthleteId || error) return app.refuse(error)

    app.nutrition.personalNutritionWeekSequence += 1
    const sequence = app.nutrition.personalNutritionWeekSequence
    const shown = app.nutrition.nutritionUi.personalWeek
    // Refreshing the same week keeps its old response on the screen while loading. For another
    // athlete or date it is cleared, so that one person's plans never appear under another's name.
    const isSameWeek = shown.athleteId === weekAthleteId && shown.startDate === startDate
    app.nutrition.changeUi({
      section: 'plan-week',
      personalWeek: {
        ...initialPersonalNutritionWeek(),
        athleteId: weekAthleteId,
        startDate,
        response: isSameWeek ? shown.response : null,
        loading: isOnline,
      },
    })
    if (isCoach) tryToStore(() => saveSelectedAthleteId(weekAthleteId))
    app.update({
      error: app.nutrition.getStorageError(),
      message: null,
      ...(isCoach && { selectedAthleteId: weekAthleteId }),
    })
    // Offline nothing is fetched, which is why `loading` was set to `isOnline` above: no response
    // would come to clear it.
    if (isOnline) await this.fetchWeek(sequence, { athleteId: weekAthleteId, startDate, role: user.role })
  }

  openPersonalNutritionDay(date: string): void {
    const { app } = this
    if (!date || app.state.isBusy) return
    // Makes a week request that is still running outdated, so its response can't change the state
    // after the user has moved to a day.
    app.nutrition.personalNutritionWeekSequence += 1
    app.nutrition.changeUi({ section: 'orders' })
    app.setQuietly({ error: null, message: null })
    // Must be compared before the date is updated. Choosing the day that is already selected is no
    // change of date, so that case asks for a refresh explicitly.
    const isShown = date === app.state.selectedDayDate
    app.dayChoice.updateSelectedDayDate(date, 'nutrition')
    if (isShown) app.nutrition.day.refreshNutritionData(true)
  }

  private async fetchWeek(
    sequence: number,
    identity: { athleteId: string; startDate: string; role: string },
  ): Promise<void> {
    const { app } = this
    const owner = app.captureSignedInUser()
    const isCoach = isCoachRole(identity.role)
    let outcome: Partial<PersonalNutritionWeekUi>
    try {
      const body = await owner.api.loadNutritionAthletePlanWeek({
        startDate: identity.startDate,
        ...(isCoach && { athleteId: identity.athleteId }),
      })
      // A body that doesn't yield the requested week is thrown as an error, so it takes the same
      // path as a failed request.
      const response = readNutritionPlanWeek(body?.nutritionPlanWeek, identity)
      if (!response) throw new Error('Сервер вернул другую неделю. Повторите обновление.')
      outcome = { response }
    } catch (error) {
      // Holds no `response`, so merging it below leaves the previously shown plans in place next
      // to the error.
      outcome = { error: toFriendlyError(error) }
    }

    if (!owner.isCurrent() || sequence !== app.nutrition.personalNutritionWeekSequence) return
    const { personalWeek, section } = app.nutrition.nutritionUi
    const isInView =
      section === 'plan-week' && (!isCoach || app.state.selectedAthleteId === identity.athleteId)
    // Clears `loading` even if the user has gone to another section or athlete, but then discards
    // the outcome.
    app.nutrition.changeUi({ personalWeek: { ...personalWeek, loading: false, ...(isInView && outcome) } })
    if (isInView) app.renderInBackground()
  }
}
