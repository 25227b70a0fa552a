import type { FormDraftFields } from '../types/form-draft'

export type DraftControl = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

const LEFT_OUT_TYPES = new Set(['hidden', 'password', 'file', 'submit', 'button'])

/** The version of the record that the input was begun over. */
export const KNOWN_VERSION = 'knownVersion'

/** Hidden, yet part of the input: the state of the plan or of the record that the user answered. */
const CAPTURED_NAMES = new Set([
  'expectedSessionStatusRevision',
  'assignedPrescriptionBaseline',
  KNOWN_VERSION,
])

export function findDraftControls(form: HTMLFormElement): DraftControl[] {
  return [...form.querySelectorAll<DraftControl>('input, textarea, select')].filter(
    control =>
      control.name !== '' &&
      !control.matches(':disabled') &&
      !('readOnly' in control && control.readOnly) &&
      (!LEFT_OUT_TYPES.has(control.type) || (control.type === 'hidden' && CAPTURED_NAMES.has(control.name))),
  )
}

export function readFields(controls: readonly DraftControl[]): FormDraftFields {
  const fields: FormDraftFields = {}
  for (const control of controls) {
    if (isBox(control)) fields[control.name] = control.checked
    else if (!isRadio(control) || control.checked) fields[control.name] = control.value
    else fields[control.name] ??= ''
  }
  return fields
}

/** What somebody has put in. A value that the page offers is theirs once it is changed, or its box is ticked. */
export function readInput(controls: readonly DraftControl[]): FormDraftFields {
  const ticked = new Set(
    controls.filter(control => isBox(control) && control.checked).map(({ name }) => name),
  )
  const isOffer = (control: DraftControl) =>
    'confirmedBy' in control.dataset &&
    !ticked.has(control.dataset['confirmedBy'] ?? '') &&
    control.value === control.getAttribute('value')
  return readFields(controls.filter(control => !isOffer(control)))
}

/** A control takes only what it can show; one that the saved input does not name stays as it was drawn. */
export function restoreFields(controls: readonly DraftControl[], saved: FormDraftFields): void {
  for (const control of controls) {
    const value = Object.hasOwn(saved, control.name) ? saved[control.name] : undefined
    if (isBox(control)) {
      if (typeof value === 'boolean') control.checked = value
    } else if (typeof value === 'string') {
      if (isRadio(control)) control.checked = control.value === value
      else if (!isSelect(control) || hasOption(control, value)) control.value = value
    }
  }
}

export function emptyTexts(controls: readonly DraftControl[]): void {
  for (const control of controls) if (control.tagName === 'TEXTAREA') control.value = ''
}

function isBox(control: DraftControl): control is HTMLInputElement {
  return control.type === 'checkbox'
}

function isRadio(control: DraftControl): control is HTMLInputElement {
  return control.type === 'radio'
}

function isSelect(control: DraftControl): control is HTMLSelectElement {
  return control.tagName === 'SELECT'
}

function hasOption(select: HTMLSelectElement, value: string): boolean {
  return [...select.options].some(option => option.value === value)
}
