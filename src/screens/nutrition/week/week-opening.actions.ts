/*
 * Switches the week planner to a week in two steps: the locally stored workspace is shown at once,
 * and the server's week and templates are merged in when they arrive. Each accepted opening raises
 * `nutritionWeekSequence`, and a request compares its own number with it after every wait, so a
 * late answer can't overwrite a week that was opened after it. Offline, the stored workspace is
 * all that is shown.
 */
import { toFriendlyError } from '../../../lib/friendly-error'
import { listNutritionCanteens } from '../../../lib/nutrition/day/personal-plan'
import { getWeekStartError, nutritionWeekDates, nutritionWeekKey } from '../../../lib/nutrition/week/week'
import { readNutritionTemplates, readNutritionWeek } from '../../../lib/nutrition/week/week-responses'
import { withoutSavedWeekDays } from '../../../lib/nutrition/week/week-workspace'
import { getCoachContextAthlete, isCoachRole } from '../../../lib/selection'
import { tryToStore } from '../../../storage/json-records'
import { saveSelectedAthleteId } from '../../../storage/local-store'
import type { NutritionWeekIdentity, NutritionWeeklyTemplate } from '../../../types/nutrition-week'
import type { MobileApp } from '../../app/mobile-app'
import { initialNutritionWeekUi, type NutritionWeekUi } from '../nutrition-ui'

