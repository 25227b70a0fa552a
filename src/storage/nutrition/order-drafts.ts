import { isRecord } from '../../lib/guards'
import { isNutritionServiceTime } from '../../lib/nutrition/draft-text'
import { getNutritionDraftStorageOrder, isIsoStorageTimestamp } from '../../lib/nutrition/type-guards'
import type { NutritionCoachDraft } from '../../types/nutrition-draft'
import { readJson } from '../json-records'
import { saveWithPriority } from '../save-with-cleanup'
import { isLocalNutritionPortion, normalizeNutritionCoachDraft } from './draft-shapes'

export const NUTRITION_COACH_DRAFTS_KEY_PREFIX = 'kaldrin.mobile.nutritionCoachDrafts.v1.'
/** Stored drafts with another version are ignored. */
export const NUTRITION_COACH_DRAFTS_VERSION = 1
/** If a user has more drafts, only the newest are kept. */
export const MAX_NUTRITION_COACH_DRAFTS = 40

export interface NutritionCoachDraftsSaveResult {
  ok: boolean
  reason?: 'missing_owner' | 'invalid_draft' | 'storage_unavailable'
  storedCount: number
  /**
   * Drafts that were not stored because there are too many. These are the ones that were changed longest ago.
   */
  evictedKeys?: string[]
  /**
   * Drafts with invalid input. They were stored without the invalid portion or time, or in their last valid
   * version.
   */
  faultyKeys?: string[]
}

interface EditedDraft {
  key: string
  /** Null if the draft can't be stored. */
  draft: NutritionCoachDraft | null
  isFaulty?: boolean
}

interface DraftEntry {
  key: string
  draft: NutritionCoachDraft
  /** When the content was changed last. */
  updatedAt: string
  isInvalid: boolean
}

type DraftsByKey = ReadonlyMap<string, NutritionCoachDraft>

/**
 * The drafts of each user as this tab has last loaded or stored them. Only drafts that have changed since are
 * stored, because the user may be editing others in a second tab.
 */
const lastStoredDrafts = new Map<string, DraftsByKey>()

export function getNutritionCoachDraftsKey(ownerUserId: string): string {
  return NUTRITION_COACH_DRAFTS_KEY_PREFIX + encodeURIComponent(ownerUserId)
}

export function loadNutritionCoachDrafts(ownerUserId: string): Record<string, NutritionCoachDraft> {
  const drafts = ownerUserId ? readStoredDrafts(ownerUserId) : {}
  lastStoredDrafts.set(ownerUserId, new Map(Object.entries(drafts)))
  return drafts
}

export function clearNutritionCoachDrafts(ownerUserId: string | null): void {
  if (ownerUserId) localStorage.removeItem(getNutritionCoachDraftsKey(ownerUserId))
}

/** Skips damaged drafts. The oldest draft comes first. */
function readStoredDrafts(ownerUserId: string): Record<string, NutritionCoachDraft> {
  const record = readJson(getNutritionCoachDraftsKey(ownerUserId), null)
  if (!isRecord(record) || record.version !== NUTRITION_COACH_DRAFTS_VERSION) return {}
  const { drafts, updatedAtByKey } = readParts(record)
  const valid = Object.keys(drafts).flatMap((key, position) => {
    const draft = readDraft(drafts, key)
    const order = getNutritionDraftStorageOrder(getOwnProperty(updatedAtByKey, key), position)
    return draft ? [{ key, draft, order }] : []
  })
  valid.sort((left, right) => left.order - right.order)
  return Object.fromEntries(valid.slice(-MAX_NUTRITION_COACH_DRAFTS).map(({ key, draft }) => [key, draft]))
}

/**
 * Stores the drafts. Invalid portions and times are stored as empty texts, so that the coach loses nothing
 * else.
 */
export function saveNutritionCoachDrafts(
  drafts: Readonly<Record<string, NutritionCoachDraft>>,
  ownerUserId: string | null,
): NutritionCoachDraftsSaveResult {
  if (!ownerUserId) return { ok: false, reason: 'missing_owner', storedCount: 0 }
  const storageKey = getNutritionCoachDraftsKey(ownerUserId)
  try {
    const edited = Object.entries(drafts).map(([key, draft]) => normalizeEditedDraft(key, draft))
    const lastStored = lastStoredDrafts.get(ownerUserId) ?? new Map()
    const entries = mergeWithStored(edited, readParts(readJson(storageKey, null)), lastStored)
    const kept = entries.slice(-MAX_NUTRITION_COACH_DRAFTS)
    if (kept.length === 0) localStorage.removeItem(storageKey)
    else if (!saveWithPriority(storageKey, writeRecord(kept))) throw new Error('The storage is full')
    lastStoredDrafts.set(ownerUserId, getStoredDrafts(edited, lastStored))

    const evictedKeys = entries
      .filter(entry => !kept.includes(entry) && !entry.isInvalid)
      .map(({ key }) => key)
    const faultyKeys = edited.filter(({ isFaulty }) => isFaulty).map(({ key }) => key)
    return {
      ok: faultyKeys.length === 0,
      storedCount: kept.length,
      ...(evictedKeys.length > 0 && { evictedKeys }),
      ...(faultyKeys.length > 0 && { reason: 'invalid_draft', faultyKeys }),
    }
  } catch {
    return { ok: false, reason: 'storage_unavailable', storedCount: 0 }
  }
}

