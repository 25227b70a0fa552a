import type { DraftControl } from './form-draft-controls'

/** Names each refused field in words beside it, and leads to the first of them. */
export function showFieldErrors(
  form: HTMLFormElement,
  controls: readonly DraftControl[],
  statusId: string,
): void {
  for (const control of controls) describeBy(control, statusId)
  const errors = new Map<DraftControl, HTMLElement>()
  let isFocusDue = false

  const focusFirstInvalid = () => {
    isFocusDue = false
    const fields = [...form.querySelectorAll<DraftControl>('input, textarea, select')]
    fields.find(field => field.willValidate && !field.validity.valid)?.focus()
  }

  // Few fields are ever refused, and a screen can hold dozens: each gets its text when it is needed.
  const refuse = (event: Event) => {
    const control = controls.find(field => field === event.target)
    if (!control) return
    const error =
      errors.get(control) ?? appendError(control, `${statusId}-field-${controls.indexOf(control)}`)
    errors.set(control, error)
    control.setAttribute('aria-invalid', 'true')
    error.hidden = false
    if (!isFocusDue) setTimeout(focusFirstInvalid)
    isFocusDue = true
  }

  const forgiveWhenValid = () => {
    for (const [control, error] of errors) {
      if (!control.validity.valid) continue
      control.removeAttribute('aria-invalid')
      error.hidden = true
    }
  }

  // This event does not bubble.
  form.addEventListener('invalid', refuse, { capture: true })
  form.addEventListener('input', forgiveWhenValid)
  form.addEventListener('change', forgiveWhenValid)
}

function appendError(control: DraftControl, id: string): HTMLElement {
  const error = document.createElement('span')
  error.id = id
  error.className = 'form-field-error'
  error.textContent = 'Проверьте значение этого поля.'
  const label = control.closest('label')
  if (label) label.append(error)
  else control.after(error)
  describeBy(control, id)
  return error
}

function describeBy(control: DraftControl, id: string): void {
  const described = control.getAttribute('aria-describedby')
  control.setAttribute('aria-describedby', described ? `${described} ${id}` : id)
}