/** Opens a week in the week planner: first from local storage, then from the server. */
export class WeekOpeningActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Opens a week. Omitted arguments keep the current selection. Waits until the week, its templates and the
   * recipes are loaded.
   */
  async openNutritionWeek(startDate?: string, canteenId?: string, athleteId?: string): Promise<void> {
    const { app } = this
    const { isBusy, isOnline, session } = app.state
    const { week } = app.nutrition.nutritionUi
    if (!isCoachRole(session.user?.role)) return
    if (isBusy || week.saving || !app.nutrition.week.captureActiveNutritionWeek()) {
      // Resets the lists to the week that is still open.
      app.render()
      return
    }

    const identity = this.getWeekIdentity(startDate, canteenId, athleteId)
    const error = identity
      ? getWeekStartError(identity.startDate)
      : 'Сначала выберите спортсмена и подключите столовую.'
    // `error` has a text in both cases: a missing identity brings its own message, and a present
    // one is refused only if its start date has an error.
    if (!identity || error) return app.refuse(error)
    const isSameWeek = week.workspace && nutritionWeekKey(week.workspace) === nutritionWeekKey(identity)
    const question =
      'Перейти к другой неделе? Не применённый текст импорта будет закрыт. Правки меню сохранены отдельно.'
    // The import text belongs to the week UI and would be lost with it, so only a switch to
    // another week asks. Rendering after a refusal puts the select back to the open week.
    if (!isSameWeek && week.importText && !confirm(question)) {
      app.render()
      return
    }

    // Has to happen before `fetchWeek` reads the number. If the first opening runs with 4 and a
    // second one raises it to 5, the first answer finds 4 instead of 5 and is dropped. A switch
    // that was refused above leaves the running request valid.
    app.nutrition.nutritionWeekSequence += 1
    this.showStoredWeek(identity, isSameWeek ? week : initialNutritionWeekUi())
    if (!isOnline) return
    const recipes = app.nutrition.recipes.refreshNutritionRecipeCatalog(identity.canteenId, true)
    // Not awaited, unlike the recipes and the week: callers can't rely on the day's data after
    // `openNutritionWeek`.
    app.nutrition.day.refreshNutritionData(true)
    await Promise.all([recipes, this.fetchWeek(identity)])
  }

  /**
   * Fills each omitted part from the current selection. The start date may fall back to the
   * selected day, which needn't be a valid week start, so the caller checks it afterwards.
   */
  private getWeekIdentity(
    startDate?: string,
    canteenId?: string,
    athleteId?: string,
  ): NutritionWeekIdentity | null {
    const { nutrition, state } = this.app
    const { workspace } = nutrition.nutritionUi.week
    const athlete = athleteId ?? getCoachContextAthlete(state, null)?.athleteId
    const [firstCanteen] = listNutritionCanteens(state.data.nutrition?.facilities)
    const canteen = canteenId ?? workspace?.canteenId ?? firstCanteen?.id
    if (!athlete || !canteen) return null
    return {
      athleteId: athlete,
      canteenId: canteen,
      startDate: startDate ?? workspace?.startDate ?? state.selectedDayDate,
    }
  }

  private showStoredWeek(identity: NutritionWeekIdentity, previousWeek: NutritionWeekUi): void {
    const { app } = this
    const { isOnline, selectedDayDate } = app.state
    const { athleteId, canteenId, startDate } = identity
    const { importPreview, importText, selectedTemplateId, templateName } = previousWeek
    // Starts from the initial week UI, so the response of the previous week is not carried over.
    // Only the import and template inputs of `previousWeek` survive. `loading` is set only when
    // online, because no request would reset it offline.
    app.nutrition.changeUi({
      section: 'week',
      selectedCanteenId: canteenId,
      week: {
        ...initialNutritionWeekUi(),
        importPreview,
        importText,
        loading: isOnline,
        selectedTemplateId,
        templateName,
        workspace: app.nutrition.week.loadWorkspace(identity),
      },
    })
    tryToStore(() => saveSelectedAthleteId(athleteId))
    // Keeps the selected day if the new week contains it: a day two days after the start stays,
    // one ten days after it is replaced by the start date.
    const isInWeek = nutritionWeekDates(startDate).includes(selectedDayDate)
    app.update({
      error: null,
      message: null,
      selectedAthleteId: athleteId,
      selectedDayDate: isInWeek ? selectedDayDate : startDate,
    })
  }

  private async fetchWeek(identity: NutritionWeekIdentity): Promise<void> {
    const { app } = this
    const sequence = app.nutrition.nutritionWeekSequence
    const owner = app.captureSignedInUser()
    const isCurrent = (): boolean => owner.isCurrent() && sequence === app.nutrition.nutritionWeekSequence
    try {
      const body = await owner.api.loadNutritionWeek(identity)
      if (!isCurrent()) return
      // The week is applied before the templates are requested, so it stays usable if that second
      // request fails.
      this.applyWeek(identity, body?.nutritionWeek)
      const list = await owner.api.listNutritionWeeklyTemplates(identity.canteenId)
      if (!isCurrent()) return
      this.applyTemplates(readNutritionTemplates(list?.templates))
    } catch (error) {
      // The failure of an outdated request is ignored, because it would end the loading state of
      // the newer week and show an error that doesn't belong to it.
      if (!isCurrent()) return
      app.nutrition.week.changeWeek({ loading: false })
      app.updateInBackground({ error: toFriendlyError(error), message: null })
    }
  }

  private applyWeek(identity: NutritionWeekIdentity, body: unknown): void {
    const response = readNutritionWeek(body, identity)
    // Caught in `fetchWeek`, which ends the loading state and shows the error. The workspace is
    // untouched at this point.
    if (!response) throw new Error('Сервер вернул другую неделю.')
    // Read only now and not before the request, so that changes made while it was running are
    // kept.
    const { workspace } = this.app.nutrition.nutritionUi.week
    this.app.nutrition.week.changeWeek({
      loading: false,
      response,
      workspace: workspace && withoutSavedWeekDays(workspace, response),
    })
    this.app.nutrition.week.persistNutritionWeek()
    this.app.renderInBackground()
  }

  /** Keeps a template that was created during the request and is therefore missing in the response. */
  private applyTemplates(listed: readonly NutritionWeeklyTemplate[]): void {
    const { templates } = this.app.nutrition.nutritionUi.week
    // Later entries win, so a local template replaces a listed one with the same id but keeps its
    // place. Listed 1 and 2 with local 2 and 3 give 1, the local 2, and 3.
    const known = new Map([...listed, ...templates].map(template => [template.id, template]))
    this.app.nutrition.week.changeWeek({ templates: [...known.values()] })
    this.app.renderInBackground()
  }
}
