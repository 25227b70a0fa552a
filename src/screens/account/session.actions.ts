import { MobileApiClient } from '../../api/client'
import { MobileApiError } from '../../api/request'
import { readRuntimeConfig } from '../../config'
import { clearDirectWatchRawCacheEntries } from '../../integrations/direct-watch/raw-cache'
import { createMobileConnectionState } from '../../lib/connection-status'
import { todayValue } from '../../lib/dates'
import { readString } from '../../lib/forms'
import { toFriendlyError } from '../../lib/friendly-error'
import { clearDirectWatchConfig } from '../../storage/direct-watch-config'
import { clearSession, loadSession, saveSelectedAthleteId, saveSession } from '../../storage/local-store'
import { clearNutritionRecipeCatalogCache } from '../../storage/nutrition/recipe-cache'
import { clearRestrictionAnswers } from '../../storage/nutrition/restriction-answers'
import { clearNutritionCoachDrafts } from '../../storage/nutrition/store-records'
import { deleteAllUnsavedFormInput } from '../../storage/nutrition/unsaved-forms'
import { clearNutritionWeekWorkspaces } from '../../storage/nutrition/week-workspaces'
import { loadSignedInUserId, readUser } from '../../storage/signed-in-user'
import { createEmptySnapshot } from '../../storage/snapshot'
import { clearSnapshot } from '../../storage/stored-snapshot'
import type { MobileSession } from '../../types/session'
import type { MobileApp } from '../app/mobile-app'
import { isOnline } from '../common/online'
import { type AppState, createViewState } from '../common/state'
import { clearNutritionInvitationTokenFromLocation } from './invitation-link'
import { getFirstScreen, loadUserState } from './user-state'

const SHORTEST_PASSWORD = 8

/** Answers that mean: this code opens nothing, or nothing any more. */
const INVITATION_REFUSALS: ReadonlySet<number | null> = new Set([400, 401, 404, 409, 410])

/**
 * The only road by which the signed-in user changes. Each of its three operations raises
 * `sessionGeneration`, so that whatever still runs for the former user is dropped when it ends.
 */
export class SessionActions {
  /** The code of an invitation whose acceptance got no answer: the account may be there. */
  private unansweredInvitation: string | null = null

  /** How far the page was scrolled when the sign-in came over it. */
  private coveredPlace = 0

  constructor(private readonly app: MobileApp) {}

  /** For a session that the server has ended. Nothing is left: whoever comes back finds everything as it was. */
  openSignIn(): void {
    this.coveredPlace = window.scrollY
    this.app.nutrition.storeTypedMenus()
    this.app.update({ error: null, isSignInOpen: true, message: null })
    this.app.scrollToScreenTop()
  }

  closeSignIn(patch: Partial<AppState> = {}): void {
    this.app.update({ error: null, ...patch, isSignInOpen: false })
    this.app.scrollToPlace(this.coveredPlace)
  }

  async handleLogin(form: HTMLFormElement): Promise<void> {
    const { app } = this
    // Exactly as typed: a blank can belong to a password.
    const typed = new FormData(form)
    // No password outlives its press: what is refused is typed anew.
    form.reset()
    const apiBaseUrl = this.chooseServer()
    app.update({
      busyWith: 'handleLogin',
      error: null,
      isBusy: true,
      message: null,
      session: { ...app.state.session, apiBaseUrl },
    })

    let session: MobileSession
    try {
      const client = new MobileApiClient(apiBaseUrl, null)
      const answer = await client.login(String(typed.get('email') ?? ''), String(typed.get('password') ?? ''))
      session = createSession(apiBaseUrl, answer)
      if (!session.user) throw new Error('The answer to the sign-in names no user')
    } catch (error) {
      app.update({ error: toFriendlyError(error), isBusy: false })
      return
    }

    const former = app.state.session.user
    if (former && former.id === session.user?.id) {
      await this.resume(session)
      return
    }
    if (former) await this.giveWay(former.id)
    if (!(await this.enter(session, 'Вход выполнен'))) return
    app.push.connectPush()
    app.deviceHealth.refreshWatchSourceResolution(app.state.selectedDayDate)
    app.deviceHealth.syncDeviceHealth(todayValue(), { trigger: 'app_visible' })
  }

