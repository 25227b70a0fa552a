import { onEach } from '../../../lib/hooks'
import { blockTapsBriefly } from '../../common/scroll-to'
import { keepInPlace } from '../keep-in-place'
import { saveAthleteSessionDiaryDraft } from '../workflow-drafts'
import { applyCompletionToCheckboxes, contradictsCompletion } from './completion-checkboxes'
import { getDiaryRpeTexts } from './diary-editor.view'
import {
  findCompletionCheckboxes,
  isCompletionKnown,
  readAthleteSessionDiaryFromElement,
  readDiaryRpe,
  readPressedValues,
} from './diary-reading'

/**
 * Binds the controls of all session diaries in `root`, except locked ones. Every change is stored as a draft
 * immediately.
 */
export function bindAthleteSessionDiaryControls(root: ParentNode): void {
  for (const diary of root.querySelectorAll<HTMLElement>('[data-athlete-session-diary]:not(.is-disabled)')) {
    const session = diary.closest<HTMLElement>('[data-execution-session]')
    if (session) bindDiary(diary, session)
  }
}

function bindDiary(diary: HTMLElement, session: HTMLElement): void {
  // Hides the pale check marks of device workouts after the athlete has said how the session went: unchecked
  // exercises are then reported as not done.
  const updateAnswered = () =>
    session.classList.toggle('is-answered', readPressedValues(diary, 'data-diary-completion').length > 0)
  updateAnswered()
  const updateAndSave = () => {
    updateAnswered()
    updateDependentControls(diary)
    saveDrafts(diary, session)
  }
  // Keeps the pressed button at its position, because the first draft adds status lines to the blocks above.
  const onAnswer = (attribute: string, answer: (value: string) => void) =>
    onEach(diary, attribute, 'click', button =>
      keepInPlace(button, () => {
        answer(button.getAttribute(attribute) ?? '')
        updateAndSave()
      }),
    )

  onAnswer('data-diary-completion', completion => {
    applyCompletionToCheckboxes(diary, session, completion)
    setPressed(diary, 'data-diary-completion', [completion])
  })
  onAnswer('data-diary-success', success =>
    setPressed(diary, 'data-diary-success', toggle(readPressedValues(diary, 'data-diary-success'), success)),
  )
  onAnswer('data-diary-blocker', blocker => {
    const others = readPressedValues(diary, 'data-diary-blocker').filter(value => value !== 'none')
    const blockers = blocker === 'none' ? [] : toggle(others, blocker)
    setPressed(diary, 'data-diary-blocker', blockers.length > 0 ? blockers : ['none'])
  })
  for (const event of ['input', 'change']) {
    diary.addEventListener(event, ({ target }) => {
      if (target instanceof HTMLElement) keepInPlace(target, updateAndSave)
    })
  }

  for (const checkbox of findCompletionCheckboxes(session)) {
    checkbox.addEventListener('change', () => {
      const pressed = readPressedValues(diary, 'data-diary-completion')
      // Restores "modified" if the athlete has unchecked an exercise by mistake and checks it again. Otherwise
      // the session would be reported as done by plan.
      const isRestored =
        pressed.length === 0 &&
        diary.dataset['diaryReleasedCompletion'] === 'modified' &&
        isCompletionKnown(session)
      if (!isRestored && !contradictsCompletion(pressed, checkbox)) return
      // Stores the cleared answer with the draft, because a render can replace the diary before the athlete
      // checks the exercise again.
      diary.dataset['diaryReleasedCompletion'] = pressed[0] ?? ''
      keepInPlace(checkbox, () => {
        setPressed(diary, 'data-diary-completion', isRestored ? ['modified'] : [])
        updateAndSave()
      })
    })
  }

  const save = session.querySelector<HTMLElement>('[data-execution-save-session]')
  if (save?.parentElement) bindSaveButton(save, save.parentElement, session)
}

/**
 * Keeps the save button at the end of the session card while the athlete is still training. As soon as the
 * athlete has said how the session went, or checked everything as done, the button stays visible at the edge
 * of the screen.
 */
function bindSaveButton(save: HTMLElement, place: HTMLElement, session: HTMLElement): void {
  const isSticky = () => place.classList.contains('is-at-hand')
  const updateStickiness = () =>
    place.classList.toggle('is-at-hand', isSticky() || isCompletionKnown(session))
  updateStickiness()
  for (const event of ['click', 'change']) {
    session.addEventListener(event, () => {
      if (isSticky() || !updateStickiness()) return
      // Ignores taps on the button for half a second, because it has just appeared over another control.
      blockTapsBriefly(save)
    })
  }
}

function setPressed(diary: HTMLElement, attribute: string, pressed: readonly string[]): void {
  for (const button of diary.querySelectorAll(`[${attribute}]`)) {
    button.setAttribute('aria-pressed', String(pressed.includes(button.getAttribute(attribute) ?? '')))
  }
}

function toggle(values: readonly string[], value: string): string[] {
  return values.includes(value) ? values.filter(other => other !== value) : [...values, value]
}

function updateDependentControls(diary: HTMLElement): void {
  const restriction = diary.querySelector<HTMLElement>('[data-diary-restriction-panel]')
  const hasRestriction = readPressedValues(diary, 'data-diary-blocker').includes('pain_or_restriction')
  if (restriction) restriction.hidden = !hasRestriction

  const isRpeGiven = diary.querySelector<HTMLInputElement>('[data-diary-rpe-enabled]')?.checked ?? false
  const choice = diary.querySelector<HTMLSelectElement>('[data-diary-rpe]')
  if (choice) choice.disabled = !isRpeGiven
  const rpe = readDiaryRpe(diary)
  const { value, description } = getDiaryRpeTexts(rpe)
  const figure = diary.querySelector('[data-diary-rpe-value]')
  setTextIfChanged(figure, value)
  figure?.classList.toggle('is-unknown', rpe === null)
  setTextIfChanged(diary.querySelector('[data-diary-rpe-description]'), description)
}

/**
 * Stores the drafts of the diary and of all blocks. A block can have changed too, because
 * `applyCompletionToCheckboxes` sets its checkboxes.
 */
function saveDrafts(diary: HTMLElement, session: HTMLElement): void {
  const report = readAthleteSessionDiaryFromElement(session)
  if (report) saveAthleteSessionDiaryDraft(diary, report)
  for (const form of session.querySelectorAll('[data-execution-form]')) {
    form.dispatchEvent(new Event('kaldrin-persist-draft'))
  }
}

/** Doesn't set an unchanged text again, because a screen reader would read it again. */
function setTextIfChanged(line: Element | null, text: string): void {
  if (line && line.textContent !== text) line.textContent = text
}
