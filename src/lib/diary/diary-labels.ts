/*
 * Maps the answers of a session diary and the decisions of a coach response to the Russian words
 * shown for them. Every table is a Record over a union type, so a value added to the type doesn't
 * compile until it has a label. The diary formatters look labels up by key and add the separators
 * themselves.
 */
import type {
  CoachDiaryResponseDecision,
  DiaryBlocker,
  DiaryBodyArea,
  DiaryCompletion,
  DiaryRestrictionChange,
  DiaryRestrictionImpact,
  DiarySide,
  DiarySuccessAspect,
} from '../../types/diary'

/** Forms offer the choices in the order of these tables, and a stored diary lists them in the same order. */

export const ATHLETE_DIARY_COMPLETION_LABELS: Record<DiaryCompletion, string> = {
  completed: 'По плану',
  modified: 'С изменениями',
  partial: 'Выполнена частично',
  missed: 'Не выполнена',
}

/**
 * There is no entry for an empty selection: formatAthleteDiarySuccesses writes "не отмечено"
 * instead.
 */
export const ATHLETE_DIARY_SUCCESS_LABELS: Record<DiarySuccessAspect, string> = {
  coach_task: 'Задание тренера',
  movement_quality: 'Качество движений',
  strength_block: 'Силовая часть',
  working_pace: 'Рабочий темп',
}

/**
 * "none" has to be in the list to be shown, because formatAthleteDiaryBlockers returns an empty
 * text for an empty list.
 */
export const ATHLETE_DIARY_BLOCKER_LABELS: Record<DiaryBlocker, string> = {
  none: 'Ничего',
  fatigue: 'Усталость',
  pain_or_restriction: 'Боль или ограничение',
  time_or_conditions: 'Время или условия',
  unclear_task: 'Непонятное задание',
}

/**
 * The keys of a restriction must not contain spaces: its four values are joined with spaces and
 * split at them again.
 */
export const ATHLETE_DIARY_BODY_AREA_LABELS: Record<DiaryBodyArea, string> = {
  ankle_or_foot: 'Голеностоп и стопа',
  knee: 'Колено',
  hip: 'Тазобедренная область',
  back: 'Спина',
  shoulder: 'Плечо',
  elbow_or_wrist: 'Локоть или кисть',
  neck_or_head: 'Шея или голова',
  other: 'Другая область',
}

export const ATHLETE_DIARY_SIDE_LABELS: Record<DiarySide, string> = {
  unspecified: 'Не указана',
  left: 'Левая',
  right: 'Правая',
  both: 'Обе стороны',
}

export const ATHLETE_DIARY_RESTRICTION_CHANGE_LABELS: Record<DiaryRestrictionChange, string> = {
  appeared: 'Появилось сегодня',
  unchanged: 'Без изменений',
  improved: 'Стало легче',
  worsened: 'Усилилось во время работы',
}

export const ATHLETE_DIARY_RESTRICTION_IMPACT_LABELS: Record<DiaryRestrictionImpact, string> = {
  reduced_selected_work: 'Сокращены отдельные подходы',
  reduced_session: 'Снижен объём всей сессии',
  avoided_contact_or_support: 'Исключён контакт или опора',
  stopped_session: 'Тренировка остановлена',
}

/**
 * isContactStop compares an unknown value with "stop_contact_work", so the compiler doesn't notice
 * if only the key is renamed here.
 */
export const COACH_DIARY_RESPONSE_DECISION_LABELS: Record<CoachDiaryResponseDecision, string> = {
  no_change: 'Без изменений',
  adjust_next_session: 'Изменить следующую тренировку',
  stop_contact_work: 'Остановить контактную работу',
  discuss_in_person: 'Обсудить лично',
}
