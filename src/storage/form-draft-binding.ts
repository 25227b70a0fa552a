import type { FormDraftFields, FormDraftScope } from '../types/form-draft'
import {
  type DraftControl,
  emptyTexts,
  findDraftControls,
  KNOWN_VERSION,
  readFields,
  readInput,
  restoreFields,
} from './form-draft-controls'
import { showFieldErrors } from './form-draft-errors'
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

const STORED = 'Черновик на телефоне · ещё не отправлен'
const NOT_STORED = 'Черновик не сохранён: проверьте свободное место. Не закрывайте форму.'
const NOT_DISCARDED = 'Не удалось сбросить черновик на телефоне.'

const bindings = new WeakMap<HTMLFormElement, FormDraftBinding>()
let statusLineCount = 0

/** Puts the saved draft into a freshly drawn form and keeps every later change of it. */
export function bindFormDraft(form: HTMLFormElement, scope: FormDraftScope): void {
  if (!isValidScope(scope) || bindings.has(form)) return
  const controls = findDraftControls(form)
  if (controls.every(control => control.type === 'hidden')) return
  bindings.set(form, new FormDraftBinding(form, scope, controls))
}

/** True when no draft of the form is left on the phone. */
export function clearBoundFormDraft(form: HTMLFormElement): boolean {
  return bindings.get(form)?.clear() ?? true
}

/**
 * Call it as the form is sent, and what it gives back once the input has arrived: the draft goes then, unless
 * it has changed since. The page may have been drawn anew meanwhile, and a field in use may keep it from being
 * drawn again: the form that stands there now is told as well.
 */
export function captureBoundFormDraft(form: HTMLFormElement): () => void {
  const binding = bindings.get(form)
  const sent = binding?.describe()
  return () => {
    if (!binding || binding.describe() !== sent) return
    binding.clear()
    for (const present of document.forms) {
      const shown = bindings.get(present)
      if (shown?.key === binding.key) shown.settle()
    }
  }
}

/**
 * The user's own input has become the version that whatever was typed since goes on from. Called for every form of the
 * record, whether or not it holds a draft.
 */
export function renewKnownVersion(scope: FormDraftScope, version: string): void {
  const draft = loadFormDraft(scope)
  if (draft) saveFormDraft(scope, { ...draft, [KNOWN_VERSION]: version })
  for (const form of document.forms) {
    const binding = bindings.get(form)
    if (binding?.key === getFormDraftKey(scope)) binding.knowVersion(version)
  }
}

class FormDraftBinding {
  readonly #status = document.createElement('p')
  readonly #discardButton = document.createElement('button')
  /** What a discarded draft gives way to. */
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
    showFieldErrors(form, controls, this.#status.id)
    for (const event of ['input', 'change', 'kaldrin-persist-draft']) {
      // A control without a name, such as the choice of a workout, is no part of the input.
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
    if (isCleared) this.#showDraft(false)
    return isCleared
  }

  /** Its input has arrived: a message and a result begin afresh, and a record stands as it was sent. */
  settle(): void {
    const { kind } = this.#scope
    if (kind === 'competition-result') {
      // The place of the same start comes after its weight.
      const { competitionPlanId: _, ...blank } = this.#renderedFields
      restoreFields(this.controls, blank)
    }
    if (kind === 'coach-reply' || kind === 'execution-correction') emptyTexts(this.controls)
    this.#renderedFields = readFields(this.controls)
    this.#showDraft(false)
  }

  knowVersion(version: string): void {
    const control = this.#findControl(KNOWN_VERSION)
    if (control) control.value = version
    if (KNOWN_VERSION in this.#renderedFields) this.#renderedFields[KNOWN_VERSION] = version
  }

  /** The stored draft as one text, to compare it by. */
  describe(): string {
    return JSON.stringify(loadFormDraft(this.#scope))
  }

  /** What was captured when the input was begun comes back with it, or stays unknown. */
  #restore(saved: FormDraftFields): void {
    restoreFields(this.controls, saved)
    const { kind } = this.#scope
    const start = this.#findControl('competitionPlanId')
    // The first start of the list would pass for the one that the result is of.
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
    // Back where it began: nothing is left to keep.
    if (Object.keys(input).length === 0 && this.clear()) return
    const isStored = saveFormDraft(this.#scope, input)
    const isHeld = hasMemoryOnlyFormDraft(this.#scope)
    this.#say(isStored ? STORED : isHeld ? FORM_DRAFT_MEMORY_WARNING : NOT_STORED)
    this.#discardButton.hidden = !isStored && !isHeld
  }

  /** Of a correction only what is changed: the rest follows the report, which may have a newer version by then. */
  #readInput(): FormDraftFields {
    const input = readInput(this.controls)
    if (this.#scope.kind !== 'execution-correction') return input
    const isChanged = ([name, value]: [string, string | boolean]) => value !== this.#renderedFields[name]
    return Object.fromEntries(Object.entries(input).filter(isChanged))
  }

  #discard(): void {
    if (!this.clear()) {
      this.#say(NOT_DISCARDED)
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
    this.#showDraft(isRestored)
    if (isRestored) this.#say(hasMemoryOnlyFormDraft(this.#scope) ? FORM_DRAFT_MEMORY_WARNING : STORED)
    this.form.append(this.#status, this.#discardButton)
  }

  /** Text that stays the same is left alone, or a screen reader would say it at every key. */
  #say(text: string): void {
    if (this.#status.textContent !== text) this.#status.textContent = text
    this.#status.hidden = false
  }

  #showDraft(isShown: boolean): void {
    this.#status.hidden = !isShown
    this.#discardButton.hidden = !isShown
  }

  #findControl(name: string): DraftControl | undefined {
    return this.controls.find(control => control.name === name)
  }
}
