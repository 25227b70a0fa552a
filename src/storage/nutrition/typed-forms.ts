/*
 * Keeps unsaved form input in `localStorage`, one entry per user and form. All functions build
 * their keys with `getPrefix`, so the forms of one user can be listed and cleared together.
 */
import { isRecord } from '../../lib/guards'
import type { TypedForm } from '../../types/form-draft'
import { listKeys, readJson } from '../json-records'
import { isText } from '../sound-fields'
import { storeFirst } from '../store-first'

/** The owner and the name of the form follow. */
const PREFIX = 'kaldrin.mobile.nutritionForm.v1.'

/**
 * The encoded id contains no colon, so the final colon marks its end: the prefix for `a` matches
 * neither the keys of `ab` nor those of `a:b`, which becomes `a%3Ab:`.
 */
const getPrefix = (ownerUserId: string): string => `${PREFIX}${encodeURIComponent(ownerUserId)}:`

/** What somebody has typed into a form and not saved; null when there is nothing. Its shape is the caller's to check. */
export function loadTypedForm(ownerUserId: string, name: string): Record<string, unknown> | null {
  const typed = readJson(getPrefix(ownerUserId) + name, null)
  return isRecord(typed) ? typed : null
}

export function saveTypedForm(ownerUserId: string, name: string, typed: object): boolean {
  return storeFirst(getPrefix(ownerUserId) + name, JSON.stringify(typed))
}

export function clearTypedForm(ownerUserId: string, name: string): void {
  localStorage.removeItem(getPrefix(ownerUserId) + name)
}

export function listTypedForms(ownerUserId: string): string[] {
  const prefix = getPrefix(ownerUserId)
  // Form names are stored unencoded, so cutting off the prefix gives back the name that the other
  // functions expect.
  return listKeys(prefix).map(key => key.slice(prefix.length))
}

export function clearTypedForms(ownerUserId: string): void {
  for (const name of listTypedForms(ownerUserId)) clearTypedForm(ownerUserId, name)
}

/**
 * Empty `fields` pass, but `version` must be present: null is accepted, undefined is not.
 */
export function isTypedForm(value: unknown): value is TypedForm {
  if (!isRecord(value) || !isRecord(value.fields)) return false
  const isField = (field: unknown): boolean => typeof field === 'string' || typeof field === 'boolean'
  return Object.values(value.fields).every(isField) && (value.version === null || isText(value.version))
}
