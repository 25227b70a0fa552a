import { vi } from 'vitest'
import { isHealthDataSyncAction } from '../../src/privacy/health-data-consent'
import type { MobileUser } from '../../src/types/session'
import type { PendingSyncAction, SyncActionKind } from '../../src/types/sync'
import { dropTimers } from '../fault-schedules'
import type { FaultyLine } from './line'
import { MortalStorage } from './mortal-storage'
import { PhoneCopy } from './phone-copy'
import type { AccountName, Step, WriteKind } from './schedule'
import { buildBody, type Subject, type TypedValue } from './typed-values'

export interface Account {
  user: MobileUser
  token: string
  subject: Subject
}

/** Something that a user typed and saved. */
export interface TypedWrite extends TypedValue {
  kind: WriteKind
  account: AccountName
  actionId: string
  /** The application has told the user that it is saved, or kept on the phone until it is. */
  isPromised: boolean
  /** The user has read that it needs a decision; a newer word of theirs makes an end of it. */
  isRefused?: boolean
}

type Operation = 'save' | 'health sync' | 'flush'

const SECOND = 1000
const ADDRESS = 'http://server.test/api/v1'

/**
 * The application's road from a saved form to the server, with a user and a line that do what a schedule
 * says. It watches what goes out; `complaints` says what should not have.
 */
export class FaultedPhone {
  readonly writes: TypedWrite[] = []
  readonly complaints: string[] = []
  readonly #storage = new MortalStorage()
  readonly #withoutConsent = new Set<AccountName>()
  /** Each of these runs once at a time. */
  readonly #running = new Set<Operation>()
  readonly #copies: Record<AccountName, PhoneCopy>
  #accountName: AccountName = 'athlete'
  #signIn = 0

