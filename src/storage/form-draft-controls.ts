import type { FormDraftFields } from '../types/form-draft'

export type DraftControl = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

const EXCLUDED_TYPES = new Set(['hidden', 'password', 'file', 'submit', 'button'])

/** The name of the hidden control that contains the base version of the record. */
export const BASE_VERSION_FIELD = 'knownVersion'

/**
 * Hidden controls that are saved with a draft. They describe the plan or record as it was when the user
 * began.
 */
const HIDDEN_INPUT_FIELDS = new Set([
  'expectedSessionStatusRevision',
  'assignedPrescriptionBaseline',
  BASE_VERSION_FIELD,
])

export function findDraftControls(form: HTMLFormElement): DraftControl[] {
  return [...form.querySelectorAll<DraftControl>('input, textarea, select')].filter(
    control =>
      control.name !== '' &&
      !control.matches(':disabled') &&
      !('readOnly' in control && control.readOnly) &&
      (!EXCLUDED_TYPES.has(control.type) ||
        (control.type === 'hidden' && HIDDEN_INPUT_FIELDS.has(control.name))),
  )
}

export function readFields(controls: readonly DraftControl[]): FormDraftFields {
  const fields: FormDraftFields = {}
  for (const control of controls) {
    if (isCheckbox(control)) fields[control.name] = control.checked
    else if (!isRadio(control) || control.checked) fields[control.name] = control.value
    else fields[control.name] ??= ''
  }
  return fields
}

/**
 * Returns the values that the user has entered. Ignores a suggested value unless the user has changed it or
 * has checked the box that confirms it.
 */
export function readEnteredFields(controls: readonly DraftControl[]): FormDraftFields {
  const ticked = new Set(
    controls.filter(control => isCheckbox(control) && control.checked).map(({ name }) => name),
  )
  const isOffer = (control: DraftControl) =>
    'confirmedBy' in control.dataset &&
    !ticked.has(control.dataset['confirmedBy'] ?? '') &&
    control.value === control.getAttribute('value')
  return readFields(controls.filter(control => !isOffer(control)))
}

/**
 * Writes the saved values into the controls. Ignores values that a control can't show. Controls without a
 * saved value stay as they were rendered.
 */
export function restoreFields(controls: readonly DraftControl[], saved: FormDraftFields): void {
  for (const control of controls) {
    const value = Object.hasOwn(saved, control.name) ? saved[control.name] : undefined
    if (isCheckbox(control)) {
      if (typeof value === 'boolean') control.checked = value
    } else if (typeof value === 'string') {
      if (isRadio(control)) control.checked = control.value === value
      else if (!isSelect(control) || hasOption(control, value)) control.value = value
    }
  }
}

export function clearTextareas(controls: readonly DraftControl[]): void {
  for (const control of controls) if (control.tagName === 'TEXTAREA') control.value = ''
}

function isCheckbox(control: DraftControl): control is HTMLInputElement {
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
