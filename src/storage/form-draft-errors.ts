import type { DraftControl } from './form-draft-controls'

/**
 * Shows an error text beside each invalid field when the form is submitted, and focuses the first of them.
 */
export function bindFieldErrors(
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

  // Creates an error text only when it is needed, because a screen can contain dozens of fields.
  const showFieldError = (event: Event) => {
    const refused = controls.find(field => field === event.target)
    // Shows only one error for a group of radio buttons. If the question is unanswered, all of them are
    // invalid.
    const control = refused?.type === 'radio' ? controls.find(({ name }) => name === refused.name) : refused
    if (!control) return
    const error =
      errors.get(control) ?? appendError(control, `${statusId}-field-${controls.indexOf(control)}`)
    errors.set(control, error)
    control.setAttribute('aria-invalid', 'true')
    setErrorVisible(control, error, true)
    if (!isFocusDue) setTimeout(focusFirstInvalid)
    isFocusDue = true
  }

  const hideResolvedErrors = () => {
    for (const [control, error] of errors) {
      if (!control.validity.valid) continue
      control.removeAttribute('aria-invalid')
      setErrorVisible(control, error, false)
    }
  }

  // Listens in the capture phase, because `invalid` events don't bubble.
  form.addEventListener('invalid', showFieldError, { capture: true })
  form.addEventListener('input', hideResolvedErrors)
  form.addEventListener('change', hideResolvedErrors)
}

function appendError(control: DraftControl, id: string): HTMLElement {
  const error = document.createElement('span')
  error.id = id
  error.className = 'form-field-error'
  error.textContent = 'Проверьте значение этого поля.'
  const place = control.closest(control.type === 'radio' ? 'fieldset' : 'label')
  if (place) place.append(error)
  else control.after(error)
  describeBy(control, id)
  return error
}

/**
 * Shows or hides the error text of a control. Also sets a class on the label, which gives a narrow field the
 * full width while its error is visible.
 */
function setErrorVisible(control: DraftControl, error: HTMLElement, isRefused: boolean): void {
  error.hidden = !isRefused
  control.closest('label')?.classList.toggle('is-refused', isRefused)
}

function describeBy(control: DraftControl, id: string): void {
  const described = control.getAttribute('aria-describedby')
  control.setAttribute('aria-describedby', described ? `${described} ${id}` : id)
}
