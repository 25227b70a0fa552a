import { vi } from 'vitest'
import { isHealthDataSyncAction } from '../../src/privacy/health-data-consent'
import type { MobileUser } from '../../src/types/session'
import type { PendingSyncAction, SyncActionKind } from '../../src/types/sync'
import { dropTimers } from '../fault-schedules'
import { ClosableStorage } from './closable-storage'
import type { FaultyConnection } from './connection'
import { LoadedData } from './loaded-data'
import type { AccountName, Step, WriteKind } from './schedule'
import { buildBody, type Subject, type TypedValue } from './written-values'

export interface Account {
  user: MobileUser
  token: string
  subject: Subject
}

/** A value that a user has typed and saved. */
export interface TypedWrite extends TypedValue {
  kind: WriteKind
  account: AccountName
  actionId: string
  /**
   * True if the app has told the user that the value is saved or queued. The server must have it in the end.
   */
  isConfirmedToUser: boolean
  /** True if the app has asked the user to decide about the write. A newer write of the user replaces it. */
  isRefused?: boolean
}

type Operation = 'save' | 'health sync' | 'flush'

const SECOND = 1000
const ADDRESS = 'http://server.test/api/v1'

/**
 * The app without its screens, from a saved form to the request. Runs the steps of a schedule, and checks
 * every request. `complaints` lists the requests that should not have been sent.
 */
export class PhoneWithFaults {
  readonly writes: TypedWrite[] = []
  readonly complaints: string[] = []
  readonly #storage = new ClosableStorage()
  readonly #withoutConsent = new Set<AccountName>()
  /** The operations that are running. As in the app, only one of each kind can run at the same time. */
  readonly #running = new Set<Operation>()
  readonly #loadedData: Record<AccountName, LoadedData>
  #accountName: AccountName = 'athlete'
  #signIn = 0

