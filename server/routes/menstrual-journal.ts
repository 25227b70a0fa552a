import { type Context, Hono } from 'hono'
import { isUuid } from '../../src/lib/ids'
import type {
  MenstrualConsent,
  MenstrualEpisode,
  MenstrualImpact,
  MenstrualJournalState,
} from '../../src/types/menstrual-journal'
import { type AuthenticatedEnv, requireAthleteId, requireCoachedAthleteId } from '../access'
import { Refusal } from '../http-error'
import { type Input, readInput } from '../input'
import { type Records, requireCurrentVersion } from '../records'
import type { Server } from '../server'

const IMPACTS: readonly MenstrualImpact[] = ['unknown', 'none', 'mild', 'moderate', 'severe']

/** The menstrual cycle journal of an athlete, who may share it with the coach. */
export function menstrualJournalRoutes(server: Server): Hono<AuthenticatedEnv> {
  const { records } = server
  const routes = new Hono<AuthenticatedEnv>()
  const requireSelf = (c: Context<AuthenticatedEnv>) =>
    requireAthleteId(c, 'Only athlete accounts have a cycle journal')
  const respondWithJournal = (c: Context, athleteId: string) =>
    respondWithoutCaching(c, readJournal(records, athleteId))

  routes.get('/menstrual-journal', c => respondWithJournal(c, requireSelf(c)))

  routes.put('/menstrual-journal/consent', async c => {
    const athleteId = requireSelf(c)
    const input = await readInput(c)
    const enabled = input.boolean('enabled')
    const shareWithCoach = input.boolean('shareWithCoach') && enabled
    const consent = { id: athleteId, athleteId, enabled, shareWithCoach }
    records.saveIfUnchanged('menstrual-consent', consent, readVersion(input))
    return respondWithJournal(c, athleteId)
  })

  routes.put('/menstrual-journal/episodes/:episodeId', async c => {
    const athleteId = requireSelf(c)
    const input = await readInput(c)
    const consent = readConsent(records, athleteId)
    requireCurrentVersion(consent.version, readVersion(input, 'consentVersion'))
    if (!consent.enabled) throw new Refusal(409, 'Журнал выключен. Обновите его и включите сбор записей.')

    const id = c.req.param('episodeId')
    if (!isUuid(id)) throw new Refusal(400, 'The id of an episode must be a UUID')
    const storedEpisode = records.find('menstrual-episode', id)
    if (storedEpisode && storedEpisode.athleteId !== athleteId) throw new Refusal(404, 'Episode not found')
    const episode = { id, athleteId, ...readEpisode(input, server.latestTodayWorldwide()) }
    records.saveIfUnchanged('menstrual-episode', episode, readVersion(input))
    return respondWithJournal(c, athleteId)
  })

  // Succeeds even if the episode was already deleted, because the client may repeat the request after a lost
  // response. The athlete can also delete episodes after switching the journal off.
  routes.delete('/menstrual-journal/episodes/:episodeId', async c => {
    const athleteId = requireSelf(c)
    const expectedVersion = readVersion(await readInput(c))
    const episode = records.find('menstrual-episode', c.req.param('episodeId'))
    if (episode?.athleteId === athleteId) {
      requireCurrentVersion(records.getVersion('menstrual-episode', episode.id), expectedVersion)
      records.delete('menstrual-episode', episode.id)
    }
    return respondWithJournal(c, athleteId)
  })

  // Returns no episodes if the athlete doesn't share the journal. The coach can't tell this from an empty
  // journal. Admins have no access, because the athlete only agrees to share the journal with the coach.
  routes.get('/coach/athletes/:athleteId/menstrual-journal', c => {
    const athleteId = requireCoachedAthleteId(c, records)
    if (c.get('user').role !== 'coach') throw new Refusal(403, 'Only coach accounts can view a cycle journal')
    const { consent, episodes } = readJournal(records, athleteId)
    return respondWithoutCaching(c, { episodes: consent.shareWithCoach ? episodes : [] })
  })

  return routes
}

/** Sends a response that neither the browser nor a proxy may store. */
function respondWithoutCaching(c: Context, body: Partial<MenstrualJournalState>): Response {
  c.header('Cache-Control', 'no-store')
  return c.json(body)
}

function readJournal(records: Records, athleteId: string): MenstrualJournalState {
  const episodes = records.list('menstrual-episode', { athleteId }).map(({ athleteId: _, ...episode }) => ({
    ...episode,
    version: records.getVersion('menstrual-episode', episode.id),
  }))
  return { consent: readConsent(records, athleteId), episodes }
}

/** Returns the athlete's consent. Before the first decision, the journal is switched off and not shared. */
function readConsent(records: Records, athleteId: string): MenstrualConsent {
  const { enabled = false, shareWithCoach = false } = records.find('menstrual-consent', athleteId) ?? {}
  return { enabled, shareWithCoach, version: records.getVersion('menstrual-consent', athleteId) }
}

function readEpisode(input: Input, latestToday: string): Omit<MenstrualEpisode, 'id' | 'version'> {
  const startDate = input.day('startDate')
  const endDate = input.dayOrNull('endDate')
  if (startDate > latestToday) throw new Refusal(400, 'startDate must be today or earlier')
  if (endDate && (endDate < startDate || endDate > latestToday)) {
    throw new Refusal(400, 'endDate must be a day from startDate to today')
  }
  const painLevel = input.integerOrNull('painLevel', 0, 10)
  return { startDate, endDate, painLevel, impact: input.oneOf('impact', IMPACTS) }
}

function readVersion(input: Input, name = 'expectedVersion'): number {
  return input.integer(name, 0, Number.MAX_SAFE_INTEGER)
}
