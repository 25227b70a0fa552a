// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { WebStorage } from '../../tests/app/web-storage'
import type { FormDraftScope } from '../types/form-draft'

/**
 * The other scopes in these tests are spreads of this one. It passes `isValidScope`, which needs a
 * server, a user, an athlete and, for this kind, a day in the form YYYY-MM-DD.
 */
const READINESS: FormDraftScope = {
  apiBaseUrl: 'https://server.test/api/v1',
  ownerUserId: 'u1',
  athleteId: 'a1',
  kind: 'readiness',
  day: '2026-03-11',
}
const EXECUTION: FormDraftScope = { ...READINESS, kind: 'execution', assignedPlanId: 'p1', blockId: 'b1' }

let storage: WebStorage
let drafts: typeof import('./form-drafts')
let binding: typeof import('./form-draft-binding')

// The storage is stubbed before the imports, and `resetModules` comes first so that `form-drafts`
// is evaluated again with an empty `memory` map. Without the reset, drafts held in memory by one
// test would hide stored drafts in the next.
beforeEach(async () => {
  storage = new WebStorage()
  vi.stubGlobal('localStorage', storage)
  vi.resetModules()
  drafts = await import('./form-drafts')
  binding = await import('./form-draft-binding')
})
// Fake timers must not outlast their test: the last test waits for a real `setTimeout` and would
// never finish.
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/** Renders a form and binds it to its draft. */
function renderForm(scope: FormDraftScope, controls: string): HTMLFormElement {
  // Replaces the whole body, so a second call acts as a render from scratch. Only the storage and
  // the module state carry over between the two forms.
  document.body.innerHTML = `<form>${controls}</form>`
  const form = document.querySelector('form')
  if (!form) throw new Error('no form')
  binding.bindFormDraft(form, scope)
  return form
}

/**
 * Setting `value` from a script fires no event, so the event is dispatched by hand. It must bubble
 * to reach listeners on the form.
 */
function type(form: HTMLFormElement, name: string, value: string): void {
  const control = form.querySelector<HTMLInputElement>(`[name="${name}"]`)
  if (!control) throw new Error(`no ${name}`)
  control.value = value
  control.dispatchEvent(new Event('input', { bubbles: true }))
}

const getStatusLine = () => document.querySelector<HTMLElement>('[data-form-draft-status]')
const getDiscardButton = () => document.querySelector<HTMLButtonElement>('[data-discard-form-draft]')
const getValue = (name: string) => document.querySelector<HTMLInputElement>(`[name="${name}"]`)?.value

