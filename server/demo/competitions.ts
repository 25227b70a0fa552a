import { addDays } from '../../src/lib/dates'
import type { Competition } from '../../src/types/training'
import type { Server } from '../server'
import { type Character, DEMO_ATHLETES, type DemoAthlete } from './people'

/** The day of the cup that the team prepares for. */
export const CUP_OFFSET = 12

interface Start extends Omit<Competition, 'startDate'> {
  offset: number
  /** How much the start matters to an athlete of this character; null for one who stays at home. */
  getPriority: (character: Character) => string | null
}

const STARTS: Start[] = [
  {
    offset: -47,
    id: 'start-spring',
    title: 'Открытый турнир памяти Ивана Рогова',
    location: 'Самара',
    ageGroup: 'Взрослые',
    getPriority: character => (character === 'back from injury' ? null : 'C'),
  },
  {
    offset: -19,
    id: 'start-region',
    title: 'Первенство области',
    location: 'Тольятти',
    ageGroup: 'До 23 лет',
    getPriority: character => (character === 'eager' || character === 'steady' ? 'B' : null),
  },
  {
    offset: CUP_OFFSET,
    id: 'start-cup',
    title: 'Кубок Поволжья',
    location: 'Казань',
    ageGroup: 'Взрослые',
    getPriority: character => (character === 'back from injury' ? null : 'A'),
  },
  {
    offset: 40,
    id: 'start-camp',
    title: 'Международный турнир «Золотой ковёр»',
    location: 'Махачкала',
    ageGroup: 'Взрослые',
    getPriority: character => (character === 'never reports' ? null : 'B'),
  },
  {
    offset: 83,
    id: 'start-national',
    title: 'Чемпионат страны',
    location: 'Красноярск',
    ageGroup: 'Взрослые',
    getPriority: () => 'A',
  },
]

/** Whether the athlete competes that day; there is no training then. */
export function isStartDay({ character }: DemoAthlete, offset: number): boolean {
  return STARTS.some(start => start.offset === offset && start.getPriority(character) !== null)
}

export function createCompetitions({ records, today }: Server): void {
  for (const { offset, getPriority, ...competition } of STARTS) {
    const startDate = addDays(today(), offset)
    records.save('competition', { ...competition, startDate })
    for (const { id, login, character } of DEMO_ATHLETES) {
      const priority = getPriority(character)
      if (!priority) continue
      records.save('competition-plan', {
        id: `${competition.id}-${login}`,
        athleteId: id,
        competitionId: competition.id,
        competitionTitle: competition.title,
        priority,
        competitionStartDate: startDate,
      })
    }
  }
}
