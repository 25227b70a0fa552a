import { withTimeout } from '../../api/request'
import { addDays, formatShortDate } from '../../lib/dates'
import { uniqueByContent } from '../../lib/lists'
import { listNutritionCanteens } from '../../lib/nutrition/day/personal-plan'
import { getNutritionKitchenRestrictionLabel } from '../../lib/nutrition/formats'
import { NUTRITION_RESTRICTIONS_UNREAD } from '../../lib/nutrition/messages'
import {
  canInheritRestrictions,
  collectRestrictions,
  findRestrictionsWeek,
  inheritNewRestrictions,
  type KnownRestrictions,
  listAddedRestrictions,
  listOccurrencesInDrafts,
  listOtherUnsavedMenus,
  matchKnownRestrictions,
  type RestrictionsWeek,
} from '../../lib/nutrition/safety/known-restrictions'
import { describeNewRestrictions, listSendingQuestions } from '../../lib/nutrition/safety/sending-questions'
import { getNutritionWeekStart } from '../../lib/nutrition/week/week'
import { readNutritionWeek } from '../../lib/nutrition/week/week-responses'
import { addRestrictionAnswers, loadRestrictionAnswers } from '../../storage/nutrition/restriction-answers'
import type { NutritionOrder } from '../../types/nutrition'
import type { NutritionCoachDraft } from '../../types/nutrition-draft'
import type { NutritionWeek } from '../../types/nutrition-week'
import type { MobileApp } from '../app/mobile-app'
import { isOnline } from '../common/online'

const DAYS_OF_WEEK = 7
/**
 * The weeks whose menus are loaded, relative to the shown week. A restriction that was entered on Sunday also
 * applies on Monday.
 */
const WEEKS_AROUND = [0, -1, 1]
/**
 * The earlier weeks that are loaded if there is no menu in `WEEKS_AROUND`. An allergy still applies after a
 * break, such as a competition.
 */
const WEEKS_BEFORE = [-2, -3, -4, -5, -6, -7, -8, -9]

/**
 * Loads the restrictions in an athlete's menus, such as a fish allergy. New menus inherit them, and menus are
 * checked against them before they are saved or sent to the canteen.
 */
export class RestrictionActions {
  /** True if a menu was saved after the restrictions were loaded. */
  private isOutdated = false
  /**
   * The loaded weeks before a break, by athlete and week. Stored here, because their restrictions still apply
   * after the coach has saved the first menu after the break.
   */
  private readonly earlierWeeks = new Map<string, readonly (NutritionWeek | null)[]>()

  constructor(private readonly app: MobileApp) {}

  markOutdated(): void {
    this.isOutdated = true
  }

  clearUserState(): void {
    this.earlierWeeks.clear()
  }

  /** Loads the restrictions if the current screen shows an athlete's menus. Called after each render. */
  loadForScreen(): void {
    const { root, state } = this.app
    const place = root.querySelector<HTMLElement>('[data-nutrition-restrictions-of]')
    if (!place || !isOnline(state)) return
    const { nutritionRestrictionsOf: athleteId = '', nutritionRestrictionsFrom: startDate = '' } =
      place.dataset
    const week = { athleteId, startDate }
    if (this.isOutdated || !this.findKnown(week)) this.refresh(week)
  }

  /** Loads the restrictions of a week unless they are known or a request for them has failed. */
  async loadIfUnknown(week: RestrictionsWeek): Promise<void> {
    const { state = 'reading' } = this.findKnown(week) ?? {}
    if (state === 'reading') await this.refresh(week)
  }

