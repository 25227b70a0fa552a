/*
 * Saves the consent and three past episodes of one athlete, with dates counted back from the
 * server's current day.
 */
import { randomUUID } from 'node:crypto'
import { addDays } from '../../src/lib/dates'
import type { MenstrualImpact } from '../../src/types/menstrual-journal'
import type { Server } from '../server'

/** This athlete keeps a menstrual cycle journal and doesn't share it with her coach. */
const ATHLETE_ID = 'athlete-vera'

/**
 * Offsets are days from today. The last row starts 9 days ago and, with 5 days, ends 5 days ago. A
 * null pain level means that none was entered.
 */
const EPISODES: [offset: number, days: number, painLevel: number | null, impact: MenstrualImpact][] = [
  [-66, 5, 3, 'mild'],
  [-38, 4, null, 'none'],
  [-9, 5, 5, 'moderate'],
]

export function saveMenstrualJournal({ records, today }: Server): void {
  const athleteId = ATHLETE_ID
  records.save('menstrual-consent', { id: athleteId, athleteId, enabled: true, shareWithCoach: false })
  for (const [offset, days, painLevel, impact] of EPISODES) {
    const startDate = addDays(today(), offset)
    // The start date is itself the first day, hence the minus one.
    const endDate = addDays(startDate, days - 1)
    records.save('menstrual-episode', { id: randomUUID(), athleteId, startDate, endDate, painLevel, impact })
  }
}
