import type { Context } from 'hono'
import { todayValue } from '../src/lib/dates'
import type { SignedIn } from './access'
import { Accounts } from './accounts'
import type { DatabaseFile } from './database'
import { Records } from './records'

/** What every route works with. */
export class Server {
  readonly records: Records
  readonly accounts: Accounts

  constructor(
    database: DatabaseFile,
    readonly now: () => Date,
    /** Tells something to whoever runs the server. */
    readonly log: (message: string) => void,
  ) {
    this.records = new Records(database)
    this.accounts = new Accounts(database, now)
  }

  /** The calendar day on the server's own clock. */
  readonly today = (): string => todayValue(this.now())

  readonly timestamp = (): string => this.now().toISOString()

  /** Makes a write once for its idempotency key, and answers every repeat as the first time. */
  readonly once = (c: Context<SignedIn>, write: () => object): Response => {
    const key = c.req.header('Idempotency-Key') ?? c.req.header('X-Idempotency-Key')
    return c.json(this.records.once(c.get('user').id, key, write))
  }
}
