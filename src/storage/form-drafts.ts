import { isRecord } from '../lib/guards'
import type { FormDraftFields, FormDraftScope } from '../types/form-draft'
import type { KeyValueStore } from './json-records'
import { saveWithPriority } from './save-with-cleanup'

export const FORM_DRAFT_MEMORY_WARNING =
  'Черновик только в памяти приложения — не сохранён на телефоне. Не закрывайте и не перезапускайте приложение; освободите место.'

const KEY_PREFIX = 'kaldrin.mobile.formDraft.v1.'
const MAX_RECORD_LENGTH = 64_000
const MAX_NAME_LENGTH = 200
const MAX_MEMORY_ENTRIES = 32
const MAX_MEMORY_LENGTH = 1_024_000
const DAY_PATTERN = /^\d{4}-\d{2}-\d{2}$/

interface FormDraftRecord {
  version: 1
  scopeKey: string
  updatedAt: string
  fields: FormDraftFields
}

/**
 * Drafts that could not be saved, and null for drafts that could not be deleted. Null hides the stored draft.
 */
const memory = new Map<string, { record: FormDraftRecord | null; size: number }>()

export function loadFormDraft(
  scope: FormDraftScope,
  storage: KeyValueStore = localStorage,
): FormDraftFields | null {
  const record = isValidScope(scope) ? loadRecord(getFormDraftKey(scope), storage) : null
  return record && { ...record.fields }
}

/**
 * Saves a draft in local storage, or in memory if the storage is full. Returns true only if the draft is in
 * local storage.
 */
export function saveFormDraft(
  scope: FormDraftScope,
  fields: FormDraftFields,
  storage: KeyValueStore = localStorage,
): boolean {
  if (!isValidScope(scope) || !isDraftFields(fields)) return false
  const scopeKey = getFormDraftKey(scope)
  const record: FormDraftRecord = {
    version: 1,
    scopeKey,
    updatedAt: new Date().toISOString(),
    fields: { ...fields },
  }
  const text = JSON.stringify(record)
  if (text.length > MAX_RECORD_LENGTH) return false
  if (saveWithPriority(scopeKey, text, storage)) {
    memory.delete(scopeKey)
    return true
  }
  rememberMemoryDraft(scopeKey, record, text.length)
  return false
}

/** Tries again to store the drafts that are only in memory. Doesn't replace a newer draft of another tab. */
export function storeMemoryFormDrafts(storage: KeyValueStore = localStorage): void {
  for (const [key, { record }] of memory) {
    const stored = readStoredRecord(key, storage)
    const isNewest = record && !(stored && stored.updatedAt > record.updatedAt)
    if (isNewest && saveWithPriority(key, JSON.stringify(record), storage)) memory.delete(key)
  }
}

/**
 * Deletes a draft. If local storage doesn't delete it, returns false and hides the draft until the app is
 * closed.
 */
export function clearFormDraft(scope: FormDraftScope, storage: KeyValueStore = localStorage): boolean {
  const scopeKey = getFormDraftKey(scope)
  try {
    storage.removeItem(scopeKey)
    if (storage.getItem(scopeKey) === null) {
      memory.delete(scopeKey)
      return true
    }
  } catch {
    // Continues as if the storage had ignored the call.
  }
  rememberMemoryDraft(scopeKey, null, scopeKey.length)
  return false
}

/** Returns the day of the newest draft that differs from the scope only in its day. */
export function findLatestFormDraftDay(
  scope: FormDraftScope,
  storage: KeyValueStore = localStorage,
): string | null {
  if (!isValidScope(scope)) return null
  let latest: { day: string; updatedAt: string } | null = null
  for (const key of [...memory.keys(), ...listStoredKeys(storage)]) {
    const day = readKeyDay(key)
    if (day === null || !isValidScope({ ...scope, day }) || getFormDraftKey({ ...scope, day }) !== key)
      continue
    const record = loadRecord(key, storage)
    if (record && (!latest || record.updatedAt > latest.updatedAt))
      latest = { day, updatedAt: record.updatedAt }
  }
  return latest?.day ?? null
}

