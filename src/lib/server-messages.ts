/** Russian texts for the English messages of the server. */

export const ATHLETE_EXECUTION_REQUIRED_MESSAGE =
  'Только спортсмен может отправлять отметку выполнения тренировки.'
/**
 * No server message in the table below maps to this text or to the administrator's one. Both are
 * for code that imports them, and `translateApiErrorMessage` returns them unchanged because they
 * are already Russian.
 */
export const COACH_EXECUTION_READ_ONLY_MESSAGE =
  'Тренер может просматривать планы и результаты, но отправлять выполнение тренировки может только спортсмен.'
export const ADMIN_EXECUTION_READ_ONLY_MESSAGE =
  'Администратор может просматривать планы и результаты, но отправлять выполнение тренировки может только спортсмен.'
/**
 * Three server messages share this text: the one about submitting readiness and the two about
 * syncing and viewing device health data. A change of wording affects them together.
 */
export const ATHLETE_READINESS_REQUIRED_MESSAGE = 'Только спортсмен может отправлять данные готовности.'
export const COACH_COMPETITION_REQUIRED_MESSAGE =
  'Только тренер или администратор может сохранять результат соревнования.'
/**
 * Used for both viewing and saving diary entries, although the text speaks only of saving.
 */
export const COACH_DIARY_REQUIRED_MESSAGE = 'Только тренер или администратор может сохранять записи тренера.'
export const ATHLETE_COACH_RESPONSE_ACKNOWLEDGEMENT_REQUIRED_MESSAGE =
  'Только спортсмен может подтвердить ознакомление с ответом тренера.'

/**
 * The table gives this text for `Session expired or invalid`. Without that entry, the word
 * "invalid" would match a pattern below and the user would be told to check the fields.
 */
export const SESSION_EXPIRED_MESSAGE = 'Сессия истекла. Войдите снова.'

/**
 * Keys must equal the server's message exactly, including case and punctuation, apart from spaces
 * around it. If the server rewords a message, the lookup misses and the text falls back to a
 * pattern or the general error. Several keys, such as `Invalid credentials`, would also match a
 * pattern, so the table has to be searched first to keep their more precise texts.
 */
const API_ERROR_TRANSLATIONS = new Map([
  ['Invalid credentials', 'Неверный логин или пароль.'],
  ['Only athlete accounts can submit execution tracking', ATHLETE_EXECUTION_REQUIRED_MESSAGE],
  [
    'Only athlete accounts can view execution tracking',
    'Только спортсмен может просматривать отметки выполнения тренировки.',
  ],
  ['Only athlete accounts can submit readiness', ATHLETE_READINESS_REQUIRED_MESSAGE],
  ['Only athlete accounts have readiness entries', 'Только спортсмен может просматривать данные готовности.'],
  ['Only athlete accounts can sync device health data', ATHLETE_READINESS_REQUIRED_MESSAGE],
  ['Only athlete accounts can view device health data', ATHLETE_READINESS_REQUIRED_MESSAGE],
  ['Only coach or admin accounts can save competition results', COACH_COMPETITION_REQUIRED_MESSAGE],
  ['Only coach or admin accounts can view coach diary entries', COACH_DIARY_REQUIRED_MESSAGE],
  ['Only coach or admin accounts can save coach diary entries', COACH_DIARY_REQUIRED_MESSAGE],
  [
    'Only athlete accounts can view coach diary entries',
    'Только спортсмен может просматривать свои записи дневника.',
  ],
  [
    'Only athlete accounts can acknowledge coach responses',
    ATHLETE_COACH_RESPONSE_ACKNOWLEDGEMENT_REQUIRED_MESSAGE,
  ],
  [
    'A complete exercise-level correction is required for this block',
    'Обновите фактические значения всех упражнений этого блока.',
  ],
  [
    'Coach response was not found for this athlete',
    'Ответ тренера не найден или относится к другому спортсмену.',
  ],
  ['The source athlete report was not found', 'Исходный отчёт тренировки не найден.'],
  [
    'The source athlete report cannot accept an acknowledgement',
    'Исходный отчёт тренировки нельзя подтвердить. Обновите данные и попробуйте снова.',
  ],
  ['Diary notes are required', 'Добавьте текст записи тренера.'],
  ['Diary task selection is required', 'Выберите задания или переключите запись на весь день.'],
  ['Assigned plan was not found for this athlete', 'План дня не найден для этого спортсмена.'],
  ['Assigned diary task was not found for this plan', 'Выбранное задание не найдено в плане дня.'],
  ['Session expired or invalid', SESSION_EXPIRED_MESSAGE],
  [
    'Athlete can only access their own competition context',
    'Спортсмен может просматривать только свои данные.',
  ],
  ['Athlete is not assigned to this coach', 'Спортсмен не назначен этому тренеру.'],
  ['competitionPlanId is required', 'Выберите старт.'],
  ['Competition plan was not found', 'План соревнования не найден.'],
  ['entryDate cannot be in the future', 'Дата готовности не может быть в будущем.'],
])

/** For messages that are not in the table above. The first matching pattern is used. */
const API_ERROR_PATTERNS: readonly [RegExp, string][] = [
  [/^only .+ account/is, 'Недостаточно прав для этого действия.'],
  [/\b(required|must be|invalid)\b/i, 'Проверьте заполненные поля.'],
  [/\bnot found\b/i, 'Данные не найдены.'],
]

/**
 * Returns the Russian text for a message of the server. A translated text is returned unchanged, so a message
 * can pass through this function several times.
 */
export function translateApiErrorMessage(message: string): string {
  // Spaces or line breaks around the message would make the exact lookup miss, and would also
  // defeat the pattern that is anchored to the start.
  const text = message.trim()
  // The order of the patterns matters: `Only admin accounts can do this: name is required` fits
  // the first two and gets the text about missing rights. The patterns must stay without the `g`
  // flag, because `test` would then remember a position between calls and give varying results.
  const translation =
    API_ERROR_TRANSLATIONS.get(text) ?? API_ERROR_PATTERNS.find(([pattern]) => pattern.test(text))?.[1]
  if (translation) return translation
  // Text counts as English if it has Latin letters and no Cyrillic ones. `Timeout` is therefore
  // replaced, while `Ошибка HTTP 500` is kept despite its Latin letters. A bare `503` or an empty
  // message has no letters and is kept too.
  const isEnglish = /[a-z]/i.test(text) && !/[а-яё]/i.test(text)
  // The general text hides the wording of an unknown English message, so a caller that needs the
  // original for a log must keep it before translating.
  return isEnglish ? 'Ошибка сервера. Повторите действие позже.' : text
}
