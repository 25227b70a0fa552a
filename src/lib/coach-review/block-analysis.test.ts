/*
 * Pins down how the words and the type of a block lead to its analysis. Both tables run single
 * rows through buildCoachDayAiAnalysisBlock, so they also cover the order of the rules. The last
 * test compares a complete result, including the rationale.
 */
import { expect, test } from 'vitest'
import type { CoachDayBlockRow } from '../../types/training-day'
import { buildCoachDayAiAnalysisBlock } from './block-analysis'

/**
 * Has no `blockType`, so the words alone decide unless a test sets it. The status "completed"
 * keeps the status out of the rationale.
 */
const rowOf = (name: string, fields: Partial<CoachDayBlockRow> = {}): CoachDayBlockRow => ({
  assignedPlanId: 'plan',
  assignedBlockId: 'block',
  name,
  sessionId: 'session',
  sessionName: '',
  target: '',
  plannedLoad: 0,
  actualLoad: 0,
  status: 'completed',
  statusLabel: 'Выполнено',
  exercises: [],
  ...fields,
})

// Several rows match more than one rule. "Кросс 170" becomes glycolytic_intervals because the
// intent rules test 170 before "кросс", yet aerobic_base because the energy rules test "кросс"
// first. The two spellings of "лёгкая" must give the same result.
test.each([
  ['Борьба в стойке, 3 схватки по 3 мин + 30 сек', 'competition_simulation', 'glycolytic', 'moderate'],
  ['Схватки на утомление', 'technical_under_fatigue', 'glycolytic', 'moderate'],
  ['Схватки, 3 цикла', 'combat_rounds', 'mixed', 'high'],
  ['Лёгкая отработка входов', 'technical_clean', 'mixed', 'low'],
  ['Легкая отработка входов', 'technical_clean', 'mixed', 'low'],
  ['Техника', 'technical_resisted', 'mixed', 'low'],
  ['Захват', 'grip_endurance', 'mixed', 'none'],
  ['Отдых', 'recovery_regeneration', 'recovery', 'none'],
  ['Прыжки 40 сек', 'explosive_strength', 'alactic_power', 'none'],
  ['Кросс 170', 'glycolytic_intervals', 'aerobic_base', 'none'],
  ['Разное', 'mixed_training', 'mixed', 'none'],
])(
  'the block "%s" has the intent %s, the energy system %s and the contact intensity %s',
  (name, intent, energySystem, contactIntensity) => {
    expect(buildCoachDayAiAnalysisBlock(rowOf(name))).toMatchObject({
      intent,
      energySystem,
      contactIntensity,
    })
  },
)

// Empty names show what the type decides by itself. "отдых" makes an activation block recovery but
// not a strength block, and "фермер" wins over the strength type for the intent while the energy
// system stays neuromuscular.
test.each([
  ['strength', '', 'max_strength', 'neuromuscular'],
  ['strength', 'Присед, отдых 2–3 мин', 'max_strength', 'neuromuscular'],
  ['strength', 'Прогулка фермера', 'grip_endurance', 'neuromuscular'],
  ['CNS_high', '', 'explosive_strength', 'alactic_power'],
  ['metabolic', '', 'glycolytic_intervals', 'glycolytic'],
  ['conditioning', '', 'aerobic_base', 'aerobic_base'],
  ['activation', '', 'technical_activation', 'mixed'],
  ['activation', 'Отдых', 'recovery_regeneration', 'recovery'],
  ['mobility', '', 'recovery_regeneration', 'recovery'],
])(
  'a block of type %s named "%s" has the intent %s and the energy system %s',
  (blockType, name, intent, energySystem) => {
    expect(buildCoachDayAiAnalysisBlock(rowOf(name, { blockType }))).toMatchObject({ intent, energySystem })
  },
)

test('analyzes all texts of a block and its exercises, and explains the result', () => {
  const exercise = { name: 'Клинч', plannedWork: '', plannedControl: '', actualDetails: 'отмечено' }
  // The notes and the exercise carry the telling words, as "Работа" and "Вечер" match no rule.
  // "корпус" follows from both "клинч" and "проход" but is expected once.
  const row = rowOf('Работа', {
    sessionName: 'Вечер',
    notes: 'Защита от прохода',
    status: 'missed',
    statusLabel: 'Не выполнено',
    exercises: [{ ...exercise, status: 'missed', statusLabel: '', sourceLabel: '' }],
  })
  expect(buildCoachDayAiAnalysisBlock(row)).toEqual({
    blockName: 'Работа',
    contactIntensity: 'moderate',
    energySystem: 'mixed',
    intent: 'combat_rounds',
    localZones: ['шея', 'плечевой пояс', 'корпус', 'ноги', 'таз'],
    rationale:
      'intent combat_rounds; энергетика mixed; контакт средний; локальные зоны: шея, плечевой пояс, корпус, ноги, таз; техника: входы в ноги, защита/спрол, клинч и давление; статус выполнения: Не выполнено',
    sessionName: 'Вечер',
    technicalFocus: ['входы в ноги', 'защита/спрол', 'клинч и давление'],
  })
})
