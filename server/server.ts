import type { Context } from 'hono'
import { todayValue } from '../src/lib/dates'
import type { AuthenticatedEnv } from './access'
import { Accounts } from './accounts'
import type { DatabaseConnection } from './database'
import { Records } from './records'

/** All control characters except line breaks and tabs, which stack traces contain. */
const CONTROL_CHARACTERS = /[^\P{Cc}\n\t]/gu

/** The largest offset from UTC of all time zones, on the Line Islands. */
const MAX_UTC_OFFSET_HOURS = 14

/** The database, the clock and the helpers that all routes share. */
export class Server {
  readonly records: Records
  readonly accounts: Accounts

  constructor(
    database: DatabaseConnection,
    readonly now: () => Date,
    private readonly writeLine: (message: string) => void,
    /** How long a request for a day review takes, in milliseconds. */
    readonly reviewDelayMs = 0,
  ) {
    this.records = new Records(database, now)
    this.accounts = new Accounts(database, now)
  }

  /** Returns today's date in the time zone of the server. */
  readonly today = (): string => todayValue(this.now())

  /**
   * Returns the latest date that has already begun in some time zone. An athlete east of the server may send
   * data for a day that hasn't begun on the server.
   */
  readonly latestTodayWorldwide = (): string =>
    new Date(this.now().getTime() + MAX_UTC_OFFSET_HOURS * 3_600_000).toISOString().slice(0, 10)

  readonly timestamp = (): string => this.now().toISOString()

  /**
   * Prints a message in the terminal of the server. Removes control characters, because text from a client
   * could otherwise manipulate the terminal.
   */
  readonly log = (message: string): void => this.writeLine(message.replace(CONTROL_CHARACTERS, ''))

  /**
   * Runs the write and responds with its result. If the client repeats the request with the same idempotency
   * key, responds with the first result again and changes nothing. Most endpoints receive the key in a
   * request header.
   */
  readonly respondIdempotently = (
    c: Context<AuthenticatedEnv>,
    write: () => object,
    key = c.req.header('Idempotency-Key') ?? c.req.header('X-Idempotency-Key'),
  ): Response => {
    const accountId = c.get('user').id
    const endpoint = `${c.req.method} ${c.req.path}`
    return c.json(this.records.runIdempotently({ accountId, endpoint, key }, write))
  }
}
