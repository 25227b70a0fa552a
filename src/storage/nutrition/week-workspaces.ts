import { compareText } from '../../lib/compare-text'
import { todayValue } from '../../lib/dates'
import { isRecord } from '../../lib/guards'
import { nutritionWeekDates, nutritionWeekKey } from '../../lib/nutrition/week/week'
import { createNutritionWeekWorkspace } from '../../lib/nutrition/week/week-workspace'
import type { NutritionWeekWorkspace } from '../../types/nutrition-week'
import { readJson, tryToStore } from '../json-records'
import { saveWithPriority } from '../save-with-cleanup'
import { isNutritionWeekWorkspace } from './week-shapes'

/** A storage key consists of this prefix and the id of the user. */
const NUTRITION_WEEKS_KEY_PREFIX = 'kaldrin.mobile.nutritionWeeks.v1.'
const VERSION = 1

/** The maximum number of unfinished weeks for each coach. */
export const MAX_WORKSPACES = 20
const MAX_RECORD_LENGTH = 2_000_000
/**
 * The length up to which the weeks are saved at each key press: about two complete weeks. A slow phone needs
 * 50 ms to write them.
 */
const MAX_QUICK_RECORD_LENGTH = 100_000

export function loadNutritionWeekWorkspace(
  owner: string,
  athleteId: string,
  canteenId: string,
  startDate: string,
): NutritionWeekWorkspace {
  const empty = createNutritionWeekWorkspace({ athleteId, canteenId, startDate })
  return listNutritionWeekWorkspaces(owner).find(week => isSameWeek(week, empty)) ?? empty
}

/** Returns all stored weeks. Skips damaged ones. */
export function listNutritionWeekWorkspaces(owner: string): NutritionWeekWorkspace[] {
  try {
    const text = localStorage.getItem(getKey(owner)) ?? ''
    if (text.length > MAX_RECORD_LENGTH) return []
    const record = readJson(getKey(owner), null)
    return isRecord(record) && record.version === VERSION ? readWorkspaces(record, owner) : []
  } catch {
    return []
  }
}

/**
 * Stores the week that is open, or deletes it if it has no unsaved changes. `known` is the week as this tab
 * last loaded or stored it. Days that have not changed since are left as another tab of the same coach has
 * stored them.
 */
export function saveNutritionWeekWorkspace(
  owner: string,
  workspace: NutritionWeekWorkspace,
  known?: NutritionWeekWorkspace | null,
): boolean {
  if (!owner || !isNutritionWeekWorkspace(workspace)) return false
  try {
    // Throws if the record is damaged. It may contain weeks that can still be recovered, so it must not be
    // replaced.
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

/** True if storing the weeks at each key press would make typing slow. */
export function areNutritionWeeksSlowToSave(owner: string): boolean {
  try {
    return (localStorage.getItem(getKey(owner)) ?? '').length > MAX_QUICK_RECORD_LENGTH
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
  edited: NutritionWeekWorkspace,
  known: NutritionWeekWorkspace,
  stored: NutritionWeekWorkspace,
): NutritionWeekWorkspace {
  const chooseChanged = <Value>(editedValue: Value, knownValue: Value, storedValue: Value): Value =>
    JSON.stringify(editedValue) === JSON.stringify(knownValue) ? storedValue : editedValue
  const dates = new Set([...Object.keys(stored.drafts), ...Object.keys(edited.drafts)])
  const drafts = [...dates].flatMap(date => {
    const draft = chooseChanged(edited.drafts[date], known.drafts[date], stored.drafts[date])
    return draft ? [[date, draft] as const] : []
  })
  const templateMutationIntent = chooseChanged(
    edited.templateMutationIntent,
    known.templateMutationIntent,
    stored.templateMutationIntent,
  )
  return {
    ...createNutritionWeekWorkspace(edited),
    drafts: Object.fromEntries(drafts),
    mutationIntent: chooseChanged(edited.mutationIntent, known.mutationIntent, stored.mutationIntent),
    ...(templateMutationIntent && { templateMutationIntent }),
  }
}

/**
 * Stores the weeks, of which the open one is the last. If there are too many, deletes weeks that are over,
 * but no others.
 */
function write(owner: string, workspaces: readonly NutritionWeekWorkspace[]): boolean {
  const key = getKey(owner)
  if (workspaces.length === 0) {
    localStorage.removeItem(key)
    return true
  }
  const text = JSON.stringify({ owner, version: VERSION, workspaces })
  // Doesn't count weeks that are being saved on the server, because they will be deleted soon. Otherwise a
  // coach who has reached the limit could not save any week.
  const { length } = workspaces.filter(({ mutationIntent }) => !mutationIntent)
  if (length <= MAX_WORKSPACES && text.length <= MAX_RECORD_LENGTH) return saveWithPriority(key, text)
  const pastWeek = findOldestPastWeek(workspaces.slice(0, -1))
  return (
    pastWeek !== null &&
    write(
      owner,
      workspaces.filter(week => week !== pastWeek),
    )
  )
}

function findOldestPastWeek(workspaces: readonly NutritionWeekWorkspace[]): NutritionWeekWorkspace | null {
  const pastWeeks = workspaces.filter(
    ({ startDate }) => (nutritionWeekDates(startDate).at(-1) ?? '') < todayValue(),
  )
  return pastWeeks.sort((left, right) => compareText(left.startDate, right.startDate))[0] ?? null
}