  /** Makes an account for one of a canteen's staff and signs it in. */
  async handleNutritionInvitationAcceptance(form: HTMLFormElement): Promise<void> {
    const { app } = this
    if (app.state.session.user) {
      app.update({ error: 'Сначала выйдите из текущего аккаунта.' })
      return
    }
    if (!isOnline(app.state)) {
      const error = 'Для принятия приглашения нужно подключение к серверу.'
      app.update({ error, isBusy: false, message: null })
      return
    }

    const token = readString(form, 'invitationToken')
    const fullName = readString(form, 'fullName')
    const password = readString(form, 'password')
    app.setQuietly({ nutritionInvitationAcceptanceDraft: { fullName, token } })
    const mistake = findMistake(token, fullName, password, readString(form, 'passwordConfirmation'))
    form.reset()
    if (mistake) return app.refuse(mistake)

    const apiBaseUrl = this.chooseServer()
    const generation = app.sessionGeneration
    const isStillSignedOut = () => app.sessionGeneration === generation && !app.state.session.user
    app.update({ busyWith: 'handleNutritionInvitationAcceptance', error: null, isBusy: true, message: null })

    let session: MobileSession
    try {
      session = await acceptInvitation(apiBaseUrl, { fullName, password, token })
    } catch (error) {
      const isRepeated = this.unansweredInvitation === token
      if (isUnanswered(error)) this.unansweredInvitation = token
      const refusal = describeRefusal(error, isRepeated)
      if (isStillSignedOut()) app.update({ error: refusal, isBusy: false, message: null })
      return
    }
    if (!isStillSignedOut()) return
    clearNutritionInvitationTokenFromLocation()
    await this.enter(session, 'Аккаунт столовой создан. Вход выполнен.')
  }

  /**
   * Signs out here at once, so that closing the application undoes nothing. The push service and the server are told
   * while the sign-in page waits: the next user's sign-in must not be ended by the end of this one.
   */
  async handleLogout(preserveNutritionInvitation = false): Promise<void> {
    const { app } = this
    // The server has ended the session, and this is the way to the next: what is typed waits for its coach.
    const isExpired = app.state.connection.session === 'expired'
    const unsaved = app.describeUnsavedWork(isExpired && app.nutrition.storeTypedMenus())
    if (unsaved && !confirm(`${unsaved} При выходе это удалится с телефона. Выйти?`)) return
    if (!app.pageOwner.maySend()) return
    app.menstrualJournal.clear()
    const invitation = preserveNutritionInvitation ? app.state.nutritionInvitationAcceptanceDraft : null
    const userId = app.state.session.user?.id
    const client = app.connection.client()
    const generation = this.leaveFormerUser()
    app.nutrition.draftStore.cancelNutritionDraftPersistence()
    if (userId) clearNutritionRecipeCatalogCache(userId)
    if (userId && !isExpired) {
      clearNutritionCoachDrafts(userId)
      clearNutritionWeekWorkspaces(userId)
      clearRestrictionAnswers(userId)
      deleteAllUnsavedFormInput(userId)
    }
    const { apiBaseUrl } = readRuntimeConfig()
    const clearings = Promise.allSettled([clearSession(apiBaseUrl), this.clearDeviceData()])
    app.update({
      ...createStateOf(loadSession(apiBaseUrl)),
      busyWith: 'handleLogout',
      error: null,
      isBusy: true,
      message: 'Завершаем выход...',
      nutritionInvitationAcceptanceDraft: invitation,
    })

    const isCleared = (await clearings).every(({ status }) => status === 'fulfilled')
    await app.push.clearPushBeforeLogout()
    // A reloaded page in a browser holds no token, yet its cookie still opens the account, unless somebody has signed in
    // in another tab: then it opens theirs.
    const isOwnCookie = loadSignedInUserId() === null
    if (userId && (client.sessionToken || isOwnCookie)) await Promise.allSettled([client.logout()])
    if (app.sessionGeneration !== generation) return
    app.updateInBackground({
      error: isCleared
        ? null
        : 'Защищённое хранилище телефона не ответило. Чтобы стереть из него данные входа, войдите и выйдите ещё раз.',
      isBusy: false,
      message: 'Вы вышли из приложения',
    })
  }

  /** The same user with a new session. Answers to the former one are dropped, since its token is another. */
  private async resume(session: MobileSession): Promise<void> {
    const { app } = this
    try {
      await saveSession(session)
    } catch (error) {
      app.update({ error: toFriendlyError(error), isBusy: false })
      return
    }
    const connection = createMobileConnectionState(true)
    this.closeSignIn({ connection, isBusy: false, message: 'Вход выполнен', session })
    app.push.connectPush()
    await app.queue.tryFlushQueue({ silent: true })
    await app.refresh.refreshData(true)
  }

