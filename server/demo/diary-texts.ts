import type {
  CoachDiaryResponseDecision,
  DiaryBlocker,
  DiaryCompletion,
  DiaryRestrictionChange,
} from '../../src/types/diary'
import type { Texts, WorkoutType } from './session-template'

/**
 * Replaces "{male|female}" by the ending for the athlete: "Не выспал{ся|ась}" (didn't get enough sleep)
 * becomes "Не выспался" or "Не выспалась".
 */
export function inflect(text: string, isWoman: boolean): string {
  return text.replace(/\{([^|}]*)\|([^}]*)\}/g, isWoman ? '$2' : '$1')
}

type Blocker = Exclude<DiaryBlocker, 'none'>

/** Something that went wrong in a training session, and how it changed the session. */
export interface Setback {
  comment: string
  completion: DiaryCompletion
  /** The share of the planned minutes that the athlete has trained. */
  share: number
  minutesLate?: number
  /** Whether an existing pain has changed. Unchanged if this is missing. */
  painChange?: DiaryRestrictionChange
}

type Setbacks = readonly [Setback, ...Setback[]]

const setback =
  (completion: DiaryCompletion) =>
  (comment: string, share: number, minutesLate = 0): Setback => ({ comment, completion, share, minutesLate })

const changed = setback('modified')
const cutShort = setback('partial')
const done = (comment: string, minutesLate = 0) => setback('completed')(comment, 1, minutesLate)

/**
 * What athletes write in their diary, by problem and type of session. The texts about pain are about the
 * right knee, because one athlete is recovering from a knee injury.
 */
export const SETBACKS: Record<Blocker, Record<WorkoutType, Setbacks>> = {
  fatigue: {
    strength: [
      done('Вес тот же, а ощущается на десять килограммов тяжелее.'),
      done('Ноги ватные с разминки, скорости нет.'),
      changed('Не выспал{ся|ась}, голова тяжёлая. В каждом упражнении убрал{|а} последний подход.', 0.85),
      cutShort('Сил хватило на половину работы, дальше техника разваливалась.', 0.65),
    ],
    wrestling: [
      done('Руки забились уже на втором раунде, дальше работал{|а} без скорости.'),
      done('Не выспал{ся|ась}, голова тяжёлая. Сделал{|а}, но без качества.'),
      done('Чувствую, что не восстанавливаюсь между тренировками.'),
      changed('Ноги не идут в атаку. Последний раунд пропустил{|а}.', 0.9),
      cutShort('С середины просто держал{ся|ась}, тренер отпустил раньше.', 0.7),
    ],
    'outdoor-run': [
      done('Темп обычный, а пульс на десять ударов выше.'),
      changed('Ноги тяжёлые, последний километр прош{ёл|ла} шагом.', 1),
    ],
    'pool-swim': [done('Тело тяжёлое, плавал{|а} совсем медленно.'), done('Чуть не уснул{|а} на растяжке.')],
  },
  pain_or_restriction: {
    strength: [
      changed('Колено тянет в нижней точке, работал{|а} до параллели.', 0.95),
      cutShort('Колено отозвалось после разминки, нагрузку на ноги снял{|а}.', 0.7),
    ],
    wrestling: [
      changed('Колено тянет при скручивании, в правую сторону не работал{|а}.', 0.95),
      cutShort('В колене щёлкнуло на забегании, дальше только руки и захваты.', 0.75),
    ],
    'outdoor-run': [changed('На спуске колено заныло, последний километр прош{ёл|ла} шагом.', 1)],
    'pool-swim': [changed('Колено немного отекло, плавал{|а} на руках.', 1)],
  },
  time_or_conditions: {
    strength: [
      changed('Зал освободили на 20 минут позже, отдых между подходами сократил{|а}.', 0.85, 20),
      cutShort('Зачёт в университете, приш{ёл|ла} на полчаса позже и не всё успел{|а}.', 0.65, 30),
    ],
    wrestling: [
      done('Не хватило партнёров моего веса, работал{|а} с лёгкими.'),
      changed('Ковёр освободили на 20 минут позже, последний раунд сняли.', 0.85, 20),
      cutShort('Зачёт в университете, приш{ёл|ла} ко второй части.', 0.6, 30),
    ],
    'outdoor-run': [done('Трассу перекрыли, бегал{|а} по стадиону.')],
    'pool-swim': [done('Дорожку дали на 20 минут позже.', 20)],
  },
  unclear_task: {
    strength: [done('Не понял{|а}, сколько отдыхать между подходами. Отдыхал{|а} две минуты.')],
    wrestling: [done('Не понял{|а}, сколько отдыхать между раундами. Отдыхал{|а} минуту.')],
    'outdoor-run': [done('Не понял{|а}, держать темп или пульс. Держал{|а} пульс.')],
    'pool-swim': [done('Не понял{|а}, сколько плавать. Плавал{|а} полчаса.')],
  },
}

