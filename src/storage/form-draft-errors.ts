import type { DraftControl } from './form-draft-controls'

/** Names each refused field in words beside it, and leads to the first of them. */
export function showFieldErrors(
  form: HTMLFormElement,
  controls: readonly DraftControl[],
  statusId: string,
): void {
  let isFocusDue = false

  const focusFirstInvalid = () => {
    isFocusDue = false
    const fields = [...form.querySelectorAll<DraftControl>('input, textarea, select')]
    fields.find(field => field.willValidate && !field.validity.valid)?.focus()
  }

  controls.forEach((control, index) => {
    const error = appendError(control, `${statusId}-field-${index}`)
    const described = control.getAttribute('aria-describedby')?.split(/\s+/).filter(Boolean) ?? []
    control.setAttribute('aria-describedby', [...new Set([...described, statusId, error.id])].join(' '))

    control.addEventListener('invalid', () => {
      control.setAttribute('aria-invalid', 'true')
      error.hidden = false
      if (!isFocusDue) setTimeout(focusFirstInvalid)
      isFocusDue = true
    })

    const forgiveWhenValid = () => {
      if (!control.validity.valid) return
      control.removeAttribute('aria-invalid')
      error.hidden = true
    }
    control.addEventListener('input', forgiveWhenValid)
    control.addEventListener('change', forgiveWhenValid)
  })
}

function appendError(control: DraftControl, id: string): HTMLElement {
  const error = document.createElement('span')
  error.id = id
  error.className = 'form-field-error'
  error.textContent = 'Проверьте значение этого поля.'
  error.hidden = true
  const label = control.closest('label')
  if (label) label.append(error)
  else control.after(error)
  return error
}
