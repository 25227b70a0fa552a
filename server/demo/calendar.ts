import { addDays } from '../../src/lib/dates'

const FIRST_OFFSET = -70
const LAST_OFFSET = 14

/**
 * A day of the demo data. The `offset` counts the days from today, so that the team is always at the same
 * point of its season.
 */
export interface DemoDay {
  offset: number
  date: string
}

export function createCalendar(today: string): DemoDay[] {
  return Array.from({ length: LAST_OFFSET - FIRST_OFFSET + 1 }, (_, index) => {
    const offset = FIRST_OFFSET + index
    return { offset, date: addDays(today, offset) }
  })
}

/** Converts a date and a time in the time zone of this computer to a timestamp. */
export function toTimestamp(date: string, time: string): string {
  return new Date(`${date}T${time}:00`).toISOString()
}

export function addMinutes(timestamp: string, minutes: number): string {
  return new Date(Date.parse(timestamp) + Math.round(minutes) * 60_000).toISOString()
}

export interface Phase {
  name: string
  templateName: string
  /** The planned number of sets is multiplied by `volume`, the planned weights by `intensity`. */
  volume: number
  intensity: number
}

const PHASES: [until: number, phase: Phase][] = [
  [-43, { name: 'Базовый этап', templateName: 'Сбор «Фундамент»', volume: 1.15, intensity: 0.92 }],
  [-22, { name: 'Специальная подготовка', templateName: 'Сбор «Темп»', volume: 1, intensity: 1 }],
  [
    -1,
    {
      name: 'Предсоревновательный этап',
      templateName: 'Подготовка к Кубку Поволжья',
      volume: 0.95,
      intensity: 1.05,
    },
  ],
  [
    6,
    {
      name: 'Предсоревновательный этап',
      templateName: 'Последняя ударная неделя',
      volume: 1,
      intensity: 1.08,
    },
  ],
  [
    LAST_OFFSET,
    { name: 'Подводка', templateName: 'Подводка к Кубку Поволжья', volume: 0.6, intensity: 0.95 },
  ],
]

export function getPhase(offset: number): Phase {
  const [, phase] = PHASES.find(([until]) => offset <= until) ?? PHASES[0] ?? []
  if (!phase) throw new Error('The calendar has no phases')
  return phase
}
