import { createHash, randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import type { MobileUser } from '../src/types/session'
import type { DatabaseFile } from './database'
import { Refusal } from './refusal'

export const SESSION_DAYS = 90
export const DAY_MS = 86_400_000

/** Who may sign in, and who is signed in. Passwords and session tokens are stored as hashes only. */
export class Accounts {
  constructor(
    private readonly database: DatabaseFile,
    private readonly now: () => Date,
  ) {}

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

  has(email: string): boolean {
    return this.database.prepare('SELECT 1 FROM accounts WHERE email = ?').get(email) !== undefined
  }

  signIn(email: string, password: string): { sessionToken: string; user: MobileUser } {
    const user = this.findByPassword(email, password)
    if (!user) throw new Refusal(401, 'Invalid credentials')
    return { sessionToken: this.openSession(user.id), user }
  }

  findByPassword(email: string, password: string): MobileUser | null {
    const row = this.database.prepare('SELECT password, user FROM accounts WHERE email = ?').get(email.trim())
    // An unknown address takes as long as a wrong password, so that the answer's time tells nothing.
    const { password: stored } = (row as { password: string } | undefined) ?? { password: UNUSABLE_HASH }
    return isPassword(password, stored) && row ? readUser(row) : null
  }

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

/** "salt:hash", both in hexadecimal. */
export function hashPassword(password: string): string {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${scryptSync(password, salt, 32).toString('hex')}`
}

const UNUSABLE_HASH = `${'00'.repeat(16)}:${'00'.repeat(32)}`

function isPassword(password: string, stored: string): boolean {
  const [salt = '', hash = ''] = stored.split(':')
  return timingSafeEqual(scryptSync(password, Buffer.from(salt, 'hex'), 32), Buffer.from(hash, 'hex'))
}

/** For random codes; a password needs `hashPassword`. */
export function hashToken(token: string): string {
  return createHash('sha256').update(token).digest('hex')
}

function readUser(row: unknown): MobileUser {
  return JSON.parse((row as { user: string }).user)
}
