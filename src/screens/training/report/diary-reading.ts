import { createAthleteSessionDiary } from '../../../lib/diary/athlete-session-diary'
import { COMPLETION_VALUES } from '../../../lib/diary/athlete-session-diary-values'
import { parseNumber } from '../../../lib/forms'
import { isOneOf } from '../../../lib/guards'
import { preserveReportedDateTime } from '../../../lib/reported-time'
import type { AthleteSessionDiary, DiaryCompletion } from '../../../types/diary'

/** Reads the diary from the form of a session card. Returns null if the card contains no diary. */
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
    successfulAspects: readPressedValues(diary, 'data-diary-success'),
    blockers: readPressedValues(diary, 'data-diary-blocker'),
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

/** Returns the selected RPE. Returns null if the checkbox to report it is not checked. */
export function readDiaryRpe(diary: HTMLElement): number | null {
  const isGiven = diary.querySelector<HTMLInputElement>('[data-diary-rpe-enabled]')?.checked
  return isGiven ? parseNumber(readControl(diary, '[data-diary-rpe]')) : null
}

/** Returns the values of the pressed buttons with this data attribute. */
export function readPressedValues(diary: HTMLElement, attribute: string): string[] {
  const buttons = diary.querySelectorAll(`[${attribute}][aria-pressed="true"]`)
  return [...buttons].map(button => button.getAttribute(attribute) ?? '')
}

/** Returns the required questions about pain that are not answered. Empty if the athlete reports no pain. */
export function findUnansweredPainQuestions(diary: HTMLElement): HTMLSelectElement[] {
  const choices = diary.querySelectorAll<HTMLSelectElement>('select[data-diary-select][required]')
  const hasPain = readPressedValues(diary, 'data-diary-blocker').includes('pain_or_restriction')
  return hasPain ? [...choices].filter(({ value }) => value === '') : []
}

/** Returns the checkboxes with which the athlete marks single blocks and exercises as done. */
export function findCompletionCheckboxes(sessionElement: HTMLElement): HTMLInputElement[] {
  const checkboxes = sessionElement.querySelectorAll<HTMLInputElement>('input[type="checkbox"]')
  return [...checkboxes].filter(({ name }) => name === 'completed' || name.startsWith('exerciseCompleted:'))
}

/**
 * True if the athlete has said how the session went, or has checked everything as done. Before that, the
 * athlete may still be training.
 */
export function isCompletionKnown(sessionElement: HTMLElement): boolean {
  return (
    readPressedValues(sessionElement, 'data-diary-completion').length > 0 ||
    areAllCheckboxesChecked(sessionElement)
  )
}

const SCHEDULE_ANSWERS = new Map([
  ['true', true],
  ['false', false],
])

function readCompletion(diary: HTMLElement): DiaryCompletion | null {
  const [pressed] = readPressedValues(diary, 'data-diary-completion')
  return isOneOf(COMPLETION_VALUES, pressed) ? pressed : null
}

/**
 * Derives the completion from the checkboxes, for a diary in which the athlete has not answered how the
 * session went. Never returns "missed" or "modified": the athlete must select these.
 */
function inferAthleteDiaryCompletion(sessionElement: HTMLElement): DiaryCompletion {
  return areAllCheckboxesChecked(sessionElement) ? 'completed' : 'partial'
}

function areAllCheckboxesChecked(sessionElement: HTMLElement): boolean {
  const checkboxes = findCompletionCheckboxes(sessionElement)
  return checkboxes.length > 0 && checkboxes.every(checkbox => checkbox.checked)
}

function readDiarySelectValue(diary: HTMLElement, field: string): string {
  return readControl(diary, `[data-diary-select="${field}"]`)
}

function readControl(diary: HTMLElement, selector: string): string {
  return diary.querySelector<HTMLInputElement | HTMLSelectElement>(selector)?.value ?? ''
}
