/*
 * Builds assessments with `buildReadinessCurrentStateV2` and checks the texts that
 * `getReadinessStateView` makes from them, so both functions run together. The inputs start from
 * `BEST` and change just the fields a case is about. `toMatchObject` compares only the listed
 * properties: an expected array must have the same length, while an object with an index or
 * `length` as key checks one element or the size of an array.
 */
import { expect, it } from 'vitest'
import { buildReadinessCurrentStateV2 } from './current-state'
import { getReadinessStateView } from './state-view'

/**
 * The 5.5 hours of sleep are enough to raise the `short_sleep` flag beside otherwise top answers.
 * Cases that must not have this flag override the field with 8.
 */
const BEST = {
  sleepQuality: 5,
  generalFeeling: 5,
  fatigueLevel: 1,
  muscleSoreness: 1,
  motivationLevel: 5,
  painLevel: 0,
  sleepHours: 5.5,
  illnessFlag: false,
  feverFlag: false,
}
/**
 * The Bulgarian case below flips only `confirmed` to false, so the text about unusable references
 * there comes from the missing confirmation.
 */
const REFERENCE = { value: 72, confirmed: true, source: 'coach_confirmed' }

it('returns all Russian texts for a short night', () => {
  // A resting heart rate of 64 against a profile value of 60 raises no flag, so `short_sleep` must
  // stay the only one. The omitted weight produces both the missing context line and the unknown
  // value.
  const state = buildReadinessCurrentStateV2({
    values: { ...BEST, restingHr: 64 },
    baseline: { baselineRestingHr: 60 },
  })
  expect(getReadinessStateView(state, 'ru')).toMatchObject({
    statusLabel: 'Есть сигналы внимания',
    flags: [
      {
        code: 'short_sleep',
        severity: 'attention',
        label: 'Короткий сон (5,5)',
        description: 'Явный ответ анкеты; высокий средний балл не отменяет этот сигнал.',
      },
    ],
    qualityItems: [
      'Обязательные ответы заполнены; точность самоотчёта не проверена.',
      'Нет контекстных измерений: вес.',
      'Время или отношение к тренировке неизвестно; запись не подтверждена как предтренировочная.',
    ],
    contextItems: [
      {
        label: 'Сон',
        value: '5,5 ч',
        note: 'Контекст вне балла; универсальная норма не подставляется. Подтверждённой персональной базы нет.',
      },
      {
        label: 'Пульс покоя',
        value: '64 уд/мин',
        note: 'Контекст вне балла; универсальная норма не подставляется. Запись профиля, НЕ подтверждённая персональная база: 60.',
      },
      {
        label: 'Вес',
        value: 'Неизвестно',
        note: 'Контекст вне балла; универсальная норма не подставляется. Подтверждённой персональной базы нет.',
      },
    ],
    nextActionLabel: 'Проверьте отмеченные ответы и контекст вместе с тренером.',
    limitations: { length: 3 },
  })
})

// A row holds the case name, the language, the input for the builder and a partial view. In the
// weight row, 73.4 - 72 gives 1.4000000000000057 in floating point, but the text must say 1.4. In
// the Bulgarian row, the text about references has index 3 because it follows the lines for
// complete answers, missing weight and time.
it.each<[string, string, object, object]>([
  [
    'lists missing and invalid answers',
    'en',
    { values: { ...BEST, sleepHours: 8, sleepQuality: null, painLevel: 11, restingHr: 60, bodyWeight: 70 } },
    {
      statusLabel: 'Insufficient data',
      qualityItems: [
        'Missing required answers: sleep quality.',
        'Invalid required answers: pain.',
        expect.stringMatching(/^Measurement time/),
      ],
    },
  ],
  [
    'shows the rounded difference between a weight and its confirmed reference',
    'en',
    { values: { ...BEST, bodyWeight: 73.4 }, personalReferences: { bodyWeight: REFERENCE } },
    {
      contextItems: {
        2: {
          value: '73.4 kg',
          note: 'Context outside the score; no universal norm is substituted. Explicitly confirmed reference, not a physiological norm: 72. Difference from reference: 1.4.',
        },
      },
    },
  ],
  [
    'shows no number for a fever, and special advice for the resting heart rate',
    'bg',
    {
      values: { ...BEST, sleepHours: 8, feverFlag: true, restingHr: 70 },
      baseline: { baselineRestingHr: 60 },
      personalReferences: { restingHr: { ...REFERENCE, confirmed: false } },
    },
    {
      statusLabel: 'Състоянието трябва да се обсъди',
      flags: [
        { label: 'Съобщена повишена температура' },
        { label: expect.stringMatching(/ \(70\)$/), description: expect.stringMatching(/^С 10 уд\/мин/) },
      ],
      qualityItems: { 3: 'Непотвърдените или некоректни лични ориентири не са използвани.' },
    },
  ],
  [
    'uses English texts and the local number format for any other language',
    'de',
    { values: BEST },
    { flags: [{ label: 'Short sleep (5,5)' }] },
  ],
])('%s', (_case, language, input, expected) => {
  expect(getReadinessStateView(buildReadinessCurrentStateV2(input), language)).toMatchObject(expected)
})