  constructor(
    private readonly connection: FaultyConnection,
    private readonly accounts: Record<AccountName, Account>,
    /** The dates of the records that this phone writes. No other schedule uses them. */
    private readonly days: readonly string[],
  ) {
    const createLoadedData = (name: AccountName) =>
      new LoadedData(accounts[name].user, accounts[name].subject.plan)
    this.#loadedData = {
      athlete: createLoadedData('athlete'),
      'other athlete': createLoadedData('other athlete'),
      coach: createLoadedData('coach'),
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
      this.#checkRequest(init)
      return this.connection.fetch(path, init)
    })
    modules ??= await loadModules()
    this.#running.clear()
    this.#app.queueInterruptedWrites()
    const queuedIds = new Set(this.queue.map(({ id }) => id))
    for (const write of this.writes) write.isConfirmedToUser ||= queuedIds.has(write.actionId)
    this.#removeHealthDataWithoutConsent()
  }

  /** Loads the data of all accounts, as if each of them had been used on this phone before. */
  async refreshAllAccounts(): Promise<void> {
    for (const name of Object.keys(this.accounts) as AccountName[]) await this.#refresh(name)
  }

  /** Runs a step, and restarts the app if the page was closed meanwhile. */
  async runStep(step: Step): Promise<void> {
    await this.#performStep(step)
    if (this.#storage.isClosed) await this.#restart()
  }

  async #performStep(step: Step): Promise<void> {
    switch (step.does) {
      case 'write elsewhere':
        return this.#writeElsewhere(step.kind, step.day)
      case 'refresh':
        return this.#refresh(this.#accountName)
      case 'write':
        this.connection.state = step.connection
        void this.#write(step.kind, step.day, step.alwaysFails)
        return runPendingCallbacks()
      case 'flush':
        this.connection.state = step.connection
        void this.#flush(step.healthDataOnly, step.storeAfter)
        return runPendingCallbacks()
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
        // In a full storage, the app can't store which writes have got no response.
        this.connection.canDeliverLate = step.state === 'has room'
        return
      case 'restart':
        return this.#restart()
      case 'close page':
        this.#storage.changesLeft = step.changes
    }
  }

  async #restart(): Promise<void> {
    await this.connection.endConnection()
    // A storage that refuses all changes can't delete writes from the queue, so they are back after a
    // restart. The server then keeps the health data that arrives last, which may be an older version.
    if (this.#storage.hasRefusedChange) {
      for (const write of this.writes) if (write.kind === 'device-health') write.isConfirmedToUser = false
    }
    modules = null
    this.#storage.changesLeft = Number.POSITIVE_INFINITY
    await this.start()
    await this.#wait(1)
  }

  /** Ends all faults. Then signs in one user after the other and sends their queued writes. */
  async recover(): Promise<void> {
    this.connection.state = 'works'
    await this.runStep({ does: 'storage', state: 'has room' })
    this.#storage.changesLeft = Number.POSITIVE_INFINITY
    await this.#wait(200)
    if (this.#running.has('flush')) this.complaints.push('a flush of the queue does not end')
    if (this.#running.size > 0) await this.runStep({ does: 'restart' })
    for (const as of Object.keys(this.accounts) as AccountName[]) {
      await this.runStep({ does: 'sign in', as })
      // A write that always fails is sent first, until it has failed more often than the others. So the
      // others need more flushes.
      const hasDelayedWrites = () =>
        this.connection.failingWriteKeys.size > 0 &&
        this.queue.some(({ idempotencyKey }) => !this.connection.failingWriteKeys.has(idempotencyKey))
      for (let flush = 0; flush < 3 || (hasDelayedWrites() && flush < 20); flush += 1) {
        await this.runStep({ does: 'flush', healthDataOnly: false, connection: 'works', storeAfter: 1 })
        while (this.#running.size > 0) await this.#wait(10)
        await this.#wait(3600)
      }
    }
  }

  async #write(kind: WriteKind, day: number, alwaysFails: boolean): Promise<void> {
    const { createPendingAction, enqueueAction, withBaseRecord, sendDirectly } = this.#app
    const { MobileApiClient, MobileApiError } = this.#app
    const operation = kind === 'device-health' ? 'health sync' : 'save'
    const account = this.accounts[this.#accountName]
    const { user, token, subject } = account
    if (this.#running.has(operation) || !this.#mayWrite(kind)) return

    const value = this.#createValue(day, subject)
    const loadedData = this.#loadedData[this.#accountName]
    const action = withBaseRecord(
      loadedData.state as Parameters<typeof withBaseRecord>[0],
      createPendingAction(toActionKind(kind), buildBody(kind, value), user.id, user.role),
    )
    // The app doesn't accept a second report for a block whose report is still queued.
    if (kind === 'execution' && this.queue.some(queued => isWaitingForSameBlock(queued, action))) return
    const write: TypedWrite = {
      ...value,
      kind,
      account: this.#accountName,
      actionId: action.id,
      isConfirmedToUser: false,
    }
    this.writes.push(write)
    if (alwaysFails) this.connection.failingWriteKeys.add(action.idempotencyKey)

    const signIn = this.#signIn
    const isCurrent = () => this.#signIn === signIn && !this.#storage.isClosed && this.#mayWrite(kind)
    const enqueue = (attempts: number) => {
      const before = this.queue
      try {
        enqueueAction({ ...action, attempts })
        this.#releaseRemovedWrites(before)
        write.isConfirmedToUser = !this.#storage.isClosed
      } catch {
        // The app shows an error and keeps the input in the form, so the server doesn't need to have this
        // write.
      }
    }
    if (this.connection.state === 'is cut') {
      enqueue(0)
      return
    }

    this.#running.add(operation)
    try {
      const client = new MobileApiClient(ADDRESS, token)
      const response = await sendDirectly(client, action, async () => {
        if (!isCurrent()) throw new MobileApiError('Вход или согласие изменились', 401)
        const { endpoint, method, body, idempotencyKey } = action
        return client.request(endpoint, { method, body: JSON.stringify(body), idempotencyKey })
      })
      write.isConfirmedToUser = isCurrent()
      if (!this.#storage.isClosed) loadedData.applyRecords(getRecordOfResponse(kind, response))
    } catch (error) {
      const status = error instanceof MobileApiError ? error.statusCode : null
      if (isCurrent() && (status === null || status >= 500)) enqueue(1)
    } finally {
      this.#running.delete(operation)
    }
  }

  async #flush(healthDataOnly: boolean, storeAfter: number): Promise<void> {
    if (this.#running.has('flush') || this.connection.state === 'is cut') return
    const { flushSyncQueue, MobileApiClient } = this.#app
    const { user, token } = this.accounts[this.#accountName]
    const signIn = this.#signIn
    const loadedData = this.#loadedData[this.#accountName]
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
          loadedData.applyRecords({
            executionResults: answered.executionAcknowledgements.map(({ result }) => result),
            readinessHistory: answered.readinessEntries,
            coachDiaryEntries: answered.coachDiaryEntries,
          })
        },
      })
      const refusedIds = new Set(result.refusedWrites.map(({ id }) => id))
      for (const write of this.writes) if (refusedIds.has(write.actionId)) write.isRefused = true
    } catch {
      // If a flush could not store its result, it is repeated later.
    } finally {
      this.#running.delete('flush')
    }
  }

  /**
   * Saves a value on another device of the same user. Waits until this phone sends nothing, because the
   * server could not tell which of two simultaneous writes is newer.
   */
  async #writeElsewhere(kind: WriteKind, day: number): Promise<void> {
    const isIdle = () => this.#running.size === 0 && this.connection.isIdle
    for (let seconds = 0; seconds < 130 && !isIdle(); seconds += 1) await this.#wait(1)
    if (!isIdle() || !this.#mayWrite(kind)) return
    const { token, subject } = this.accounts[this.#accountName]
    const value = this.#createValue(day, subject)
    const body = JSON.stringify(buildBody(kind, value))
    const { endpoint } = this.#app.createPendingAction(toActionKind(kind), {}, null, null)
    const headers = { Authorization: `Bearer ${token}` }
    await this.#wait(1)
    await this.connection.fetchFromOtherDevice(
      new Request(ADDRESS + endpoint, { method: 'POST', headers, body }),
    )
    this.writes.push({ ...value, kind, account: this.#accountName, actionId: '', isConfirmedToUser: true })
    await this.#wait(1)
  }

  async #refresh(name: AccountName): Promise<void> {
    const headers = { Authorization: `Bearer ${this.accounts[name].token}` }
    await this.#loadedData[name].refresh(
      path => this.connection.fetchFromOtherDevice(new Request(ADDRESS + path, { headers })),
      this.days,
    )
  }

  #createValue(day: number, subject: Subject): TypedValue {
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
    // If the storage is full, the next flush removes the writes.
    this.#app.tryToStore(() => this.#app.saveQueue(kept))
    this.#releaseRemovedWrites(before, kept)
  }

  /** Writes that were removed from the queue, or replaced in it, don't need to reach the server anymore. */
  #releaseRemovedWrites(before: PendingSyncAction[], after = this.queue): void {
    const kept = new Set(after.map(({ id }) => id))
    const gone = new Set(before.map(({ id }) => id).filter(id => !kept.has(id)))
    for (const write of this.writes) if (gone.has(write.actionId)) write.isConfirmedToUser = false
  }

  /**
   * Checks that a write is sent with the login session of its author, with the author's consent, and under
   * its original idempotency key.
   */
  #checkRequest({ headers, body, method }: RequestInit): void {
    // Ignores requests that only load data. The app compares a queued write with the server's data before it
    // sends the write.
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
    const step = this.#running.size === 0 ? seconds : seconds > 60 ? 10 : 1
    for (let left = seconds; left > 0; left -= step) {
      await vi.advanceTimersByTimeAsync(Math.min(left, step) * SECOND)
      await this.connection.deliver()
      await runPendingCallbacks()
    }
  }
}

