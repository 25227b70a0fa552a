/**
 * An athlete reports in two ways how far a session was done: with one answer for the whole session, its
 * completion, and with a checkbox for each exercise or block. The functions of this file keep both
 * consistent.
 */
import { readString } from '../../../lib/forms'
import { clearBoundFormDraft } from '../../../storage/form-draft-binding'
import { findCompletionCheckboxes, readPressedValues } from './diary-reading'

/**
 * Sets the checkboxes of a session to match its new completion. "partial" restores what the athlete had
 * checked before an earlier answer replaced it. "modified" also opens the fields for the actual values.
 */
export function applyCompletionToCheckboxes(
  diary: HTMLElement,
  session: HTMLElement,
  completion: string,
): void {
  const boxes = findCompletionCheckboxes(session)
  if (!areSetByCompletion(diary, boxes)) {
    diary.dataset['diaryOwnTicks'] = boxes.filter(isChecked).map(getCheckboxId).join('\n')
  }
  const own = diary.dataset['diaryOwnTicks']?.split('\n') ?? []
  for (const box of boxes) {
    box.checked = completion === 'partial' ? own.includes(getCheckboxId(box)) : completion !== 'missed'
  }
  if (completion !== 'modified') return
  for (const facts of session.querySelectorAll<HTMLDetailsElement>('.mobile-execution-row-details')) {
    facts.open = true
  }
}

/**
 * Restores the checkboxes that the completion has set. Call this when the draft of a diary is discarded.
 * Deletes the drafts of blocks that contain no other input.
 */
export function undoCompletionOfCheckboxes(diary: HTMLElement, session: HTMLElement): void {
  const boxes = findCompletionCheckboxes(session)
  if (!areSetByCompletion(diary, boxes)) return
  const own = diary.dataset['diaryOwnTicks']
  for (const box of boxes)
    box.checked = own ? own.split('\n').includes(getCheckboxId(box)) : box.defaultChecked
  for (const form of session.querySelectorAll<HTMLFormElement>('[data-execution-form]')) {
    if (isUnchanged(form)) clearBoundFormDraft(form)
    else form.dispatchEvent(new Event('kaldrin-persist-draft'))
  }
}

/**
 * True if a checkbox that the athlete has just changed contradicts the completion: a checked one contradicts
 * "missed", an unchecked one "completed".
 */
export function contradictsCompletion([answer]: readonly string[], { checked }: HTMLInputElement): boolean {
  return answer === (checked ? 'missed' : 'completed')
}

function isUnchanged(form: HTMLFormElement): boolean {
  return [...form.querySelectorAll('input')].every(input =>
    input.type === 'checkbox' ? input.checked === input.defaultChecked : input.value === input.defaultValue,
  )
}

/** True if all checkboxes have the values that the completion has set. */
function areSetByCompletion(diary: HTMLElement, boxes: readonly HTMLInputElement[]): boolean {
  const [answer = 'partial'] = readPressedValues(diary, 'data-diary-completion')
  return answer !== 'partial' && boxes.every(({ checked }) => checked === (answer !== 'missed'))
}

function isChecked({ checked }: HTMLInputElement): boolean {
  return checked
}

/**
 * Returns an id for a checkbox that is unique in its session. Checkboxes of blocks without exercises all have
 * the name "completed".
 */
function getCheckboxId({ form, name }: HTMLInputElement): string {
  return name === 'completed' && form ? readString(form, 'assignedBlockId') : name
}
