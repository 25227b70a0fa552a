import { compareText } from '../../lib/compare-text'
import { todayValue } from '../../lib/dates'
import { isRecord } from '../../lib/guards'
import { nutritionWeekDates, nutritionWeekKey } from '../../lib/nutrition/week/week'
import { createNutritionWeekWorkspace } from '../../lib/nutrition/week/week-workspace'
import type { NutritionWeekWorkspace } from '../../types/nutrition-week'
import { readJson, tryToStore } from '../json-records'
import { storeFirst } from '../store-first'
import { isNutritionWeekWorkspace } from './week-shapes'

/** The owner follows as the server writes it. */
const NUTRITION_WEEKS_KEY_PREFIX = 'kaldrin.mobile.nutritionWeeks.v1.'
const VERSION = 1

/** The unfinished weeks of one coach. */
export const MAX_WORKSPACES = 20
const LONGEST_RECORD = 2_000_000
/** About two full weeks: a slow phone needs 50 ms to write them. */
const LONGEST_QUICK_RECORD = 100_000

export function loadNutritionWeekWorkspace(
  owner: string,
  athleteId: string,
  canteenId: string,
  startDate: string,
): NutritionWeekWorkspace {
  const empty = createNutritionWeekWorkspace({ athleteId, canteenId, startDate })
  return listNutritionWeekWorkspaces(owner).find(week => isSameWeek(week, empty)) ?? empty
}

/** Every unfinished week on the phone; damaged ones are left out one by one. */
export function listNutritionWeekWorkspaces(owner: string): NutritionWeekWorkspace[] {
  try {
    const text = localStorage.getItem(getKey(owner)) ?? ''
    if (text.length > LONGEST_RECORD) return []
    const record = readJson(getKey(owner), null)
    return isRecord(record) && record.version === VERSION ? readWorkspaces(record, owner) : []
  } catch {
    return []
  }
}

/**
 * Stores the open week beside the others; a finished one leaves. `known` is the same week as this page last had it in
 * common with the phone: days that have not changed here since stay as another page of the same coach has left them.
 */
export function saveNutritionWeekWorkspace(
  owner: string,
  workspace: NutritionWeekWorkspace,
  known?: NutritionWeekWorkspace | null,
): boolean {
  if (!owner || !isNutritionWeekWorkspace(workspace)) return false
  try {
    // A record that cannot be read may hold weeks that somebody can still save.
    const record: unknown = JSON.parse(localStorage.getItem(getKey(owner)) || 'null')
    const stored = readWorkspaces(record, owner)
    const others = stored.filter(week => !isSameWeek(week, workspace))
    const before = stored.find(week => isSameWeek(week, workspace)) ?? createNutritionWeekWorkspace(workspace)
    const merged = known ? mergeChanges(workspace, known, before) : workspace
    const isUnfinished = Object.keys(merged.drafts).length > 0 || Boolean(merged.templateMutationIntent)
    return write(owner, isUnfinished ? [...others, merged] : others)
  } catch {
    return false
  }
}

/** Whether writing the weeks at each keystroke would hold up the typing. */
export function areNutritionWeeksHeavy(owner: string): boolean {
  try {
    return (localStorage.getItem(getKey(owner)) ?? '').length > LONGEST_QUICK_RECORD
  } catch {
    return false
  }
}

export function clearNutritionWeekWorkspaces(owner: string | null): void {
  if (owner) tryToStore(() => localStorage.removeItem(getKey(owner)))
}

const getKey = (owner: string): string => NUTRITION_WEEKS_KEY_PREFIX + owner

const isSameWeek = (left: NutritionWeekWorkspace, right: NutritionWeekWorkspace): boolean =>
  nutritionWeekKey(left) === nutritionWeekKey(right)

function readWorkspaces(record: unknown, owner: string): NutritionWeekWorkspace[] {
  const isOwn = isRecord(record) && record.owner === owner && Array.isArray(record.workspaces)
  return isOwn ? (record.workspaces as unknown[]).filter(isNutritionWeekWorkspace) : []
}

function mergeChanges(
  here: NutritionWeekWorkspace,
  known: NutritionWeekWorkspace,
  stored: NutritionWeekWorkspace,
): NutritionWeekWorkspace {
  const choose = <Value>(mine: Value, before: Value, theirs: Value): Value =>
    JSON.stringify(mine) === JSON.stringify(before) ? theirs : mine
  const dates = new Set([...Object.keys(stored.drafts), ...Object.keys(here.drafts)])
  const drafts = [...dates].flatMap(date => {
    const draft = choose(here.drafts[date], known.drafts[date], stored.drafts[date])
    return draft ? [[date, draft] as const] : []
  })
  const templateMutationIntent = choose(
    here.templateMutationIntent,
    known.templateMutationIntent,
    stored.templateMutationIntent,
  )
  return {
    ...createNutritionWeekWorkspace(here),
    drafts: Object.fromEntries(drafts),
    mutationIntent: choose(here.mutationIntent, known.mutationIntent, stored.mutationIntent),
    ...(templateMutationIntent && { templateMutationIntent }),
  }
}

/** The open week is the last one. Weeks that are over make room for it, and no others. */
function write(owner: string, workspaces: readonly NutritionWeekWorkspace[]): boolean {
  const key = getKey(owner)
  if (workspaces.length === 0) {
    localStorage.removeItem(key)
    return true
  }
  const text = JSON.stringify({ owner, version: VERSION, workspaces })
  // A week on its way to the server is about to leave: the last one too many can still be saved there.
  const { length } = workspaces.filter(({ mutationIntent }) => !mutationIntent)
  if (length <= MAX_WORKSPACES && text.length <= LONGEST_RECORD) return storeFirst(key, text)
  const over = findOldestOver(workspaces.slice(0, -1))
  return (
    over !== null &&
    write(
      owner,
      workspaces.filter(week => week !== over),
    )
  )
}

function findOldestOver(workspaces: readonly NutritionWeekWorkspace[]): NutritionWeekWorkspace | null {
  const over = workspaces.filter(
    ({ startDate }) => (nutritionWeekDates(startDate).at(-1) ?? '') < todayValue(),
  )
  return over.sort((left, right) => compareText(left.startDate, right.startDate))[0] ?? null
}
