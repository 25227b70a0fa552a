/*
 * Holds the texts, in three languages, for presenting a self-assessment: its average score, a
 * status with a description and a next step, the raised flags, the measurements outside the score
 * and the limits of the method. There is no logic here, only nested objects whose keys are codes
 * or names of answers. The Russian object defines the shape, the Bulgarian and English ones are
 * checked against it, and a single record at the end gives access by language. The flag keys are
 * the same codes that raiseFlags puts into its results, so the two must be changed together.
 */
import type { CopyLanguage } from '../copy-language'

/**
 * `statuses` and `descriptions` have the same four keys, so one status code finds both the heading
 * and its explanation, while `actions` has codes of its own. `flags` has a text for each code in
 * FLAG_RULES. The code in a rule is typed as a plain string, so the compiler does not notice a new
 * rule without a text here; it must be added by hand, and to READINESS_FLAG_REASONS as well.
 * `fields` names all eleven answers, but `metricLabels` and `units` cover only sleep, pulse and
 * weight, so they cannot be looked up with the name of just any answer.
 */
const russian = {
  title: 'Состояние v2',
  scoreLabel: 'Сводка самооценки',
  scoreDescription:
    'Среднее шести субъективных ответов, не процент готовности. Часы сна, пульс, вес и календарь не входят в балл.',
  statuses: {
    review_required: 'Нужно обсудить состояние',
    attention: 'Есть сигналы внимания',
    no_reported_concerns: 'Сигналы анкеты не отмечены',
    insufficient_data: 'Недостаточно данных',
  },
  descriptions: {
    review_required: 'Отмеченные симптомы или крайние ответы важнее среднего балла.',
    attention: 'Есть ответы или контекст, которые стоит уточнить; это не диагноз и не запрет тренировки.',
    no_reported_concerns: 'По ответам не сработали флаги анкеты. Это не подтверждает готовность к нагрузке.',
    insufficient_data:
      'Обязательные ответы отсутствуют или некорректны; средний балл не рассчитан. Известные сигналы сохранены.',
  },
  actions: {
    review_reported_signals:
      'Обсудите отмеченные сигналы с тренером; шкала не определяет медицинский допуск.',
    complete_answers: 'Уточните недостающие или некорректные ответы.',
    review_attention_items: 'Проверьте отмеченные ответы и контекст вместе с тренером.',
    recorded: 'Запись доступна для обсуждения с тренером; автоматической рекомендации по нагрузке нет.',
  },
  complete: 'Обязательные ответы заполнены; точность самоотчёта не проверена.',
  missing: 'Нет обязательных ответов',
  invalid: 'Некорректные обязательные ответы',
  missingContext: 'Нет контекстных измерений',
  invalidContext: 'Некорректные контекстные измерения',
  unknownTime: 'Время или отношение к тренировке неизвестно; запись не подтверждена как предтренировочная.',
  invalidTime: 'Временной контекст несогласован; запись нельзя считать предтренировочным измерением.',
  reportedTime: 'Время и контекст сообщены пользователем; независимого подтверждения нет.',
  unusableReferences: 'Неподтверждённые или некорректные персональные ориентиры не использованы.',
  fields: {
    sleepHours: 'часы сна',
    sleepQuality: 'качество сна',
    generalFeeling: 'самочувствие',
    fatigueLevel: 'усталость',
    muscleSoreness: 'мышечная болезненность',
    motivationLevel: 'мотивация',
    painLevel: 'боль',
    restingHr: 'пульс покоя',
    bodyWeight: 'вес',
    illnessFlag: 'симптомы болезни',
    feverFlag: 'повышенная температура',
  },
  metricLabels: {
    sleepHours: 'Сон',
    restingHr: 'Пульс покоя',
    bodyWeight: 'Вес',
  },
  unknown: 'Неизвестно',
  units: {
    sleepHours: 'ч',
    restingHr: 'уд/мин',
    bodyWeight: 'кг',
  },
  profile: 'Запись профиля, НЕ подтверждённая персональная база',
  noProfile: 'Подтверждённой персональной базы нет',
  confirmed: 'Явно подтверждённый ориентир; не физиологический норматив',
  contextOnly: 'Контекст вне балла; универсальная норма не подставляется.',
  delta: 'Разница с ориентиром',
  flags: {
    fever_reported: 'Сообщена повышенная температура',
    illness_reported: 'Сообщены симптомы болезни',
    extreme_general_feeling: 'Крайне плохое самочувствие',
    low_general_feeling: 'Пониженное самочувствие',
    extreme_fatigue: 'Максимальная усталость',
    high_fatigue: 'Высокая усталость',
    extreme_soreness: 'Максимальная мышечная болезненность',
    high_soreness: 'Выраженная мышечная болезненность',
    extreme_sleep_quality: 'Минимальное качество сна',
    poor_sleep_quality: 'Плохое качество сна',
    low_motivation: 'Низкая мотивация — не признак болезни сама по себе',
    high_pain_legacy_threshold: 'Высокая боль: прежний порог анкеты',
    pain_reported: 'Сообщена боль',
    very_short_sleep_legacy_threshold: 'Очень короткий сон: прежний порог анкеты',
    short_sleep: 'Короткий сон',
    resting_hr_recheck: 'Пульс относительно базы профиля требует перепроверки',
  },
  flagDescription: 'Явный ответ анкеты; высокий средний балл не отменяет этот сигнал.',
  legacyThreshold: 'Использован прежний порог анкеты, не подтверждённый медицинский норматив.',
  hrDescription:
    'На 10 уд/мин или больше выше НЕподтверждённой базы профиля. Повторите сопоставимое измерение и проверьте базу; это не автоматический запрет и не потеря баллов.',
  limitations: [
    'Не медицинский допуск, не вероятность готовности и не назначение нагрузки.',
    'Равные веса и пороги сигналов — прозрачная политика анкеты; её физиологическая точность не установлена.',
    'V2 не меняет назначенный план. Существующая адаптация использует отдельную старую шкалу и не отменяет эти сигналы.',
  ],
}

