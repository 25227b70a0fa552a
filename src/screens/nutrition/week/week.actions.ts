import { formatShortDate } from '../../../lib/dates'
import { confirmUnchangedDishes } from '../../../lib/nutrition/order/catalog-choice'
import { matchKnownRestrictions } from '../../../lib/nutrition/safety/known-restrictions'
import { nutritionWeekDates, nutritionWeekKey } from '../../../lib/nutrition/week/week'
import { isNutritionWeekDayLocked, type OpenNutritionWeek } from '../../../lib/nutrition/week/week-days'
import { withNutritionWeekDay } from '../../../lib/nutrition/week/week-workspace'
import {
  areNutritionWeeksSlowToSave,
  listNutritionWeekWorkspaces,
  loadNutritionWeekWorkspace,
  MAX_WORKSPACES,
  saveNutritionWeekWorkspace,
} from '../../../storage/nutrition/week-workspaces'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { NutritionWeekIdentity, NutritionWeekWorkspace } from '../../../types/nutrition-week'
import { FeatureActions } from '../../common/feature-actions'
import type { NutritionWeekUi } from '../nutrition-ui'
import { describeChangedDays } from './changed-days'
import { WeekDayActions } from './week-days.actions'
import { WeekOpeningActions } from './week-opening.actions'
import { WeekSaveActions } from './week-save.actions'
import { WeekTableActions } from './week-table.actions'

const STORAGE_ERROR =
  'Неделю не удалось сохранить на устройстве. Изменения остаются на экране; освободите место и повторите. Другие недели не удалены.'
const TOO_MANY_WEEKS = 'На устройстве уже 20 незавершённых недель, для этой нет места.'
/** Large weeks are stored only after a pause of this length, because storing them blocks the screen. */
const TYPING_PAUSE_MS = 1000

/**
 * The week planner: a coach plans seven days for one athlete and one canteen. Its unsaved changes are in
 * local storage (the "workspace") until the server has saved them.
 */
export class WeekActions extends FeatureActions {
  readonly days = new WeekDayActions(this.app)
  readonly saves = new WeekSaveActions(this.app)
  readonly table = new WeekTableActions(this.app)
  readonly opening = new WeekOpeningActions(this.app)
  /** The error message if the open week in local storage is missing or outdated, otherwise null. */
  storageError: string | null = null
  /** The open week as it was last loaded from local storage or saved there in this tab. */
  private storedWorkspace: NutritionWeekWorkspace | null = null
  private saveTimer = 0

  /** Changes the state without rendering. */
  changeWeek(patch: Partial<NutritionWeekUi>): void {
    const { nutrition } = this.app
    nutrition.changeUi({ week: { ...nutrition.nutritionUi.week, ...patch } })
  }

  /** Returns the open week together with the drafts from the screen for single days. */
  getOpenWeek(): NutritionWeekUi & OpenNutritionWeek {
    const { nutrition, state } = this.app
    return { ...nutrition.nutritionUi.week, dayMenus: Object.values(state.nutritionDrafts) }
  }

  /** Saves the draft of a day in the open week. Called at every keystroke, so it doesn't render. */
  rememberNutritionWeekDraft(draft: NutritionCoachDraft): void {
    const { response, workspace } = this.app.nutrition.nutritionUi.week
    if (!workspace || !isDayOfWeek(workspace, draft)) return
    const changed = withNutritionWeekDay(workspace, response, draft)
    this.changeWeek({ workspace: changed })
    this.scheduleSave()
    const counter = this.app.root.querySelector('[data-nutrition-week-dirty]')
    if (counter) counter.textContent = describeChangedDays(changed)
  }

  /**
   * Loads the unsaved changes of a week from local storage. Remembers them, so that a later save writes only
   * what was changed in this tab.
   */
  loadWorkspace({ athleteId, canteenId, startDate }: NutritionWeekIdentity): NutritionWeekWorkspace {
    const ownerId = this.app.state.session.user?.id ?? ''
    this.storedWorkspace = loadNutritionWeekWorkspace(ownerId, athleteId, canteenId, startDate)
    return this.storedWorkspace
  }

  /** Saves the open week to local storage. If this fails, shows an error and returns false. */
  persistNutritionWeek(): boolean {
    const { app } = this
    const { workspace } = app.nutrition.nutritionUi.week
    const ownerId = app.state.session.user?.id
    // Doesn't save a week without changes, because another tab may have stored newer ones.
    if (!workspace || !ownerId || workspace === this.storedWorkspace || !app.pageOwner.isSignedIn())
      return true
    const isStored = saveNutritionWeekWorkspace(ownerId, workspace, this.storedWorkspace)
    const formerError = this.storageError
    this.storageError = isStored ? null : this.describeStorageError(ownerId, workspace)
    if (isStored) this.storedWorkspace = workspace
    const { error } = app.state
    // Renders in the background, because a normal render would interrupt the user's typing.
    if (!isStored && error !== this.storageError) app.updateInBackground({ error: this.storageError })
    if (isStored && formerError && error === formerError) app.updateInBackground({ error: null })
    return isStored
  }

  countUnsavedWeeks(): number {
    const changed = this.listWeeks().filter(({ drafts }) => Object.keys(drafts).length > 0)
    return new Set(changed.map(nutritionWeekKey)).size
  }