describe('a form draft', () => {
  it('finds a form draft only for the same server, user and form', () => {
    const other = { ...READINESS, ownerUserId: 'u2' }
    expect(drafts.saveFormDraft(READINESS, { painLevel: '3' })).toBe(true)
    // `getFormDraftKey` strips trailing slashes, so `/api/v1//` and `/api/v1` give the same key.
    expect(drafts.loadFormDraft({ ...READINESS, apiBaseUrl: `${READINESS.apiBaseUrl}//` })).toEqual({
      painLevel: '3',
    })
    expect(drafts.loadFormDraft(other)).toBeNull()

    // Puts the record of u1 under the key of u2. The record still carries the key of u1 in
    // `scopeKey`, and `readStoredRecord` rejects a record whose `scopeKey` differs from the key it
    // was read from.
    const copied = storage.getItem(drafts.getFormDraftKey(READINESS)) ?? ''
    storage.setItem(drafts.getFormDraftKey(other), copied)
    expect(drafts.loadFormDraft(other)).toBeNull()
  })

  it('ignores a form draft whose record is damaged', () => {
    const key = drafts.getFormDraftKey(READINESS)
    const valid = { version: 1, scopeKey: key, updatedAt: '2026-03-11T08:00:00.000Z', fields: { notes: 'a' } }
    // Each entry breaks one check of `isDraftRecord` while the rest of the record stays valid: no
    // fields, a field that is a number, a date that can't be parsed, another version.
    const damages = [{ fields: null }, { fields: { notes: 5 } }, { updatedAt: 'soon' }, { version: 2 }]
    for (const record of [null, 5, [], {}, ...damages.map(damage => ({ ...valid, ...damage }))]) {
      storage.setItem(key, JSON.stringify(record))
      expect(drafts.loadFormDraft(READINESS), JSON.stringify(record)).toBeNull()
    }
    // The undamaged record loads under the same key, so the nulls above come from the damage and
    // not from a wrong key.
    storage.setItem(key, JSON.stringify(valid))
    expect(drafts.loadFormDraft(READINESS)).toEqual({ notes: 'a' })
  })

  it('finds the day whose form draft was edited last, even if the draft is only in memory', () => {
    vi.useFakeTimers({ now: new Date('2026-03-11T08:00:00Z') })
    drafts.saveFormDraft({ ...READINESS, day: '2026-03-12' }, { painLevel: '1' })
    vi.advanceTimersByTime(1000)
    drafts.saveFormDraft({ ...READINESS, day: '2026-03-09' }, { painLevel: '2' })
    vi.advanceTimersByTime(1000)
    // This draft is the newest so far but belongs to a2, so its key doesn't match the rebuilt one.
    // The answer is 2026-03-09, saved at 08:00:01, and not 2026-03-12, which is the later day but
    // was saved at 08:00:00.
    drafts.saveFormDraft({ ...READINESS, athleteId: 'a2', day: '2026-03-10' }, { painLevel: '3' })
    expect(drafts.findLatestFormDraftDay(READINESS)).toBe('2026-03-09')
    storage.isFull = true
    vi.advanceTimersByTime(1000)
    drafts.saveFormDraft({ ...READINESS, day: '2026-03-08' }, { painLevel: '2' })
    expect(drafts.findLatestFormDraftDay(READINESS)).toBe('2026-03-08')
  })

  it('keeps the newest 32 form drafts in memory if the storage is full', () => {
    storage.isFull = true
    // One scope more than `MAX_MEMORY_ENTRIES`. The records are far too small to reach the length
    // limit, so the count alone decides: saving b32 evicts b0, the oldest entry of the map.
    const scopes = Array.from({ length: 33 }, (_, index) => ({ ...EXECUTION, blockId: `b${index}` }))
    for (const scope of scopes) expect(drafts.saveFormDraft(scope, { notes: scope.blockId })).toBe(false)
    expect(scopes.filter(drafts.hasMemoryOnlyFormDraft)).toEqual(scopes.slice(1))
  })

  it('stores a form draft from memory as soon as there is room, unless another tab has stored a newer one', async () => {
    vi.useFakeTimers()
    // A second module instance has its own `memory` but uses the same stubbed `localStorage`, just
    // like another tab.
    vi.resetModules()
    const otherTab: typeof drafts = await import('./form-drafts')
    storage.isFull = true
    for (const scope of [READINESS, EXECUTION]) drafts.saveFormDraft(scope, { notes: 'first' })
    storage.isFull = false
    // The two saves need different times, because only a stored draft with a strictly later
    // `updatedAt` is kept. With equal times, 'first' would overwrite 'second'.
    vi.advanceTimersByTime(1000)
    otherTab.saveFormDraft(EXECUTION, { notes: 'second' })
    drafts.storeMemoryFormDrafts()
    // Reads through the other tab, whose `memory` is empty, to see what is really stored. In
    // `drafts`, the older execution draft is still in memory and would hide the stored one.
    expect([READINESS, EXECUTION].map(scope => otherTab.loadFormDraft(scope)?.['notes'])).toEqual([
      'first',
      'second',
    ])
  })

  it('hides a discarded form draft even if the storage does not delete it', () => {
    drafts.saveFormDraft(READINESS, { painLevel: '3' })
    // The call succeeds but deletes nothing. `clearFormDraft` notices this by reading the key
    // again, and then puts null in `memory` to hide the stored record.
    storage.removeItem = () => {}
    expect(drafts.clearFormDraft(READINESS)).toBe(false)
    expect(drafts.loadFormDraft(READINESS)).toBeNull()
    expect(drafts.findLatestFormDraftDay(READINESS)).toBeNull()
    expect(drafts.hasMemoryOnlyFormDraft(READINESS)).toBe(false)
  })
})

