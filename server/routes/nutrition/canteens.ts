/*
 * Registers canteens and brings in their staff by invitation. A coach creates a canteen and then
 * an invitation that is tied to one email address and that canteen. Whoever presents the token
 * exchanges it for an account with the `canteen` role and an open session. Both halves meet in the
 * `canteen-invitation` record, whose ID is the hash of the token, so the token itself is handed
 * out once, in the response to the coach. Creating and accepting each run in one transaction,
 * which keeps the checks together with the writes that rely on them.
 */
import { randomBytes } from 'node:crypto'
import { Hono } from 'hono'
import { createId } from '../../../src/lib/ids'
import type { NutritionInvitationReceipt } from '../../../src/types/nutrition'
import type { MobileUser } from '../../../src/types/session'
import { type AuthenticatedEnv, requireCoach, setSessionCookie } from '../../access'
import { hashPassword, hashToken } from '../../accounts'
import { Refusal } from '../../http-error'
import { type Input, readInput } from '../../input'
import type { Server } from '../../server'

const HOUR_MS = 3_600_000
const MAX_INVITATION_HOURS = 168
const MIN_PASSWORD_LENGTH = 8
const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

export function nutritionCanteenRoutes(server: Server): Hono<AuthenticatedEnv> {
  const { records, respondIdempotently } = server
  const routes = new Hono<AuthenticatedEnv>()

  routes.post('/nutrition/canteens', async c => {
    requireCoach(c)
    const input = await readInput(c)
    return respondIdempotently(c, () => {
      const canteen = {
        id: createId('canteen'),
        name: input.text('name', 160),
        timeZone: readTimeZone(input),
      }
      return { canteen: records.save('canteen', canteen) }
    })
  })

  // Doesn't use `respondIdempotently`, which would store the invitation token in plain text. A repeated
  // request creates a new token and deletes the earlier invitation.
  routes.post('/nutrition/canteens/:canteenId/invitations', async c => {
    requireCoach(c)
    const input = await readInput(c)
    const canteenId = c.req.param('canteenId')
    if (!records.find('canteen', canteenId)) throw new Refusal(404, 'Canteen was not found')
    return c.json(records.runInTransaction(() => createInvitation(server, canteenId, input)))
  })

  return routes
}

/** The route for accepting an invitation. It works without a session, because it creates the account. */
export function invitationRoutes(server: Server): Hono {
  const routes = new Hono()
  routes.post('/nutrition/invitations/accept', async c => {
    const input = await readInput(c)
    const signedIn = server.records.runInTransaction(() => acceptInvitation(server, input))
    // Set after the transaction has returned, so a refusal thrown inside it leaves no cookie.
    setSessionCookie(c, signedIn.sessionToken)
    return c.json(signedIn)
  })
  return routes
}

function readTimeZone(input: Input): string {
  const timeZone = input.text('timeZone', 100)
  try {
    // The constructor throws a RangeError for a zone it doesn't know. The object itself isn't
    // needed.
    new Intl.DateTimeFormat('en', { timeZone })
  } catch {
    throw new Refusal(400, 'Такого часового пояса нет. Укажите его в виде «Europe/Sofia».')
  }
  return timeZone
}

/**
 * Creates an invitation and returns its token, of which only a hash is stored. Deletes the earlier invitation
 * of the same person to this canteen.
 */
function createInvitation(
  { accounts, records, now, timestamp }: Server,
  canteenId: string,
  input: Input,
): NutritionInvitationReceipt {
  const email = input.text('email', 320).trim().toLowerCase()
  if (!EMAIL.test(email)) throw new Refusal(400, 'email must be an address')
  const hours = input.integer('expiresInHours', 1, MAX_INVITATION_HOURS)
  if (accounts.hasEmail(email))
    throw new Refusal(400, 'У этого адреса уже есть учётная запись. Укажите другой.')
  for (const invitation of records.list('canteen-invitation')) {
    const isReplaced = invitation.email === email && invitation.canteenId === canteenId
    // The same pass clears the expired invitations of other people and canteens. Comparing strings
    // follows time order because `expiresAt` comes from `toISOString`, so `timestamp()` must keep
    // that format.
    if (isReplaced || invitation.expiresAt <= timestamp()) records.delete('canteen-invitation', invitation.id)
  }
  const invitationToken = randomBytes(32).toString('base64url')
  // With 24 hours, this adds 24 × 3,600,000 = 86,400,000 ms to the current time.
  const expiresAt = new Date(now().getTime() + hours * HOUR_MS).toISOString()
  records.save('canteen-invitation', { id: hashToken(invitationToken), canteenId, email, expiresAt })
  return { invitation: { email, expiresAt }, invitationToken }
}

/**
 * Creates the account of the invited person, or signs in again if the same token and password were
 * already used.
 */
function acceptInvitation(
  { accounts, records, timestamp }: Server,
  input: Input,
): { sessionToken: string; user: MobileUser } {
  const fullName = input.text('fullName', 160).trim()
  const password = input.text('password', 1000)
  if (password.length < MIN_PASSWORD_LENGTH) {
    throw new Refusal(400, `password must have at least ${MIN_PASSWORD_LENGTH} characters`)
  }
  const invitation = records.find('canteen-invitation', hashToken(input.text('token', 1000)))
  // Signs the user in if the invitation was already accepted, because the client may repeat the request after
  // a lost response.
  const existingUser = invitation?.isAccepted ? accounts.findByCredentials(invitation.email, password) : null
  // An unknown token, an expired invitation and a wrong password for an accepted one get the same
  // answer, so the caller can't tell them apart.
  if (!invitation || invitation.expiresAt <= timestamp() || (invitation.isAccepted && !existingUser)) {
    throw new Refusal(410, 'The invitation is no longer valid')
  }
  if (existingUser) return { sessionToken: accounts.openSession(existingUser.id), user: existingUser }
  const { canteenId, email } = invitation
  // Checked again, because an account with this address may have been created after the
  // invitation.
  if (accounts.hasEmail(email)) throw new Refusal(409, 'У этого адреса уже есть учётная запись.')

  const user: MobileUser = { id: createId('user'), fullName, email, role: 'canteen', athleteId: null }
  accounts.save(user, hashPassword(password))
  records.save('canteen-staff', { id: user.id, canteenId })
  // Marks the record instead of deleting it. A repeated request needs `isAccepted` to reach the
  // sign-in branch above.
  records.save('canteen-invitation', { ...invitation, isAccepted: true })
  return { sessionToken: accounts.openSession(user.id), user }
}
