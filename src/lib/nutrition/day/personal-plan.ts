import type { NutritionCanteen, NutritionMeal } from '../../../types/nutrition'
import { isRecord } from '../../guards'
import { formatCount } from '../../text'

const PERSONAL_ID_PREFIX = 'athlete-plan:'

/** Notices that older servers put before the coach's note, each with the text that the app shows instead. */
const LEGACY_NOTICES: readonly (readonly [notice: string, shown: string])[] = [
  [
    'План назначен тренером только спортсмену; в столовую ничего не отправлено. «Отправлено» здесь означает публикацию спортсмену. Подпись «Ожидает выдачи» относится к старому интерфейсу: выдача столовой и отметки приёма пищи для этого плана не используются. Меню и граммовки можно изменить на сайте KALDRIN в разделе «Питание».',
    'Личный план тренера. В столовую не отправлен.',
  ],
  [
    'Самостоятельные приёмы пищи из плана тренера. Эти блюда на кухню не отправлены; кухонные блюда и их выдача показаны отдельным заказом. Подпись «Ожидает выдачи» здесь относится к старому интерфейсу. Изменяйте единый план на сайте KALDRIN.',
    'Самостоятельные приёмы пищи. Блюда, переданные на кухню, показаны отдельно с их выдачей.',
  ],
  [
    'Здесь показаны самостоятельные приёмы пищи и новые блюда из обновления, которое кухня ещё не приняла. После принятия новые кухонные блюда появятся в действующем заказе с отметками выдачи. Эти карточки доступны только для просмотра. Изменяйте единый план на сайте KALDRIN.',
    'Самостоятельные приёмы пищи и новые блюда из обновления, которое кухня ещё не приняла. После принятия новые кухонные блюда появятся в заказе с отметками выдачи.',
  ],
  [
    'Личный план восстановлен тренером. Прежний заказ кухни отменён и не возобновлён. Повторная отправка на кухню выполняется отдельно на сайте KALDRIN. Эти карточки доступны только для просмотра; «Ожидает выдачи» относится к старому интерфейсу.',
    'Личный план восстановлен тренером. Прежний заказ кухни отменён; повторная отправка выполняется отдельно на сайте KALDRIN.',
  ],
]

/**
 * True for the ID of a personal plan: a menu that the coach has published for the athlete only, and that no
 * canteen cooks. The server lists personal plans as orders of a placeholder canteen. This is also true for
 * the ID of that canteen.
 */
export function isPersonalNutritionId(id: unknown): boolean {
  return typeof id === 'string' && id.startsWith(PERSONAL_ID_PREFIX)
}

/** Returns the canteens of a day or week, without the placeholder canteen of personal plans. */
export function listNutritionCanteens(
  facilities: readonly NutritionCanteen[] | null | undefined,
): NutritionCanteen[] {
  return (facilities ?? []).filter(({ id }) => !isPersonalNutritionId(id))
}

/** Replaces the notice of an older server at the beginning of a note. Returns all other notes unchanged. */
export function personalNutritionNote<Note extends string | null | undefined>(note: Note): Note | string {
  if (!note) return note
  const legacyNotice = LEGACY_NOTICES.find(([notice]) => note === notice || note.startsWith(`${notice}\n\n`))
  return legacyNotice ? legacyNotice[1] + note.slice(legacyNotice[0].length) : note
}

interface PublishedPersonalNutrition {
  menu: { meals: NutritionMeal[] }
}

export interface PersonalNutritionPlan {
  published: PublishedPersonalNutrition | null
  archivedAt: string | null
}

/** An athlete's personal plans for seven days, as the server returns them for the role of the user. */
export interface NutritionPlanWeek {
  athleteId: string
  startDate: string
  role: 'coach' | 'admin' | 'athlete'
  days: { date: string; plan: PersonalNutritionPlan | null }[]
}

/**
 * Parses the response of the server and leaves out invalid days. Returns null if the response is for another
 * athlete, week or role than requested.
 */
export function readNutritionPlanWeek(
  response: unknown,
  requested: { athleteId: string; startDate: string; role: string },
): NutritionPlanWeek | null {
  if (!isRecord(response) || !Array.isArray(response['days'])) return null
  const isRequested = Object.entries(requested).every(([field, value]) => response[field] === value)
  if (!isRequested) return null
  return { ...(response as unknown as NutritionPlanWeek), days: response['days'].filter(isReadableDay) }
}

function isReadableDay(day: unknown): boolean {
  if (!isRecord(day)) return false
  const plan = day['plan'] ?? null
  if (!isRecord(plan)) return plan === null
  const published = plan['published'] ?? null
  if (!isRecord(published)) return published === null
  return isRecord(published['menu']) && Array.isArray(published['menu']['meals'])
}

/** Returns the menu that the coach has published, or null if there is none or the plan was archived. */
export function publishedPersonalNutrition(
  plan: PersonalNutritionPlan | null | undefined,
): PublishedPersonalNutrition | null {
  return plan && !plan.archivedAt ? (plan.published ?? null) : null
}

/** For example "2 приёма" (2 meals). */
export function formatPersonalNutritionMealCount(count: number): string {
  return formatCount(count, 'приём', 'приёма', 'приёмов')
}
