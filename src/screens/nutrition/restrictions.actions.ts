import { addDays, formatShortDate } from '../../lib/dates'
import { getNutritionKitchenRestrictionLabel } from '../../lib/nutrition/formats'
import {
  beginWithRestrictions,
  collectRestrictions,
  findRestrictionsWeek,
  hasBegunHere,
  type KnownRestrictions,
  listAddedRestrictions,
  matchKnownRestrictions,
  type RestrictionsWeek,
} from '../../lib/nutrition/known-restrictions'
import { NUTRITION_RESTRICTIONS_UNREAD } from '../../lib/nutrition/messages'
import { listNutritionCanteens } from '../../lib/nutrition/personal-plan'
import { readNutritionWeek } from '../../lib/nutrition/week-answers'
import type { NutritionCoachDraft } from '../../types/nutrition-draft'
import type { NutritionWeek } from '../../types/nutrition-week'
import type { MobileApp } from '../app/mobile-app'
import { isOnline } from '../common/online'

type MenuPlace = Pick<NutritionCoachDraft, 'athleteId' | 'canteenId' | 'key' | 'serviceDate'>

const DAYS_OF_WEEK = 7

/** Reads what an athlete's menus forbid the kitchens, for the menus that begin on this phone. */
export class RestrictionActions {
  /** A menu has been saved since they were read. */
  private isStale = false

  constructor(private readonly app: MobileApp) {}

  expire(): void {
    this.isStale = true
  }

  /** After each render: whatever has brought a new menu to the page, its boxes have to be ticked. */
  readForPage(): void {
    const { root, state } = this.app
    const form = root.querySelector<HTMLElement>('[data-nutrition-inherited-restrictions]')
    if (!form || !isOnline(state)) return
    const menu = {
      athleteId: form.dataset['nutritionAthleteId'] ?? '',
      canteenId: form.dataset['nutritionCanteenId'] ?? '',
      key: form.dataset['nutritionDraftForm'] ?? '',
      serviceDate: form.dataset['nutritionServiceDate'] ?? '',
    }
    if (this.isStale || !this.findKnown(this.findWeek(menu))) this.read(menu)
  }

  /**
   * Another coach may have forbidden something since these menus were begun. Throws what the coach has to look at before
   * they can be saved; `keep` takes those that have got a restriction by that.
   */
  async checkBeforeSave(
    drafts: readonly NutritionCoachDraft[],
    keep: (outdated: [NutritionCoachDraft, ...NutritionCoachDraft[]]) => void,
  ): Promise<void> {
    const begun = drafts.filter(hasBegunHere)
    const [menu] = begun
    if (!menu) return
    const { isCurrent } = this.app.captureTrainingOwner()
    const shown = this.findKnown(this.findWeek(menu))?.state
    const known = await this.read(menu)
    const changes = begun.map(draft => {
      const checked = beginWithRestrictions(draft, known)
      return { checked, added: listAddedRestrictions(draft, checked) }
    })
    const [first, ...others] = changes.filter(({ added }) => added.length > 0)
    if (first) {
      if (isCurrent()) keep([first.checked, ...others.map(({ checked }) => checked)])
      throw new Error(describeAddedRestrictions([first, ...others]))
    }
    // The coach has yet to hear that the boxes are theirs to tick.
    if (known.state === 'unread' && shown !== 'unread') throw new Error(NUTRITION_RESTRICTIONS_UNREAD)
  }

  private async read(menu: MenuPlace): Promise<KnownRestrictions> {
    const { app } = this
    const week = this.findWeek(menu)
    const before = this.findKnown(week)
    this.isStale = false
    if (!before) app.nutrition.week.changeWeek({ restrictions: { ...week, codes: [], state: 'reading' } })

    const { api, isCurrent } = app.captureTrainingOwner()
    const canteenIds = this.listCanteens(menu)
    const readWeeks = (startDate: string): Promise<(NutritionWeek | null)[]> =>
      Promise.all(
        canteenIds.map(async canteenId => {
          const asked = { ...week, canteenId, startDate }
          const answer = await api.loadNutritionWeek(asked).catch(() => null)
          return readNutritionWeek(answer?.nutritionWeek, asked)
        }),
      )
    const weeks = await readWeeks(week.startDate)
    if (collectRestrictions(weeks).codes.length === 0) {
      weeks.push(...(await readWeeks(addDays(week.startDate, -DAYS_OF_WEEK))))
    }
    const known = { ...week, ...keepKnown(collectRestrictions(weeks), before) }
    // Another athlete may have been chosen meanwhile.
    if (isCurrent() && this.findKnown(week)) {
      app.nutrition.week.changeWeek({ restrictions: known })
      app.renderInBackground()
    }
    return known
  }

  /** The athlete may eat at several of the coach's kitchens. */
  private listCanteens({ canteenId }: MenuPlace): string[] {
    const { nutrition, state } = this.app
    const canteens = [
      ...listNutritionCanteens(nutrition.nutritionRecipeUi.week.response?.facilities),
      ...listNutritionCanteens(state.data.nutrition?.facilities),
    ]
    return [...new Set([canteenId, ...canteens.map(({ id }) => id)])]
  }

  private findWeek(menu: MenuPlace): RestrictionsWeek {
    return findRestrictionsWeek(menu, this.app.nutrition.nutritionRecipeUi.week.workspace)
  }

  private findKnown(week: RestrictionsWeek): KnownRestrictions | null {
    return matchKnownRestrictions(this.app.nutrition.nutritionRecipeUi.week.restrictions, week)
  }
}

/** A read that fails takes nothing back. */
function keepKnown(
  read: Pick<KnownRestrictions, 'codes' | 'state'>,
  before: KnownRestrictions | null,
): Pick<KnownRestrictions, 'codes' | 'state'> {
  if (read.state !== 'unread' || !before) return read
  const codes = [...new Set([...before.codes, ...read.codes])]
  return { codes, state: before.state === 'reading' ? 'unread' : before.state }
}

function describeAddedRestrictions(
  changes: readonly { checked: NutritionCoachDraft; added: readonly string[] }[],
): string {
  const dates = changes.map(({ checked }) => formatShortDate(checked.serviceDate)).join(', ')
  const codes = new Set(changes.flatMap(({ added }) => added))
  const labels = [...codes].map(getNutritionKitchenRestrictionLabel).join('; ')
  return `${dates}: добавлено из других меню спортсмена — ${labels}. Проверьте блюда и сохраните ещё раз.`
}
