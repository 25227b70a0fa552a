import { expect, test } from 'vitest'
import { GOOD_MORNING } from '../../../tests/records'
import {
  type AthleteSessionDiaryInput,
  serializeAthleteSessionDiary,
} from '../../lib/diary/athlete-session-diary'
import { renderRecords } from './queued-record.view'

const show = (values: Record<string, unknown>) =>
  String(renderRecords('Запись', [{ name: null, values }], { key: 'record', isOpen: true }))

const MOMENT = '2026-03-11T07:00:00.000Z'
const CONTEXT = { observedAt: null, trainingRelation: 'unknown' }
const MORNING = { ...GOOD_MORNING, entryDate: '2026-03-11', observationContext: CONTEXT }

test.each([
  ...Object.entries(GOOD_MORNING).map(([name, value]) => ({
    [name]: value === false ? true : Number(value) + 1,
  })),
  { observationContext: { ...CONTEXT, observedAt: MOMENT } },
  { observationContext: { ...CONTEXT, trainingRelation: 'rest_day' } },
])('two check-ins differ by %o, and show it', change => {
  const changed = show({ ...MORNING, ...change })
  expect(changed).not.toBe(show(MORNING))
  // The server keeps the context elsewhere in its record.
  const { observationContext, ...answers } = { ...MORNING, ...change }
  expect(show({ ...answers, assessment: { observationContext } })).toBe(changed)
})

const restriction = { bodyArea: 'knee', side: 'left', change: 'appeared', impact: 'reduced_session' }
const HURT = { completion: 'modified', blockers: ['pain_or_restriction'], restriction }

test.each<AthleteSessionDiaryInput>([
  { completion: 'partial' },
  { actualDurationMinutes: 50 },
  { actualStartedAt: MOMENT },
  { scheduleChanged: false },
  { actualRpe: 8 },
  { successfulAspects: ['coach_task'] },
  { blockers: ['pain_or_restriction', 'fatigue'] },
  { comment: 'Лёд' },
  { restriction: { ...restriction, bodyArea: 'neck_or_head' } },
  { restriction: { ...restriction, side: 'right' } },
  { restriction: { ...restriction, change: 'worsened' } },
  { restriction: { ...restriction, impact: 'stopped_session' } },
])('two reports differ by %o, and show it', change => {
  const read = (diary: AthleteSessionDiaryInput) => show({ notes: serializeAthleteSessionDiary(diary) })
  expect(read({ ...HURT, ...change })).not.toBe(read(HURT))
})
