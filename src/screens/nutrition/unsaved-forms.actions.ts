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
import { captureUnsavedFormInput, restoreUnsavedFormInput } from '../common/element-state'

/** Saves unsaved form input to local storage at every keystroke, separately for each user. */
export class UnsavedFormActions {
  /** Input that could not be stored because the storage is full, by form name. */
  private readonly unstored = new Map<string, Record<string, unknown>>()

  constructor(private readonly app: MobileApp) {}

  /**
   * Saves the user's changes to a form under its `data-keep` name, or deletes the saved input if the form has
   * no changes. `restoreForm` fills them in when a form with the same name is rendered again.
   */
  saveForm(form: HTMLFormElement): void {
    const { keep = '' } = form.dataset
    const input = captureUnsavedFormInput(form)
    if (input) this.save(keep, { ...input })
    else this.delete(keep)
  }

  restoreForm(form: HTMLFormElement): void {
    const input = this.find(form.dataset['keep'] ?? '')
    if (isUnsavedFormInput(input)) restoreUnsavedFormInput(form, input)
  }

  save(name: string, input: Record<string, unknown>): void {
    if (!this.app.pageOwner.isSignedIn()) return
    if (saveUnsavedFormInput(this.ownerId, name, input)) this.unstored.delete(name)
    else this.unstored.set(name, input)
    this.showStorageError()
  }

  find(name: string): Record<string, unknown> | null {
    return this.unstored.get(name) ?? loadUnsavedFormInput(this.ownerId, name)
  }

  /** Deletes the input after the server has accepted it or the user has discarded it. */
  delete(name: string): void {
    this.unstored.delete(name)
    tryToStore(() => deleteUnsavedFormInput(this.ownerId, name))
    this.showStorageError()
  }

  listNames(): string[] {
    return [...new Set([...this.unstored.keys(), ...listUnsavedForms(this.ownerId)])]
  }

  getStorageError(): string | null {
    return this.unstored.size > 0 ? NUTRITION_DRAFT_STORAGE_ERROR : null
  }

  clearUserState(): void {
    this.unstored.clear()
  }

  private get ownerId(): string {
    return this.app.state.session.user?.id ?? ''
  }

  /**
   * Shows or removes the storage error. Renders in the background, because a normal render would interrupt
   * the user's typing.
   */
  private showStorageError(): void {
    const { app } = this
    const { error } = app.state
    // Contains the error of an unsaved menu or week if there is one, because `getStorageError` returns it
    // first.
    const storageError = app.nutrition.getStorageError()
    const isOver = error === NUTRITION_DRAFT_STORAGE_ERROR && !storageError
    if (this.unstored.size > 0 ? error !== storageError : isOver) {
      app.updateInBackground({ error: storageError })
    }
  }
}
