import { formatShortDate } from '../../../lib/dates'
import { toFriendlyError } from '../../../lib/friendly-error'
import { listNutritionCanteens } from '../../../lib/nutrition/personal-plan'
import { findFaultOfWeekStart, nutritionWeekDates, nutritionWeekKey } from '../../../lib/nutrition/week'
import { readNutritionTemplates, readNutritionWeek } from '../../../lib/nutrition/week-answers'
import { isNutritionWeekDayLocked } from '../../../lib/nutrition/week-days'
import { forgetArrivedDays, rememberNutritionWeekDay } from '../../../lib/nutrition/week-workspace'
import { getCoachContextAthlete, isCoachRole } from '../../../lib/selection'
import { tryToStore } from '../../../storage/json-records'
import { saveSelectedAthleteId } from '../../../storage/local-store'
import {
  areNutritionWeeksHeavy,
  listNutritionWeekWorkspaces,
  loadNutritionWeekWorkspace,
  MAX_WORKSPACES,
  saveNutritionWeekWorkspace,
} from '../../../storage/nutrition/week-workspaces'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type {
  NutritionWeekIdentity,
  NutritionWeeklyTemplate,
  NutritionWeekWorkspace,
} from '../../../types/nutrition-week'
import type { MobileApp } from '../../app/mobile-app'
import { initialNutritionWeekUi, type NutritionWeekUi } from '../nutrition-ui'
import { describeChangedDays } from './changed-days'
import { WeekDayActions } from './week-days.actions'
import { WeekSaveActions } from './week-save.actions'
import { WeekTableActions } from './week-table.actions'

const STORAGE_ERROR =
  'Неделю не удалось сохранить на устройстве. Изменения остаются на экране; освободите место и повторите. Другие недели не удалены.'
const TOO_MANY_WEEKS = 'На устройстве уже 20 незавершённых недель, для этой нет места.'
/** So long nobody types: a long record may hold up the page then. */
const TYPING_PAUSE_MS = 1000

/** The week that a coach plans for one athlete at one kitchen: what is typed of it lives on the phone until it is saved. */
export class WeekActions {
  readonly days: WeekDayActions
  readonly saves: WeekSaveActions
  readonly table: WeekTableActions
  /** Why the phone holds an older copy of the open week; null when it does not. */
  storageError: string | null = null
  /** The open week as this page last read it from the phone or wrote it there. */
  private known: NutritionWeekWorkspace | null = null
  private typingPause = 0

  constructor(private readonly app: MobileApp) {
    this.days = new WeekDayActions(app)
    this.saves = new WeekSaveActions(app)
    this.table = new WeekTableActions(app)
  }

  /** Whoever changes it draws the page. */
  changeWeek(patch: Partial<NutritionWeekUi>): void {
    const { nutrition } = this.app
    nutrition.changeUi({ week: { ...nutrition.nutritionRecipeUi.week, ...patch } })
  }

  /** At every keystroke, without a render. */
  rememberNutritionWeekDraft(draft: NutritionCoachDraft): void {
    const { response, workspace } = this.app.nutrition.nutritionRecipeUi.week
    if (!workspace || !isDayOfWeek(workspace, draft)) return
    const changed = rememberNutritionWeekDay(workspace, response, draft)
    this.changeWeek({ workspace: changed })
    this.storeTypedWeek()
    const counter = this.app.root.querySelector('[data-nutrition-week-dirty]')
    if (counter) counter.textContent = describeChangedDays(changed)
  }

