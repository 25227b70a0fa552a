import { Hono } from 'hono'
import type { SignedIn } from '../access'
import type { Server } from '../server'

/** The journal of the cycle, which an athlete keeps and may share with the coach. */
export function menstrualJournalRoutes(_server: Server): Hono<SignedIn> {
  return new Hono<SignedIn>()
}
