import { NUTRITION_DRAFT_STORAGE_ERROR } from '../../lib/nutrition/messages'
import { tryToStore } from '../../storage/json-records'
import {
  deleteUnsavedFormInput,
  isUnsavedFormInput,
  listUnsavedForms,
  loadUnsavedFormInput,
  saveUnsavedFormInput,
} from '../../storage/nutrition/unsaved-forms'
import type { MobileApp } from '../app/mobile-app'
import { readTypedForm, restoreTypedForm } from '../common/element-state'

/** What is typed and not saved: on the phone at every keystroke, for its owner. */
export class TypedFormActions {
  /** By name: what the phone has not taken. */
  private readonly held = new Map<string, Record<string, unknown>>()

  constructor(private readonly app: MobileApp) {}

  /** By its name in `data-keep`: what was typed is back with its subject, also when the page was about another one. */
  remember(form: HTMLFormElement): void {
    const { keep = '' } = form.dataset
    const typed = readTypedForm(form)
    if (typed) this.keep(keep, { ...typed })
    else this.forget(keep)
  }

  restore(form: HTMLFormElement): void {
    const typed = this.find(form.dataset['keep'] ?? '')
    if (isUnsavedFormInput(typed)) restoreTypedForm(form, typed)
  }

  keep(name: string, typed: Record<string, unknown>): void {
    if (!this.app.pageOwner.isSignedIn()) return
    if (saveUnsavedFormInput(this.ownerId, name, typed)) this.held.delete(name)
    else this.held.set(name, typed)
    this.showStorageError()
  }

  find(name: string): Record<string, unknown> | null {
    return this.held.get(name) ?? loadUnsavedFormInput(this.ownerId, name)
  }

  /** Once it was saved or given up. */
  forget(name: string): void {
    this.held.delete(name)
    tryToStore(() => deleteUnsavedFormInput(this.ownerId, name))
    this.showStorageError()
  }

  list(): string[] {
    return [...new Set([...this.held.keys(), ...listUnsavedForms(this.ownerId)])]
  }

  getStorageError(): string | null {
    return this.held.size > 0 ? NUTRITION_DRAFT_STORAGE_ERROR : null
  }

  leaveFormerUser(): void {
    this.held.clear()
  }

  private get ownerId(): string {
    return this.app.state.session.user?.id ?? ''
  }

  /** In the background: a render would take the field away in which somebody types. */
  private showStorageError(): void {
    const { app } = this
    const { error } = app.state
    // A week that is not stored either has its own words, and the first say.
    const storageError = app.nutrition.getStorageError()
    const isOver = error === NUTRITION_DRAFT_STORAGE_ERROR && !storageError
    if (this.held.size > 0 ? error !== storageError : isOver) {
      app.updateInBackground({ error: storageError })
    }
  }
}
