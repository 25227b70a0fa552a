/*
 * Maps each nutrition action to one HTTP call and leaves transport, headers and errors to the
 * inherited connection. Reads use `request`, whose body may take as long as it needs, while
 * everything that posts uses `send`, which rejects after two minutes. The type arguments are
 * unchecked casts, so a caller has to validate a body before it stores or shows it. Nothing is
 * remembered between calls: expected versions and idempotency keys come from the caller, who has
 * to pass the same key again when repeating an action.
 */
import type {
  NutritionDailyTargetInput,
  NutritionDay,
  NutritionIntakeStatus,
  NutritionInvitationReceipt,
} from '../types/nutrition'
import type { MobileUser } from '../types/session'
import { path, withQuery } from './paths'
import { ServerConnection } from './request'

/** The server refuses a change if there is a newer version than the expected one. */
interface ExpectedVersion {
  /**
   * Belongs to the JSON body, beside the other fields of an input, and not to a header.
   */
  expectedVersion: number
}

/**
 * The arguments that publishing and cancelling share, in the order in which they are spread into
 * `transitionNutritionDailyTarget`. The first two are both strings, so the compiler doesn't notice
 * if a caller swaps them.
 */
type DailyTargetTransition = [
  targetId: string,
  versionId: string,
  input: ExpectedVersion,
  idempotencyKey: string,
]

/**
 * Here the version is a plain number, unlike in `DailyTargetTransition`.
 * `transitionNutritionRecipe` wraps it in an object before sending it.
 */
type RecipeTransition = [
  canteenId: string,
  recipeId: string,
  versionId: string,
  expectedVersion: number,
  idempotencyKey: string,
]

/**
 * The requests of `MobileApiClient` for nutrition. They have a file of their own because there are so many.
 */
export class NutritionOperations extends ServerConnection {
  /**
   * Without an athlete the key is left out of the query: ('d1', null) requests
   * `/nutrition/day?date=d1`. The result type allows `nutrition` to be missing or null, so callers
   * have to handle both.
   */
  loadNutritionDay(date: string, athleteId?: string | null) {
    return this.request<{ nutrition?: NutritionDay | null }>(withQuery('/nutrition/day', { date, athleteId }))
  }

  loadNutritionAthletePlanWeek({ startDate, athleteId }: { startDate: string; athleteId?: string | null }) {
    return this.request<{ nutritionPlanWeek: unknown }>(
      withQuery('/nutrition/athlete-plan/week', { startDate, athleteId }),
    )
  }

  // The coach's week

  loadNutritionWeek({
    athleteId,
    canteenId,
    startDate,
  }: Record<'athleteId' | 'canteenId' | 'startDate', string>) {
    // All three values are required by the type, but `withQuery` still drops an empty string. An
    // empty `canteenId` therefore sends no such key at all, instead of `canteenId=`.
    return this.request<{ nutritionWeek: unknown }>(
      withQuery('/nutrition/week', { athleteId, canteenId, startDate }),
    )
  }

  /**
   * `input` is serialized as it is, so fields whose value is undefined disappear from the JSON.
   * The key is passed separately and ends up in the headers.
   */
  saveNutritionWeek(input: object, idempotencyKey: string) {
    return this.send<{ nutritionWeek: unknown }>('POST', '/nutrition/week/drafts', input, { idempotencyKey })
  }

  listNutritionWeeklyTemplates(canteenId: string) {
    return this.request<{ templates: unknown }>(withQuery('/nutrition/weekly-templates', { canteenId }))
  }

  createNutritionWeeklyTemplate(input: object, idempotencyKey: string) {
    return this.send<{ template: unknown }>('POST', '/nutrition/weekly-templates', input, { idempotencyKey })
  }

  // Daily targets

  createNutritionDailyTarget(input: NutritionDailyTargetInput, idempotencyKey: string) {
    return this.send('POST', '/nutrition/daily-targets', input, { idempotencyKey })
  }

  /**
   * The type leaves out the athlete and the date, because a revision adds a version to a target
   * that `targetId` already identifies. This holds only at compile time: extra fields of a wider
   * object would still be sent.
   */
  reviseNutritionDailyTarget(
    targetId: string,
    input: Omit<NutritionDailyTargetInput, 'athleteId' | 'targetDate'> & ExpectedVersion,
    idempotencyKey: string,
  ) {
    return this.send('POST', path`/nutrition/daily-targets/${targetId}/versions`, input, { idempotencyKey })
  }

  publishNutritionDailyTarget(...target: DailyTargetTransition) {
    return this.transitionNutritionDailyTarget('publish', ...target)
  }

  cancelNutritionDailyTarget(...target: DailyTargetTransition) {
    return this.transitionNutritionDailyTarget('cancel', ...target)
  }

  /**
   * The action becomes the last segment of the path, so its two literals must match the routes of
   * the server. For example, ('publish', 't1', 'v2', { expectedVersion: 3 }, 'k1') posts
   * {"expectedVersion":3} to `/nutrition/daily-targets/t1/versions/v2/publish`.
   */
  transitionNutritionDailyTarget(
    action: 'publish' | 'cancel',
    ...[targetId, versionId, input, idempotencyKey]: DailyTargetTransition
  ) {
    return this.send(
      'POST',
      path`/nutrition/daily-targets/${targetId}/versions/${versionId}/${action}`,
      input,
      { idempotencyKey },
    )
  }

