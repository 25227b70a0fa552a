import { Hono } from 'hono'
import type { SignedIn } from '../access'
import type { Server } from '../server'

/** The reviews of a day that the coach asks for. */
export function coachReviewRoutes(_server: Server): Hono<SignedIn> {
  return new Hono<SignedIn>()
}