describe('bindFormDraft', () => {
  const SETS =
    '<input name="sets" value=""><input type="hidden" name="expectedSessionStatusRevision" value="3">'

  it('restores all kinds of controls, but not an option that no longer exists', () => {
    const controls = `
      <input name="date" value="1"><input type="checkbox" name="done"><textarea name="notes"></textarea>
      <input type="radio" name="decision" value="stop"><input type="radio" name="decision" value="go" checked>
      <select name="effort"><option value="" selected></option><option value="7"></option></select>
      <input type="password" name="secret"><input name="fixed" readonly value="f">`
    const form = renderForm(EXECUTION, controls)
    type(form, 'secret', 'no')
    // A checkbox without a `value` attribute has the value 'on', so this ticks `done`, selects
    // 'stop' and clears 'go'. No event fires here; the next `type` call saves the new state.
    for (const checkbox of form.querySelectorAll('input')) checkbox.checked = checkbox.value !== 'go'
    type(form, 'effort', '7')
    type(form, 'notes', 'tired')
    // `toEqual` also proves that the password and the read-only field are left out. The unchecked
    // 'go' doesn't replace 'stop', because `readFields` fills in an empty string only if the name
    // has no value yet.
    expect(drafts.loadFormDraft(EXECUTION)).toEqual({
      date: '1',
      done: true,
      notes: 'tired',
      decision: 'stop',
      effort: '7',
    })

    // The saved effort '7' has no matching option now, so `restoreFields` skips it and the select
    // keeps its rendered empty value.
    const rerendered = renderForm(EXECUTION, controls.replace('<option value="7">', '<option value="8">'))
    const selected = rerendered.querySelector<HTMLInputElement>('[name="decision"]:checked')
    expect([getValue('notes'), getValue('effort'), selected?.value]).toEqual(['tired', '', 'stop'])
    expect(getStatusLine()?.textContent).toBe('Черновик на телефоне · ещё не отправлен')
  })

  it('restores hidden fields from the draft, not from the rendered form', () => {
    // This draft has no revision. The hidden control must then end up empty, because the rendered
    // 3 would wrongly pass for the revision that the user saw when they began.
    drafts.saveFormDraft(EXECUTION, { sets: '4' })
    renderForm(EXECUTION, SETS)
    expect([getValue('sets'), getValue('expectedSessionStatusRevision')]).toEqual(['4', ''])

    const edit: FormDraftScope = { ...EXECUTION, kind: 'assigned-exercise', exerciseId: 'e1' }
    drafts.saveFormDraft(edit, { sets: '4', assignedPrescriptionBaseline: 'old' })
    renderForm(
      edit,
      '<input name="sets"><input type="hidden" name="assignedPrescriptionBaseline" value="new">',
    )
    expect(getValue('assignedPrescriptionBaseline')).toBe('old')
  })

  it('keeps the input over a render if the storage is full', () => {
    const form = renderForm(EXECUTION, SETS)
    expect([getStatusLine()?.hidden, getDiscardButton()?.hidden]).toEqual([true, true])
    storage.isFull = true
    type(form, 'sets', '5')
    expect(getStatusLine()?.textContent).toBe(drafts.FORM_DRAFT_MEMORY_WARNING)
    // The storage refused the write, so the 5 in the new form can come only from `memory`.
    renderForm(EXECUTION, SETS)
    expect([getValue('sets'), getStatusLine()?.textContent]).toEqual(['5', drafts.FORM_DRAFT_MEMORY_WARNING])
    expect(getDiscardButton()?.hidden).toBe(false)
  })

  it('restores the rendered values if the user discards the draft, unless deleting it fails', () => {
    const form = renderForm(EXECUTION, SETS)
    const listener = vi.fn()
    document.addEventListener('kaldrin-draft-discarded', listener, { once: true })
    type(form, 'sets', '5')

    // Bound to the storage because it is put back later as a plain property, after the first click
    // has shown the failure.
    const removeItem = storage.removeItem.bind(storage)
    storage.removeItem = () => {}
    getDiscardButton()?.click()
    expect([getValue('sets'), getStatusLine()?.textContent]).toEqual([
      '5',
      'Не удалось сбросить черновик на телефоне.',
    ])
    storage.removeItem = removeItem
    getDiscardButton()?.click()
    expect([getValue('sets'), getStatusLine()?.hidden, getDiscardButton()?.hidden]).toEqual(['', true, true])
    expect(listener).toHaveBeenCalledOnce()
    expect(drafts.loadFormDraft(EXECUTION)).toBeNull()
  })

  it('saves the draft under the day that the user selects', () => {
    const form = renderForm(READINESS, '<input name="entryDate" value="2026-03-11"><input name="painLevel">')
    type(form, 'painLevel', '3')
    type(form, 'entryDate', '2026-03-10')
    expect(drafts.loadFormDraft({ ...READINESS, day: '2026-03-10' })).toMatchObject({ painLevel: '3' })
    // Clears the draft of the selected day, 2026-03-10. The one saved under 2026-03-11 before the
    // day was changed is still there.
    binding.clearBoundFormDraft(form)
    expect(drafts.findLatestFormDraftDay(READINESS)).toBe('2026-03-11')
  })

  it('does nothing for a form without visible controls', () => {
    const form = renderForm(EXECUTION, '<input type="hidden" name="expectedSessionStatusRevision" value="3">')
    expect(getStatusLine()).toBeNull()
    expect(binding.clearBoundFormDraft(form)).toBe(true)
  })

  it('shows one error for a group of radio buttons', () => {
    const answer = '<label><input type="radio" name="decision" required></label>'
    const form = renderForm(EXECUTION, `<fieldset>${answer.repeat(4)}</fieldset>`)
    // Fires `invalid` on all four radio buttons. `showFieldError` maps each of them to the first
    // button of the group, so they share one error text, placed in the fieldset.
    form.checkValidity()
    expect(form.querySelectorAll('.form-field-error')).toHaveLength(1)
    expect(form.querySelector('fieldset > .form-field-error')).not.toBeNull()
    form.querySelector('input')?.click()
    expect(form.querySelector<HTMLElement>('.form-field-error')?.hidden).toBe(true)
  })

  it('shows an error beside each invalid field and focuses the first one', async () => {
    const form = renderForm(
      EXECUTION,
      '<label>Подходы<input name="sets" required></label><input name="reps" required>',
    )
    form.checkValidity()
    // The focus moves in a timeout that `checkValidity` has already queued, so a timeout queued
    // afterwards resolves once the focus has moved.
    await new Promise(resolve => setTimeout(resolve))
    const sets = form.querySelector<HTMLInputElement>('[name="sets"]')
    const error = sets?.closest('label')?.querySelector<HTMLElement>('.form-field-error')
    expect(document.activeElement).toBe(sets)
    // The status id comes first because it is added when the form is bound; the error id is
    // appended when the error text is created.
    expect(sets?.getAttribute('aria-describedby')).toBe(`${getStatusLine()?.id} ${error?.id}`)
    expect([sets?.getAttribute('aria-invalid'), error?.hidden]).toEqual(['true', false])
    type(form, 'sets', '3')
    expect([sets?.getAttribute('aria-invalid'), error?.hidden]).toEqual([null, true])
  })
})
