import type { NutritionOrder, NutritionOrderVersion } from '../../../types/nutrition'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { NutritionWeek, NutritionWeekIdentity } from '../../../types/nutrition-week'
import { getCurrentNutritionOrderVersion } from '../day/day-rules'
import { withdrawNutritionConfirmations } from '../order/draft-confirmations'
import { readNutritionRestrictions } from '../order/order-version'
import { getNutritionWeekStart, isNutritionWeekDraftKey, nutritionWeekDates } from '../week/week'

/**
 * With which restrictions does a day begin? A restriction belongs to the athlete and stands on each menu: whoever
 * begins another one asks here, or a fish allergy ends with the day on which it was written down.
 */

/** Whose menus of which seven days are asked. */
export type RestrictionsWeek = Pick<NutritionWeekIdentity, 'athleteId' | 'startDate'>

/** What the menus of an athlete forbid the kitchens: those of the week, or of the week before it when these do not. */
export interface KnownRestrictions extends RestrictionsWeek {
  codes: readonly string[]
  /** Days with a menu that allows what another one forbids: its kitchen knows nothing of it. */
  gaps: readonly string[]
  /** "none": there is no menu. "unread": not every menu could be read. */
  state: 'reading' | 'read' | 'none' | 'unread'
}

/** A week of the planner asks its own seven days, a single day those from Monday to Sunday. */
export function findRestrictionsWeek(
  { athleteId, key, serviceDate }: Pick<NutritionCoachDraft, 'athleteId' | 'key' | 'serviceDate'>,
  openWeek: NutritionWeekIdentity | null,
): RestrictionsWeek {
  const isOfWeek = openWeek && isNutritionWeekDraftKey(key)
  return { athleteId, startDate: isOfWeek ? openWeek.startDate : getNutritionWeekStart(serviceDate) }
}

/** Null when nobody has asked for this week yet. */
export function matchKnownRestrictions(
  known: KnownRestrictions | null | undefined,
  { athleteId, startDate }: RestrictionsWeek,
): KnownRestrictions | null {
  return known?.athleteId === athleteId && known.startDate === startDate ? known : null
}

/** Of one week at every kitchen; null stands for an answer that could not be read. */
export function collectRestrictions(
  weeks: readonly (NutritionWeek | null)[],
): Omit<KnownRestrictions, keyof RestrictionsWeek> {
  const days = weeks.flatMap(week => week?.days ?? [])
  const orders = days.flatMap(({ order }) => order?.order ?? [])
  const lists: unknown[] = orders.map(
    order => getCurrentNutritionOrderVersion(order)?.kitchenRestrictionCodes,
  )
  const readable = lists.filter(list => Array.isArray(list))
  const isWhole = weeks.every(Boolean) && readable.length === lists.length
  const state = orders.length > 0 ? 'read' : 'none'
  const codes = [...new Set(readable.flat().map(String))]
  const gaps = days.filter(({ order }) => order && hasGap(order.order, codes)).map(({ date }) => date)
  return { codes, gaps: [...new Set(gaps)].sort(), state: isWhole ? state : 'unread' }
}

/** In the menu that the kitchen cooks, or in the one that is to take its place. */
function hasGap(
  { currentVersion, publishedVersion, versions }: NutritionOrder,
  codes: readonly string[],
): boolean {
  return versions
    .filter(({ version }) => version === currentVersion || version === publishedVersion)
    .some(version => listMissingRestrictions(version, codes).length > 0)
}

export function listMissingRestrictions(
  { kitchenRestrictionCodes }: Pick<NutritionOrderVersion, 'kitchenRestrictionCodes'>,
  codes: readonly string[],
): string[] {
  const own = readNutritionRestrictions(kitchenRestrictionCodes)
  return codes.filter(code => !own.includes(code))
}

/**
 * For a menu that begins now, or was begun when less was known. `others` stand on this phone alone and count at the
 * beginning. Each restriction comes once: what the coach unticks stays so.
 */
export function beginWithRestrictions(
  draft: NutritionCoachDraft,
  known: KnownRestrictions | null,
  others: readonly NutritionCoachDraft[] = [],
): NutritionCoachDraft {
  const { inheritedRestrictionCodes: inherited } = draft
  const typed = inherited ? [] : others.flatMap(other => other.kitchenRestrictionCodes)
  return inheritRestrictions(draft, [...(known?.codes ?? []), ...typed])
}

/**
 * The next version of an order has the restrictions of that order. A menu whose save is in doubt is compared with its
 * order word for word.
 */
export function hasBegunHere(draft: NutritionCoachDraft): boolean {
  const { hasVersionConflict, inheritedRestrictionCodes, sourceOrderId } = draft
  return !hasVersionConflict && (sourceOrderId === null || inheritedRestrictionCodes !== undefined)
}

export function inheritRestrictions(
  draft: NutritionCoachDraft,
  codes: readonly string[],
): NutritionCoachDraft {
  const { inheritedRestrictionCodes: inherited = [] } = draft
  const added = [...new Set(codes)].filter(code => !inherited.includes(code))
  return { ...addRestrictions(draft, added), inheritedRestrictionCodes: [...inherited, ...added] }
}

/** What the menu `after` forbids and `before` did not. */
export function listAddedRestrictions(before: NutritionCoachDraft, after: NutritionCoachDraft): string[] {
  return after.kitchenRestrictionCodes.filter(code => !before.kitchenRestrictionCodes.includes(code))
}

/** Whoever adds one has the whole menu looked through again. */
export function addRestrictions(draft: NutritionCoachDraft, codes: readonly string[]): NutritionCoachDraft {
  const { kitchenRestrictionCodes: own } = draft
  const added = [...new Set(codes)].filter(code => !own.includes(code))
  if (added.length === 0) return draft
  return { ...withdrawNutritionConfirmations(draft), kitchenRestrictionCodes: [...own, ...added] }
}

/** The other menus of the same week that stand on this phone alone. */
export function listMenusBeside(
  draft: NutritionCoachDraft,
  drafts: readonly NutritionCoachDraft[],
  { athleteId, startDate }: RestrictionsWeek,
): NutritionCoachDraft[] {
  const dates = nutritionWeekDates(startDate)
  return drafts.filter(
    other => other.key !== draft.key && other.athleteId === athleteId && dates.includes(other.serviceDate),
  )
}