  // Recipes

  listNutritionRecipes(canteenId: string) {
    return this.request(path`/nutrition/canteens/${canteenId}/recipes`)
  }

  createNutritionRecipe(canteenId: string, draft: object, idempotencyKey: string) {
    return this.send('POST', path`/nutrition/canteens/${canteenId}/recipes`, draft, { idempotencyKey })
  }

  /**
   * The draft is nested beside the version here, whereas `createNutritionRecipe` sends the draft
   * itself as the body. Daily targets differ again: their version lies among the other fields.
   */
  reviseNutritionRecipe(
    canteenId: string,
    recipeId: string,
    expectedVersion: number,
    draft: object,
    idempotencyKey: string,
  ) {
    return this.send(
      'POST',
      path`/nutrition/canteens/${canteenId}/recipes/${recipeId}/versions`,
      { draft, expectedVersion },
      { idempotencyKey },
    )
  }

  verifyNutritionRecipe(...recipe: RecipeTransition) {
    return this.transitionNutritionRecipe('verify', ...recipe)
  }

  retireNutritionRecipe(...recipe: RecipeTransition) {
    return this.transitionNutritionRecipe('retire', ...recipe)
  }

  /**
   * Shared by `verifyNutritionRecipe` and `retireNutritionRecipe`. The three ids go into the path
   * and are encoded there, so an id such as 'a/b' stays one segment, `a%2Fb`. Only the version
   * goes into the body.
   */
  transitionNutritionRecipe(
    action: 'verify' | 'retire',
    ...[canteenId, recipeId, versionId, expectedVersion, idempotencyKey]: RecipeTransition
  ) {
    return this.send(
      'POST',
      path`/nutrition/canteens/${canteenId}/recipes/${recipeId}/versions/${versionId}/${action}`,
      { expectedVersion },
      { idempotencyKey },
    )
  }

  /** Calculates the nutrients of a portion on the server. Doesn't store anything. */
  calculateNutritionRecipePortion(
    canteenId: string,
    recipeId: string,
    versionId: string,
    portionGrams: number,
  ) {
    // Needs no idempotency key, because a repeated calculation changes nothing.
    return this.send<{ selection: unknown }>(
      'POST',
      path`/nutrition/canteens/${canteenId}/recipes/${recipeId}/versions/${versionId}/calculate-portion`,
      { portionGrams },
    )
  }

  // Canteens and their staff

  createNutritionCanteen(input: { name: string; timeZone: string }, idempotencyKey: string) {
    return this.send('POST', '/nutrition/canteens', input, { idempotencyKey })
  }

  createNutritionCanteenInvitation(
    canteenId: string,
    input: { email: string; expiresInHours: number },
    idempotencyKey: string,
  ) {
    return this.send<NutritionInvitationReceipt>(
      'POST',
      path`/nutrition/canteens/${canteenId}/invitations`,
      input,
      { idempotencyKey },
    )
  }

  /**
   * Returns a new session but doesn't switch to it: `sessionToken` of this connection is readonly.
   * Requests that should run as the new user need another connection, created with the returned
   * token.
   */
  acceptNutritionCanteenInvitation(input: Record<'fullName' | 'password' | 'token', string>) {
    return this.send<{ user: MobileUser; sessionToken: string }>(
      'POST',
      '/nutrition/invitations/accept',
      input,
    )
  }

  // Orders and meals

  createNutritionOrder(input: object, idempotencyKey: string) {
    return this.send('POST', '/nutrition/orders', input, { idempotencyKey })
  }

  reviseNutritionOrder(orderId: string, input: object, idempotencyKey: string) {
    return this.send('POST', path`/nutrition/orders/${orderId}/versions`, input, { idempotencyKey })
  }

  /**
   * The version is wrapped in an object because `send` accepts only objects as a body.
   */
  sendNutritionOrder(orderId: string, expectedVersion: number, idempotencyKey: string) {
    return this.send('POST', path`/nutrition/orders/${orderId}/send`, { expectedVersion }, { idempotencyKey })
  }

  acceptNutritionOrder(orderId: string, expectedVersion: number, idempotencyKey: string) {
    return this.send(
      'POST',
      path`/nutrition/orders/${orderId}/accept`,
      { expectedVersion },
      { idempotencyKey },
    )
  }

  /**
   * Sets no idempotency header, unlike the order calls above. The caller's id for the request
   * travels in the body as `clientRequestId`.
   */
  issueNutritionMeal(orderId: string, mealId: string, input: ExpectedVersion & { clientRequestId: string }) {
    return this.send('POST', path`/nutrition/orders/${orderId}/meals/${mealId}/issue`, input)
  }

  recordNutritionMealIntake(
    orderId: string,
    mealId: string,
    input: ExpectedVersion & { clientRequestId: string; status: NutritionIntakeStatus },
  ) {
    return this.send('POST', path`/nutrition/orders/${orderId}/meals/${mealId}/intake`, input)
  }
}
