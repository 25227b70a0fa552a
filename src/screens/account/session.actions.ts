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
import { clearNutritionCoachDrafts } from '../../storage/nutrition/order-drafts'
import { clearNutritionRecipeCatalogCache } from '../../storage/nutrition/recipe-cache'
import { clearRestrictionAnswers } from '../../storage/nutrition/restriction-answers'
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

const MIN_PASSWORD_LENGTH = 8

/**
 * HTTP statuses with which the server rejects an invitation code that is unknown, expired or already used.
 */
const INVALID_INVITATION_STATUSES: ReadonlySet<number | null> = new Set([400, 401, 404, 409, 410])

/**
 * Signs users in and out. The signed-in user changes only here. Each change raises `sessionGeneration`:
 * operations of the former user that are still running compare it and discard their results.
 */
export class SessionActions {
  /**
   * The invitation code of a request that failed without a response or with a server error. The server may
   * have created the account.
   */
  private unconfirmedInvitationToken: string | null = null

  /** The scroll position before the sign-in screen was opened. */
  private scrollTopBeforeSignIn = 0

  constructor(private readonly app: MobileApp) {}

  /**
   * Shows the sign-in screen to a user whose login session the server has ended. Saves unsaved menus first.
   * Everything that is open stays in the state, so that the user can continue after signing in.
   */
  openSignIn(): void {
    this.scrollTopBeforeSignIn = window.scrollY
    this.app.nutrition.storeTypedMenus()
    this.app.update({ error: null, isSignInOpen: true, message: null })
    this.app.scrollToScreenTop()
  }

  closeSignIn(patch: Partial<AppState> = {}): void {
    this.app.update({ error: null, ...patch, isSignInOpen: false })
    this.app.scrollToPlace(this.scrollTopBeforeSignIn)
  }

  async handleLogin(form: HTMLFormElement): Promise<void> {
    const { app } = this
    // Doesn't trim the values, because a password may begin or end with a space.
    const formData = new FormData(form)
    // Clears the form before every attempt, so that the password doesn't stay in it. If the sign-in fails,
    // the user has to type it again.
    form.reset()
    const apiBaseUrl = this.getServerAddress()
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
      const response = await client.login(
        String(formData.get('email') ?? ''),
        String(formData.get('password') ?? ''),
      )
      session = createSession(apiBaseUrl, response)
      if (!session.user) throw new Error('The answer to the sign-in names no user')
    } catch (error) {
      app.update({ error: toFriendlyError(error), isBusy: false })
      return
    }

