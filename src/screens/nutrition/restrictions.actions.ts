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
/** What is written on Sunday holds on Monday too. */
const WEEKS_AROUND = [0, -1, 1]
/** Asked when those hold no menu: nobody loses an allergy at a competition. */
const WEEKS_BEFORE = [-2, -3, -4, -5, -6, -7, -8, -9]

/** Reads what an athlete's menus forbid the kitchens: no menu may begin, or leave for the kitchen, without it. */
export class RestrictionActions {
  /** A menu has been saved since they were read. */
  private isStale = false
  /** The menus before a pause, by athlete and week: the first new one must not hide them. */
  private readonly earlier = new Map<string, readonly (NutritionWeek | null)[]>()

  constructor(private readonly app: MobileApp) {}

  expire(): void {
    this.isStale = true
  }

  leaveFormerUser(): void {
    this.earlier.clear()
  }

  /** After each render: whatever has brought an athlete's menus to the page. */
  readForPage(): void {
    const { root, state } = this.app
    const place = root.querySelector<HTMLElement>('[data-nutrition-restrictions-of]')
    if (!place || !isOnline(state)) return
    const { nutritionRestrictionsOf: athleteId = '', nutritionRestrictionsFrom: startDate = '' } =
      place.dataset
    const week = { athleteId, startDate }
    if (this.isStale || !this.findKnown(week)) this.read(week)
  }

  /** Ends once it is known what may fill the days of a week, or that it cannot be read. */
  async learn(week: RestrictionsWeek): Promise<void> {
    const { state = 'reading' } = this.findKnown(week) ?? {}
    if (state === 'reading') await this.read(week)
  }

  /**
   * An order may be older than a restriction, or made by somebody who did not know of it. Throws when the coach would
   * rather look again; gives back what is left to say once the menu has left.
   */
  async checkBeforeSending(order: NutritionOrder): Promise<string | null> {
    const { nutrition, state } = this.app
    const { isCurrent } = this.app.captureSignedInUser()
    const { athleteId, canteenId, id: key, serviceDate } = order
    const week = findRestrictionsWeek({ athleteId, key, serviceDate }, null)
    const [known] = await Promise.all([
      this.read(week, canteenId),
      nutrition.menuRecipes.readForMenu(canteenId),
    ])
    if (!isCurrent()) throw new Error('Рацион не отправлен.')
    const catalog = nutrition.nutritionUi.catalogs.get(canteenId)?.catalog
    const typed = [...Object.values(state.nutritionDrafts), ...nutrition.week.listUnsavedDays()]
    const beside = listOtherUnsavedMenus({ key }, typed, week)
    // The coach may look at the next athlete by now.
    const athlete = state.data.athletes.find(candidate => candidate.athleteId === athleteId)
    for (const { answers, text } of listSendingQuestions(order, known, beside, catalog)) {
      if (!confirm([athlete?.fullName, text].filter(Boolean).join(', '))) {
        throw new Error('Рацион не отправлен. Проверьте ограничения и сохраните новую версию.')
      }
      if (answers.length > 0) addRestrictionAnswers(this.getOwner(), answers)
    }
    return describeNewRestrictions(order, known)
  }

  /**
   * Another coach may have forbidden something since these menus were begun. Throws what the coach has to look at before
   * they can be saved; `keep` takes those that have got a restriction by that.
   */
  async checkBeforeSave(
    drafts: readonly NutritionCoachDraft[],
    keep: (outdated: [NutritionCoachDraft, ...NutritionCoachDraft[]]) => void,
  ): Promise<void> {
    const begun = drafts.filter(canInheritRestrictions)
    const [menu] = begun
    if (!menu) return
    const { isCurrent } = this.app.captureSignedInUser()
    const week = findRestrictionsWeek(menu, this.app.nutrition.nutritionUi.week.workspace)
    const shown = this.findKnown(week)?.state
    const known = await this.read(week, menu.canteenId)
    const changes = begun.map(draft => {
      const checked = inheritNewRestrictions(draft, known)
      return { checked, added: listAddedRestrictions(draft, checked) }
    })
    const [first, ...others] = changes.filter(({ added }) => added.length > 0)
    if (first) {
      if (isCurrent()) keep([first.checked, ...others.map(({ checked }) => checked)])
      throw new Error(describeAddedRestrictions([first, ...others]))
    }
    // The coach has yet to hear that the boxes are theirs to tick.
    if (known.state === 'unread' && (!shown || shown === 'reading'))
      throw new Error(NUTRITION_RESTRICTIONS_UNREAD)
  }

