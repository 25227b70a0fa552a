import type { Context } from 'hono'
import { todayValue } from '../src/lib/dates'
import type { SignedIn } from './access'
import { Accounts } from './accounts'
import type { DatabaseFile } from './database'
import { Records } from './records'

/** All but the ends of lines and tabs, which a stack is made of. */
const CONTROL_CHARACTERS = /[^\P{Cc}\n\t]/gu

/** How far the clocks of the first islands to see a day are ahead of UTC. */
const EASTERNMOST_HOURS = 14

/** What every route works with. */
export class Server {
  readonly records: Records
  readonly accounts: Accounts

  constructor(
    database: DatabaseFile,
    readonly now: () => Date,
    private readonly writeLine: (message: string) => void,
    /** How long a review of a day is awaited, in milliseconds. */
    readonly reviewTime = 0,
  ) {
    this.records = new Records(database, now)
    this.accounts = new Accounts(database, now)
  }

  /** The calendar day on the server's own clock. */
  readonly today = (): string => todayValue(this.now())

  /** The latest day that has begun anywhere: a phone east of the server is ahead of its clock. */
  readonly latestToday = (): string =>
    new Date(this.now().getTime() + EASTERNMOST_HOURS * 3_600_000).toISOString().slice(0, 10)

  readonly timestamp = (): string => this.now().toISOString()

  /** Tells something to whoever runs the server; a text from outside cannot command the terminal. */
  readonly log = (message: string): void => this.writeLine(message.replace(CONTROL_CHARACTERS, ''))

  /**
   * Makes a write once for its idempotency key, and answers every repeat as the first time. The key is in the
   * request's headers, unless the endpoint has another place for it.
   */
  readonly once = (
    c: Context<SignedIn>,
    write: () => object,
    key = c.req.header('Idempotency-Key') ?? c.req.header('X-Idempotency-Key'),
  ): Response => {
    const accountId = c.get('user').id
    const endpoint = `${c.req.method} ${c.req.path}`
    return c.json(this.records.once({ accountId, endpoint, key }, write))
  }
}
