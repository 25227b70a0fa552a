import { onEach } from '../../../lib/hooks'
import { letBeSeen } from '../../common/scroll-to'
import { keepInPlace } from '../keep-in-place'
import { saveAthleteSessionDiaryDraft } from '../workflow-drafts'
import { getDiaryRpeTexts } from './diary-editor.view'
import {
  findCompletionBoxes,
  isSessionOver,
  readAthleteSessionDiaryFromElement,
  readDiaryRpe,
  readPressed,
} from './diary-reading'
import { answerForBlocks, isRefuted } from './session-ticks'

/** Makes the diaries answer. Each change is on the phone before the next can happen. */
export function bindAthleteSessionDiaryControls(root: ParentNode): void {
  for (const diary of root.querySelectorAll<HTMLElement>('[data-athlete-session-diary]:not(.is-disabled)')) {
    const session = diary.closest<HTMLElement>('[data-execution-session]')
    if (session) bindDiary(diary, session)
  }
}

function bindDiary(diary: HTMLElement, session: HTMLElement): void {
  const accept = () => {
    showDependentParts(diary)
    saveDrafts(diary, session)
  }
  // A first draft adds lines to the blocks above.
  const onAnswer = (hook: string, answer: (value: string) => void) =>
    onEach(diary, hook, 'click', button =>
      keepInPlace(button, () => {
        answer(button.getAttribute(hook) ?? '')
        accept()
      }),
    )

  onAnswer('data-diary-completion', completion => {
    answerForBlocks(diary, session, completion)
    press(diary, 'data-diary-completion', [completion])
  })
  onAnswer('data-diary-success', success =>
    press(diary, 'data-diary-success', toggle(readPressed(diary, 'data-diary-success'), success)),
  )
  onAnswer('data-diary-blocker', blocker => {
    const others = readPressed(diary, 'data-diary-blocker').filter(value => value !== 'none')
    const blockers = blocker === 'none' ? [] : toggle(others, blocker)
    press(diary, 'data-diary-blocker', blockers.length > 0 ? blockers : ['none'])
  })
  for (const event of ['input', 'change']) {
    diary.addEventListener(event, ({ target }) => {
      if (target instanceof HTMLElement) keepInPlace(target, accept)
    })
  }

  for (const box of findCompletionBoxes(session)) {
    box.addEventListener('change', () => {
      if (isRefuted(readPressed(diary, 'data-diary-completion'), box)) {
        keepInPlace(box, () => {
          press(diary, 'data-diary-completion', [])
          accept()
        })
      }
    })
  }

  const save = session.querySelector<HTMLElement>('[data-execution-save-session]')
  if (save?.parentElement) bindSaveButton(save, save.parentElement, session)
}

/** Between two sets the button that sends the report waits at the end of the card; once at hand, it stays there. */
function bindSaveButton(save: HTMLElement, place: HTMLElement, session: HTMLElement): void {
  const isAtHand = () => place.classList.contains('is-at-hand')
  const bringToHand = () => place.classList.toggle('is-at-hand', isAtHand() || isSessionOver(session))
  bringToHand()
  for (const event of ['click', 'change']) {
    session.addEventListener(event, () => {
      if (isAtHand() || !bringToHand()) return
      // Its place covers the answer below, which takes no press either.
      letBeSeen(save)
    })
  }
}

function press(diary: HTMLElement, hook: string, pressed: readonly string[]): void {
  for (const button of diary.querySelectorAll(`[${hook}]`)) {
    button.setAttribute('aria-pressed', String(pressed.includes(button.getAttribute(hook) ?? '')))
  }
}

function toggle(values: readonly string[], value: string): string[] {
  return values.includes(value) ? values.filter(other => other !== value) : [...values, value]
}

function showDependentParts(diary: HTMLElement): void {
  const restriction = diary.querySelector<HTMLElement>('[data-diary-restriction-panel]')
  const hasRestriction = readPressed(diary, 'data-diary-blocker').includes('pain_or_restriction')
  if (restriction) restriction.hidden = !hasRestriction

  const isRpeGiven = diary.querySelector<HTMLInputElement>('[data-diary-rpe-enabled]')?.checked ?? false
  const choice = diary.querySelector<HTMLSelectElement>('[data-diary-rpe]')
  if (choice) choice.disabled = !isRpeGiven
  const rpe = readDiaryRpe(diary)
  const { value, description } = getDiaryRpeTexts(rpe)
  const figure = diary.querySelector('[data-diary-rpe-value]')
  say(figure, value)
  figure?.classList.toggle('is-unknown', rpe === null)
  say(diary.querySelector('[data-diary-rpe-description]'), description)
}

/** The blocks keep drafts of their own, and an answer may just have ticked their boxes. */
function saveDrafts(diary: HTMLElement, session: HTMLElement): void {
  const report = readAthleteSessionDiaryFromElement(session)
  if (report) saveAthleteSessionDiaryDraft(diary, report)
  for (const form of session.querySelectorAll('[data-execution-form]')) {
    form.dispatchEvent(new Event('kaldrin-persist-draft'))
  }
}

/** Text that stays the same is left alone, or a screen reader would say it again. */
function say(line: Element | null, text: string): void {
  if (line && line.textContent !== text) line.textContent = text
}
