/*
 * A fixed list of competitions, placed relative to today, serves two purposes. `isCompetitionDay`
 * tells the generator of athlete days when a competition replaces training, and `saveCompetitions`
 * stores the competitions with a plan for each participant. Both ask `getPriority`, so the history
 * and the stored plans agree on who takes part.
 */
import { addDays } from '../../src/lib/dates'
import type { Competition } from '../../src/types/training'
import type { Server } from '../server'
import { type Character, DEMO_ATHLETES, type DemoAthlete } from './people'

/** The day of the cup, the competition for which the team is preparing, counted from today. */
export const CUP_OFFSET = 12

interface DemoCompetition extends Omit<Competition, 'startDate'> {
  offset: number
  /** Returns how important the competition is for an athlete, or null for one who doesn't take part. */
  getPriority: (character: Character) => string | null
}

/**
 * The demo calendar ends 14 days after today, so the last two entries are stored as upcoming
 * competitions but don't affect the generated days.
 */
const DEMO_COMPETITIONS: DemoCompetition[] = [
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
    // Only these two characters compete here. At offset -19 `isCompetitionDay` is true for a
    // steady athlete and false for an overreached one.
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

/** Returns true if the athlete competes on this day. There is no training then. */
export function isCompetitionDay({ character }: DemoAthlete, offset: number): boolean {
  return DEMO_COMPETITIONS.some(start => start.offset === offset && start.getPriority(character) !== null)
}

export function saveCompetitions({ records, today }: Server): void {
  // Taking `offset` and `getPriority` out leaves only the fields of the record. The date is
  // computed from the offset instead.
  for (const { offset, getPriority, ...competition } of DEMO_COMPETITIONS) {
    const startDate = addDays(today(), offset)
    records.save('competition', { ...competition, startDate })
    for (const { id, login, character } of DEMO_ATHLETES) {
      const priority = getPriority(character)
      if (!priority) continue
      // Competition and login together make the id unique, such as `start-cup-ilya`. Title and
      // date are repeated from the competition, so a change to one record has to be made in the
      // other too.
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
