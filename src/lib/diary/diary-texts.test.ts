/*
 * Checks the Russian texts about a session: the diary as one line, the shortened session name and
 * the RPE description. The diaries come from the real serializer, so the formatter also has to
 * parse them back.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { formatDateTime } from '../dates'
import { serializeAthleteSessionDiary } from './athlete-session-diary'
import {
  formatAthleteDiaryRpeDescription,
  formatAthleteSessionDiaryForCoach,
  formatExecutionSessionDiaryName,
} from './diary-texts'

beforeAll(() => {
  // The expected texts are Russian, and the formatter asks readinessLocale() for the language when
  // none is passed.
  vi.stubGlobal('navigator', { language: 'ru-RU' })
  return () => vi.unstubAllGlobals()
})

/**
 * The expected line formats this time with formatDateTime too, so it doesn't depend on the time
 * zone of the machine.
 */
const start = '2025-03-05T18:30:00+02:00'

// Unanswered questions are left out, except for the successes. A scheduleChanged of false is an
// answer, so it appears as "Нет".
test.each([
  ['plain notes', ' Устал\n', 'Устал'],
  [
    'the diary of a missed session',
    serializeAthleteSessionDiary({ completion: 'missed' }),
    'Не выполнена · получилось: не отмечено · помешало: Ничего',
  ],
  [
    'a diary with all answers',
    serializeAthleteSessionDiary({
      completion: 'modified',
      actualStartedAt: start,
      scheduleChanged: false,
      actualDurationMinutes: 42.5,
      actualRpe: 8,
      successfulAspects: ['coach_task', 'working_pace'],
      blockers: ['fatigue', 'pain_or_restriction'],
      restriction: { bodyArea: 'knee', side: 'left', change: 'appeared', impact: 'stopped_session' },
      comment: 'Завтра к врачу',
    }),
    `С изменениями · Когда фактически началась? ${formatDateTime(start)} · Время тренировки переносили? Нет · ` +
      '42.5 мин · RPE 8/10 · получилось: Задание тренера, Рабочий темп · ' +
      'помешало: Усталость, Боль или ограничение · ' +
      'ограничение: Колено · Левая · Появилось сегодня · Тренировка остановлена · комментарий: Завтра к врачу',
  ],
])('formats %s as one line', (_, note, text) => {
  expect(formatAthleteSessionDiaryForCoach(note)).toBe(text)
})

// The dash in "5–6" has no space beside it and doesn't split the name. "– Бег" has nothing before
// its dash, so the whole name is used, and "—" consists of nothing else, so the fallback is.
test.each([
  ['Утро — техника', 'утро'],
  ['Зал - сила', 'зал'],
  ['Вечер—ковёр', 'вечер'],
  ['Скоростно-силовая', 'скоростно-силовая'],
  ['Кросс 5–6 км – легко', 'кросс 5–6 км'],
  [' Вечер ', 'вечер'],
  ['– Бег', '– бег'],
  ['—', 'сессия'],
  [' ', 'сессия'],
])('shortens the session name "%s" to "%s"', (name, quoted) => {
  expect(formatExecutionSessionDiaryName(name)).toBe(quoted)
})

test('describes the RPE with four different texts', () => {
  // 3, 6 and 8 are the last values of their ranges. Null has a text of its own, the fifth.
  const texts = [3, 4, 6, 7, 8, 9, null].map(formatAthleteDiaryRpeDescription)
  expect(new Set(texts).size).toBe(5)
  expect([texts[1], texts[3], texts[5]]).toEqual([
    texts[2],
    texts[4],
    'Почти максимум, требуется ручная проверка.',
  ])
})