  /** Gives back what the server says now; the page goes on with what was known when that cannot be read. */
  private async read(week: RestrictionsWeek, canteenId?: string): Promise<KnownRestrictions> {
    const { app } = this
    const before = this.findKnown(week)
    this.isStale = false
    if (!before) {
      const nothing = { answers: [], gaps: [], marks: [], places: [] }
      app.nutrition.week.changeWeek({ restrictions: { ...week, ...nothing, state: 'reading' } })
    }

    const { api, isCurrent } = app.captureSignedInUser()
    const canteens = this.listCanteens()
    const isListWhole = canteenId === undefined || canteens.has(canteenId)
    if (canteenId !== undefined) canteens.add(canteenId)
    const readWeeks = async (offsets: readonly number[]) => {
      const asked = offsets.flatMap(offset =>
        [...canteens].map(async id => {
          const startDate = addDays(week.startDate, offset * DAYS_OF_WEEK)
          const identity = { ...week, canteenId: id, startDate }
          const answer = await withTimeout(api.loadNutritionWeek(identity)).catch(() => null)
          return readNutritionWeek(answer?.nutritionWeek, identity)
        }),
      )
      const weeks = await Promise.all(asked)
      return isListWhole ? weeks : [...weeks, null]
    }
    const around = await readWeeks(WEEKS_AROUND)
    const place = `${week.athleteId} ${getNutritionWeekStart(week.startDate)}`
    let earlier = this.earlier.get(place) ?? []
    if (collectRestrictions(around).state === 'none' || earlier.includes(null)) {
      earlier = keepLastWeeks(await readWeeks(WEEKS_BEFORE))
      if (isCurrent()) this.earlier.set(place, earlier)
    }
    const read = collectRestrictions([...around, ...earlier])
    const typed = listOccurrencesInDrafts(
      listOtherUnsavedMenus(null, app.nutrition.week.listDaysOfClosedWeeks(), week),
    )
    const answers = loadRestrictionAnswers(this.getOwner())
    const known = { ...week, ...keepKnown({ ...read, marks: [...read.marks, ...typed] }, before), answers }
    // Another athlete may have been chosen meanwhile.
    const shown = isCurrent() && this.findKnown(week)
    if (shown && JSON.stringify(shown) !== JSON.stringify(known)) {
      app.nutrition.week.changeWeek({ restrictions: known })
      app.renderInBackground()
    }
    return { ...known, state: read.state }
  }

  private getOwner(): string {
    return this.app.state.session.user?.id ?? ''
  }

  /** The athlete may eat at several of the coach's kitchens. */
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
 * Of the weeks before a pause, the newest first: the last one with a menu and the one before it, as counted in that week.
 * What had ended earlier stays so.
 */
function keepLastWeeks(weeks: readonly (NutritionWeek | null)[]): readonly (NutritionWeek | null)[] {
  const last = weeks.find(week => week?.days.some(({ order }) => order))
  const first = last && addDays(last.startDate, -DAYS_OF_WEEK)
  return first ? weeks.filter(week => !week || week.startDate >= first) : weeks
}

/** A read that fails takes nothing back. */
function keepKnown(
  read: ReturnType<typeof collectRestrictions>,
  before: KnownRestrictions | null,
): ReturnType<typeof collectRestrictions> {
  if (read.state !== 'unread' || !before) return read
  const gaps = [...new Set([...before.gaps, ...read.gaps])].sort()
  return {
    marks: uniqueByContent([...before.marks, ...read.marks]),
    gaps,
    places: uniqueByContent([...before.places, ...read.places]),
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
