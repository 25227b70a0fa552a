import type { NutritionOrder, NutritionOrderVersion } from '../../../types/nutrition'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { NutritionWeek, NutritionWeekIdentity } from '../../../types/nutrition-week'
import { addDays, todayValue } from '../../dates'
import { isGiven } from '../../guards'
import { getCurrentNutritionOrderVersion } from '../day/day-rules'
import { withdrawNutritionConfirmations } from '../order/draft-confirmations'
import { readNutritionRestrictions } from '../order/order-version'
import { getNutritionWeekStart, isNutritionWeekDraftKey } from '../week/week'

/**
 * With which restrictions does a day begin? A restriction belongs to the athlete and stands on each menu: whoever
 * begins another one asks here, or a fish allergy ends with the day on which it was written down.
 */

/** Whose menus of which seven days are asked. */
export type RestrictionsWeek = Pick<NutritionWeekIdentity, 'athleteId' | 'startDate'>

/** What the menus of an athlete forbid the kitchens: those of the week, of the one before it and of the next. */
export interface KnownRestrictions extends RestrictionsWeek {
  marks: readonly RestrictionMark[]
  /** Days with a menu that allows what another one forbids: its kitchen knows nothing of it. */
  gaps: readonly string[]
  /** Who looks at one kitchen sees nothing of what the athlete eats at another. */
  places: readonly { canteenId: string; date: string }[]
  /** What the coach has said to be over, as `nameAnswer` writes it. */
  answers: readonly string[]
  /** "none": there is no menu. "unread": not every menu could be read. */
  state: 'reading' | 'read' | 'none' | 'unread'
}

/** A restriction as one menu has it. */
export interface RestrictionMark {
  code: string
  date: string
  /** Null for a menu that stands on this phone alone and may yet be changed. */
  versionId: string | null
}

const DAYS_OF_WEEK = 7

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

/**
 * "This restriction of that menu does not hold on the days after it", or before it. A menu that is written anew has
 * another version, and with that the word of its coach again. Null where nobody can say so: on the day itself, and of a
 * menu that is not saved.
 */
export function nameAnswer({ code, date, versionId }: RestrictionMark, day: string): string | null {
  if (versionId === null || date === day) return null
  return JSON.stringify([code, date < day ? 'after' : 'before', versionId])
}

/** What may still hold on a day. An unsaved change of a menu that has it already says nothing new. */
export function listMarksInForce(
  { answers, marks }: Pick<KnownRestrictions, 'answers' | 'marks'>,
  day: string,
): RestrictionMark[] {
  const isSaved = ({ code, date }: RestrictionMark): boolean =>
    marks.some(other => other.versionId !== null && other.code === code && other.date === date)
  return marks.filter(mark => {
    const answer = nameAnswer(mark, day)
    return answer ? !answers.includes(answer) : mark.versionId !== null || !isSaved(mark)
  })
}

export function listCodes(marks: readonly RestrictionMark[]): string[] {
  return [...new Set(marks.map(({ code }) => code))]
}

/** A menu that stands on this phone alone forbids as much as a saved one. */
export function markRestrictions(menus: readonly NutritionCoachDraft[]): RestrictionMark[] {
  return menus.flatMap(({ key, kitchenRestrictionCodes, serviceDate: date }) => {
    const versionId = date < todayValue() ? key : null
    return kitchenRestrictionCodes.map(code => ({ code, date, versionId }))
  })
}

/** Of some weeks at every kitchen; null stands for an answer that could not be read. */
export function collectRestrictions(
  weeks: readonly (NutritionWeek | null)[],
): Pick<KnownRestrictions, 'gaps' | 'marks' | 'places' | 'state'> {
  const orders = weeks
    .filter(isGiven)
    .flatMap(({ canteenId, days }) =>
      days.flatMap(({ date, order }) => (order ? [{ canteenId, date, order: order.order }] : [])),
    )
  const lists = orders.map(({ date, order }) => {
    const current = getCurrentNutritionOrderVersion(order)
    const codes: unknown = current?.kitchenRestrictionCodes
    return { codes, date, versionId: `${order.id} ${current?.version}` }
  })
  const marks = lists.flatMap(({ codes, ...menu }) =>
    Array.isArray(codes) ? codes.map(code => ({ code: String(code), ...menu })) : [],
  )
  const isWhole = weeks.every(Boolean) && lists.every(({ codes }) => Array.isArray(codes))
  const state = orders.length > 0 ? 'read' : 'none'
  const gaps = orders.filter(({ order }) => hasGap(order, listCodes(marks))).map(({ date }) => date)
  const places = orders.map(({ canteenId, date }) => ({ canteenId, date }))
  return { marks, gaps: [...new Set(gaps)].sort(), places, state: isWhole ? state : 'unread' }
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
  return takeOverRestrictions(draft, known, draft.inheritedRestrictionCodes ? [] : others)
}

/** For other food than a menu has: it forbids whatever the others do by now. */
export function takeOverRestrictions(
  draft: NutritionCoachDraft,
  known: KnownRestrictions | null,
  others: readonly NutritionCoachDraft[],
): NutritionCoachDraft {
  const { answers = [], marks = [] } = known ?? {}
  const all = [...marks, ...markRestrictions(others)]
  return inheritRestrictions(draft, listCodes(listMarksInForce({ answers, marks: all }, draft.serviceDate)))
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

/** The other menus of the same weeks that stand on this phone alone, whichever screen holds them. */
export function listMenusBeside(
  draft: Pick<NutritionCoachDraft, 'key'> | null,
  menus: readonly NutritionCoachDraft[],
  week: RestrictionsWeek,
): NutritionCoachDraft[] {
  const first = addDays(week.startDate, -DAYS_OF_WEEK)
  const end = addDays(week.startDate, 2 * DAYS_OF_WEEK)
  return menus.filter(
    ({ athleteId, key, serviceDate }) =>
      key !== draft?.key && athleteId === week.athleteId && serviceDate >= first && serviceDate < end,
  )
}