  /** False when the phone has not taken the open week; the page says so then. */
  persistNutritionWeek(): boolean {
    const { app } = this
    const { workspace } = app.nutrition.nutritionRecipeUi.week
    const ownerId = app.state.session.user?.id
    // A second page of the same coach may be writing: whoever has nothing to add stays silent.
    if (!workspace || !ownerId || workspace === this.known) return true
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

  /** The open one counts also when the phone has no room for it. */
  countUnsavedWeeks(): number {
    const { app } = this
    const stored = listNutritionWeekWorkspaces(app.state.session.user?.id ?? '')
    const { workspace } = app.nutrition.nutritionRecipeUi.week
    const changed = [...stored, ...(workspace ? [workspace] : [])].filter(
      ({ drafts }) => Object.keys(drafts).length > 0,
    )
    return new Set(changed.map(nutritionWeekKey)).size
  }

  /** Takes the open day of the week from the page and stores the week; false when the phone has not taken it. */
  captureActiveNutritionWeek(): boolean {
    this.captureOpenDay()
    return this.persistNutritionWeek()
  }

  captureOpenDay(): void {
    const { nutrition, root, state } = this.app
    const form = root.querySelector<HTMLElement>('[data-nutrition-week-editor] [data-nutrition-draft-form]')
    const isChanged = nutrition.nutritionRecipeUi.week.workspace?.drafts[state.selectedDayDate]
    if (form && isChanged) nutrition.drafts.rememberNutritionDraft(form)
  }

  /** What is left out stays as it is. Ends once the week and its templates have been read. */
  async openNutritionWeek(startDate?: string, canteenId?: string, athleteId?: string): Promise<void> {
    const { app } = this
    const { isBusy, isOnline, session } = app.state
    const { week } = app.nutrition.nutritionRecipeUi
    if (!isCoachRole(session.user?.role)) return
    if (isBusy || week.saving || !this.captureActiveNutritionWeek()) {
      // The pickers go back to the week that is open.
      app.render()
      return
    }

    const identity = this.chooseWeek(startDate, canteenId, athleteId)
    const fault = identity
      ? findFaultOfWeekStart(identity.startDate)
      : 'Сначала выберите спортсмена и подключите столовую.'
    if (!identity || fault) {
      app.update({ error: fault, message: null })
      return
    }
    const isSameWeek = week.workspace && nutritionWeekKey(week.workspace) === nutritionWeekKey(identity)
    const question =
      'Перейти к другой неделе? Не применённый текст импорта будет закрыт. Правки меню сохранены отдельно.'
    if (!isSameWeek && week.importText && !confirm(question)) {
      app.render()
      return
    }

    app.nutrition.nutritionWeekSequence += 1
    this.show(identity, isSameWeek ? week : initialNutritionWeekUi())
    if (!isOnline) return
    app.nutrition.recipes.refreshNutritionRecipeCatalog(identity.canteenId, true)
    app.nutrition.day.refreshNutritionData(true)
    await this.readWeek(identity)
  }

  saveNutritionWeek(): Promise<void> {
    return this.saves.saveNutritionWeek()
  }

  /** Puts prepared days into the week, all or none. */
  applyNutritionWeekDays(drafts: readonly NutritionCoachDraft[]): void {
    const { app } = this
    const { week } = app.nutrition.nutritionRecipeUi
    const { response, workspace } = week
    if (!workspace || app.state.isBusy || week.saving || drafts.length === 0) return
    if (drafts.some(({ serviceDate }) => isNutritionWeekDayLocked(week, serviceDate))) {
      const error = 'Отправленный или принятый рацион нельзя заменять из недели. Откройте нужный день.'
      app.update({ error, message: null })
      return
    }
    const isTaken = ({ serviceDate }: NutritionCoachDraft): boolean =>
      serviceDate in workspace.drafts || Boolean(response?.days.find(day => day.date === serviceDate)?.order)
    const question =
      'Заменить содержимое выбранных черновиков? Подтверждения и личные ограничения не копируются.'
    if (drafts.some(isTaken) && !confirm(question)) return

    const added = Object.fromEntries(drafts.map(draft => [draft.serviceDate, draft]))
    this.changeWeek({ workspace: { ...workspace, drafts: { ...workspace.drafts, ...added } } })
    const isStored = this.persistNutritionWeek()
    const message = 'Скопировано в локальный черновик. Проверьте ограничения и сохраните неделю.'
    app.update(isStored ? { error: null, message } : { message: null })
  }

  /** At once, also for a page that dies the next moment; only many full weeks wait until the typing pauses. */
  private storeTypedWeek(): void {
    window.clearTimeout(this.typingPause)
    if (areNutritionWeeksHeavy(this.app.state.session.user?.id ?? '')) {
      this.typingPause = window.setTimeout(() => this.persistNutritionWeek(), TYPING_PAUSE_MS)
    } else {
      this.persistNutritionWeek()
    }
  }

  private chooseWeek(
    startDate?: string,
    canteenId?: string,
    athleteId?: string,
  ): NutritionWeekIdentity | null {
    const { nutrition, state } = this.app
    const { workspace } = nutrition.nutritionRecipeUi.week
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

  private show(identity: NutritionWeekIdentity, kept: NutritionWeekUi): void {
    const { app } = this
    const { isOnline, selectedDayDate, session } = app.state
    const { athleteId, canteenId, startDate } = identity
    const { importPreview, importText, selectedTemplateId, templateName } = kept
    const workspace = loadNutritionWeekWorkspace(session.user?.id ?? '', athleteId, canteenId, startDate)
    this.known = workspace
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
        workspace,
      },
    })
    tryToStore(() => saveSelectedAthleteId(athleteId))
    const isInWeek = nutritionWeekDates(startDate).includes(selectedDayDate)
    app.update({
      error: null,
      message: null,
      selectedAthleteId: athleteId,
      selectedDayDate: isInWeek ? selectedDayDate : startDate,
    })
  }

  private async readWeek(identity: NutritionWeekIdentity): Promise<void> {
    const { app } = this
    const sequence = app.nutrition.nutritionWeekSequence
    const owner = app.captureTrainingOwner()
    const isCurrent = (): boolean => owner.isCurrent() && sequence === app.nutrition.nutritionWeekSequence
    try {
      const answer = await owner.api.loadNutritionWeek(identity)
      if (!isCurrent()) return
      this.enterWeek(identity, answer?.nutritionWeek)
      const list = await owner.api.listNutritionWeeklyTemplates(identity.canteenId)
      if (!isCurrent()) return
      this.enterTemplates(readNutritionTemplates(list?.templates))
    } catch (error) {
      if (!isCurrent()) return
      this.changeWeek({ loading: false })
      app.updateInBackground({ error: toFriendlyError(error), message: null })
    }
  }

  private enterWeek(identity: NutritionWeekIdentity, answer: unknown): void {
    const response = readNutritionWeek(answer, identity)
    if (!response) throw new Error('Сервер вернул другую неделю.')
    const { workspace } = this.app.nutrition.nutritionRecipeUi.week
    this.changeWeek({
      loading: false,
      response,
      workspace: workspace && forgetArrivedDays(workspace, response),
    })
    this.persistNutritionWeek()
    this.app.renderInBackground()
  }

  /** One that was made while the list was on its way is not in it. */
  private enterTemplates(listed: readonly NutritionWeeklyTemplate[]): void {
    const { templates } = this.app.nutrition.nutritionRecipeUi.week
    const known = new Map([...listed, ...templates].map(template => [template.id, template]))
    this.changeWeek({ templates: [...known.values()] })
    this.app.renderInBackground()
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