  /** Somebody else signs in where the server has ended a session: what its user has typed stays for them. */
  private async giveWay(userId: string): Promise<void> {
    const { app } = this
    app.menstrualJournal.clear()
    clearNutritionRecipeCatalogCache(userId)
    await app.push.clearPushBeforeLogout()
    app.setQuietly({ session: { ...app.state.session, sessionToken: null, user: null } })
  }

  /** The page's own setting comes first; the stored address serves a page that names no server. */
  private chooseServer(): string {
    return readRuntimeConfig().apiBaseUrl || this.app.state.session.apiBaseUrl.trim()
  }

  /** Resolves after the first read; false when the user did not get in, or has left again. */
  private async enter(session: MobileSession, message: string): Promise<boolean> {
    const { app } = this
    const generation = this.leaveFormerUser()
    // Before the user is in: should the page end on the way, nobody may start with the former one's watch. A protected
    // store that does not let go of its key keeps nobody out.
    await this.clearDeviceData().catch(() => {})
    try {
      await saveSession(session)
    } catch (error) {
      app.update({ error: toFriendlyError(error), isBusy: false })
      return false
    }
    const state = createStateOf(session)
    app.update({ ...state, message, selectedScreen: getFirstScreen(session.user, state.healthDataConsent) })
    await app.refresh.refreshData()
    return app.sessionGeneration === generation
  }

  /** From here on every result of the former user's work is dropped. */
  private leaveFormerUser(): number {
    const { app } = this
    app.sessionGeneration += 1
    app.nutrition.leaveFormerUser()
    return app.sessionGeneration
  }

  /** What belongs to a user and stands in no record of theirs. A protected store that fails stops nothing. */
  private async clearDeviceData(): Promise<void> {
    clearSnapshot()
    try {
      await clearDirectWatchConfig()
    } finally {
      clearDirectWatchRawCacheEntries()
      saveSelectedAthleteId(null)
      await this.app.consent.disableHealthDataBackgroundSync()
    }
  }
}

/** The state of a fresh sign-in, or of none: nothing that the former user read, opened or began is in it. */
function createStateOf(session: MobileSession) {
  const { user } = session
  return {
    ...createViewState(),
    ...loadUserState(user),
    accountDeletionRequest: null,
    aiReviewByDay: {},
    connection: createMobileConnectionState(user !== null),
    data: createEmptySnapshot(),
    isBusy: false,
    isReadingDevice: false,
    nutritionInvitationAcceptanceDraft: null,
    nutritionInvitationReceipt: null,
    selectedAthleteId: user?.athleteId ?? null,
    session,
  } satisfies Partial<AppState>
}

async function acceptInvitation(
  apiBaseUrl: string,
  invitation: Record<'fullName' | 'password' | 'token', string>,
): Promise<MobileSession> {
  const answer = await new MobileApiClient(apiBaseUrl, null).acceptNutritionCanteenInvitation(invitation)
  const session = createSession(apiBaseUrl, answer)
  if (session.user?.role === 'canteen' && session.sessionToken) return session
  throw new Error('Сервер не создал безопасную мобильную сессию столовой.')
}

function createSession(apiBaseUrl: string, answer: { sessionToken?: string; user: unknown }): MobileSession {
  return { apiBaseUrl, sessionToken: answer.sessionToken ?? null, user: readUser(answer.user) }
}

function findMistake(token: string, fullName: string, password: string, repetition: string): string | null {
  if (!token || !fullName) return 'Введите одноразовый код и имя сотрудника.'
  if (password.length < SHORTEST_PASSWORD) return 'Пароль должен содержать не менее 8 символов.'
  return password === repetition ? null : 'Пароли не совпадают.'
}

function isUnanswered(error: unknown): boolean {
  return error instanceof MobileApiError && (error.statusCode ?? 500) >= 500
}

/** `isRepeated`: a former try has got no answer, and may have used the code up. */
function describeRefusal(error: unknown, isRepeated: boolean): string {
  const isRefused = error instanceof MobileApiError && INVITATION_REFUSALS.has(error.statusCode)
  if (!isRefused) return toFriendlyError(error)
  return isRepeated
    ? 'Приглашение, вероятно, уже принято, а ответ не дошёл. Войдите с email, на который его создали, и паролем, который вы задали.'
    : 'Приглашение недействительно. Попросите тренера создать новый одноразовый код.'
}