  constructor(
    private readonly line: FaultyLine,
    private readonly accounts: Record<AccountName, Account>,
    /** The calendar days that this phone writes about, and no other. */
    private readonly days: readonly string[],
  ) {
    const createCopy = (name: AccountName) => new PhoneCopy(accounts[name].user, accounts[name].subject.plan)
    this.#copies = {
      athlete: createCopy('athlete'),
      'other athlete': createCopy('other athlete'),
      coach: createCopy('coach'),
    }
  }

  get #app(): Modules {
    if (!modules) throw new Error('The application is not running')
    return modules
  }

  get queue(): PendingSyncAction[] {
    return this.#app.loadQueue()
  }

  async start(): Promise<void> {
    dropTimers()
    vi.stubGlobal('localStorage', this.#storage)
    vi.stubGlobal('fetch', (path: string, init: RequestInit) => {
      if (this.#storage.isClosed) return new Promise(() => {})
      this.#inspect(init)
      return this.line.fetch(path, init)
    })
    modules ??= await loadModules()
    this.#running.clear()
    this.#app.queueInterruptedWrites()
    const waiting = new Set(this.queue.map(({ id }) => id))
    for (const write of this.writes) write.isPromised ||= waiting.has(write.actionId)
    this.#removeHealthDataWithoutConsent()
  }

  /** Each account has been used before. */
  async readAll(): Promise<void> {
    for (const name of Object.keys(this.accounts) as AccountName[]) await this.#refresh(name)
  }

  async take(step: Step): Promise<void> {
    await this.#do(step)
    if (this.#storage.isClosed) await this.#restart()
  }

  async #do(step: Step): Promise<void> {
    switch (step.does) {
      case 'write elsewhere':
        return this.#writeElsewhere(step.kind, step.day)
      case 'refresh':
        return this.#refresh(this.#accountName)
      case 'write':
        this.line.state = step.line
        void this.#write(step.kind, step.day, step.isNeverTaken)
        return rest()
      case 'flush':
        this.line.state = step.line
        void this.#flush(step.healthDataOnly, step.storeAfter)
        return rest()
      case 'wait':
        return this.#wait(step.seconds)
      case 'sign in':
        this.#signIn += 1
        this.#accountName = step.as
        this.#removeHealthDataWithoutConsent()
        return
      case 'consent':
        if (step.isGranted) this.#withoutConsent.delete(this.#accountName)
        else this.#withoutConsent.add(this.#accountName)
        this.#removeHealthDataWithoutConsent()
        return
      case 'storage':
        this.#storage.state = step.state
        return
      case 'restart':
        return this.#restart()
      case 'doom':
        this.#storage.changesLeft = step.changes
    }
  }

  async #restart(): Promise<void> {
    await this.line.hangUp()
    // What has left the queue in memory alone is back, and the server takes the reading of a day that comes last.
    if (this.#storage.hasRefused) {
      for (const write of this.writes) if (write.kind === 'device-health') write.isPromised = false
    }
    modules = null
    this.#storage.changesLeft = Number.POSITIVE_INFINITY
    await this.start()
    await this.#wait(1)
  }

  /** Everything works again, and everyone opens the application for a while. */
  async recover(): Promise<void> {
    this.line.state = 'works'
    await this.take({ does: 'storage', state: 'has room' })
    this.#storage.changesLeft = Number.POSITIVE_INFINITY
    await this.#wait(200)
    if (this.#running.has('flush')) this.complaints.push('a pass over the queue does not end')
    if (this.#running.size > 0) await this.take({ does: 'restart' })
    for (const as of Object.keys(this.accounts) as AccountName[]) {
      await this.take({ does: 'sign in', as })
      // What the server never takes comes first again and again, until it has failed more often than the others.
      const isHeldUp = () =>
        this.line.neverTaken.size > 0 &&
        this.queue.some(({ idempotencyKey }) => !this.line.neverTaken.has(idempotencyKey))
      for (let pass = 0; pass < 3 || (isHeldUp() && pass < 20); pass += 1) {
        await this.take({ does: 'flush', healthDataOnly: false, line: 'works', storeAfter: 1 })
        while (this.#running.size > 0) await this.#wait(10)
        await this.#wait(3600)
      }
    }
  }

  async #write(kind: WriteKind, day: number, isNeverTaken: boolean): Promise<void> {
    const { createPendingAction, enqueueAction, withBaseRecord, sendDirectly } = this.#app
    const { MobileApiClient, MobileApiError } = this.#app
    const operation = kind === 'device-health' ? 'health sync' : 'save'
    const account = this.accounts[this.#accountName]
    const { user, token, subject } = account
    if (this.#running.has(operation) || !this.#mayWrite(kind)) return

    const value = this.#type(day, subject)
    const copy = this.#copies[this.#accountName]
    const action = withBaseRecord(
      copy.state as Parameters<typeof withBaseRecord>[0],
      createPendingAction(toActionKind(kind), buildBody(kind, value), user.id, user.role),
    )
    // A block that still waits in the queue takes no second report.
    if (kind === 'execution' && this.queue.some(queued => isWaitingForSameBlock(queued, action))) return
    const write: TypedWrite = {
      ...value,
      kind,
      account: this.#accountName,
      actionId: action.id,
      isPromised: false,
    }
    this.writes.push(write)
    if (isNeverTaken) this.line.neverTaken.add(action.idempotencyKey)

    const signIn = this.#signIn
    const isCurrent = () => this.#signIn === signIn && !this.#storage.isClosed && this.#mayWrite(kind)
    const enqueue = (attempts: number) => {
      const before = this.queue
      try {
        enqueueAction({ ...action, attempts })
        this.#release(before)
        write.isPromised = !this.#storage.isClosed
      } catch {
        // The user reads that nothing was stored, and the form stays as it is.
      }
    }
    if (this.line.state === 'is cut') {
      enqueue(0)
      return
    }

    this.#running.add(operation)
    try {
      const answer = await sendDirectly(action, async () => {
        if (!isCurrent()) throw new MobileApiError('Вход или согласие изменились', 401)
        const { endpoint, method, body, idempotencyKey } = action
        const client = new MobileApiClient(ADDRESS, token)
        return client.request(endpoint, { method, body: JSON.stringify(body), idempotencyKey })
      })
      write.isPromised = isCurrent()
      if (!this.#storage.isClosed) copy.learn(readAnswer(kind, answer))
    } catch (error) {
      const status = error instanceof MobileApiError ? error.statusCode : null
      if (isCurrent() && (status === null || status >= 500)) enqueue(1)
    } finally {
      this.#running.delete(operation)
    }
  }

  async #flush(healthDataOnly: boolean, storeAfter: number): Promise<void> {
    if (this.#running.has('flush') || this.line.state === 'is cut') return
    const { flushSyncQueue, MobileApiClient } = this.#app
    const { user, token } = this.accounts[this.#accountName]
    const signIn = this.#signIn
    const copy = this.#copies[this.#accountName]
    this.#running.add('flush')
    try {
      const result = await flushSyncQueue(new MobileApiClient(ADDRESS, token), user.id, user.role, {
        healthDataConsentGranted: () =>
          this.#withoutConsent.has(this.#accountName) ? 'forbidden' : 'allowed',
        healthDataOnly,
        isCurrent: () => this.#signIn === signIn,
        storeAfter,
        applyOutcomes: answered => {
          if (this.#storage.isClosed) return
          copy.learn({
            executionResults: answered.executionAcknowledgements.map(({ result }) => result),
            readinessHistory: answered.readinessEntries,
            coachDiaryEntries: answered.coachDiaryEntries,
          })
        },
      })
      const refusedIds = new Set(result.refusedWrites.map(({ id }) => id))
      for (const write of this.writes) if (refusedIds.has(write.actionId)) write.isRefused = true
    } catch {
      // What a pass could not store it repeats later.
    } finally {
      this.#running.delete('flush')
    }
  }

  /** The server has no way to tell which of two requests was written first, so the phone is at rest then. */
  async #writeElsewhere(kind: WriteKind, day: number): Promise<void> {
    const isAtRest = () => this.#running.size === 0 && this.line.isQuiet
    for (let seconds = 0; seconds < 130 && !isAtRest(); seconds += 1) await this.#wait(1)
    if (!isAtRest()) return
    const { token, subject } = this.accounts[this.#accountName]
    const value = this.#type(day, subject)
    const body = JSON.stringify(buildBody(kind, value))
    const { endpoint } = this.#app.createPendingAction(toActionKind(kind), {}, null, null)
    const headers = { Authorization: `Bearer ${token}` }
    await this.#wait(1)
    await this.line.ask(new Request(ADDRESS + endpoint, { method: 'POST', headers, body }))
    this.writes.push({ ...value, kind, account: this.#accountName, actionId: '', isPromised: true })
    await this.#wait(1)
  }

  async #refresh(name: AccountName): Promise<void> {
    const headers = { Authorization: `Bearer ${this.accounts[name].token}` }
    await this.#copies[name].read(path => this.line.ask(new Request(ADDRESS + path, { headers })), this.days)
  }

  #type(day: number, subject: Subject): TypedValue {
    return { number: this.writes.length + 1, day, entryDate: this.days[day] ?? '', subject }
  }

  #mayWrite(kind: WriteKind): boolean {
    if (isHealthDataSyncAction(toActionKind(kind)) && this.#withoutConsent.has(this.#accountName))
      return false
    return this.#app.canSubmitSyncAction(this.accounts[this.#accountName].user.role, toActionKind(kind))
  }

  #removeHealthDataWithoutConsent(): void {
    if (!this.#withoutConsent.has(this.#accountName)) return
    const { id } = this.accounts[this.#accountName].user
    const before = this.queue
    const isKept = (action: PendingSyncAction) =>
      action.ownerUserId !== id || !isHealthDataSyncAction(action.kind)
    if (before.every(isKept)) return
    const kept = before.filter(isKept)
    // What a full phone does not let go the next pass takes out.
    this.#app.tryToStore(() => this.#app.saveQueue(kept))
    this.#release(before, kept)
  }

  /** What was taken out of the queue, or replaced in it, is not promised any more. */
  #release(before: PendingSyncAction[], after = this.queue): void {
    const kept = new Set(after.map(({ id }) => id))
    const gone = new Set(before.map(({ id }) => id).filter(id => !kept.has(id)))
    for (const write of this.writes) if (gone.has(write.actionId)) write.isPromised = false
  }

  /** A write goes out for the account that made it, with its consent, and always under the same key. */
  #inspect({ headers, body, method }: RequestInit): void {
    // Before a write that has waited the phone asks what the server has.
    if (method === 'GET') return
    const sent = new Headers(headers)
    const write = this.writes.find(({ actionId }) => actionId === sent.get('Idempotency-Key'))
    if (!write) {
      this.complaints.push(`a write went out under an unknown key: ${body}`)
      return
    }
    const name = `№${write.number} (${write.kind} of ${write.account})`
    if (sent.get('Authorization') !== `Bearer ${this.accounts[write.account].token}`) {
      this.complaints.push(`${name} went out for another account`)
    }
    if (isHealthDataSyncAction(toActionKind(write.kind)) && this.#withoutConsent.has(write.account)) {
      this.complaints.push(`${name} went out without consent`)
    }
  }

  async #wait(seconds: number): Promise<void> {
    const stride = this.#running.size === 0 ? seconds : seconds > 60 ? 10 : 1
    for (let left = seconds; left > 0; left -= stride) {
      await vi.advanceTimersByTimeAsync(Math.min(left, stride) * SECOND)
      await this.line.deliver()
      await rest()
    }
  }
}

/** What the modules remember is lost with a restart. */
async function loadModules() {
  vi.resetModules()
  return {
    ...(await import('../../src/api/client')),
    ...(await import('../../src/api/request')),
    ...(await import('../../src/lib/permissions')),
    ...(await import('../../src/storage/json-records')),
    ...(await import('../../src/storage/local-store')),
    ...(await import('../../src/sync/direct-write')),
    ...(await import('../../src/sync/flush')),
    ...(await import('../../src/sync/pending-action')),
    ...(await import('../../src/sync/queue-changes')),
    ...(await import('../../src/sync/base-records')),
  }
}

type Modules = Awaited<ReturnType<typeof loadModules>>

/** Kept from one schedule to the next, which saves most of the time; each leaves them at rest. */
let modules: Modules | null = null

function isWaitingForSameBlock(queued: PendingSyncAction, action: PendingSyncAction): boolean {
  const isWaiting = queued.kind === 'execution' && queued.status !== 'invalid'
  return isWaiting && queued.body['assignedBlockId'] === action.body['assignedBlockId']
}

function toActionKind(kind: WriteKind): SyncActionKind {
  return kind === 'coach-answer' ? 'coach-diary' : kind
}

/** The record that the server answers a write with. */
function readAnswer(kind: WriteKind, answer: unknown): Parameters<PhoneCopy['learn']>[0] {
  const { entry, result } = answer as { entry: never; result: never }
  if (kind === 'readiness') return { readinessHistory: [entry] }
  if (kind === 'execution') return { executionResults: [result] }
  return kind === 'device-health' ? {} : { coachDiaryEntries: [entry] }
}

/** Lets everything go on that waits for nothing but its turn. */
async function rest(): Promise<void> {
  for (let turn = 0; turn < 3; turn += 1) await new Promise(resolve => setImmediate(resolve))
}
