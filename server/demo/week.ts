import { CUP_OFFSET, isStartDay } from './competitions'
import { legStrength, power, recovery, run } from './fitness-sessions'
import { type DemoAthlete, isInjured } from './people'
import type { SessionRecipe, Style } from './session-recipe'
import { combinations, controlBouts, groundWork, sparring, standingTechnique } from './wrestling-sessions'

interface DayRecipe {
  label: string
  notes: string
  sessions: (style: Style) => SessionRecipe[]
}

/** The team's week as seen from today, which is its first day; null is the day off. */
const WEEK: readonly (DayRecipe | null)[] = [
  {
    label: 'Сила и стойка',
    notes: 'Утром зал, вечером ковёр.\nМежду тренировками поесть и полежать не меньше часа.',
    sessions: style => [legStrength, standingTechnique[style]],
  },
  {
    label: 'Партер',
    notes: 'Наколенники обязательны.',
    sessions: style => [groundWork[style]],
  },
  {
    label: 'Кросс и восстановление',
    notes: 'Лёгкий день: не добавляйте от себя.',
    sessions: () => [run, recovery],
  },
  {
    label: 'Спарринги',
    notes: 'Взвешивание до разминки. Каппа, чистая форма, вода на месте.',
    sessions: () => [sparring],
  },
  {
    label: 'Скорость и связки',
    notes: 'Качество важнее объёма.',
    sessions: () => [power, combinations],
  },
  null,
  {
    label: 'Контрольные схватки',
    notes: 'Приходим за 40 минут. Пары вывешены у входа в зал.',
    sessions: () => [controlBouts],
  },
]

/** Null on a day off, at a start and once the cup is over. */
export function getDayRecipe(athlete: DemoAthlete, offset: number): DayRecipe | null {
  if (offset >= CUP_OFFSET || isStartDay(athlete, offset)) return null
  return WEEK[((offset % 7) + 7) % 7] ?? null
}

export function getSessionRecipes(athlete: DemoAthlete, offset: number): SessionRecipe[] {
  const style = athlete.discipline === 'Греко-римская борьба' ? 'greco-roman' : 'freestyle'
  return getDayRecipe(athlete, offset)?.sessions(style) ?? []
}

/** The sessions that take place. */
export function getHeldSessions(athlete: DemoAthlete, offset: number): SessionRecipe[] {
  return getSessionRecipes(athlete, offset).filter(
    session => findCancellation(athlete, offset, session) === null,
  )
}

interface Cancellation {
  offset: number
  session: SessionRecipe['name']
  /** The whole team when absent. */
  login?: string
  reason: string
}

const CANCELLATIONS: Cancellation[] = [
  { offset: -5, session: run.name, reason: 'Гроза и скользкая трасса. Отдыхаем до вечера.' },
  {
    offset: 0,
    session: standingTechnique.freestyle.name,
    login: 'ilya',
    reason: 'Сегодня приём у врача, колено не грузим.',
  },
  {
    offset: 3,
    session: sparring.name,
    login: 'magomed',
    reason: 'Сначала восстановление, спарринги — на следующей неделе.',
  },
]

const FULL_CONTACT: readonly SessionRecipe[] = [sparring, controlBouts]

/** Why the coach has called the session off; null when it takes place. */
export function findCancellation(
  athlete: DemoAthlete,
  offset: number,
  session: SessionRecipe,
): string | null {
  if (isInjured(athlete, offset) && FULL_CONTACT.includes(session))
    return 'Без схваток, пока не разрешит врач.'
  const cancellation = CANCELLATIONS.find(
    candidate =>
      candidate.offset === offset &&
      candidate.session === session.name &&
      (candidate.login ?? athlete.login) === athlete.login,
  )
  return cancellation?.reason ?? null
}
