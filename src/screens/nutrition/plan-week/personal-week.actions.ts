import { toFriendlyError } from '../../../lib/friendly-error'
import { readNutritionPlanWeek } from '../../../lib/nutrition/day/personal-plan'
import { getWeekStartError } from '../../../lib/nutrition/week/week'
import { getCoachContextAthlete, isCoachRole } from '../../../lib/selection'
import { tryToStore } from '../../../storage/json-records'
import { saveSelectedAthleteId } from '../../../storage/local-store'
import type { MobileApp } from '../../app/mobile-app'
import { createInitialPersonalWeekUi, type PersonalNutritionWeekUi } from '../nutrition-ui'

/** What a coach has given to an athlete for seven days, to look at. */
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
      // The pickers go back to what the page shows.
      app.render()
      return
    }
    const isCoach = isCoachRole(user.role)
    const whose = isCoach ? getCoachContextAthlete(app.state, athleteId ?? null)?.athleteId : user.athleteId
    const fault = whose ? getWeekStartError(startDate) : 'Сначала выберите спортсмена.'
    if (!whose || fault) return app.refuse(fault)

    app.nutrition.personalNutritionWeekSequence += 1
    const sequence = app.nutrition.personalNutritionWeekSequence
    const shown = app.nutrition.nutritionUi.personalWeek
    const isSameWeek = shown.athleteId === whose && shown.startDate === startDate
    app.nutrition.changeUi({
      section: 'plan-week',
      personalWeek: {
        ...createInitialPersonalWeekUi(),
        athleteId: whose,
        startDate,
        response: isSameWeek ? shown.response : null,
        loading: isOnline,
      },
    })
    if (isCoach) tryToStore(() => saveSelectedAthleteId(whose))
    app.update({ error: null, message: null, ...(isCoach && { selectedAthleteId: whose }) })
    if (isOnline) await this.readWeek(sequence, { athleteId: whose, startDate, role: user.role })
  }

  openPersonalNutritionDay(date: string): void {
    const { app } = this
    if (!date || app.state.isBusy) return
    app.nutrition.personalNutritionWeekSequence += 1
    app.nutrition.changeUi({ section: 'orders' })
    app.setQuietly({ error: null, message: null })
    const isShown = date === app.state.selectedDayDate
    app.dayChoice.updateSelectedDayDate(date, 'nutrition')
    if (isShown) app.nutrition.day.refreshNutritionData(true)
  }

  private async readWeek(
    sequence: number,
    asked: { athleteId: string; startDate: string; role: string },
  ): Promise<void> {
    const { app } = this
    const owner = app.captureSignedInUser()
    const isCoach = isCoachRole(asked.role)
    let outcome: Partial<PersonalNutritionWeekUi>
    try {
      const answer = await owner.api.loadNutritionAthletePlanWeek({
        startDate: asked.startDate,
        ...(isCoach && { athleteId: asked.athleteId }),
      })
      const response = readNutritionPlanWeek(answer?.nutritionPlanWeek, asked)
      if (!response) throw new Error('Сервер вернул другую неделю. Повторите обновление.')
      outcome = { response }
    } catch (error) {
      outcome = { error: toFriendlyError(error) }
    }

    if (!owner.isCurrent() || sequence !== app.nutrition.personalNutritionWeekSequence) return
    const { personalWeek, section } = app.nutrition.nutritionUi
    const isInView = section === 'plan-week' && (!isCoach || app.state.selectedAthleteId === asked.athleteId)
    app.nutrition.changeUi({ personalWeek: { ...personalWeek, loading: false, ...(isInView && outcome) } })
    if (isInView) app.renderInBackground()
  }
}
