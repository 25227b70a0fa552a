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
    const refused = controls.find(field => field === event.target)
    // An open choice is refused in each of its answers, and told once, below the question.
    const control = refused?.type === 'radio' ? controls.find(({ name }) => name === refused.name) : refused
    if (!control) return
    const error =
      errors.get(control) ?? appendError(control, `${statusId}-field-${controls.indexOf(control)}`)
    errors.set(control, error)
    control.setAttribute('aria-invalid', 'true')
    showError(control, error, true)
    if (!isFocusDue) setTimeout(focusFirstInvalid)
    isFocusDue = true
  }

  const forgiveWhenValid = () => {
    for (const [control, error] of errors) {
      if (!control.validity.valid) continue
      control.removeAttribute('aria-invalid')
      showError(control, error, false)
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
  const place = control.closest(control.type === 'radio' ? 'fieldset' : 'label')
  if (place) place.append(error)
  else control.after(error)
  describeBy(control, id)
  return error
}

/** A narrow field takes the whole line for as long as there are words below it. */
function showError(control: DraftControl, error: HTMLElement, isRefused: boolean): void {
  error.hidden = !isRefused
  control.closest('label')?.classList.toggle('is-refused', isRefused)
}

function describeBy(control: DraftControl, id: string): void {
  const described = control.getAttribute('aria-describedby')
  control.setAttribute('aria-describedby', described ? `${described} ${id}` : id)
}