  /**
   * Asks the coach to confirm each possible conflict between a saved menu and the athlete's restrictions.
   * Throws if the coach cancels. Returns a hint to show after the menu was sent, or null.
   */
  async confirmBeforeSending(order: NutritionOrder): Promise<string | null> {
    const { nutrition, state } = this.app
    const { isCurrent } = this.app.captureSignedInUser()
    const { athleteId, canteenId, id: key, serviceDate } = order
    const week = findRestrictionsWeek({ athleteId, key, serviceDate }, null)
    const [known] = await Promise.all([
      this.refresh(week, canteenId),
      nutrition.menuRecipes.loadForMenu(canteenId),
    ])
    if (!isCurrent()) throw new Error('Рацион не отправлен.')
    const catalog = nutrition.nutritionUi.catalogs.get(canteenId)?.catalog
    const unsavedMenus = [...Object.values(state.nutritionDrafts), ...nutrition.week.listUnsavedDays()]
    const otherMenus = listOtherUnsavedMenus({ key }, unsavedMenus, week)
    // Names the athlete, because the coach may have selected another one in the meantime.
    const athlete = state.data.athletes.find(candidate => candidate.athleteId === athleteId)
    for (const { answers, text } of listSendingQuestions(order, known, otherMenus, catalog)) {
      if (!confirm([athlete?.fullName, text].filter(Boolean).join(', '))) {
        throw new Error('Рацион не отправлен. Проверьте ограничения и сохраните новую версию.')
      }
      if (answers.length > 0) addRestrictionAnswers(this.getOwner(), answers)
    }
    return describeNewRestrictions(order, known)
  }

  /**
   * Fetches the athlete's restrictions again. If there are new ones, for example from another coach, passes
   * copies of the drafts that include them to `saveDrafts` and throws, so that the coach checks the dishes
   * before saving.
   */
  async checkBeforeSave(
    drafts: readonly NutritionCoachDraft[],
    saveDrafts: (outdated: [NutritionCoachDraft, ...NutritionCoachDraft[]]) => void,
  ): Promise<void> {
    const openDrafts = drafts.filter(canInheritRestrictions)
    const [menu] = openDrafts
    if (!menu) return
    const { isCurrent } = this.app.captureSignedInUser()
    const week = findRestrictionsWeek(menu, this.app.nutrition.nutritionUi.week.workspace)
    const shownState = this.findKnown(week)?.state
    const known = await this.refresh(week, menu.canteenId)
    const changes = openDrafts.map(draft => {
      const checked = inheritNewRestrictions(draft, known)
      return { checked, added: listAddedRestrictions(draft, checked) }
    })
    const [first, ...others] = changes.filter(({ added }) => added.length > 0)
    if (first) {
      if (isCurrent()) saveDrafts([first.checked, ...others.map(({ checked }) => checked)])
      throw new Error(describeAddedRestrictions([first, ...others]))
    }
    // Stops the first save, so that the coach reads that the restrictions could not be loaded and have to be
    // checked by hand.
    if (known.state === 'unread' && (!shownState || shownState === 'reading'))
      throw new Error(NUTRITION_RESTRICTIONS_UNREAD)
  }

