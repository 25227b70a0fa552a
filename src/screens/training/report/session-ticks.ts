/** An athlete says twice how far a session was done: with one answer for all of it, and with a tick at each exercise. */
import { readString } from '../../../lib/forms'
import { clearBoundFormDraft } from '../../../storage/form-draft-binding'
import { findCompletionBoxes, readPressed } from './diary-reading'

/**
 * The answer for the whole session holds for its blocks too. What was done of a part the athlete ticks: the ticks of an
 * answer before it go, and those that it had overruled are back.
 */
export function answerForBlocks(diary: HTMLElement, session: HTMLElement, completion: string): void {
  const boxes = findCompletionBoxes(session)
  if (!areAnswered(diary, boxes)) {
    diary.dataset['diaryOwnTicks'] = boxes.filter(isTicked).map(nameBox).join('\n')
  }
  const own = diary.dataset['diaryOwnTicks']?.split('\n') ?? []
  for (const box of boxes) {
    box.checked = completion === 'partial' ? own.includes(nameBox(box)) : completion !== 'missed'
  }
  if (completion !== 'modified') return
  for (const facts of session.querySelectorAll<HTMLDetailsElement>('.mobile-execution-row-details')) {
    facts.open = true
  }
}

/** For a diary that is thrown away: the ticks of its answer go with it, and blocks without any input keep no draft. */
export function takeBackTicks(diary: HTMLElement, session: HTMLElement): void {
  const boxes = findCompletionBoxes(session)
  if (!areAnswered(diary, boxes)) return
  const own = diary.dataset['diaryOwnTicks']
  for (const box of boxes) box.checked = own ? own.split('\n').includes(nameBox(box)) : box.defaultChecked
  for (const form of session.querySelectorAll<HTMLFormElement>('[data-execution-form]')) {
    if (isAsDrawn(form)) clearBoundFormDraft(form)
    else form.dispatchEvent(new Event('kaldrin-persist-draft'))
  }
}

/** Whether a box pressed by hand makes the answer for the whole session untrue: without one, the ticks speak for it. */
export function isRefuted([answer]: readonly string[], { checked }: HTMLInputElement): boolean {
  return answer === (checked ? 'missed' : 'completed')
}

function isAsDrawn(form: HTMLFormElement): boolean {
  return [...form.querySelectorAll('input')].every(input =>
    input.type === 'checkbox' ? input.checked === input.defaultChecked : input.value === input.defaultValue,
  )
}

/** Whether the boxes stand as the answer for the whole session has set them. */
function areAnswered(diary: HTMLElement, boxes: readonly HTMLInputElement[]): boolean {
  const [answer = 'partial'] = readPressed(diary, 'data-diary-completion')
  return answer !== 'partial' && boxes.every(({ checked }) => checked === (answer !== 'missed'))
}

function isTicked({ checked }: HTMLInputElement): boolean {
  return checked
}

/** Every block without exercises calls its box "completed". */
function nameBox({ form, name }: HTMLInputElement): string {
  return name === 'completed' && form ? readString(form, 'assignedBlockId') : name
}
