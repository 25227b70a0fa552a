import { parseAthleteSessionDiary } from '../lib/diary/athlete-session-diary'
import type { FormDraftScope } from '../types/form-draft'
import { clearFormDraft, loadFormDraft, saveFormDraft } from './form-drafts'

/** Older app versions stored the text of a diary draft under a key of its own. */
const ATHLETE_SESSION_DIARY_DRAFT_PREFIX = 'kaldrin.mobile.athleteSessionDiaryDraft'

/** Returns the text of the athlete's unsent diary. Also migrates a draft of an older app version. */
export function loadAthleteSessionDiaryDraft(scope: FormDraftScope): string | null {
  const diary = loadFormDraft(scope)?.['diary']
  return isDiaryText(diary) ? diary : migrateOlderDraft(scope)
}

/** Returns true if the draft was deleted. */
export function clearAthleteSessionDiaryDraft(scope: FormDraftScope): boolean {
  const isCleared = clearFormDraft(scope)
  try {
    const olderKey = getAthleteSessionDiaryDraftKey(scope)
    if (olderKey) localStorage.removeItem(olderKey)
  } catch {
    // Ignores the error: the report may have been sent already, so a leftover draft must not look like a
    // failure.
  }
  return isCleared
}

/**
 * Moves a draft of an older app version to its new key. Deletes the old record only if the new one is stored.
 */
function migrateOlderDraft(scope: FormDraftScope): string | null {
  try {
    const olderKey = getAthleteSessionDiaryDraftKey(scope)
    const diary = olderKey && localStorage.getItem(olderKey)
    if (!olderKey || !isDiaryText(diary)) return null
    if (saveFormDraft(scope, { diary })) localStorage.removeItem(olderKey)
    return diary
  } catch {
    return null
  }
}

function getAthleteSessionDiaryDraftKey(scope: FormDraftScope): string | null {
  const { ownerUserId, assignedPlanId, sessionId } = scope
  if (!ownerUserId || !assignedPlanId || !sessionId) return null
  const parts = [ATHLETE_SESSION_DIARY_DRAFT_PREFIX, ownerUserId, assignedPlanId, sessionId]
  return parts.map(encodeURIComponent).join('.')
}

function isDiaryText(value: unknown): value is string {
  return typeof value === 'string' && parseAthleteSessionDiary(value) !== null
}