  /**
   * Fetches the restrictions, shows them on the screen and returns them. Where a request fails, the result
   * keeps what was known before, with the state "unread". `canteenId` is the canteen of the menu to check,
   * which may be missing in the list of canteens.
   */
  private async refresh(week: RestrictionsWeek, canteenId?: string): Promise<KnownRestrictions> {
    const { app } = this
    const before = this.findKnown(week)
    this.isOutdated = false
    if (!before) {
      const nothing = { answers: [], gaps: [], marks: [], places: [] }
      app.nutrition.week.changeWeek({ restrictions: { ...week, ...nothing, state: 'reading' } })
    }

    const { api, isCurrent } = app.captureSignedInUser()
    const canteens = this.listCanteens()
    const isListWhole = canteenId === undefined || canteens.has(canteenId)
    if (canteenId !== undefined) canteens.add(canteenId)
    const readWeeks = async (offsets: readonly number[]) => {
      const requests = offsets.flatMap(offset =>
        [...canteens].map(async id => {
          const startDate = addDays(week.startDate, offset * DAYS_OF_WEEK)
          const identity = { ...week, canteenId: id, startDate }
          const response = await withTimeout(api.loadNutritionWeek(identity)).catch(() => null)
          return readNutritionWeek(response?.nutritionWeek, identity)
        }),
      )
      const weeks = await Promise.all(requests)
      return isListWhole ? weeks : [...weeks, null]
    }
    const around = await readWeeks(WEEKS_AROUND)
    const weekKey = `${week.athleteId} ${getNutritionWeekStart(week.startDate)}`
    let earlier = this.earlierWeeks.get(weekKey) ?? []
    if (collectRestrictions(around).state === 'none' || earlier.includes(null)) {
      earlier = selectLastWeeksWithMenus(await readWeeks(WEEKS_BEFORE))
      if (isCurrent()) this.earlierWeeks.set(weekKey, earlier)
    }
    const loaded = collectRestrictions([...around, ...earlier])
    const unsavedOccurrences = listOccurrencesInDrafts(
      listOtherUnsavedMenus(null, app.nutrition.week.listDaysOfClosedWeeks(), week),
    )
    const answers = loadRestrictionAnswers(this.getOwner())
    const known = {
      ...week,
      ...mergeWithKnown({ ...loaded, marks: [...loaded.marks, ...unsavedOccurrences] }, before),
      answers,
    }
    // Keeps the restrictions on the screen if they belong to another athlete or week, which may have been
    // selected in the meantime.
    const shownRestrictions = isCurrent() && this.findKnown(week)
    if (shownRestrictions && JSON.stringify(shownRestrictions) !== JSON.stringify(known)) {
      app.nutrition.week.changeWeek({ restrictions: known })
      app.renderInBackground()
    }
    return { ...known, state: loaded.state }
  }

  private getOwner(): string {
    return this.app.state.session.user?.id ?? ''
  }

  /** Returns the IDs of all known canteens, because an athlete may eat at several. */
  private listCanteens(): Set<string> {
    const { nutrition, state } = this.app
    const canteens = [
      ...listNutritionCanteens(nutrition.nutritionUi.week.response?.facilities),
      ...listNutritionCanteens(state.data.nutrition?.facilities),
    ]
    return new Set(canteens.map(({ id }) => id))
  }

  private findKnown(week: RestrictionsWeek): KnownRestrictions | null {
    return matchKnownRestrictions(this.app.nutrition.nutritionUi.week.restrictions, week)
  }
}

/**
 * Returns the last week with a menu and the week before it, because restrictions that had ended earlier don't
 * apply any more. Also keeps weeks that could not be loaded (null). Expects the newest week first.
 */
function selectLastWeeksWithMenus(
  weeks: readonly (NutritionWeek | null)[],
): readonly (NutritionWeek | null)[] {
  const last = weeks.find(week => week?.days.some(({ order }) => order))
  const first = last && addDays(last.startDate, -DAYS_OF_WEEK)
  return first ? weeks.filter(week => !week || week.startDate >= first) : weeks
}

/** Returns the new result. If some menus could not be loaded, adds what was known before. */
function mergeWithKnown(
  loaded: ReturnType<typeof collectRestrictions>,
  before: KnownRestrictions | null,
): ReturnType<typeof collectRestrictions> {
  if (loaded.state !== 'unread' || !before) return loaded
  const gaps = [...new Set([...before.gaps, ...loaded.gaps])].sort()
  return {
    marks: uniqueByContent([...before.marks, ...loaded.marks]),
    gaps,
    places: uniqueByContent([...before.places, ...loaded.places]),
    state: before.state === 'reading' ? 'unread' : before.state,
  }
}

function describeAddedRestrictions(
  changes: readonly { checked: NutritionCoachDraft; added: readonly string[] }[],
): string {
  const dates = changes.map(({ checked }) => formatShortDate(checked.serviceDate)).join(', ')
  const codes = new Set(changes.flatMap(({ added }) => added))
  const labels = [...codes].map(getNutritionKitchenRestrictionLabel).join('; ')
  return `${dates}: добавлено из других меню спортсмена — ${labels}. Проверьте блюда и сохраните ещё раз.`
}
