import type { NutritionCanteen, NutritionMeal } from '../../../types/nutrition'
import { isRecord } from '../../guards'
import { formatCount } from '../../text'

const PERSONAL_ID_PREFIX = 'athlete-plan:'

/** What a server of an older wording puts before the coach's own words, and what is said instead. */
const LEGACY_NOTICES: readonly (readonly [left: string, shown: string])[] = [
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

/** A plan that a coach has published to the athlete alone, as it stands among orders and canteens. No kitchen cooks it. */
export function isPersonalNutritionId(id: unknown): boolean {
  return typeof id === 'string' && id.startsWith(PERSONAL_ID_PREFIX)
}

/** The kitchens of a day or a week: a menu that a coach has given to the athlete alone comes from none. */
export function listNutritionCanteens(
  facilities: readonly NutritionCanteen[] | null | undefined,
): NutritionCanteen[] {
  return (facilities ?? []).filter(({ id }) => !isPersonalNutritionId(id))
}

export function personalNutritionNote<Note extends string | null | undefined>(note: Note): Note | string {
  if (!note) return note
  const known = LEGACY_NOTICES.find(([left]) => note === left || note.startsWith(`${left}\n\n`))
  return known ? known[1] + note.slice(known[0].length) : note
}

interface PublishedPersonalNutrition {
  menu: { meals: NutritionMeal[] }
}

export interface PersonalNutritionPlan {
  published: PublishedPersonalNutrition | null
  archivedAt: string | null
}

/** The personal plans of seven days, for the role that asked. */
export interface NutritionPlanWeek {
  athleteId: string
  startDate: string
  role: 'coach' | 'admin' | 'athlete'
  days: { date: string; plan: PersonalNutritionPlan | null }[]
}

/** The server's answer, without the days that cannot be read; null when it is not the week that was asked for. */
export function readNutritionPlanWeek(
  answer: unknown,
  asked: { athleteId: string; startDate: string; role: string },
): NutritionPlanWeek | null {
  if (!isRecord(answer) || !Array.isArray(answer['days'])) return null
  const isAsked = Object.entries(asked).every(([field, value]) => answer[field] === value)
  if (!isAsked) return null
  return { ...(answer as unknown as NutritionPlanWeek), days: answer['days'].filter(isReadableDay) }
}

function isReadableDay(day: unknown): boolean {
  if (!isRecord(day)) return false
  const plan = day['plan'] ?? null
  if (!isRecord(plan)) return plan === null
  const published = plan['published'] ?? null
  if (!isRecord(published)) return published === null
  return isRecord(published['menu']) && Array.isArray(published['menu']['meals'])
}

export function publishedPersonalNutrition(
  plan: PersonalNutritionPlan | null | undefined,
): PublishedPersonalNutrition | null {
  return plan && !plan.archivedAt ? (plan.published ?? null) : null
}

/** "2 приёма" */
export function formatPersonalNutritionMealCount(count: number): string {
  return formatCount(count, 'приём', 'приёма', 'приёмов')
}
