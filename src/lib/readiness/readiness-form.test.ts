/*
 * Checks the way from form text to request body, the filling of the form from stored answers and
 * the watch, and the line about timing. The parser tests start from one complete form and override
 * a few fields, so a different result comes from those fields. The clock and the time zone are
 * fixed before each test, because form times are local and are compared with the current time.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { createReadinessDraft, parseReadinessDraft, type ReadinessFormFields } from './readiness-form'
import { formatReadinessTiming } from './readiness-timing'

const TODAY = '2025-04-01'
/**
 * Valid as it stands. The comma in sleepHours and the point in bodyWeight cover both decimal
 * separators.
 */
const FORM: ReadinessFormFields = {
  entryDate: TODAY,
  sleepHours: '7,5',
  sleepQuality: '4',
  generalFeeling: '4',
  fatigueLevel: '2',
  muscleSoreness: '2',
  motivationLevel: '4',
  restingHr: '52',
  bodyWeight: '72.45',
  painLevel: '0',
  illnessFlag: 'false',
  feverFlag: 'true',
  observedAt: '',
  originalObservedAt: '',
  trainingRelation: 'before_training',
}

beforeEach(() => {
  // Sofia is at +02:00 in winter and at +03:00 from 30 March 2025, so the fixed moment below is
  // 08:00 local time on TODAY.
  vi.stubEnv('TZ', 'Europe/Sofia')
  vi.useFakeTimers({ now: new Date('2025-04-01T05:00:00Z') })
  // Vitest runs the returned function after each test, so the fake clock and zone do not leak into
  // others.
  return () => {
    vi.useRealTimers()
    vi.unstubAllEnvs()
  }
})

it('converts the form to numbers and booleans in a fixed order', () => {
  // Compares the JSON text, because toEqual would ignore the order of the keys.
  expect(JSON.stringify(parseReadinessDraft(FORM, TODAY))).toBe(
    '{"entryDate":"2025-04-01","sleepHours":7.5,"sleepQuality":4,"generalFeeling":4,"fatigueLevel":2,' +
      '"muscleSoreness":2,"motivationLevel":4,"restingHr":52,"bodyWeight":72.45,"painLevel":0,' +
      '"illnessFlag":false,"feverFlag":true,' +
      '"observationContext":{"observedAt":null,"trainingRelation":"before_training"}}',
  )
})

// The limits themselves are accepted, such as 16 hours of sleep. An observation at 08:00 is
// exactly now and passes, while one second later is in the future. On 30 March the clocks jump
// from 03:00 to 04:00, so 03:30 does not exist. Blank text is a missing answer, although Number()
// would read it as 0.
it.each<[ReadinessFormFields, boolean]>([
  [{ entryDate: '2025-04-02' }, false],
  [{ entryDate: '2025-02-30' }, false],
  [{ sleepHours: '0' }, true],
  [{ sleepHours: '16' }, true],
  [{ sleepHours: '16.1' }, false],
  [{ bodyWeight: '250.0' }, true],
  [{ restingHr: '72.5' }, false],
  [{ restingHr: '29' }, false],
  [{ restingHr: '140' }, true],
  [{ painLevel: '   ' }, false],
  [{ feverFlag: '' }, false],
  [{ trainingRelation: '' }, false],
  [{ observedAt: '2025-04-01T08:00' }, true],
  [{ observedAt: '2025-04-01T08:00:01' }, false],
  [{ observedAt: '2025-03-30T03:30' }, false],
])('accepts a form with %j: %s', (fields, isComplete) => {
  expect(parseReadinessDraft({ ...FORM, ...fields }, TODAY) !== null).toBe(isComplete)
})

// A form value that matches the stored time to the minute keeps the stored text with its seconds
// and offset. A changed or new time is sent in UTC: 06:30 at +02:00 becomes 04:30.
it.each([
  ['2025-03-01T06:30:00.123+02:00', '2025-03-01T06:30', '2025-03-01T06:30:00.123+02:00'],
  ['2025-03-01T06:30:15.123+02:00', '2025-03-01T06:30:16', '2025-03-01T04:30:16.000Z'],
  ['', '2025-03-01T06:30', '2025-03-01T04:30:00.000Z'],
])('for the stored time "%s" and the form value %s, sends %s', (stored, observedAt, sent) => {
  const fields = { ...FORM, observedAt, originalObservedAt: stored, trainingRelation: undefined }
  expect(parseReadinessDraft(fields, TODAY)?.observationContext).toEqual({
    observedAt: sent,
    trainingRelation: 'unknown',
  })
})

it('fills the form with answers of the same date, and missing ones with values from the watch', () => {
  // The 0 must survive as a real answer, while the null lets the value from the watch in.
  const entry = { entryDate: TODAY, painLevel: 0, restingHr: 50, sleepHours: null }
  const watch = { restingHr: 58, sleepHours: 7 }
  expect(createReadinessDraft(entry, TODAY, watch)).toMatchObject({
    painLevel: 0,
    restingHr: 50,
    sleepHours: 7,
    bodyWeight: null,
  })
  // For another date even the stored pulse of 50 is dropped, so the 58 from the watch is used.
  expect(createReadinessDraft(entry, '2025-03-31', watch)).toMatchObject({ painLevel: null, restingHr: 58 })
})

it('shows when the athlete rated their condition and when the entry was saved', () => {
  const entry = { entryDate: TODAY } as Parameters<typeof formatReadinessTiming>[0]
  expect(formatReadinessTiming(entry, 'ru')).toBe(
    'Когда оценено состояние? Не указано · Относительно нагрузки: Не указано · Сохранено: Не указано',
  )
  const assessment = {
    observationContext: { observedAt: null, trainingRelation: 'after_training' as const },
    calculatedAt: '2025-04-01T04:30:00.000Z',
  }
  expect(formatReadinessTiming({ ...entry, assessment }, 'ru')).toMatch(
    /Не указано · Относительно нагрузки: После тренировки · Сохранено: 01\.04\.2025, /,
  )
})