    const formerUser = app.state.session.user
    if (formerUser && formerUser.id === session.user?.id) {
      await this.continueWithNewSession(session)
      return
    }
    if (formerUser) await this.removeExpiredUser(formerUser.id)
    if (!(await this.startSession(session, 'Вход выполнен'))) return
    app.push.connectPush()
    app.deviceHealth.refreshWatchSourceResolution(app.state.selectedDayDate)
    app.deviceHealth.syncDeviceHealth(todayValue(), { trigger: 'app_visible' })
  }

  /** Creates the account of a canteen employee from an invitation code and signs the employee in. */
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
    const formError = getInvitationFormError(
      token,
      fullName,
      password,
      readString(form, 'passwordConfirmation'),
    )
    form.reset()
    if (formError) return app.refuse(formError)

    const apiBaseUrl = this.getServerAddress()
    const generation = app.sessionGeneration
    const isStillSignedOut = () => app.sessionGeneration === generation && !app.state.session.user
    app.update({ busyWith: 'handleNutritionInvitationAcceptance', error: null, isBusy: true, message: null })

    let session: MobileSession
    try {
      session = await acceptInvitation(apiBaseUrl, { fullName, password, token })
    } catch (error) {
      const isRepeated = this.unconfirmedInvitationToken === token
      if (isOutcomeUnknown(error)) this.unconfirmedInvitationToken = token
      const invitationError = describeInvitationError(error, isRepeated)
      if (isStillSignedOut()) app.update({ error: invitationError, isBusy: false, message: null })
      return
    }
    if (!isStillSignedOut()) return
    clearNutritionInvitationTokenFromLocation()
    await this.startSession(session, 'Аккаунт столовой создан. Вход выполнен.')
  }

  /**
   * Signs out and deletes the local data of the user. Asks first if unsaved input would be lost. Deletes the
   * stored login session before any request, so that the user stays signed out even if the app is closed.
   */
  async handleLogout(preserveNutritionInvitation = false): Promise<void> {
    const { app } = this
    // If the server has ended the session, unsaved menus stay in local storage for the coach's next sign-in.
    const isExpired = app.state.connection.session === 'expired'
    const unsaved = app.describeUnsavedWork(isExpired && app.nutrition.storeTypedMenus())
    if (unsaved && !confirm(`${unsaved} При выходе это удалится с телефона. Выйти?`)) return
    if (!app.pageOwner.checkSignedInOrReload()) return
    app.menstrualJournal.clear()
    const invitation = preserveNutritionInvitation ? app.state.nutritionInvitationAcceptanceDraft : null
    const { session } = app.state
    const userId = session.user?.id
    // Doesn't use `app.connection.client`, which refuses requests after the sign-out.
    const client = new MobileApiClient(session.apiBaseUrl, session.sessionToken)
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
    const deletions = Promise.allSettled([clearSession(apiBaseUrl), this.clearDeviceData()])
    app.update({
      ...createStateForSession(loadSession(apiBaseUrl)),
      busyWith: 'handleLogout',
      error: null,
      isBusy: true,
      message: 'Завершаем выход...',
      nutritionInvitationAcceptanceDraft: invitation,
    })

    // The sign-in button stays disabled until the logout request has ended. Otherwise this request could end
    // the session of the next user.
    const isDeleted = (await deletions).every(({ status }) => status === 'fulfilled')
    await app.push.clearPushBeforeLogout()
    // After a reload, a browser has no token, but its cookie can still end the session. If another tab has
    // signed in meanwhile, doesn't send the logout: the cookie would end the new session.
    const isCookieOfThisSession = loadSignedInUserId() === null
    if (userId && (client.sessionToken || isCookieOfThisSession)) await Promise.allSettled([client.logout()])
    if (app.sessionGeneration !== generation) return
    app.updateInBackground({
      error: isDeleted
        ? null
        : 'Защищённое хранилище телефона не ответило. Чтобы стереть из него данные входа, войдите и выйдите ещё раз.',
      isBusy: false,
      message: 'Вы вышли из приложения',
    })
  }

  /**
   * Continues with the new session of the same user and returns to the screen that was open. Responses to the
   * old session are discarded, because its token is different.
   */
  private async continueWithNewSession(session: MobileSession): Promise<void> {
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
    // Loads the recipes again, because the app may have deleted them when the server refused the old session.
    app.nutrition.menuRecipes.reloadForScreen()
    await app.queue.tryFlushQueue({ silent: true })
    await app.refresh.refreshData(true)
  }

  /**
   * Removes the former user from the state. Call this when another user signs in after the server has ended
   * the former user's session. Unsent input of the former user stays in local storage.
   */
  private async removeExpiredUser(userId: string): Promise<void> {
    const { app } = this
    app.menstrualJournal.clear()
    clearNutritionRecipeCatalogCache(userId)
    await app.push.clearPushBeforeLogout()
    app.setQuietly({ session: { ...app.state.session, sessionToken: null, user: null } })
  }

  /** Returns the server address from `mobile-config.js`, or the stored one if that file contains none. */
  private getServerAddress(): string {
    return readRuntimeConfig().apiBaseUrl || this.app.state.session.apiBaseUrl.trim()
  }

  /**
   * Saves the session, shows the user's first screen and loads the data. Returns false if the session could
   * not be saved, or if the user has changed before the end.
   */
  private async startSession(session: MobileSession, message: string): Promise<boolean> {
    const { app } = this
    const generation = this.leaveFormerUser()
    // Deletes the former user's data before saving the new session. Otherwise, if the app was closed in
    // between, the new user would start with the former user's watch. An error of the protected storage
    // doesn't prevent the sign-in.
    await this.clearDeviceData().catch(() => {})
    try {
      await saveSession(session)
    } catch (error) {
      app.update({ error: toFriendlyError(error), isBusy: false })
      return false
    }
    const state = createStateForSession(session)
    app.update({ ...state, message, selectedScreen: getFirstScreen(session.user, state.healthDataConsent) })
    await app.refresh.refreshData()
    return app.sessionGeneration === generation
  }

  /**
   * Makes all running operations of the former user discard their results. Returns the new
   * `sessionGeneration`.
   */
  private leaveFormerUser(): number {
    const { app } = this
    app.sessionGeneration += 1
    app.refresh.cancelRunningRefresh()
    app.nutrition.leaveFormerUser()
    return app.sessionGeneration
  }

  /**
   * Deletes local data that only the signed-in user may use: the snapshot, the linked watch with its cached
   * files, and the selected athlete. If the key of the watch can't be deleted, deletes the rest and then
   * throws.
   */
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

/**
 * Returns the initial state for a user who has just signed in, or for the sign-in screen. It contains nothing
 * that the former user has loaded, opened or typed.
 */
function createStateForSession(session: MobileSession) {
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
  const response = await new MobileApiClient(apiBaseUrl, null).acceptNutritionCanteenInvitation(invitation)
  const session = createSession(apiBaseUrl, response)
  if (session.user?.role === 'canteen' && session.sessionToken) return session
  throw new Error('Сервер не создал безопасную мобильную сессию столовой.')
}

function createSession(
  apiBaseUrl: string,
  response: { sessionToken?: string; user: unknown },
): MobileSession {
  return { apiBaseUrl, sessionToken: response.sessionToken ?? null, user: readUser(response.user) }
}

function getInvitationFormError(
  token: string,
  fullName: string,
  password: string,
  passwordConfirmation: string,
): string | null {
  if (!token || !fullName) return 'Введите одноразовый код и имя сотрудника.'
  if (password.length < MIN_PASSWORD_LENGTH) return 'Пароль должен содержать не менее 8 символов.'
  return password === passwordConfirmation ? null : 'Пароли не совпадают.'
}

function isOutcomeUnknown(error: unknown): boolean {
  return error instanceof MobileApiError && (error.statusCode ?? 500) >= 500
}

/**
 * Returns the error message for a failed invitation. `isRepeated` means that an earlier request with the same
 * code failed without a response or with a server error, and may have used up the code.
 */
function describeInvitationError(error: unknown, isRepeated: boolean): string {
  const isInvalidInvitation =
    error instanceof MobileApiError && INVALID_INVITATION_STATUSES.has(error.statusCode)
  if (!isInvalidInvitation) return toFriendlyError(error)
  return isRepeated
    ? 'Приглашение, вероятно, уже принято, а ответ не дошёл. Войдите с email, на который его создали, и паролем, который вы задали.'
    : 'Приглашение недействительно. Попросите тренера создать новый одноразовый код.'
}
