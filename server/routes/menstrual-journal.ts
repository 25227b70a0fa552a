import { type Context, Hono } from 'hono'
import { isUuid } from '../../src/lib/ids'
import type {
  MenstrualConsent,
  MenstrualEpisode,
  MenstrualImpact,
  MenstrualJournalState,
} from '../../src/types/menstrual-journal'
import { requireAthlete, requireCoachedAthlete, type SignedIn } from '../access'
import { type Input, readInput } from '../input'
import { expectVersion, type Records } from '../records'
import { Refusal } from '../refusal'
import type { Server } from '../server'

const IMPACTS: readonly MenstrualImpact[] = ['unknown', 'none', 'mild', 'moderate', 'severe']

/** The journal of the cycle, which an athlete keeps and may share with the coach. */
export function menstrualJournalRoutes(server: Server): Hono<SignedIn> {
  const { records } = server
  const routes = new Hono<SignedIn>()
  const self = (c: Context<SignedIn>) => requireAthlete(c, 'Only athlete accounts have a cycle journal')
  const answerJournal = (c: Context, athleteId: string) => answerPrivately(c, readJournal(records, athleteId))

  routes.get('/menstrual-journal', c => answerJournal(c, self(c)))

  routes.put('/menstrual-journal/consent', async c => {
    const athleteId = self(c)
    const input = await readInput(c)
    const enabled = input.flag('enabled')
    const shareWithCoach = input.flag('shareWithCoach') && enabled
    const consent = { id: athleteId, athleteId, enabled, shareWithCoach }
    records.saveVersion('menstrual-consent', consent, readVersion(input))
    return answerJournal(c, athleteId)
  })

  routes.put('/menstrual-journal/episodes/:episodeId', async c => {
    const athleteId = self(c)
    const input = await readInput(c)
    const consent = readConsent(records, athleteId)
    expectVersion(consent.version, readVersion(input, 'consentVersion'))
    if (!consent.enabled) throw new Refusal(409, 'Журнал выключен. Обновите его и включите сбор записей.')

    const id = c.req.param('episodeId')
    if (!isUuid(id)) throw new Refusal(400, 'The id of an episode must be a UUID')
    const known = records.find('menstrual-episode', id)
    if (known && known.athleteId !== athleteId) throw new Refusal(404, 'Episode not found')
    const episode = { id, athleteId, ...readEpisode(input, server.latestToday()) }
    records.saveVersion('menstrual-episode', episode, readVersion(input))
    return answerJournal(c, athleteId)
  })

  // Deleting twice, after a lost answer for example, is no failure. It needs no consent either.
  routes.delete('/menstrual-journal/episodes/:episodeId', async c => {
    const athleteId = self(c)
    const expectedVersion = readVersion(await readInput(c))
    const episode = records.find('menstrual-episode', c.req.param('episodeId'))
    if (episode?.athleteId === athleteId) {
      expectVersion(records.version('menstrual-episode', episode.id), expectedVersion)
      records.remove('menstrual-episode', episode.id)
    }
    return answerJournal(c, athleteId)
  })

  // The consent speaks of the coach, so it opens the journal to nobody else. Whether there is one stays private.
  routes.get('/coach/athletes/:athleteId/menstrual-journal', c => {
    const athleteId = requireCoachedAthlete(c, records)
    if (c.get('user').role !== 'coach') throw new Refusal(403, 'Only coach accounts can view a cycle journal')
    const { consent, episodes } = readJournal(records, athleteId)
    return answerPrivately(c, { episodes: consent.shareWithCoach ? episodes : [] })
  })

  return routes
}

/** Neither a browser nor anything on the way keeps a copy. */
function answerPrivately(c: Context, answer: Partial<MenstrualJournalState>): Response {
  c.header('Cache-Control', 'no-store')
  return c.json(answer)
}

function readJournal(records: Records, athleteId: string): MenstrualJournalState {
  const episodes = records.list('menstrual-episode', { athleteId }).map(({ athleteId: _, ...episode }) => ({
    ...episode,
    version: records.version('menstrual-episode', episode.id),
  }))
  return { consent: readConsent(records, athleteId), episodes }
}

/** Nothing is collected before the athlete has agreed. */
function readConsent(records: Records, athleteId: string): MenstrualConsent {
  const { enabled = false, shareWithCoach = false } = records.find('menstrual-consent', athleteId) ?? {}
  return { enabled, shareWithCoach, version: records.version('menstrual-consent', athleteId) }
}

function readEpisode(input: Input, latestToday: string): Omit<MenstrualEpisode, 'id' | 'version'> {
  const startDate = input.day('startDate')
  const endDate = input.dayOrNull('endDate')
  if (startDate > latestToday) throw new Refusal(400, 'startDate must be today or earlier')
  if (endDate && (endDate < startDate || endDate > latestToday)) {
    throw new Refusal(400, 'endDate must be a day from startDate to today')
  }
  const painLevel = input.wholeOrNull('painLevel', 0, 10)
  return { startDate, endDate, painLevel, impact: input.oneOf('impact', IMPACTS) }
}

function readVersion(input: Input, name = 'expectedVersion'): number {
  return input.whole(name, 0, Number.MAX_SAFE_INTEGER)
}
