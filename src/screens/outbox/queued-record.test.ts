/*
 * Compares the markup of pairs of records to show that a difference in one entered field stays
 * visible to the user. Each case renders a base record and a copy with one change, then compares
 * the two strings. Readiness entries go through the labelled fields and the observation context,
 * while reports go through serialized diary notes.
 */
import { expect, test } from 'vitest'
import { GOOD_MORNING } from '../../../tests/records'
import {
  type AthleteSessionDiaryInput,
  serializeAthleteSessionDiary,
} from '../../lib/diary/athlete-session-diary'
import { renderRecords } from './queued-record.view'

/**
 * Converts the markup to a string, so that `toBe` compares the text and not the identity of two
 * objects.
 */
const render = (values: Record<string, unknown>) =>
  String(renderRecords('Запись', [{ name: null, values }], { key: 'record', isOpen: true }))

const TIMESTAMP = '2026-03-11T07:00:00.000Z'
const CONTEXT = { observedAt: null, trainingRelation: 'unknown' }
const READINESS = { ...GOOD_MORNING, entryDate: '2026-03-11', observationContext: CONTEXT }

// Derives one case from each answer: `false` becomes `true`, and a number such as 3 becomes 4.
test.each([
  ...Object.entries(GOOD_MORNING).map(([name, value]) => ({
    [name]: value === false ? true : Number(value) + 1,
  })),
  { observationContext: { ...CONTEXT, observedAt: TIMESTAMP } },
  { observationContext: { ...CONTEXT, trainingRelation: 'rest_day' } },
])('shows that two readiness entries differ in %o', change => {
  const changed = render({ ...READINESS, ...change })
  expect(changed).not.toBe(render(READINESS))
  // The server's record contains the context in its assessment, and must look the same.
  const { observationContext, ...answers } = { ...READINESS, ...change }
  // Moves the same context from the top level into `assessment`, where `renderObservation` looks
  // first.
  expect(render({ ...answers, assessment: { observationContext } })).toBe(changed)
})

const restriction = { bodyArea: 'knee', side: 'left', change: 'appeared', impact: 'reduced_session' }
/**
 * The cases below replace `restriction` as a whole, so each of them spreads the complete object
 * and changes one part.
 */
const DIARY_WITH_PAIN = { completion: 'modified', blockers: ['pain_or_restriction'], restriction }

test.each<AthleteSessionDiaryInput>([
  { completion: 'partial' },
  { actualDurationMinutes: 50 },
  { actualStartedAt: TIMESTAMP },
  { scheduleChanged: false },
  { actualRpe: 8 },
  { successfulAspects: ['coach_task'] },
  { blockers: ['pain_or_restriction', 'fatigue'] },
  { comment: 'Лёд' },
  { restriction: { ...restriction, bodyArea: 'neck_or_head' } },
  { restriction: { ...restriction, side: 'right' } },
  { restriction: { ...restriction, change: 'worsened' } },
  { restriction: { ...restriction, impact: 'stopped_session' } },
])('shows that two reports differ in %o', change => {
  const renderDiary = (diary: AthleteSessionDiaryInput) =>
    render({ notes: serializeAthleteSessionDiary(diary) })
  expect(renderDiary({ ...DIARY_WITH_PAIN, ...change })).not.toBe(renderDiary(DIARY_WITH_PAIN))
})
