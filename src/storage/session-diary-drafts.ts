import { parseAthleteSessionDiary } from '../lib/diary/athlete-session-diary'
import type { FormDraftScope } from '../types/form-draft'
import { clearFormDraft, loadFormDraft, saveFormDraft } from './form-drafts'

/** Earlier versions kept a diary under a key of its own, as its bare text. */
const ATHLETE_SESSION_DIARY_DRAFT_PREFIX = 'kaldrin.mobile.athleteSessionDiaryDraft'

/** The text of the diary that the athlete has begun and not sent. */
export function loadAthleteSessionDiaryDraft(scope: FormDraftScope): string | null {
  const diary = loadFormDraft(scope)?.['diary']
  return isDiaryText(diary) ? diary : moveOlderDraft(scope)
}

/** True when no draft of the diary is left on the phone. */
export function clearAthleteSessionDiaryDraft(scope: FormDraftScope): boolean {
  const isCleared = clearFormDraft(scope)
  try {
    const olderKey = getAthleteSessionDiaryDraftKey(scope)
    if (olderKey) localStorage.removeItem(olderKey)
  } catch {
    // The report it was begun for may have been accepted: that must not look like a failure.
  }
  return isCleared
}

/** The older record goes only when the diary has arrived in its new place. */
function moveOlderDraft(scope: FormDraftScope): string | null {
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
