/*
 * Follows a canteen account from the invitation to its first look at a day. Before each test, a
 * new team creates a canteen and `invitations` gets the path for inviting people to it. The tests
 * request a token there as a signed-in user, then accept it without a session. Expiry is tested by
 * moving `team.now`.
 */
import { beforeEach, expect, it } from 'vitest'
import { ORDER, TeamAtTable } from '../../../tests/team-at-table'

const ANNA = { fullName: 'Анна', password: 'longenough' }
/**
 * The spaces and the capitals are deliberate input: the response must contain the address trimmed
 * and in lower case.
 */
const INVITATION = { email: ' Anna@Kitchen.example ', expiresInHours: 48 }

let team: TeamAtTable
let invitations: string
beforeEach(async () => {
  team = new TeamAtTable()
  const input = { name: 'Столовая у озера', timeZone: 'Europe/Sofia' }
  const { canteen } = (await team.ask('trener', 'canteens', input, 'key-1')).body
  // A repeated request with the same key creates no second canteen.
  expect((await team.ask('trener', 'canteens', input, 'key-1')).body.canteen).toEqual(canteen)
  invitations = `canteens/${canteen.id}/invitations`
})

it('creates one account from the newest invitation, even if the request is repeated', async () => {
  const first = (await team.ask('trener', invitations, INVITATION)).body
  const second = (await team.ask('trener', invitations, INVITATION)).body
  expect(second.invitation).toEqual({
    email: 'anna@kitchen.example',
    expiresAt: new Date(team.now.getTime() + 48 * 3_600_000).toISOString(),
  })
  // The second invitation to the same address has made the first token invalid.
  expect((await accept(first.invitationToken)).status).toBe(410)
  // A password that is too short doesn't use up the invitation, as the next call shows.
  expect((await accept(second.invitationToken, { ...ANNA, password: 'short' })).status).toBe(400)

  const { status, body } = await accept(second.invitationToken)
  expect([status, body.user.role]).toEqual([200, 'canteen'])
  // The client repeats the request if it has not received the response.
  expect((await accept(second.invitationToken)).body.user).toEqual(body.user)
  // Repeating works with the same password only. With another one, the used token is refused.
  expect((await accept(second.invitationToken, { ...ANNA, password: 'anotherone' })).status).toBe(410)
  expect((await team.ask('trener', invitations, INVITATION)).status).toBe(400)
})

it('shows a new canteen account only its own canteen and none of the orders of another one', async () => {
  const { invitationToken } = (await team.ask('trener', invitations, INVITATION)).body
  const { sessionToken } = (await accept(invitationToken)).body
  // Creates an order outside the new canteen. Without it, the empty `orders` below would prove
  // nothing.
  await team.sendMenu(await team.createOrder(), 1)
  const day = await team.askWith(sessionToken, `day?date=${ORDER.serviceDate}`)
  expect(day.body.nutrition).toMatchObject({ facilities: [{ name: 'Столовая у озера' }], orders: [] })
})

it('refuses an expired invitation', async () => {
  const { invitationToken } = (await team.ask('trener', invitations, INVITATION)).body
  // Moves the clock by exactly the 48 hours of the invitation, so the moment of expiry itself
  // already counts as expired.
  team.now = new Date(team.now.getTime() + 48 * 3_600_000)
  expect((await accept(invitationToken)).status).toBe(410)
})

it('refuses to invite a user who already has an account', async () => {
  // The capitals check that an existing account is found regardless of case.
  const coachEmail = { ...INVITATION, email: 'TRENER@kaldrin.example' }
  expect((await team.ask('admin', invitations, coachEmail)).status).toBe(400)
})

it('refuses a canteen with an unknown time zone', async () => {
  expect((await team.ask('trener', 'canteens', { name: 'Луна', timeZone: 'Moon/Sea' })).status).toBe(400)
})

function accept(token: string, person = ANNA) {
  // The session is null, because an invited person has no account yet.
  return team.askWith(null, 'invitations/accept', { ...person, token })
}
