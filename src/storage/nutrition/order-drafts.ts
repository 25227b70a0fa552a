import { isRecord } from '../../lib/guards'
import { isNutritionServiceTime } from '../../lib/nutrition/draft-text'
import { getNutritionDraftStorageOrder, isIsoStorageTimestamp } from '../../lib/nutrition/shapes'
import type { NutritionCoachDraft } from '../../types/nutrition-draft'
import { readJson } from '../json-records'
import { storeFirst } from '../store-first'
import { isLocalNutritionPortion, normalizeNutritionCoachDraft } from './draft-shapes'
import {
  getNutritionCoachDraftsKey,
  MAX_NUTRITION_COACH_DRAFTS,
  NUTRITION_COACH_DRAFTS_VERSION,
} from './store-records'

export interface NutritionCoachDraftsSaveResult {
  ok: boolean
  reason?: 'missing_owner' | 'invalid_draft' | 'storage_unavailable'
  storedCount: number
  /** Left out for lack of room: the drafts that were changed longest ago. */
  evictedKeys?: string[]
  /** Drafts with a mistake: kept without the wrong portion or time, or as their last sound copy. */
  faultyKeys?: string[]
}

interface TypedDraft {
  key: string
  /** Null for one that cannot be kept. */
  draft: NutritionCoachDraft | null
  isFaulty?: boolean
}

interface StoredDraft {
  key: string
  draft: NutritionCoachDraft
  /** When its content changed last. */
  updatedAt: string
  isRefused: boolean
}

type KnownDrafts = ReadonlyMap<string, NutritionCoachDraft>

/**
 * By owner: the drafts as this page last read them from the phone or wrote them there. A second page of the same coach
 * may be writing others: only what has changed here since is stored.
 */
const knownDrafts = new Map<string, KnownDrafts>()

export function loadNutritionCoachDrafts(ownerUserId: string): Record<string, NutritionCoachDraft> {
  const drafts = ownerUserId ? readStoredDrafts(ownerUserId) : {}
  knownDrafts.set(ownerUserId, new Map(Object.entries(drafts)))
  return drafts
}

/** Damaged drafts are left out one by one; the oldest come first. */
function readStoredDrafts(ownerUserId: string): Record<string, NutritionCoachDraft> {
  const record = readJson(getNutritionCoachDraftsKey(ownerUserId), null)
  if (!isRecord(record) || record.version !== NUTRITION_COACH_DRAFTS_VERSION) return {}
  const { drafts, updatedAtByKey } = readParts(record)
  const sound = Object.keys(drafts).flatMap((key, position) => {
    const draft = readDraft(drafts, key)
    const order = getNutritionDraftStorageOrder(readOwn(updatedAtByKey, key), position)
    return draft ? [{ key, draft, order }] : []
  })
  sound.sort((left, right) => left.order - right.order)
  return Object.fromEntries(sound.slice(-MAX_NUTRITION_COACH_DRAFTS).map(({ key, draft }) => [key, draft]))
}

/** A mistake costs the coach nothing but the figure that is wrong. */
export function saveNutritionCoachDrafts(
  drafts: Readonly<Record<string, NutritionCoachDraft>>,
  ownerUserId: string | null,
): NutritionCoachDraftsSaveResult {
  if (!ownerUserId) return { ok: false, reason: 'missing_owner', storedCount: 0 }
  const storageKey = getNutritionCoachDraftsKey(ownerUserId)
  try {
    const typed = Object.entries(drafts).map(([key, draft]) => readTypedDraft(key, draft))
    const known = knownDrafts.get(ownerUserId) ?? new Map()
    const entries = prepare(typed, readParts(readJson(storageKey, null)), known)
    const kept = entries.slice(-MAX_NUTRITION_COACH_DRAFTS)
    if (kept.length === 0) localStorage.removeItem(storageKey)
    else if (!storeFirst(storageKey, writeRecord(kept))) throw new Error('The storage is full')
    knownDrafts.set(ownerUserId, listKnown(typed, known))

    const evictedKeys = entries
      .filter(entry => !kept.includes(entry) && !entry.isRefused)
      .map(({ key }) => key)
    const faultyKeys = typed.filter(({ isFaulty }) => isFaulty).map(({ key }) => key)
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

/** A portion or a time that says nothing is kept as empty: its former figure would pass for what was typed last. */
function readTypedDraft(key: string, typed: NutritionCoachDraft): TypedDraft {
  let isFaulty = false
  const keep = (text: string, isSound: boolean): string => {
    if (!isSound) isFaulty = true
    return isSound ? text : ''
  }
  const meals = typed.meals.map(meal => ({
    ...meal,
    serviceTime: keep(meal.serviceTime, isNutritionServiceTime(meal.serviceTime)),
    items: meal.items.map(item => ({
      ...item,
      portionGrams: keep(item.portionGrams, isLocalNutritionPortion(item.portionGrams)),
    })),
  }))
  const draft = readDraft({ [key]: { ...typed, meals } }, key)
  return { key, draft, isFaulty: isFaulty || !draft }
}

/** Oldest first. A draft that has not changed keeps its time, however often it is saved. */
function prepare(typed: readonly TypedDraft[], stored: StoredParts, known: KnownDrafts): StoredDraft[] {
  const now = new Date().toISOString()
  const typedKeys = new Set(typed.map(({ key }) => key))
  const others = Object.keys(stored.drafts).flatMap((key): TypedDraft[] => {
    const draft = typedKeys.has(key) ? null : readDraft(stored.drafts, key)
    return draft && !isSame(draft, known.get(key)) ? [{ key, draft }] : []
  })
  const entries = [...others, ...typed].flatMap(({ key, draft: sound }): StoredDraft[] => {
    const previous = readDraft(stored.drafts, key)
    const isUntouched = sound && isSame(sound, known.get(key))
    const draft = isUntouched ? previous : (sound ?? previous)
    if (!draft) return []
    const previousTime = readOwn(stored.updatedAtByKey, key)
    const isKept = isSame(draft, previous) && isIsoStorageTimestamp(previousTime)
    const updatedAt = isKept ? previousTime : now
    return [{ key, draft, updatedAt, isRefused: !sound }]
  })
  return entries.sort((left, right) => Date.parse(left.updatedAt) - Date.parse(right.updatedAt))
}

function listKnown(typed: readonly TypedDraft[], before: KnownDrafts): KnownDrafts {
  return new Map(
    typed.flatMap(({ key, draft }) => {
      const known = draft ?? before.get(key)
      return known ? [[key, known] as const] : []
    }),
  )
}

const isSame = (left: NutritionCoachDraft, right?: NutritionCoachDraft | null): boolean =>
  JSON.stringify(left) === JSON.stringify(right)

function writeRecord(entries: readonly StoredDraft[]): string {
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
  const draft = normalizeNutritionCoachDraft(readOwn(drafts, key))
  return draft?.key === key ? draft : null
}

/** An order may be called "constructor". */
function readOwn(record: Readonly<Record<string, unknown>>, key: string): unknown {
  return Object.hasOwn(record, key) ? record[key] : undefined
}
