import { addDays, formatShortDate } from '../../lib/dates'
import { getCurrentNutritionOrderVersion } from '../../lib/nutrition/day/day-rules'
import { listNutritionCanteens } from '../../lib/nutrition/day/personal-plan'
import { getNutritionKitchenRestrictionLabel } from '../../lib/nutrition/formats'
import { NUTRITION_RESTRICTIONS_UNREAD } from '../../lib/nutrition/messages'
import {
  beginWithRestrictions,
  collectRestrictions,
  findRestrictionsWeek,
  hasBegunHere,
  type KnownRestrictions,
  listAddedRestrictions,
  listMissingRestrictions,
  matchKnownRestrictions,
  type RestrictionsWeek,
} from '../../lib/nutrition/safety/known-restrictions'
import { readNutritionWeek } from '../../lib/nutrition/week/week-answers'
import type { NutritionOrder } from '../../types/nutrition'
import type { NutritionCoachDraft } from '../../types/nutrition-draft'
import type { NutritionWeek } from '../../types/nutrition-week'
import type { MobileApp } from '../app/mobile-app'
import { isOnline } from '../common/online'

const DAYS_OF_WEEK = 7

/** Reads what an athlete's menus forbid the kitchens: no menu may begin, or leave for the kitchen, without it. */
export class RestrictionActions {
  /** A menu has been saved since they were read. */
  private isStale = false

  constructor(private readonly app: MobileApp) {}

  expire(): void {
    this.isStale = true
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

  /** An order may be older than the restriction, or made by somebody who did not know of it. */
  async checkBeforeSending(order: NutritionOrder): Promise<void> {
    const { athleteId, canteenId, id, serviceDate } = order
    const version = getCurrentNutritionOrderVersion(order)
    const week = findRestrictionsWeek({ athleteId, key: id, serviceDate }, null)
    const { codes, state } = await this.read(week, canteenId)
    const missing = version ? listMissingRestrictions(version, codes) : []
    const labels = missing.map(getNutritionKitchenRestrictionLabel).join('; ')
    const doubt = labels
      ? `В других меню спортсмена отмечено: ${labels}. В этом рационе этого нет.`
      : state === 'unread' && 'Ограничения из других меню спортсмена прочитать не удалось.'
    if (doubt && !confirm(`${formatShortDate(serviceDate)}: ${doubt} Всё равно отправить в столовую?`)) {
      throw new Error('Рацион не отправлен. Проверьте ограничения и сохраните новую версию.')
    }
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
    const { isCurrent } = this.app.captureSignedInUser()
    const week = findRestrictionsWeek(menu, this.app.nutrition.nutritionUi.week.workspace)
    const shown = this.findKnown(week)?.state
    const known = await this.read(week, menu.canteenId)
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

  private async read(week: RestrictionsWeek, canteenId?: string): Promise<KnownRestrictions> {
    const { app } = this
    const before = this.findKnown(week)
    this.isStale = false
    if (!before) {
      app.nutrition.week.changeWeek({ restrictions: { ...week, codes: [], gaps: [], state: 'reading' } })
    }

    const { api, isCurrent } = app.captureSignedInUser()
    const canteenIds = this.listCanteens(canteenId)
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
    const shown = isCurrent() && this.findKnown(week)
    if (shown && JSON.stringify(shown) !== JSON.stringify(known)) {
      app.nutrition.week.changeWeek({ restrictions: known })
      app.renderInBackground()
    }
    return known
  }

  /** The athlete may eat at several of the coach's kitchens. */
  private listCanteens(canteenId?: string): string[] {
    const { nutrition, state } = this.app
    const canteens = [
      ...listNutritionCanteens(nutrition.nutritionUi.week.response?.facilities),
      ...listNutritionCanteens(state.data.nutrition?.facilities),
    ]
    return [...new Set([...(canteenId ? [canteenId] : []), ...canteens.map(({ id }) => id)])]
  }

  private findKnown(week: RestrictionsWeek): KnownRestrictions | null {
    return matchKnownRestrictions(this.app.nutrition.nutritionUi.week.restrictions, week)
  }
}

/** A read that fails takes nothing back. */
function keepKnown(
  read: ReturnType<typeof collectRestrictions>,
  before: KnownRestrictions | null,
): ReturnType<typeof collectRestrictions> {
  if (read.state !== 'unread' || !before) return read
  const codes = [...new Set([...before.codes, ...read.codes])]
  const gaps = [...new Set([...before.gaps, ...read.gaps])].sort()
  return { codes, gaps, state: before.state === 'reading' ? 'unread' : before.state }
}

function describeAddedRestrictions(
  changes: readonly { checked: NutritionCoachDraft; added: readonly string[] }[],
): string {
  const dates = changes.map(({ checked }) => formatShortDate(checked.serviceDate)).join(', ')
  const codes = new Set(changes.flatMap(({ added }) => added))
  const labels = [...codes].map(getNutritionKitchenRestrictionLabel).join('; ')
  return `${dates}: добавлено из других меню спортсмена — ${labels}. Проверьте блюда и сохраните ещё раз.`
}
