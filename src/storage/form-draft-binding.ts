import type { FormDraftFields, FormDraftScope } from '../types/form-draft'
import {
  BASE_VERSION_FIELD,
  clearTextareas,
  type DraftControl,
  findDraftControls,
  readEnteredFields,
  readFields,
  restoreFields,
} from './form-draft-controls'
import { bindFieldErrors } from './form-draft-errors'
import {
  clearFormDraft,
  FORM_DRAFT_MEMORY_WARNING,
  getCapturedDraftSessionRevision,
  getFormDraftKey,
  hasMemoryOnlyFormDraft,
  isValidScope,
  loadFormDraft,
  saveFormDraft,
} from './form-drafts'

const STORED_MESSAGE = 'Черновик на телефоне · ещё не отправлен'
const NOT_STORED_MESSAGE = 'Черновик не сохранён: проверьте свободное место. Не закрывайте форму.'
const NOT_DISCARDED_MESSAGE = 'Не удалось сбросить черновик на телефоне.'

const bindings = new WeakMap<HTMLFormElement, FormDraftBinding>()
let statusLineCount = 0

/**
 * Restores the saved draft of a form that was just rendered, and saves the draft at every change. Adds a
 * status line and a button to discard the draft.
 */
export function bindFormDraft(form: HTMLFormElement, scope: FormDraftScope): void {
  if (!isValidScope(scope) || bindings.has(form)) return
  const controls = findDraftControls(form)
  if (controls.every(control => control.type === 'hidden')) return
  bindings.set(form, new FormDraftBinding(form, scope, controls))
}

/** Deletes the draft of a form. Returns false if the storage refuses this. */
export function clearBoundFormDraft(form: HTMLFormElement): boolean {
  return bindings.get(form)?.clear() ?? true
}

/**
 * Returns a function that deletes the draft of a submitted form, unless the user has changed the draft since.
 * Call `createDraftCleanup` before the request, and the returned function when the server or the queue has
 * the input. The returned function also updates all visible forms with this draft, because the form may have
 * been rendered again.
 */
export function createDraftCleanup(form: HTMLFormElement): () => void {
  const binding = bindings.get(form)
  const sent = binding?.serialize()
  return () => {
    if (!binding || binding.serialize() !== sent) return
    binding.clear()
    for (const present of document.forms) {
      const shown = bindings.get(present)
      if (shown?.key === binding.key) shown.showSentInput()
    }
  }
}

/**
 * Sets the base version in the stored draft and in the open forms of the same record. Call this for all forms
 * of a record, even without a draft, when the server has created a new version from the user's own input.
 * Otherwise this version would look like a change by somebody else.
 */
export function setDraftBaseVersion(scope: FormDraftScope, version: string): void {
  const draft = loadFormDraft(scope)
  if (draft) saveFormDraft(scope, { ...draft, [BASE_VERSION_FIELD]: version })
  for (const form of document.forms) {
    const binding = bindings.get(form)
    if (binding?.key === getFormDraftKey(scope)) binding.setBaseVersion(version)
  }
}

class FormDraftBinding {
  readonly #status = document.createElement('p')
  readonly #discardButton = document.createElement('button')
  /** The values that the form gets back if the draft is discarded. */
  #renderedFields: FormDraftFields
  #scope: FormDraftScope