/** How the coach responds to each problem. */
export const COACH_RESPONSES: Record<Blocker, { decision: CoachDiaryResponseDecision; messages: Texts }> = {
  fatigue: {
    decision: 'adjust_next_session',
    messages: [
      'На следующей тренировке снимаем пятую часть объёма. Напомни мне в начале.',
      'Перед следующей разминкой скажи, как ноги. Решим на месте.',
      'Вижу. Следующую тренировку делаешь вполсилы, без добавок от себя.',
      'Сегодня лечь до одиннадцати. Следующий объём я сокращу.',
      'Хорошо, что написал{|а}. Тяжёлую часть в следующий раз заменю техникой.',
    ],
  },
  pain_or_restriction: {
    decision: 'stop_contact_work',
    messages: [
      'Схваток пока не берёшь, только техника. Колено покажи врачу сегодня.',
      'Правильно, что не терпел{|а}. К схваткам вернёмся после осмотра.',
      'Без схваток ещё неделю. Лёд после каждой тренировки.',
    ],
  },
  time_or_conditions: {
    decision: 'no_change',
    messages: [
      'Бывает. Навёрстывать не нужно, идём дальше по плану.',
      'Принято, план не меняем.',
      'Ничего страшного, следующая тренировка по расписанию.',
    ],
  },
  unclear_task: {
    decision: 'discuss_in_person',
    messages: [
      'Подойди перед следующей тренировкой, покажу по часам.',
      'Давай обсудим перед разминкой, чтобы больше не гадать.',
    ],
  },
}

/** A report with a fixed text. All other reports are random. */
export interface ScriptedReport extends Setback {
  blocker: DiaryBlocker
  rpe?: number
  /** The coach's response, if there is one already. */
  coachResponse?: { decision: CoachDiaryResponseDecision; message: string }
}

/** Today's reports with a fixed text, by login. Ilya reports pain that needs a response by a coach. */
export const SCRIPTED_REPORTS_TODAY: Partial<Record<string, ScriptedReport>> = {
  ilya: {
    blocker: 'pain_or_restriction',
    painChange: 'worsened',
    ...cutShort('Колено разболелось на втором подходе, ноги дальше не нагружал.', 0.6),
  },
}

/** Yesterday's reports with a fixed text, by login. */
export const SCRIPTED_REPORTS_YESTERDAY: Partial<Record<string, ScriptedReport>> = {
  artyom: {
    blocker: 'fatigue',
    ...done('Третья схватка далась тяжело: ноги забились, в концовке просто держался.'),
    coachResponse: {
      decision: 'adjust_next_session',
      message:
        'Вижу усталость после контрольных. В приседе сегодня вес меньше, хват оставляем. Вечером напиши, как ноги.',
    },
  },
  magomed: {
    blocker: 'fatigue',
    rpe: 9,
    ...done('Доборолся до конца, но в начале каждой схватки нет скорости.'),
  },
  alina: { blocker: 'none', ...done('Темп держала до конца, обе концовки выиграла.') },
}
