import { createAthleteSessionDiary } from '../../../lib/diary/athlete-session-diary'
import { COMPLETION_VALUES } from '../../../lib/diary/athlete-session-diary-values'
import { parseNumber } from '../../../lib/forms'
import { isOneOf } from '../../../lib/guards'
import { preserveReportedDateTime } from '../../../lib/reported-time'
import type { AthleteSessionDiary, DiaryCompletion } from '../../../types/diary'

/** What the diary of a session card says now; null for a card without an open diary. */
export function readAthleteSessionDiaryFromElement(sessionElement: HTMLElement): AthleteSessionDiary | null {
  const diary = sessionElement.querySelector<HTMLElement>('[data-athlete-session-diary]')
  if (!diary) return null
  const { diaryOriginalStart = '', diaryAcknowledgedResponses = '[]' } = diary.dataset
  const acknowledgedCoachResponseIds: string[] = JSON.parse(diaryAcknowledgedResponses)
  return createAthleteSessionDiary({
    completion: readCompletion(diary) ?? inferAthleteDiaryCompletion(sessionElement),
    actualDurationMinutes: parseNumber(readControl(diary, '[data-diary-duration]')),
    actualStartedAt: preserveReportedDateTime(readControl(diary, '[data-diary-start]'), diaryOriginalStart),
    scheduleChanged: SCHEDULE_ANSWERS.get(readDiarySelectValue(diary, 'schedule-changed')),
    actualRpe: readDiaryRpe(diary),
    successfulAspects: readPressed(diary, 'data-diary-success'),
    blockers: readPressed(diary, 'data-diary-blocker'),
    restriction: {
      bodyArea: readDiarySelectValue(diary, 'body-area'),
      side: readDiarySelectValue(diary, 'side'),
      change: readDiarySelectValue(diary, 'change'),
      impact: readDiarySelectValue(diary, 'impact'),
    },
    comment: readControl(diary, '[data-execution-session-notes]'),
    acknowledgedCoachResponseIds,
  })
}

/** The effort counts only while the athlete says that it was this one. */
export function readDiaryRpe(diary: HTMLElement): number | null {
  const isGiven = diary.querySelector<HTMLInputElement>('[data-diary-rpe-enabled]')?.checked
  return isGiven ? parseNumber(readControl(diary, '[data-diary-rpe]')) : null
}

/** The values of the pressed buttons with this hook. */
export function readPressed(diary: HTMLElement, hook: string): string[] {
  const buttons = diary.querySelectorAll(`[${hook}][aria-pressed="true"]`)
  return [...buttons].map(button => button.getAttribute(hook) ?? '')
}

/** The questions about a pain that the athlete has begun to tell of, and not answered. */
export function findOpenChoices(diary: HTMLElement): HTMLSelectElement[] {
  const choices = diary.querySelectorAll<HTMLSelectElement>('select[data-diary-select][required]')
  const isHurt = readPressed(diary, 'data-diary-blocker').includes('pain_or_restriction')
  return isHurt ? [...choices].filter(({ value }) => value === '') : []
}

/** The boxes that say block by block and exercise by exercise what was done. */
export function findCompletionBoxes(sessionElement: HTMLElement): HTMLInputElement[] {
  const boxes = sessionElement.querySelectorAll<HTMLInputElement>('input[type="checkbox"]')
  return [...boxes].filter(({ name }) => name === 'completed' || name.startsWith('exerciseCompleted:'))
}

/** Whether the athlete has said how the session went, or has done all of it: until then it may still go on. */
export function isSessionOver(sessionElement: HTMLElement): boolean {
  return readPressed(sessionElement, 'data-diary-completion').length > 0 || isAllDone(sessionElement)
}

const SCHEDULE_ANSWERS = new Map([
  ['true', true],
  ['false', false],
])

function readCompletion(diary: HTMLElement): DiaryCompletion | null {
  const [pressed] = readPressed(diary, 'data-diary-completion')
  return isOneOf(COMPLETION_VALUES, pressed) ? pressed : null
}

/** A missed or changed session is never guessed: the athlete says so. */
function inferAthleteDiaryCompletion(sessionElement: HTMLElement): DiaryCompletion {
  return isAllDone(sessionElement) ? 'completed' : 'partial'
}

function isAllDone(sessionElement: HTMLElement): boolean {
  const boxes = findCompletionBoxes(sessionElement)
  return boxes.length > 0 && boxes.every(box => box.checked)
}

function readDiarySelectValue(diary: HTMLElement, field: string): string {
  return readControl(diary, `[data-diary-select="${field}"]`)
}

function readControl(diary: HTMLElement, selector: string): string {
  return diary.querySelector<HTMLInputElement | HTMLSelectElement>(selector)?.value ?? ''
}
