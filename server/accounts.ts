import { createHash, randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import type { MobileUser } from '../src/types/session'
import type { DatabaseConnection } from './database'
import { Refusal } from './http-error'

export const SESSION_DAYS = 90
export const DAY_MS = 86_400_000

/**
 * The accounts and their login sessions. The database contains only hashes of passwords and session tokens.
 */
export class Accounts {
  constructor(
    private readonly database: DatabaseConnection,
    private readonly now: () => Date,
  ) {}

  /** Adds the account, or replaces the one with the same ID. */
  save(user: MobileUser, passwordHash: string): void {
    this.database
      .prepare('INSERT OR REPLACE INTO accounts VALUES (?, ?, ?, ?)')
      .run(user.id, user.email, passwordHash, JSON.stringify(user))
  }

  list(): MobileUser[] {
    return this.database
      .prepare('SELECT user FROM accounts ORDER BY rowid')
      .all()
      .map(row => readUser(row))
  }

  hasEmail(email: string): boolean {
    return this.database.prepare('SELECT 1 FROM accounts WHERE email = ?').get(email) !== undefined
  }

  signIn(email: string, password: string): { sessionToken: string; user: MobileUser } {
    const user = this.findByCredentials(email, password)
    if (!user) throw new Refusal(401, 'Invalid credentials')
    return { sessionToken: this.openSession(user.id), user }
  }

  findByCredentials(email: string, password: string): MobileUser | null {
    const row = this.database.prepare('SELECT password, user FROM accounts WHERE email = ?').get(email.trim())
    // Checks a hash even if the email is unknown. Otherwise the response time would reveal which emails have
    // an account.
    const { password: storedHash } = (row as { password: string } | undefined) ?? { password: UNUSABLE_HASH }
    return matchesPasswordHash(password, storedHash) && row ? readUser(row) : null
  }

  /** Stores a new login session and returns its token. */
  openSession(accountId: string): string {
    const token = randomBytes(32).toString('base64url')
    const expiresAt = new Date(this.now().getTime() + SESSION_DAYS * DAY_MS).toISOString()
    this.database.prepare('INSERT INTO sessions VALUES (?, ?, ?)').run(hashToken(token), accountId, expiresAt)
    return token
  }

  findBySession(token: string): MobileUser | null {
    const row = this.database
      .prepare(
        `SELECT user FROM sessions JOIN accounts ON accounts.id = account_id
         WHERE token_hash = ? AND expires_at > ?`,
      )
      .get(hashToken(token), this.now().toISOString())
    return row ? readUser(row) : null
  }

  closeSession(token: string): void {
    this.database.prepare('DELETE FROM sessions WHERE token_hash = ?').run(hashToken(token))
  }
}

/** Returns "salt:hash", both in hexadecimal. */
export function hashPassword(password: string): string {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${scryptSync(password, salt, 32).toString('hex')}`
}

const UNUSABLE_HASH = `${'00'.repeat(16)}:${'00'.repeat(32)}`

function matchesPasswordHash(password: string, storedHash: string): boolean {
  const [salt = '', hash = ''] = storedHash.split(':')
  return timingSafeEqual(scryptSync(password, Buffer.from(salt, 'hex'), 32), Buffer.from(hash, 'hex'))
}

/** Hashes a random token. This hash is too fast for passwords: use `hashPassword` for them. */
export function hashToken(token: string): string {
  return createHash('sha256').update(token).digest('hex')
}

function readUser(row: unknown): MobileUser {
  return JSON.parse((row as { user: string }).user)
}
