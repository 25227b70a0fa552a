import { randomBytes } from 'node:crypto'
import { Hono } from 'hono'
import { createId } from '../../../src/lib/ids'
import type { NutritionInvitationReceipt } from '../../../src/types/nutrition'
import type { MobileUser } from '../../../src/types/session'
import { rememberSession, requireCoach, type SignedIn } from '../../access'
import { hashPassword, hashToken } from '../../accounts'
import { type Input, readInput } from '../../input'
import { Refusal } from '../../refusal'
import type { Server } from '../../server'

const HOUR_MS = 3_600_000
const LONGEST_INVITATION_HOURS = 168
const SHORTEST_PASSWORD = 8
const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

export function nutritionCanteenRoutes(server: Server): Hono<SignedIn> {
  const { records, once } = server
  const routes = new Hono<SignedIn>()

  routes.post('/nutrition/canteens', async c => {
    requireCoach(c)
    const input = await readInput(c)
    return once(c, () => {
      const canteen = {
        id: createId('canteen'),
        name: input.text('name', 160),
        timeZone: readTimeZone(input),
      }
      return { canteen: records.save('canteen', canteen) }
    })
  })

  // Not `once`: it would keep the code in plain text. A repeat gives a new code and voids the one that was lost.
  routes.post('/nutrition/canteens/:canteenId/invitations', async c => {
    requireCoach(c)
    const input = await readInput(c)
    const canteenId = c.req.param('canteenId')
    if (!records.find('canteen', canteenId)) throw new Refusal(404, 'Canteen was not found')
    return c.json(records.together(() => invite(server, canteenId, input)))
  })

  return routes
}

/** Whoever accepts an invitation has no account yet. */
export function invitationRoutes(server: Server): Hono {
  const routes = new Hono()
  routes.post('/nutrition/invitations/accept', async c => {
    const input = await readInput(c)
    const signedIn = server.records.together(() => acceptInvitation(server, input))
    rememberSession(c, signedIn.sessionToken)
    return c.json(signedIn)
  })
  return routes
}

function readTimeZone(input: Input): string {
  const timeZone = input.text('timeZone', 100)
  try {
    new Intl.DateTimeFormat('en', { timeZone })
  } catch {
    throw new Refusal(400, 'Такого часового пояса нет. Укажите его в виде «Europe/Sofia».')
  }
  return timeZone
}

/** An address has one open invitation to a canteen. Only a hash of its code is stored. */
function invite(
  { accounts, records, now, timestamp }: Server,
  canteenId: string,
  input: Input,
): NutritionInvitationReceipt {
  const email = input.text('email', 320).trim().toLowerCase()
  if (!EMAIL.test(email)) throw new Refusal(400, 'email must be an address')
  const hours = input.whole('expiresInHours', 1, LONGEST_INVITATION_HOURS)
  if (accounts.has(email)) throw new Refusal(400, 'У этого адреса уже есть учётная запись. Укажите другой.')
  for (const old of records.list('canteen-invitation')) {
    const isReplaced = old.email === email && old.canteenId === canteenId
    if (isReplaced || old.expiresAt <= timestamp()) records.remove('canteen-invitation', old.id)
  }
  const invitationToken = randomBytes(32).toString('base64url')
  const expiresAt = new Date(now().getTime() + hours * HOUR_MS).toISOString()
  records.save('canteen-invitation', { id: hashToken(invitationToken), canteenId, email, expiresAt })
  return { invitation: { email, expiresAt }, invitationToken }
}

function acceptInvitation(
  { accounts, records, timestamp }: Server,
  input: Input,
): { sessionToken: string; user: MobileUser } {
  const fullName = input.text('fullName', 160).trim()
  const password = input.text('password', 1000)
  if (password.length < SHORTEST_PASSWORD) {
    throw new Refusal(400, `password must have at least ${SHORTEST_PASSWORD} characters`)
  }
  const invitation = records.find('canteen-invitation', hashToken(input.text('token', 1000)))
  // The answer to the first try may have been lost: whoever knows the password that was set then is let in.
  const known = invitation?.isAccepted ? accounts.findByPassword(invitation.email, password) : null
  if (!invitation || invitation.expiresAt <= timestamp() || (invitation.isAccepted && !known)) {
    throw new Refusal(410, 'The invitation is no longer valid')
  }
  if (known) return { sessionToken: accounts.openSession(known.id), user: known }
  const { canteenId, email } = invitation
  if (accounts.has(email)) throw new Refusal(409, 'У этого адреса уже есть учётная запись.')

  const user: MobileUser = { id: createId('user'), fullName, email, role: 'canteen', athleteId: null }
  accounts.save(user, hashPassword(password))
  records.save('canteen-staff', { id: user.id, canteenId })
  records.save('canteen-invitation', { ...invitation, isAccepted: true })
  return { sessionToken: accounts.openSession(user.id), user }
}
