import type { NutritionOrder, NutritionOrderVersion } from '../../../types/nutrition'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { NutritionWeek, NutritionWeekIdentity } from '../../../types/nutrition-week'
import { addDays, todayValue } from '../../dates'
import { isDefined } from '../../guards'
import { getCurrentNutritionOrderVersion } from '../day/day-rules'
import { invalidateAllConfirmations } from '../order/draft-confirmations'
import { readNutritionRestrictions } from '../order/order-version'
import { getNutritionWeekStart, isNutritionWeekDraftKey } from '../week/week'

/**
 * A restriction belongs to the athlete, but is stored only in the menus. A new menu therefore inherits the
 * restrictions of the athlete's other menus. Otherwise a fish allergy would be missing in every menu except
 * the one in which the coach has entered it.
 */

/** The athlete and the first of seven days for whose menus the restrictions are loaded. */
export type RestrictionsWeek = Pick<NutritionWeekIdentity, 'athleteId' | 'startDate'>

/**
 * The restrictions in the menus of an athlete at all canteens: in this week, the one before and the one
 * after. If these weeks have no menus, also those of the last weeks that had menus.
 */
export interface KnownRestrictions extends RestrictionsWeek {
  /** Every restriction in every menu, so that the same restriction usually occurs several times. */
  marks: readonly RestrictionOccurrence[]
  /** The dates of menus that lack a restriction of another menu. */
  gaps: readonly string[]
  /** The canteen and the date of every menu. */
  places: readonly { canteenId: string; date: string }[]
  /** The restrictions that have ended according to the coach, as keys of `buildAnswerKey`. */
  answers: readonly string[]
  /**
   * "reading" until the menus are loaded, "none" if there are no menus, "unread" if a menu could not be
   * loaded.
   */
  state: 'reading' | 'read' | 'none' | 'unread'
}

/** A restriction in one menu. */
export interface RestrictionOccurrence {
  code: string
  date: string
  /**
   * Identifies the version of the menu. Null for an unsaved menu, except for one with a past date, which
   * can't change any more.
   */
  versionId: string | null
}

const DAYS_OF_WEEK = 7

/**
 * Returns the week whose restrictions a menu inherits: the week that is open in the week planner if the menu
 * belongs to the planner, otherwise the calendar week.
 */
export function findRestrictionsWeek(
  { athleteId, key, serviceDate }: Pick<NutritionCoachDraft, 'athleteId' | 'key' | 'serviceDate'>,
  openWeek: NutritionWeekIdentity | null,
): RestrictionsWeek {
  const isOfWeek = openWeek && isNutritionWeekDraftKey(key)
  return { athleteId, startDate: isOfWeek ? openWeek.startDate : getNutritionWeekStart(serviceDate) }
}

/** Returns the loaded restrictions if they belong to this athlete and week, otherwise null. */
export function matchKnownRestrictions(
  known: KnownRestrictions | null | undefined,
  { athleteId, startDate }: RestrictionsWeek,
): KnownRestrictions | null {
  return known?.athleteId === athleteId && known.startDate === startDate ? known : null
}

/**
 * Returns the key for storing the coach's answer that a restriction in one menu doesn't apply on `day`. The
 * answer counts for all days after the date of this menu, or for all days before it. Returns null if no
 * answer can be stored: for a menu on `day` itself and for an unsaved menu.
 */
export function buildAnswerKey({ code, date, versionId }: RestrictionOccurrence, day: string): string | null {
  if (versionId === null || date === day) return null
  return JSON.stringify([code, date < day ? 'after' : 'before', versionId])
}

/**
 * Returns the restrictions that may apply on a day: those that have not ended according to the coach. Leaves
 * out a restriction of an unsaved menu if the saved menu of that date has it too.
 */
export function listApplicableOccurrences(
  { answers, marks }: Pick<KnownRestrictions, 'answers' | 'marks'>,
  day: string,
): RestrictionOccurrence[] {
  const isSaved = ({ code, date }: RestrictionOccurrence): boolean =>
    marks.some(other => other.versionId !== null && other.code === code && other.date === date)
  return marks.filter(mark => {
    const answer = buildAnswerKey(mark, day)
    return answer ? !answers.includes(answer) : mark.versionId !== null || !isSaved(mark)
  })
}

export function listRestrictionCodes(marks: readonly RestrictionOccurrence[]): string[] {
  return [...new Set(marks.map(({ code }) => code))]
}

/**
 * Returns the restrictions of unsaved menus. For a menu with a past date, `versionId` is the key of its
 * draft, so that the coach's answer about the restriction can be stored.
 */
export function listOccurrencesInDrafts(menus: readonly NutritionCoachDraft[]): RestrictionOccurrence[] {
  return menus.flatMap(({ key, kitchenRestrictionCodes, serviceDate: date }) => {
    const versionId = date < todayValue() ? key : null
    return kitchenRestrictionCodes.map(code => ({ code, date, versionId }))
  })
}

/**
 * Collects the restrictions from the weekly menus of an athlete. Null stands for a week that could not be
 * loaded.
 */
