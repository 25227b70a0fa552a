/*
 * Holds the texts of recommendations and reasons in three languages, and the table that leads from
 * a flag code to a reason. A flag code is first translated into a reason code, which is then the
 * key of the text in the chosen language. Both severities of an answer share one reason, so the
 * text does not tell them apart. The Russian object sets the shape that the other two languages
 * must follow.
 */
import type { CopyLanguage } from '../copy-language'

/**
 * Texts for recommendations, which consist of an action and its reasons. Only the actions end with a full
 * stop.
 */
const russian = {
  actions: {
    planned: 'Плановая нагрузка по текущей анкете.',
    reduce: 'Снизить нагрузку.',
    hold: 'Отложить тренировку из-за текущих показателей.',
  },
  reasons: {
    fever: 'Отмечена повышенная температура',
    illness: 'Есть симптомы болезни',
    general_feeling: 'Плохое самочувствие',
    fatigue: 'Выраженная усталость',
    soreness: 'Выраженная мышечная болезненность',
    sleep_quality: 'Плохое качество сна',
    motivation: 'Низкая мотивация',
    pain: 'Отмечена боль',
    sleep_hours: 'Недостаточно сна',
    resting_hr: 'Пульс выше ориентира профиля; перепроверьте измерение',
    low_score: 'Снижена совокупная оценка самочувствия',
    competition_taper: 'В историческом расчёте учтена подводка к соревнованию',
    competition_recovery: 'В историческом расчёте учтён восстановительный период',
    competition_phase: 'В историческом расчёте учтён этап подготовки',
    competition_priority_A: 'В историческом расчёте учтён приоритет соревнования',
    unknown: 'Учтены показатели анкеты',
  },
}

/**
 * The texts are inferred as plain strings, so a translation must have the same keys but can have
 * other words. With `as const` the type would demand the Russian words themselves.
 */
export type ReadinessPolicyCopy = typeof russian
/**
 * Follows the keys of the Russian object, which is also the one that isReasonCode checks at run
 * time. A new reason therefore does not compile until the other languages have it too.
 */
export type ReadinessReasonCode = keyof ReadinessPolicyCopy['reasons']

/**
 * The competition reasons are left out of recommendations but still need texts here, because
 * mobileReadinessReasonLabels shows every stored reason. `unknown` is the fallback for codes that
 * have no text of their own.
 */
const bulgarian: ReadinessPolicyCopy = {
  actions: {
    planned: 'Планирано натоварване според текущия въпросник.',
    reduce: 'Намалете натоварването.',
    hold: 'Отложете тренировката поради текущите показатели.',
  },
  reasons: {
    fever: 'Отбелязана е повишена температура',
    illness: 'Има симптоми на заболяване',
    general_feeling: 'Лошо самочувствие',
    fatigue: 'Изразена умора',
    soreness: 'Изразена мускулна болезненост',
    sleep_quality: 'Лошо качество на съня',
    motivation: 'Ниска мотивация',
    pain: 'Отбелязана е болка',
    sleep_hours: 'Недостатъчен сън',
    resting_hr: 'Пулсът е над ориентира в профила; проверете измерването',
    low_score: 'Понижена обща оценка на самочувствието',
    competition_taper: 'В историческата оценка е отчетена подготовката преди състезание',
    competition_recovery: 'В историческата оценка е отчетен възстановителният период',
    competition_phase: 'В историческата оценка е отчетен етапът на подготовка',
    competition_priority_A: 'В историческата оценка е отчетен приоритетът на състезанието',
    unknown: 'Отчетени са показателите от въпросника',
  },
}

/**
 * The reasons are joined with semicolons, and the full stop is added afterwards. A red entry with
 * the reasons fatigue and sleep_hours gives "Postpone training because of the current indicators.
 * High fatigue; Insufficient sleep."
 */
const english: ReadinessPolicyCopy = {
  actions: {
    planned: 'Planned load according to the current check-in.',
    reduce: 'Reduce the load.',
    hold: 'Postpone training because of the current indicators.',
  },
  reasons: {
    fever: 'Elevated temperature reported',
    illness: 'Illness symptoms reported',
    general_feeling: 'Poor general feeling',
    fatigue: 'High fatigue',
    soreness: 'High muscle soreness',
    sleep_quality: 'Poor sleep quality',
    motivation: 'Low motivation',
    pain: 'Pain reported',
    sleep_hours: 'Insufficient sleep',
    resting_hr: 'Heart rate exceeds the profile reference; recheck the measurement',
    low_score: 'Lower combined wellbeing score',
    competition_taper: 'The historical calculation used pre-competition taper context',
    competition_recovery: 'The historical calculation used recovery-period context',
    competition_phase: 'The historical calculation used preparation-phase context',
    competition_priority_A: 'The historical calculation used competition-priority context',
    unknown: 'Check-in indicators considered',
  },
}

/**
 * The Record type requires an entry for each language, so lookups by language need no fallback.
 */
export const readinessPolicyCopy: Record<CopyLanguage, ReadinessPolicyCopy> = {
  ru: russian,
  bg: bulgarian,
  en: english,
}

/** The reason for each flag. Flags of the same answer have the same reason. */
export const READINESS_FLAG_REASONS: ReadonlyMap<string, ReadinessReasonCode> = new Map([
  ['fever_reported', 'fever'],
  ['illness_reported', 'illness'],
  ['extreme_general_feeling', 'general_feeling'],
  ['low_general_feeling', 'general_feeling'],
  ['extreme_fatigue', 'fatigue'],
  ['high_fatigue', 'fatigue'],
  ['extreme_soreness', 'soreness'],
  ['high_soreness', 'soreness'],
  ['extreme_sleep_quality', 'sleep_quality'],
  ['poor_sleep_quality', 'sleep_quality'],
  ['low_motivation', 'motivation'],
  ['high_pain_legacy_threshold', 'pain'],
  ['pain_reported', 'pain'],
  ['very_short_sleep_legacy_threshold', 'sleep_hours'],
  ['short_sleep', 'sleep_hours'],
  ['resting_hr_recheck', 'resting_hr'],
])
