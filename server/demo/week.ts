import { CUP_OFFSET, isCompetitionDay } from './competitions'
import { legStrength, power, recovery, run } from './fitness-sessions'
import { type DemoAthlete, isInjured } from './people'
import type { SessionTemplate, Style } from './session-template'
import { combinations, controlBouts, groundWork, sparring, standingTechnique } from './wrestling-sessions'

interface DayTemplate {
  label: string
  notes: string
  sessions: (style: Style) => SessionTemplate[]
}

/** The training week of the team. The first entry is today. Null is a day off. */
const WEEK: readonly (DayTemplate | null)[] = [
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

/** Returns null on days off, on competition days and after the cup. */
export function findDayTemplate(athlete: DemoAthlete, offset: number): DayTemplate | null {
  if (offset >= CUP_OFFSET || isCompetitionDay(athlete, offset)) return null
  return WEEK[((offset % 7) + 7) % 7] ?? null
}

/** Returns all sessions of the day, including cancelled ones. */
export function listPlannedSessions(athlete: DemoAthlete, offset: number): SessionTemplate[] {
  const style = athlete.discipline === 'Греко-римская борьба' ? 'greco-roman' : 'freestyle'
  return findDayTemplate(athlete, offset)?.sessions(style) ?? []
}

/** Returns the sessions of the day that aren't cancelled. */
export function listHeldSessions(athlete: DemoAthlete, offset: number): SessionTemplate[] {
  return listPlannedSessions(athlete, offset).filter(
    session => findCancellationReason(athlete, offset, session) === null,
  )
}

interface Cancellation {
  offset: number
  session: SessionTemplate['name']
  /**
   * The login of the only athlete whose session is cancelled. If missing, the session is cancelled for the
   * whole team.
   */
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

const FULL_CONTACT: readonly SessionTemplate[] = [sparring, controlBouts]

/** Returns why the coach has cancelled the session, or null if it takes place. */
export function findCancellationReason(
  athlete: DemoAthlete,
  offset: number,
  session: SessionTemplate,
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