/**
 * Derived from the Russian object, so a key added there is an error in the other two languages
 * until they are translated, and a key that exists only in a translation is an error too. The
 * values are inferred as plain strings, which lets the wording differ. `limitations` is inferred
 * as an array of strings, so its length is not checked: each language has three items now, and a
 * fourth one added to only one language would compile. Whoever changes that list has to keep the
 * languages in step by hand, with the items in the same order.
 */
export type StateViewCopy = typeof russian

/**
 * Here the flags of one answer have different texts for each severity, unlike the reasons in
 * readinessPolicyCopy. There, extreme_fatigue and high_fatigue both read "Изразена умора", but
 * here they are "Максимална умора" and "Висока умора". `hrDescription` repeats the limit of the
 * resting_hr_recheck rule in words: with a baseline of 50, a pulse of 60 raises the flag and 59
 * does not. The number is part of the sentence and is not filled in from the rule, so a change of
 * the limit in FLAG_RULES must be repeated in this text in all three languages.
 */
const bulgarian: StateViewCopy = {
  title: 'Състояние v2',
  scoreLabel: 'Обобщение на самооценката',
  scoreDescription:
    'Средно от шест субективни отговора, не процент готовност. Часовете сън, пулсът, теглото и календарът не влизат в оценката.',
  statuses: {
    review_required: 'Състоянието трябва да се обсъди',
    attention: 'Има сигнали за внимание',
    no_reported_concerns: 'Не са отбелязани сигнали във въпросника',
    insufficient_data: 'Недостатъчно данни',
  },
  descriptions: {
    review_required: 'Отбелязаните симптоми или крайни отговори са по-важни от средната оценка.',
    attention:
      'Има отговори или контекст, които трябва да се уточнят; това не е диагноза и не е забрана за тренировка.',
    no_reported_concerns:
      'Отговорите не задействаха сигнали във въпросника. Това не потвърждава готовност за натоварване.',
    insufficient_data:
      'Задължителни отговори липсват или са некоректни; средна оценка не е изчислена. Известните сигнали са запазени.',
  },
  actions: {
    review_reported_signals:
      'Обсъдете отбелязаните сигнали с треньора; скалата не определя медицинско разрешение.',
    complete_answers: 'Уточнете липсващите или некоректните отговори.',
    review_attention_items: 'Проверете отбелязаните отговори и контекста заедно с треньора.',
    recorded: 'Записът е достъпен за обсъждане с треньора; няма автоматична препоръка за натоварването.',
  },
  complete: 'Задължителните отговори са попълнени; точността на самоотчета не е проверена.',
  missing: 'Липсват задължителни отговори',
  invalid: 'Некоректни задължителни отговори',
  missingContext: 'Липсват контекстни измервания',
  invalidContext: 'Некоректни контекстни измервания',
  unknownTime:
    'Времето или отношението към тренировката не е известно; записът не е потвърден като предтренировъчен.',
  invalidTime:
    'Времевият контекст е несъгласуван; записът не може да се смята за предтренировъчно измерване.',
  reportedTime: 'Времето и контекстът са съобщени от потребителя; няма независимо потвърждение.',
  unusableReferences: 'Непотвърдените или некоректни лични ориентири не са използвани.',
  fields: {
    sleepHours: 'часове сън',
    sleepQuality: 'качество на съня',
    generalFeeling: 'самочувствие',
    fatigueLevel: 'умора',
    muscleSoreness: 'мускулна болезненост',
    motivationLevel: 'мотивация',
    painLevel: 'болка',
    restingHr: 'пулс в покой',
    bodyWeight: 'тегло',
    illnessFlag: 'симптоми на заболяване',
    feverFlag: 'повишена температура',
  },
  metricLabels: {
    sleepHours: 'Сън',
    restingHr: 'Пулс в покой',
    bodyWeight: 'Тегло',
  },
  unknown: 'Неизвестно',
  units: {
    sleepHours: 'ч',
    restingHr: 'уд/мин',
    bodyWeight: 'кг',
  },
  profile: 'Запис от профила, НЕпотвърдена лична база',
  noProfile: 'Няма потвърдена лична база',
  confirmed: 'Изрично потвърден ориентир; не е физиологична норма',
  contextOnly: 'Контекст извън оценката; не се замества с универсална норма.',
  delta: 'Разлика с ориентира',
  flags: {
    fever_reported: 'Съобщена повишена температура',
    illness_reported: 'Съобщени симптоми на заболяване',
    extreme_general_feeling: 'Изключително лошо самочувствие',
    low_general_feeling: 'Понижено самочувствие',
    extreme_fatigue: 'Максимална умора',
    high_fatigue: 'Висока умора',
    extreme_soreness: 'Максимална мускулна болезненост',
    high_soreness: 'Изразена мускулна болезненост',
    extreme_sleep_quality: 'Най-ниско качество на съня',
    poor_sleep_quality: 'Лошо качество на съня',
    low_motivation: 'Ниската мотивация сама по себе си не е признак на заболяване',
    high_pain_legacy_threshold: 'Силна болка: предишен праг на въпросника',
    pain_reported: 'Съобщена болка',
    very_short_sleep_legacy_threshold: 'Много кратък сън: предишен праг на въпросника',
    short_sleep: 'Кратък сън',
    resting_hr_recheck: 'Пулсът спрямо базата от профила изисква повторна проверка',
  },
  flagDescription: 'Изричен отговор във въпросника; високата средна оценка не отменя този сигнал.',
  legacyThreshold: 'Използван е предишен праг на въпросника, който не е потвърдена медицинска норма.',
  hrDescription:
    'С 10 уд/мин или повече над НЕпотвърдената база от профила. Повторете съпоставимо измерване и проверете базата; това не е автоматична забрана и не отнема точки.',
  limitations: [
    'Не е медицинско разрешение, вероятност за готовност или предписание за натоварване.',
    'Равните тегла и праговете на сигналите са прозрачна политика на въпросника; физиологичната ѝ точност не е установена.',
    'V2 не променя назначения план. Съществуващата адаптация използва отделна стара скала и не отменя тези сигнали.',
  ],
}