  constructor(
    readonly form: HTMLFormElement,
    scope: FormDraftScope,
    readonly controls: readonly DraftControl[],
  ) {
    this.#scope = scope
    this.#renderedFields = readFields(controls)
    const saved = loadFormDraft(scope)
    if (saved) this.#restore(saved)
    this.#appendStatusLine(saved !== null)
    bindFieldErrors(form, controls, this.#status.id)
    for (const event of ['input', 'change', 'kaldrin-persist-draft']) {
      // Ignores controls that are not part of the draft, such as the selection of a workout.
      form.addEventListener(event, ({ target }) => {
        if (target === form || controls.some(control => control === target)) this.#save()
      })
    }
    this.#discardButton.addEventListener('click', () => this.#discard())
  }

  get key(): string {
    return getFormDraftKey(this.#scope)
  }

  clear(): boolean {
    const isCleared = clearFormDraft(this.#scope)
    if (isCleared) this.#setStatusVisible(false)
    return isCleared
  }

  /**
   * Updates the form after its input has been saved. Messages and competition results start with empty fields
   * again. Other forms keep the sent values.
   */
  showSentInput(): void {
    const { kind } = this.#scope
    if (kind === 'competition-result') {
      // Keeps the competition selected, because the coach may enter the rest of its result next.
      const { competitionPlanId: _, ...blank } = this.#renderedFields
      restoreFields(this.controls, blank)
    }
    if (kind === 'coach-reply' || kind === 'execution-correction') clearTextareas(this.controls)
    this.#renderedFields = readFields(this.controls)
    this.#setStatusVisible(false)
  }

  setBaseVersion(version: string): void {
    const control = this.#findControl(BASE_VERSION_FIELD)
    if (control) control.value = version
    if (BASE_VERSION_FIELD in this.#renderedFields) this.#renderedFields[BASE_VERSION_FIELD] = version
  }

  /** Returns the stored draft as text, to detect changes. */
  serialize(): string {
    return JSON.stringify(loadFormDraft(this.#scope))
  }

  /**
   * Restores the controls from the draft, including hidden controls that describe the record as it was when
   * the user began to fill in the form. Clears these hidden controls if the draft doesn't contain them,
   * because the current values would be wrong.
   */
  #restore(saved: FormDraftFields): void {
    restoreFields(this.controls, saved)
    const { kind } = this.#scope
    const start = this.#findControl('competitionPlanId')
    // Selects nothing if the saved competition is not in the list. The browser would select the first one.
    if (start instanceof HTMLSelectElement && start.value !== saved[start.name]) start.selectedIndex = -1
    const revision = this.#findControl('expectedSessionStatusRevision')
    const baseline = this.#findControl('assignedPrescriptionBaseline')
    if (revision && kind === 'execution') {
      revision.value = getCapturedDraftSessionRevision(saved, revision.value)
    }
    if (baseline && kind === 'assigned-exercise') {
      const { assignedPrescriptionBaseline: captured } = saved
      baseline.value = typeof captured === 'string' ? captured : ''
    }
  }

  #save(): void {
    const day = this.#findControl('entryDate')?.value
    if (day && isValidScope({ ...this.#scope, day })) this.#scope = { ...this.#scope, day }
    const input = this.#readInput()
    // Deletes the draft if the user has undone all changes.
    if (Object.keys(input).length === 0 && this.clear()) return
    const isStored = saveFormDraft(this.#scope, input)
    const isHeld = hasMemoryOnlyFormDraft(this.#scope)
    this.#showStatus(isStored ? STORED_MESSAGE : isHeld ? FORM_DRAFT_MEMORY_WARNING : NOT_STORED_MESSAGE)
    this.#discardButton.hidden = !isStored && !isHeld
  }

  /**
   * Returns the values to save. For a correction, these are only the changed ones: the others must follow the
   * report, of which there may be a newer version when the draft is restored.
   */
  #readInput(): FormDraftFields {
    const input = readEnteredFields(this.controls)
    if (this.#scope.kind !== 'execution-correction') return input
    const isChanged = ([name, value]: [string, string | boolean]) => value !== this.#renderedFields[name]
    return Object.fromEntries(Object.entries(input).filter(isChanged))
  }

  #discard(): void {
    if (!this.clear()) {
      this.#showStatus(NOT_DISCARDED_MESSAGE)
      return
    }
    restoreFields(this.controls, this.#renderedFields)
    this.form.dispatchEvent(new Event('kaldrin-draft-discarded', { bubbles: true }))
  }

  #appendStatusLine(isRestored: boolean): void {
    statusLineCount += 1
    this.#status.className = 'muted form-draft-status'
    this.#status.dataset['formDraftStatus'] = ''
    this.#status.id = `form-draft-status-${statusLineCount}`
    this.#status.setAttribute('role', 'status')
    this.#discardButton.type = 'button'
    this.#discardButton.className = 'secondary-action'
    this.#discardButton.dataset['discardFormDraft'] = ''
    this.#discardButton.textContent =
      this.#scope.kind === 'execution' ? 'Сбросить черновик блока' : 'Сбросить черновик'
    this.#setStatusVisible(isRestored)
    if (isRestored)
      this.#showStatus(hasMemoryOnlyFormDraft(this.#scope) ? FORM_DRAFT_MEMORY_WARNING : STORED_MESSAGE)
    this.form.append(this.#status, this.#discardButton)
  }

  /** Sets the text only if it differs, because a screen reader would read it again at every key press. */
  #showStatus(text: string): void {
    if (this.#status.textContent !== text) this.#status.textContent = text
    this.#status.hidden = false
  }

  #setStatusVisible(isShown: boolean): void {
    this.#status.hidden = !isShown
    this.#discardButton.hidden = !isShown
  }

  #findControl(name: string): DraftControl | undefined {
    return this.controls.find(control => control.name === name)
  }
}