/** Imports the modules again, so that their variables are reset as after a restart. */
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

/**
 * The imported modules of the app. All schedules (random sequences of user actions and faults) share them
 * until a restart of the phone, because the import takes most of the time.
 */
let modules: Modules | null = null

function isWaitingForSameBlock(queued: PendingSyncAction, action: PendingSyncAction): boolean {
  const isWaiting = queued.kind === 'execution' && queued.status !== 'invalid'
  return isWaiting && queued.body['assignedBlockId'] === action.body['assignedBlockId']
}

function toActionKind(kind: WriteKind): SyncActionKind {
  return kind === 'coach-answer' ? 'coach-diary' : kind
}

/** Returns the record in the response to a write. */
function getRecordOfResponse(kind: WriteKind, response: unknown): Parameters<LoadedData['applyRecords']>[0] {
  const { entry, result } = response as { entry: never; result: never }
  if (kind === 'readiness') return { readinessHistory: [entry] }
  if (kind === 'execution') return { executionResults: [result] }
  return kind === 'device-health' ? {} : { coachDiaryEntries: [entry] }
}

/** Lets pending promise callbacks run. */
async function runPendingCallbacks(): Promise<void> {
  for (let turn = 0; turn < 3; turn += 1) await new Promise(resolve => setImmediate(resolve))
}
