/**
 * An athlete reports in two ways how far a session was done: with one answer for the whole session, its
 * completion, and with a checkbox for each exercise or block. The functions of this file keep both
 * consistent.
 */
import { readString } from '../../../lib/forms'
import { clearBoundFormDraft } from '../../../storage/form-draft-binding'
import { findCompletionCheckboxes, readPressedValues } from './diary-reading'

/**
 * Sets the checkboxes of a session to match its new completion: none for "missed", and all for "completed"
 * and "modified". For "partial", restores the checkboxes that the athlete had checked before. "modified" also
 * opens the fields for the actual values.
 */
export function applyCompletionToCheckboxes(
  diary: HTMLElement,
  session: HTMLElement,
  completion: string,
): void {
  const checkboxes = findCompletionCheckboxes(session)
  if (!areSetByCompletion(diary, checkboxes)) {
    diary.dataset['diaryOwnTicks'] = checkboxes.filter(isChecked).map(getCheckboxId).join('\n')
  }
  const ownCheckboxIds = diary.dataset['diaryOwnTicks']?.split('\n') ?? []
  for (const checkbox of checkboxes) {
    checkbox.checked =
      completion === 'partial' ? ownCheckboxIds.includes(getCheckboxId(checkbox)) : completion !== 'missed'
  }
  if (completion !== 'modified') return
  for (const details of session.querySelectorAll<HTMLDetailsElement>('.mobile-execution-row-details')) {
    details.open = true
  }
}

/**
 * Undoes the changes that the completion has made to the checkboxes. Deletes the drafts of blocks that
 * contain no other input. Call this when the draft of a diary is discarded.
 */
export function undoCompletionOfCheckboxes(diary: HTMLElement, session: HTMLElement): void {
  const checkboxes = findCompletionCheckboxes(session)
  if (!areSetByCompletion(diary, checkboxes)) return
  const storedIds = diary.dataset['diaryOwnTicks']
  for (const checkbox of checkboxes)
    checkbox.checked = storedIds
      ? storedIds.split('\n').includes(getCheckboxId(checkbox))
      : checkbox.defaultChecked
  for (const form of session.querySelectorAll<HTMLFormElement>('[data-execution-form]')) {
    if (isUnchanged(form)) clearBoundFormDraft(form)
    else form.dispatchEvent(new Event('kaldrin-persist-draft'))
  }
}

/**
 * True if a checkbox that the athlete has just changed contradicts the completion: a checked one contradicts
 * "missed", an unchecked one "completed" and "modified".
 */
export function contradictsCompletion(
  [completion]: readonly string[],
  { checked }: HTMLInputElement,
): boolean {
  return checked ? completion === 'missed' : completion === 'completed' || completion === 'modified'
}

function isUnchanged(form: HTMLFormElement): boolean {
  return [...form.querySelectorAll('input')].every(input =>
    input.type === 'checkbox' ? input.checked === input.defaultChecked : input.value === input.defaultValue,
  )
}

/**
 * True if all checkboxes have the values that the completion has set. Always false for "partial", which
 * leaves the athlete's own checks.
 */
function areSetByCompletion(diary: HTMLElement, checkboxes: readonly HTMLInputElement[]): boolean {
  const [completion = 'partial'] = readPressedValues(diary, 'data-diary-completion')
  return completion !== 'partial' && checkboxes.every(({ checked }) => checked === (completion !== 'missed'))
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
