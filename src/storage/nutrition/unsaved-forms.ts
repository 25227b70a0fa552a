import { isRecord } from '../../lib/guards'
import type { UnsavedFormInput } from '../../types/form-draft'
import { listKeys, readJson } from '../json-records'
import { saveWithPriority } from '../save-with-cleanup'
import { isText } from '../valid-fields'

/** A storage key consists of this prefix, the id of the user and the name of the form. */
const KEY_PREFIX = 'kaldrin.mobile.nutritionForm.v1.'

const getPrefix = (ownerUserId: string): string => `${KEY_PREFIX}${encodeURIComponent(ownerUserId)}:`

/** Returns the unsaved input of a form, or null if there is none. The caller must check its fields. */
export function loadUnsavedFormInput(ownerUserId: string, name: string): Record<string, unknown> | null {
  const typed = readJson(getPrefix(ownerUserId) + name, null)
  return isRecord(typed) ? typed : null
}

export function saveUnsavedFormInput(ownerUserId: string, name: string, typed: object): boolean {
  return saveWithPriority(getPrefix(ownerUserId) + name, JSON.stringify(typed))
}

export function deleteUnsavedFormInput(ownerUserId: string, name: string): void {
  localStorage.removeItem(getPrefix(ownerUserId) + name)
}

export function listUnsavedForms(ownerUserId: string): string[] {
  const prefix = getPrefix(ownerUserId)
  return listKeys(prefix).map(key => key.slice(prefix.length))
}

export function deleteAllUnsavedFormInput(ownerUserId: string): void {
  for (const name of listUnsavedForms(ownerUserId)) deleteUnsavedFormInput(ownerUserId, name)
}

export function isUnsavedFormInput(value: unknown): value is UnsavedFormInput {
  if (!isRecord(value) || !isRecord(value.fields)) return false
  const isField = (field: unknown): boolean => typeof field === 'string' || typeof field === 'boolean'
  return Object.values(value.fields).every(isField) && (value.version === null || isText(value.version))
}