export function collectRestrictions(
  weeks: readonly (NutritionWeek | null)[],
): Pick<KnownRestrictions, 'gaps' | 'marks' | 'places' | 'state'> {
  const orders = weeks
    .filter(isDefined)
    .flatMap(({ canteenId, days }) =>
      days.flatMap(({ date, order }) => (order ? [{ canteenId, date, order: order.order }] : [])),
    )
  const restrictionLists = orders.map(({ date, order }) => {
    const current = getCurrentNutritionOrderVersion(order)
    const codes: unknown = current?.kitchenRestrictionCodes
    return { codes, date, versionId: `${order.id} ${current?.version}` }
  })
  const marks = restrictionLists.flatMap(({ codes, ...menu }) =>
    Array.isArray(codes) ? codes.map(code => ({ code: String(code), ...menu })) : [],
  )
  const isComplete = weeks.every(Boolean) && restrictionLists.every(({ codes }) => Array.isArray(codes))
  const state = orders.length > 0 ? 'read' : 'none'
  const gaps = orders
    .filter(({ order }) => lacksRestriction(order, listRestrictionCodes(marks)))
    .map(({ date }) => date)
  const places = orders.map(({ canteenId, date }) => ({ canteenId, date }))
  return { marks, gaps: [...new Set(gaps)].sort(), places, state: isComplete ? state : 'unread' }
}

/** True if the active version of the order or its current one lacks a restriction. */
function lacksRestriction(
  { currentVersion, publishedVersion, versions }: NutritionOrder,
  codes: readonly string[],
): boolean {
  return versions
    .filter(({ version }) => version === currentVersion || version === publishedVersion)
    .some(version => listMissingRestrictions(version, codes).length > 0)
}

/** Returns the restrictions that the menu doesn't contain. */
export function listMissingRestrictions(
  { kitchenRestrictionCodes }: Pick<NutritionOrderVersion, 'kitchenRestrictionCodes'>,
  codes: readonly string[],
): string[] {
  const own = readNutritionRestrictions(kitchenRestrictionCodes)
  return codes.filter(code => !own.includes(code))
}

/**
 * Adds the restrictions of the athlete's other menus to a menu. Each restriction is added only once, so that
 * it doesn't come back after the coach has removed it. The unsaved menus in `others` count only when the menu
 * inherits for the first time.
 */
export function inheritNewRestrictions(
  draft: NutritionCoachDraft,
  known: KnownRestrictions | null,
  others: readonly NutritionCoachDraft[] = [],
): NutritionCoachDraft {
  return inheritRestrictionsOfAllMenus(draft, known, draft.inheritedRestrictionCodes ? [] : others)
}

/**
 * Like `inheritNewRestrictions`, but the unsaved menus in `others` always count. Call this when a menu gets
 * new dishes.
 */
export function inheritRestrictionsOfAllMenus(
  draft: NutritionCoachDraft,
  known: KnownRestrictions | null,
  others: readonly NutritionCoachDraft[],
): NutritionCoachDraft {
  const { answers = [], marks = [] } = known ?? {}
  const all = [...marks, ...listOccurrencesInDrafts(others)]
  return inheritRestrictions(
    draft,
    listRestrictionCodes(listApplicableOccurrences({ answers, marks: all }, draft.serviceDate)),
  )
}

/**
 * True if the menu inherits restrictions from other menus. The next version of an existing order keeps those
 * of the order. A locked draft must not change, because it is compared with the version on the server.
 */
export function canInheritRestrictions(draft: NutritionCoachDraft): boolean {
  const { hasVersionConflict, inheritedRestrictionCodes, sourceOrderId } = draft
  return !hasVersionConflict && (sourceOrderId === null || inheritedRestrictionCodes !== undefined)
}

/**
 * Adds those restrictions to the menu that it has never inherited before. This invalidates all confirmations
 * of the menu. A restriction that the coach has removed is not added again.
 */
export function inheritRestrictions(
  draft: NutritionCoachDraft,
  codes: readonly string[],
): NutritionCoachDraft {
  const { inheritedRestrictionCodes: inherited = [] } = draft
  const added = [...new Set(codes)].filter(code => !inherited.includes(code))
  return { ...addRestrictions(draft, added), inheritedRestrictionCodes: [...inherited, ...added] }
}

/** Returns the restrictions that `after` has and `before` doesn't. */
export function listAddedRestrictions(before: NutritionCoachDraft, after: NutritionCoachDraft): string[] {
  return after.kitchenRestrictionCodes.filter(code => !before.kitchenRestrictionCodes.includes(code))
}

/**
 * Adds restrictions to a menu and invalidates all its confirmations, because the coach has to check every
 * dish again. Returns the menu unchanged if it already has these restrictions.
 */
export function addRestrictions(draft: NutritionCoachDraft, codes: readonly string[]): NutritionCoachDraft {
  const { kitchenRestrictionCodes: own } = draft
  const added = [...new Set(codes)].filter(code => !own.includes(code))
  if (added.length === 0) return draft
  return { ...invalidateAllConfirmations(draft), kitchenRestrictionCodes: [...own, ...added] }
}

/**
 * Returns the athlete's unsaved menus in this week, the one before and the one after, without `draft` itself.
 */
export function listOtherUnsavedMenus(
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