/**
 * Replaces invalid portions and times by empty texts. If the last valid value stayed, it would look like the
 * coach's latest input.
 */
function normalizeEditedDraft(key: string, edited: NutritionCoachDraft): EditedDraft {
  let isFaulty = false
  const keep = (text: string, isValid: boolean): string => {
    if (!isValid) isFaulty = true
    return isValid ? text : ''
  }
  const meals = edited.meals.map(meal => ({
    ...meal,
    serviceTime: keep(meal.serviceTime, isNutritionServiceTime(meal.serviceTime)),
    items: meal.items.map(item => ({
      ...item,
      portionGrams: keep(item.portionGrams, isLocalNutritionPortion(item.portionGrams)),
    })),
  }))
  const draft = readDraft({ [key]: { ...edited, meals } }, key)
  return { key, draft, isFaulty: isFaulty || !draft }
}

/** Returns the drafts to store, oldest first. A draft that has not changed keeps its timestamp. */
function mergeWithStored(
  edited: readonly EditedDraft[],
  stored: StoredParts,
  lastStored: DraftsByKey,
): DraftEntry[] {
  const now = new Date().toISOString()
  const editedKeys = new Set(edited.map(({ key }) => key))
  const others = Object.keys(stored.drafts).flatMap((key): EditedDraft[] => {
    const draft = editedKeys.has(key) ? null : readDraft(stored.drafts, key)
    return draft && !isSame(draft, lastStored.get(key)) ? [{ key, draft }] : []
  })
  const entries = [...others, ...edited].flatMap(({ key, draft: valid }): DraftEntry[] => {
    const previous = readDraft(stored.drafts, key)
    const isUnchanged = valid && isSame(valid, lastStored.get(key))
    const draft = isUnchanged ? previous : (valid ?? previous)
    if (!draft) return []
    const previousTime = getOwnProperty(stored.updatedAtByKey, key)
    const isKept = isSame(draft, previous) && isIsoStorageTimestamp(previousTime)
    const updatedAt = isKept ? previousTime : now
    return [{ key, draft, updatedAt, isInvalid: !valid }]
  })
  return entries.sort((left, right) => Date.parse(left.updatedAt) - Date.parse(right.updatedAt))
}

function getStoredDrafts(edited: readonly EditedDraft[], before: DraftsByKey): DraftsByKey {
  return new Map(
    edited.flatMap(({ key, draft }) => {
      const storedDraft = draft ?? before.get(key)
      return storedDraft ? [[key, storedDraft] as const] : []
    }),
  )
}

const isSame = (left: NutritionCoachDraft, right?: NutritionCoachDraft | null): boolean =>
  JSON.stringify(left) === JSON.stringify(right)

function writeRecord(entries: readonly DraftEntry[]): string {
  return JSON.stringify({
    drafts: Object.fromEntries(entries.map(({ key, draft }) => [key, draft])),
    updatedAtByKey: Object.fromEntries(entries.map(({ key, updatedAt }) => [key, updatedAt])),
    version: NUTRITION_COACH_DRAFTS_VERSION,
  })
}

type StoredParts = Record<'drafts' | 'updatedAtByKey', Record<string, unknown>>

function readParts(record: unknown): StoredParts {
  const { drafts, updatedAtByKey } = isRecord(record) ? record : {}
  return {
    drafts: isRecord(drafts) ? drafts : {},
    updatedAtByKey: isRecord(updatedAtByKey) ? updatedAtByKey : {},
  }
}

function readDraft(drafts: Readonly<Record<string, unknown>>, key: string): NutritionCoachDraft | null {
  const draft = normalizeNutritionCoachDraft(getOwnProperty(drafts, key))
  return draft?.key === key ? draft : null
}

/** Ignores inherited properties, because the id of an order may be "constructor". */
function getOwnProperty(record: Readonly<Record<string, unknown>>, key: string): unknown {
  return Object.hasOwn(record, key) ? record[key] : undefined
}
