import { parseAthleteSessionDiary } from '../../../lib/diary/athlete-session-diary'
import { clearFormDraft, hasMemoryOnlyFormDraft, loadFormDraft } from '../../../storage/form-drafts'
import { clearAthleteSessionDiaryDraft } from '../../../storage/session-diary-drafts'
import type { FormDraftScope } from '../../../types/form-draft'
import type { AppState } from '../../common/state'
import { getDiaryElementDraftScope, getExecutionDraftScope } from '../workflow-drafts'

interface CapturedDraft {
  scope: FormDraftScope
  /** The draft as text when the report was created, to detect later changes. */
  content: string
}

/**
 * The drafts from which a report was created. Create this before the report is sent. After that, the methods
 * delete only drafts that the user has not changed since.
 */
export class ReportDrafts {
  private readonly drafts: readonly CapturedDraft[]

  constructor(state: AppState, card: HTMLElement) {
    const forms = [...card.querySelectorAll<HTMLFormElement>('[data-execution-form]')]
    const diaries = [...card.querySelectorAll<HTMLElement>('[data-athlete-session-diary]')]
    const scopes = [
      ...forms.map(form => getExecutionDraftScope(state, form)),
      ...diaries.map(getDiaryElementDraftScope),
    ]
    this.drafts = scopes
      .filter(scope => scope !== null)
      .map(scope => ({ scope, content: serializeDraft(scope) }))
  }

  /** False if a part of the input is only in memory, because the storage is full. */
  areStored(): boolean {
    return !this.drafts.some(({ scope }) => hasMemoryOnlyFormDraft(scope))
  }

  /** Deletes the draft of a block. Call this when the server has accepted its report. */
  clearBlock(blockId: string): void {
    for (const draft of this.drafts) if (draft.scope.blockId === blockId) this.clearUnchanged(draft)
  }

  /**
   * Deletes all drafts of the report. Returns true if newer input is left. Call this when the server has
   * accepted all blocks.
   */
  clearAll(): boolean {
    return this.drafts.map(draft => this.clearUnchanged(draft)).includes(false)
  }

  private clearUnchanged(draft: CapturedDraft): boolean {
    const { scope } = draft
    const isChanged = serializeDraft(scope) !== draft.content || (scope.blockId && this.hasNewCompletion())
    // Ignores a change if the draft no longer exists, because another tab has then sent it.
    if (isChanged && loadFormDraft(scope)) return false
    if (scope.kind === 'session-diary') clearAthleteSessionDiaryDraft(scope)
    else clearFormDraft(scope)
    // Captures the deleted draft, so that any later input is newer, even if it equals the sent input.
    draft.content = serializeDraft(scope)
    return true
  }

  /**
   * True if the athlete has changed the completion of the session since the report was created. The drafts of
   * the blocks must then stay too, because their checkboxes belong to the new completion.
   */
  private hasNewCompletion(): boolean {
    return this.drafts.some(({ content, scope }) => {
      const completion = getCompletion(serializeDraft(scope))
      return completion !== undefined && completion !== getCompletion(content)
    })
  }
}

/** Returns the user's input as text. Leaves out the base version, which another tab may have updated. */
function serializeDraft(scope: FormDraftScope): string {
  const draft = loadFormDraft(scope)
  return JSON.stringify(draft && { ...draft, knownVersion: undefined })
}

/** Returns the completion that a diary draft contains. Undefined for the draft of a block. */
function getCompletion(content: string): string | undefined {
  return parseAthleteSessionDiary(JSON.parse(content)?.diary)?.completion
}