  /** Returns the unsaved days of all weeks. */
  listUnsavedDays(): NutritionCoachDraft[] {
    return this.listWeeks().flatMap(({ drafts }) => Object.values(drafts))
  }

  /** Like `listUnsavedDays`, but without the open week. */
  listDaysOfClosedWeeks(): NutritionCoachDraft[] {
    const { workspace } = this.app.nutrition.nutritionUi.week
    const open = workspace && nutritionWeekKey(workspace)
    const closed = this.listWeeks().filter(week => nutritionWeekKey(week) !== open)
    return closed.flatMap(({ drafts }) => Object.values(drafts))
  }

  /** Returns the weeks in local storage and the open week, which can therefore occur twice. */
  private listWeeks(): NutritionWeekWorkspace[] {
    const { workspace } = this.app.nutrition.nutritionUi.week
    const stored = listNutritionWeekWorkspaces(this.app.state.session.user?.id ?? '')
    return [...stored, ...(workspace ? [workspace] : [])]
  }

  /**
   * Reads the open day from its form and saves the week to local storage. Returns false if the storage is
   * full.
   */
  captureActiveNutritionWeek(): boolean {
    this.captureOpenDay()
    return this.persistNutritionWeek()
  }

  captureOpenDay(): void {
    const { nutrition, root, state } = this.app
    const form = root.querySelector<HTMLElement>('[data-nutrition-week-editor] [data-nutrition-draft-form]')
    const isChanged = nutrition.nutritionUi.week.workspace?.drafts[state.selectedDayDate]
    if (form && isChanged) nutrition.drafts.rememberNutritionDraft(form)
  }

  /**
   * Replaces the menus of whole days, for example with those of a template. If this would overwrite menus,
   * asks the coach first. Replaces none if one of the days was already sent.
   */
  applyNutritionWeekDays(drafts: readonly NutritionCoachDraft[]): void {
    const { app } = this
    const { week } = app.nutrition.nutritionUi
    const { response, workspace } = week
    if (!workspace || app.state.isBusy || week.saving || drafts.length === 0) return
    if (drafts.some(({ serviceDate }) => isNutritionWeekDayLocked(week, serviceDate))) {
      app.refuse('Отправленный или принятый рацион нельзя заменять из недели. Откройте нужный день.')
      return
    }
    const isTaken = ({ serviceDate }: NutritionCoachDraft): boolean =>
      serviceDate in workspace.drafts || Boolean(response?.days.find(day => day.date === serviceDate)?.order)
    const question =
      'Заменить содержимое выбранных черновиков? Ограничения спортсмена остаются, подтверждения нужно поставить заново.'
    if (drafts.some(isTaken) && !confirm(question)) return

    const added = Object.fromEntries(drafts.map(draft => [draft.serviceDate, this.confirmUnchanged(draft)]))
    this.changeWeek({ workspace: { ...workspace, drafts: { ...workspace.drafts, ...added } } })
    const isStored = this.persistNutritionWeek()
    const message = 'Скопировано в локальный черновик. Проверьте ограничения и сохраните неделю.'
    app.update(isStored ? { error: null, message } : { message: null })
  }

  /**
   * Confirms dishes whose verified recipe has not changed. Returns the draft unchanged if the athlete's
   * restrictions are unknown or the recipes come from local storage.
   */
  private confirmUnchanged(draft: NutritionCoachDraft): NutritionCoachDraft {
    const { catalogs, week } = this.app.nutrition.nutritionUi
    const recipes = catalogs.get(draft.canteenId)
    const known = week.workspace && matchKnownRestrictions(week.restrictions, week.workspace)
    const isKnown = known?.state === 'read' || known?.state === 'none'
    if (!isKnown || recipes?.source !== 'network') return draft
    return confirmUnchangedDishes(draft, recipes.catalog, known.state === 'read')
  }

  /**
   * Saves the week immediately, because the app may be closed at any time. Only if many large weeks are
   * stored, waits for a pause in typing.
   */
  private scheduleSave(): void {
    window.clearTimeout(this.saveTimer)
    if (areNutritionWeeksSlowToSave(this.app.state.session.user?.id ?? '')) {
      this.saveTimer = window.setTimeout(() => this.persistNutritionWeek(), TYPING_PAUSE_MS)
    } else {
      this.persistNutritionWeek()
    }
  }

  private describeStorageError(ownerId: string, workspace: NutritionWeekWorkspace): string {
    const others = listNutritionWeekWorkspaces(ownerId).filter(
      week => nutritionWeekKey(week) !== nutritionWeekKey(workspace),
    )
    if (others.length < MAX_WORKSPACES) return STORAGE_ERROR
    const names = others.map(({ athleteId, startDate }) => {
      const athlete = this.app.state.data.athletes.find(candidate => candidate.athleteId === athleteId)
      const dates = nutritionWeekDates(startDate)
      return `${athlete?.fullName ?? 'Спортсмен'} ${formatShortDate(dates[0])}–${formatShortDate(dates[6])}`
    })
    return `${TOO_MANY_WEEKS} Сохраните её на сервере сейчас. Не завершены: ${names.join(', ')}.`
  }
}

function isDayOfWeek(week: NutritionWeekIdentity, draft: NutritionCoachDraft): boolean {
  const isSame = draft.athleteId === week.athleteId && draft.canteenId === week.canteenId
  return isSame && nutritionWeekDates(week.startDate).includes(draft.serviceDate)
}
