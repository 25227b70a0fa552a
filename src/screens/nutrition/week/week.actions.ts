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
import { Door } from '../../common/door'
import type { NutritionWeekUi } from '../nutrition-ui'
import { describeChangedDays } from './changed-days'
import { WeekDayActions } from './week-days.actions'
import { WeekOpeningActions } from './week-opening.actions'
import { WeekSaveActions } from './week-save.actions'
import { WeekTableActions } from './week-table.actions'

const STORAGE_ERROR =
  'Неделю не удалось сохранить на устройстве. Изменения остаются на экране; освободите место и повторите. Другие недели не удалены.'
const TOO_MANY_WEEKS = 'На устройстве уже 20 незавершённых недель, для этой нет места.'
/** So long nobody types: a long record may hold up the page then. */
const TYPING_PAUSE_MS = 1000

/** The week that a coach plans for one athlete at one kitchen: what is typed of it lives on the phone until it is saved. */
export class WeekActions extends Door {
  readonly days = new WeekDayActions(this.app)
  readonly saves = new WeekSaveActions(this.app)
  readonly table = new WeekTableActions(this.app)
  readonly opening = new WeekOpeningActions(this.app)
  /** Why the phone holds an older copy of the open week; null when it does not. */
  storageError: string | null = null
  /** The open week as this page last read it from the phone or wrote it there. */
  private known: NutritionWeekWorkspace | null = null
  private typingPause = 0

  /** Whoever changes it draws the page. */
  changeWeek(patch: Partial<NutritionWeekUi>): void {
    const { nutrition } = this.app
    nutrition.changeUi({ week: { ...nutrition.nutritionUi.week, ...patch } })
  }

  /** With what the menus of its days say on their own screen. */
  getOpenWeek(): NutritionWeekUi & OpenNutritionWeek {
    const { nutrition, state } = this.app
    return { ...nutrition.nutritionUi.week, dayMenus: Object.values(state.nutritionDrafts) }
  }

  /** At every keystroke, without a render. */
  rememberNutritionWeekDraft(draft: NutritionCoachDraft): void {
    const { response, workspace } = this.app.nutrition.nutritionUi.week
    if (!workspace || !isDayOfWeek(workspace, draft)) return
    const changed = withNutritionWeekDay(workspace, response, draft)
    this.changeWeek({ workspace: changed })
    this.storeTypedWeek()
    const counter = this.app.root.querySelector('[data-nutrition-week-dirty]')
    if (counter) counter.textContent = describeChangedDays(changed)
  }

  /** The week as the phone has it. What changes here from now on is told from the changes of another page. */
  loadWorkspace({ athleteId, canteenId, startDate }: NutritionWeekIdentity): NutritionWeekWorkspace {
    const ownerId = this.app.state.session.user?.id ?? ''
    this.known = loadNutritionWeekWorkspace(ownerId, athleteId, canteenId, startDate)
    return this.known
  }

  /** False when the phone has not taken the open week; the page says so then. */
  persistNutritionWeek(): boolean {
    const { app } = this
    const { workspace } = app.nutrition.nutritionUi.week
    const ownerId = app.state.session.user?.id
    // A second page of the same coach may be writing: whoever has nothing to add stays silent.
    if (!workspace || !ownerId || workspace === this.known || !app.pageOwner.isSignedIn()) return true
    const isStored = saveNutritionWeekWorkspace(ownerId, workspace, this.known)
    const formerError = this.storageError
    this.storageError = isStored ? null : this.describeRefusal(ownerId, workspace)
    if (isStored) this.known = workspace
    const { error } = app.state
    // In the background: a render would take the field away in which somebody types.
    if (!isStored && error !== this.storageError) app.updateInBackground({ error: this.storageError })
    if (isStored && formerError && error === formerError) app.updateInBackground({ error: null })
    return isStored
  }

  countUnsavedWeeks(): number {
    const changed = this.listWeeks().filter(({ drafts }) => Object.keys(drafts).length > 0)
    return new Set(changed.map(nutritionWeekKey)).size
  }

  /** The days of all weeks that stand on this phone alone. */
  listUnsavedDays(): NutritionCoachDraft[] {
    return this.listWeeks().flatMap(({ drafts }) => Object.values(drafts))
  }

  listDaysOfClosedWeeks(): NutritionCoachDraft[] {
    const { workspace } = this.app.nutrition.nutritionUi.week
    const open = workspace && nutritionWeekKey(workspace)
    const closed = this.listWeeks().filter(week => nutritionWeekKey(week) !== open)
    return closed.flatMap(({ drafts }) => Object.values(drafts))
  }

  /** The open one counts also when the phone has no room for it. */
  private listWeeks(): NutritionWeekWorkspace[] {
    const { workspace } = this.app.nutrition.nutritionUi.week
    const stored = listNutritionWeekWorkspaces(this.app.state.session.user?.id ?? '')
    return [...stored, ...(workspace ? [workspace] : [])]
  }

  /** Takes the open day of the week from the page and stores the week; false when the phone has not taken it. */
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

  /** Puts prepared days into the week, all or none. */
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

  /** Not before the athlete's restrictions are known, nor by a catalog that was read before the week was opened. */
  private confirmUnchanged(draft: NutritionCoachDraft): NutritionCoachDraft {
    const { catalogs, week } = this.app.nutrition.nutritionUi
    const recipes = catalogs.get(draft.canteenId)
    const known = week.workspace && matchKnownRestrictions(week.restrictions, week.workspace)
    const isKnown = known?.state === 'read' || known?.state === 'none'
    if (!isKnown || recipes?.source !== 'network') return draft
    return confirmUnchangedDishes(draft, recipes.catalog, known.state === 'read')
  }

  /** At once, also for a page that dies the next moment; only many full weeks wait until the typing pauses. */
  private storeTypedWeek(): void {
    window.clearTimeout(this.typingPause)
    if (areNutritionWeeksSlowToSave(this.app.state.session.user?.id ?? '')) {
      this.typingPause = window.setTimeout(() => this.persistNutritionWeek(), TYPING_PAUSE_MS)
    } else {
      this.persistNutritionWeek()
    }
  }

  private describeRefusal(ownerId: string, workspace: NutritionWeekWorkspace): string {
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
