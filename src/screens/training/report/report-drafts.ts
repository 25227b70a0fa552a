import { parseAthleteSessionDiary } from '../../../lib/diary/athlete-session-diary'
import { clearFormDraft, hasMemoryOnlyFormDraft, loadFormDraft } from '../../../storage/form-drafts'
import { clearAthleteSessionDiaryDraft } from '../../../storage/session-diary-drafts'
import type { FormDraftScope } from '../../../types/form-draft'
import type { AppState } from '../../common/state'
import { getDiaryElementDraftScope, getExecutionDraftScope } from '../workflow-drafts'

interface CapturedDraft {
  scope: FormDraftScope
  /** The draft as one text, to compare it by. */
  content: string
}

/** The unsent input behind one report. Whatever differs from it later is newer than the report and stays. */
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
      .map(scope => ({ scope, content: readContent(scope) }))
  }

  /** False when a full phone has left some of the input to the memory of the application. */
  areStored(): boolean {
    return !this.drafts.some(({ scope }) => hasMemoryOnlyFormDraft(scope))
  }

  /** The server has the report of this block. */
  clearBlock(blockId: string): void {
    for (const draft of this.drafts) if (draft.scope.blockId === blockId) this.clearUnchanged(draft)
  }

  /** The server has the whole report. True when something newer is left. */
  clearAll(): boolean {
    return this.drafts.map(draft => this.clearUnchanged(draft)).includes(false)
  }

  private clearUnchanged(draft: CapturedDraft): boolean {
    const { scope } = draft
    const isChanged = readContent(scope) !== draft.content || (scope.blockId && this.isAnsweredAnew())
    // Another tab may have sent it, and left nothing of it.
    if (isChanged && loadFormDraft(scope)) return false
    if (scope.kind === 'session-diary') clearAthleteSessionDiaryDraft(scope)
    else clearFormDraft(scope)
    // What the athlete types from now on is newer, also when it is the same again.
    draft.content = readContent(scope)
    return true
  }

  /** Another answer for the whole session, typed since, needs the ticks that stand beside it. */
  private isAnsweredAnew(): boolean {
    return this.drafts.some(({ content, scope }) => {
      const typed = readAnswer(readContent(scope))
      return typed !== undefined && typed !== readAnswer(content)
    })
  }
}

/** What was typed: another tab may have noted since that it goes on from a later version. */
function readContent(scope: FormDraftScope): string {
  const draft = loadFormDraft(scope)
  return JSON.stringify(draft && { ...draft, knownVersion: undefined })
}

/** How the session went, as the draft of its diary says; undefined for the draft of a block. */
function readAnswer(content: string): string | undefined {
  return parseAthleteSessionDiary(JSON.parse(content)?.diary)?.completion
}