/**
 * The wording follows the limits in FLAG_RULES. "Lowest general feeling" belongs to the answer 1
 * and "Low general feeling" to 2, while for fatigue and soreness the scale runs the other way,
 * with "Maximum" for 5 and "High" for 4. Sleep of 3.5 hours gets "Very short sleep", and 5.5 hours
 * gets "Short sleep". The text for insufficient_data says that known signals are retained. That
 * agrees with raiseFlags, which skips missing answers one by one, so a reported fever is still
 * flagged when the sleep quality is missing.
 */
const english: StateViewCopy = {
  title: 'State v2',
  scoreLabel: 'Self-report summary',
  scoreDescription:
    'Mean of six subjective answers, not a readiness percentage. Sleep duration, heart rate, weight and calendar are outside the score.',
  statuses: {
    review_required: 'Discuss the reported state',
    attention: 'Items need attention',
    no_reported_concerns: 'No questionnaire signals reported',
    insufficient_data: 'Insufficient data',
  },
  descriptions: {
    review_required: 'Reported symptoms or extreme answers take precedence over the average score.',
    attention: 'Some answers or context need checking; this is not a diagnosis or a training prohibition.',
    no_reported_concerns:
      'The answers did not trigger questionnaire flags. This does not establish readiness for training.',
    insufficient_data:
      'Required answers are missing or invalid; no average score is calculated. Known signals are retained.',
  },
  actions: {
    review_reported_signals:
      'Discuss the reported signals with your coach; the scale does not determine medical clearance.',
    complete_answers: 'Complete or correct the required answers.',
    review_attention_items: 'Review the highlighted answers and context with your coach.',
    recorded:
      'The record is available for discussion with your coach; no automatic load recommendation is made.',
  },
  complete: 'Required answers are complete; self-report accuracy is unverified.',
  missing: 'Missing required answers',
  invalid: 'Invalid required answers',
  missingContext: 'Missing context measurements',
  invalidContext: 'Invalid context measurements',
  unknownTime:
    'Measurement time or training relation is unknown; this is not established as a pre-training observation.',
  invalidTime: 'The time context is inconsistent; this cannot be treated as a pre-training observation.',
  reportedTime: 'Time and context were reported by the user, not independently verified.',
  unusableReferences: 'Unconfirmed or invalid personal references were not used.',
  fields: {
    sleepHours: 'sleep hours',
    sleepQuality: 'sleep quality',
    generalFeeling: 'general feeling',
    fatigueLevel: 'fatigue',
    muscleSoreness: 'muscle soreness',
    motivationLevel: 'motivation',
    painLevel: 'pain',
    restingHr: 'resting heart rate',
    bodyWeight: 'weight',
    illnessFlag: 'illness symptoms',
    feverFlag: 'fever',
  },
  metricLabels: {
    sleepHours: 'Sleep',
    restingHr: 'Resting heart rate',
    bodyWeight: 'Weight',
  },
  unknown: 'Unknown',
  units: {
    sleepHours: 'h',
    restingHr: 'bpm',
    bodyWeight: 'kg',
  },
  profile: 'Profile value, NOT a confirmed personal baseline',
  noProfile: 'No confirmed personal baseline',
  confirmed: 'Explicitly confirmed reference, not a physiological norm',
  contextOnly: 'Context outside the score; no universal norm is substituted.',
  delta: 'Difference from reference',
  flags: {
    fever_reported: 'Fever reported',
    illness_reported: 'Illness symptoms reported',
    extreme_general_feeling: 'Lowest general feeling',
    low_general_feeling: 'Low general feeling',
    extreme_fatigue: 'Maximum fatigue',
    high_fatigue: 'High fatigue',
    extreme_soreness: 'Maximum muscle soreness',
    high_soreness: 'High muscle soreness',
    extreme_sleep_quality: 'Lowest sleep quality',
    poor_sleep_quality: 'Poor sleep quality',
    low_motivation: 'Low motivation is not itself an illness symptom',
    high_pain_legacy_threshold: 'High pain: legacy questionnaire threshold',
    pain_reported: 'Pain reported',
    very_short_sleep_legacy_threshold: 'Very short sleep: legacy questionnaire threshold',
    short_sleep: 'Short sleep',
    resting_hr_recheck: 'Recheck heart rate against the profile baseline',
  },
  flagDescription: 'An explicit questionnaire answer; a high average does not cancel this signal.',
  legacyThreshold: 'This uses a legacy questionnaire threshold, not a validated medical norm.',
  hrDescription:
    'At least 10 bpm above an UNCONFIRMED profile baseline. Repeat a comparable measurement and check the baseline; this is not an automatic prohibition or score deduction.',
  limitations: [
    'Not medical clearance, a readiness probability or a load prescription.',
    'Equal weights and flag thresholds are an explicit questionnaire policy; physiological accuracy is not established.',
    'V2 does not change the assigned plan. Existing adaptation uses the separate legacy scale and does not override these signals.',
  ],
}

/**
 * Each language is required by the type, so `stateViewCopy.en.statuses.attention` and similar
 * lookups need no fallback for the language. The codes are different: `flags` has no general entry
 * like `reasons.unknown` in readinessPolicyCopy, so a flag code without a text here gives
 * undefined. Flag codes are also used here directly, while readinessPolicyCopy needs them
 * translated through READINESS_FLAG_REASONS first, for example from pain_reported to pain. The
 * record hands out the objects themselves and not copies, so sorting or changing `limitations` in
 * place would affect every later reader.
 */
export const stateViewCopy: Record<CopyLanguage, StateViewCopy> = {
  ru: russian,
  bg: bulgarian,
  en: english,
}