export function hasMemoryOnlyFormDraft(scope: FormDraftScope): boolean {
  return isValidScope(scope) && Boolean(memory.get(getFormDraftKey(scope))?.record)
}

/**
 * Returns the revision of the training session that the user saw when they began the report, or
 * `currentRevision` if there is no draft. With the current revision, the server could not detect that the
 * session has changed since the draft was begun.
 */
export function getCapturedDraftSessionRevision(
  saved: FormDraftFields | null,
  currentRevision: string,
): string {
  if (!saved) return currentRevision
  const { expectedSessionStatusRevision: captured } = saved
  return typeof captured === 'string' ? captured : ''
}

export function getFormDraftKey(scope: FormDraftScope): string {
  const { ownerUserId, athleteId, kind, day, assignedPlanId = '', sessionId = '', blockId = '' } = scope
  const apiBaseUrl = scope.apiBaseUrl.replace(/\/+$/, '')
  const parts = [apiBaseUrl, ownerUserId, athleteId, kind, day, assignedPlanId, sessionId, blockId]
  if (kind === 'assigned-exercise') parts.push(scope.exerciseId ?? '')
  return KEY_PREFIX + JSON.stringify(parts)
}

export function isValidScope(scope: FormDraftScope): boolean {
  const { apiBaseUrl, ownerUserId, athleteId, kind, day, assignedPlanId, exerciseId } = scope
  if (!apiBaseUrl || !ownerUserId || !athleteId) return false
  if (kind === 'competition-result') return day === ''
  if (!DAY_PATTERN.test(day)) return false
  return kind !== 'assigned-exercise' || Boolean(assignedPlanId && exerciseId)
}

function loadRecord(key: string, storage: KeyValueStore): FormDraftRecord | null {
  const held = memory.get(key)
  return held ? held.record : readStoredRecord(key, storage)
}

function readStoredRecord(key: string, storage: KeyValueStore): FormDraftRecord | null {
  try {
    const text = storage.getItem(key)
    const value: unknown = text && text.length <= MAX_RECORD_LENGTH ? JSON.parse(text) : null
    return isDraftRecord(value) && value.scopeKey === key ? value : null
  } catch {
    return null
  }
}

function isDraftRecord(value: unknown): value is FormDraftRecord {
  return (
    isRecord(value) &&
    value['version'] === 1 &&
    typeof value['updatedAt'] === 'string' &&
    !Number.isNaN(Date.parse(value['updatedAt'])) &&
    isDraftFields(value['fields'])
  )
}

function isDraftFields(value: unknown): value is FormDraftFields {
  return isRecord(value) && Object.entries(value).every(([name, field]) => isDraftField(name, field))
}

function isDraftField(name: string, value: unknown): boolean {
  const isSafeName = name.length <= MAX_NAME_LENGTH && name !== '__proto__' && name !== 'constructor'
  return isSafeName && (typeof value === 'string' || typeof value === 'boolean')
}

function rememberMemoryDraft(key: string, record: FormDraftRecord | null, size: number): void {
  memory.delete(key)
  memory.set(key, { record, size })
  let length = [...memory.values()].reduce((total, entry) => total + entry.size, 0)
  for (const [oldest, entry] of memory) {
    if (memory.size <= MAX_MEMORY_ENTRIES && length <= MAX_MEMORY_LENGTH) return
    memory.delete(oldest)
    length -= entry.size
  }
}

function listStoredKeys(storage: KeyValueStore): string[] {
  try {
    const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '')
    return keys.filter(key => key.startsWith(KEY_PREFIX))
  } catch {
    return []
  }
}

function readKeyDay(key: string): string | null {
  try {
    const parts: unknown = JSON.parse(key.slice(KEY_PREFIX.length))
    const day: unknown = Array.isArray(parts) ? parts[4] : null
    return typeof day === 'string' ? day : null
  } catch {
    return null
  }
}
