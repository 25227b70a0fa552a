import type { NutritionOrder, NutritionOrderVersion } from '../../../types/nutrition'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { NutritionRecipeCatalog } from '../../../types/nutrition-recipe'
import { formatShortDate, todayValue } from '../../dates'
import { getCurrentNutritionOrderVersion } from '../day/day-rules'
import { getNutritionKitchenRestrictionLabel } from '../formats'
import { createNutritionCoachDraftFromOrder } from '../order/order-draft'
import { readNutritionOrderVersion, readNutritionRestrictions } from '../order/order-version'
import { listNewAllergens } from '../recipes/new-allergens'
import { isNutritionWeekDraftKey } from '../week/week'
import { addsNothingToNutritionMenu } from '../week/week-days'
import {
  type KnownRestrictions,
  listCodes,
  listMarksInForce,
  listMissingRestrictions,
  markRestrictions,
  nameAnswer,
  type RestrictionMark,
} from './known-restrictions'
import { getNutritionRestrictionWarnings, listNutritionMealWarnings } from './restriction-warnings'

/** A "yes" sends the menu. */
export interface SendingQuestion {
  text: string
  /** What a "yes" has said for good, as `nameAnswer` writes it. */
  answers: readonly string[]
}

/**
 * What a coach is asked before a saved menu leaves for the kitchen: whether it lacks anything that is known by now, on
 * whichever screen it was said, and in which version of a recipe. `typed` are the athlete's menus that stand on this phone
 * alone.
 */
export function listSendingQuestions(
  order: NutritionOrder,
  known: KnownRestrictions,
  typed: readonly NutritionCoachDraft[],
  catalog: NutritionRecipeCatalog | undefined,
): SendingQuestion[] {
  const { canteenId, serviceDate: day } = order
  const current = getCurrentNutritionOrderVersion(order)
  if (!current) return []
  const version = readNutritionOrderVersion(current)
  const isOfPlanner = (menu: NutritionCoachDraft): boolean =>
    isNutritionWeekDraftKey(menu.key) && menu.canteenId === canteenId && menu.serviceDate === day
  const saved = createNutritionCoachDraftFromOrder(order)
  // The answer to its save may have been lost.
  const planned = typed.filter(menu => isOfPlanner(menu) && !addsNothingToNutritionMenu(menu, saved))
  const others = typed.filter(menu => !isOfPlanner(menu))
  const ofSaved = known.marks.filter(({ versionId }) => versionId !== null)
  const marks = [...ofSaved, ...markRestrictions(others)]
  const missing = findMissing(version, listMarksInForce({ ...known, marks }, day))

  const isUnread = known.state === 'unread'
  const canEnd = (one: Missing): boolean => !isUnread && one.marks.every(mark => nameAnswer(mark, day))
  const toCheck = missing.filter(one => !canEnd(one))
  const news = listForbiddenNews(version, missing, catalog)
  const questions = [
    ...(planned.length > 0 ? [askOfPlanner(findMissing(version, markRestrictions(planned)))] : []),
    ...(isUnread || toCheck.length > 0 ? [askToSend(toCheck, isUnread, day)] : []),
    ...(news.length > 0 ? [askOfRecipes(news)] : []),
    ...missing.filter(canEnd).map(one => askForEnd(one, day)),
  ]
  return questions.map(({ answers = [], text }) => ({ answers, text: `${formatShortDate(day)}: ${text}` }))
}

/** A restriction that a menu lacks, where it stands instead, and the dishes that may break it. */
interface Missing {
  code: string
  dishes: string
  marks: readonly RestrictionMark[]
}

function findMissing(version: NutritionOrderVersion, marks: readonly RestrictionMark[]): Missing[] {
  return listMissingRestrictions(version, listCodes(marks)).map(code => ({
    code,
    dishes: listDishesAgainst(version, code),
    marks: marks.filter(mark => mark.code === code),
  }))
}

/** "«Треска», «Уха»" */
function listDishesAgainst({ menu }: NutritionOrderVersion, code: string): string {
  const dishes = menu.meals.flatMap(({ items }) => items)
  const found = dishes.filter(dish => listNutritionMealWarnings({ items: [dish] }, [code]).length > 0)
  return [...new Set(found.map(({ name }) => `«${name}»`))].join(', ')
}

/**
 * A restriction that no other menu has was written just now: the others were made without it, and a kitchen may have
 * accepted them already. Null when there is nothing to add.
 */
export function describeNewRestrictions(order: NutritionOrder, known: KnownRestrictions): string | null {
  const version = getCurrentNutritionOrderVersion(order)
  const inForce = listMarksInForce(known, order.serviceDate)
  const others = inForce.filter(
    ({ versionId }) => versionId !== null && !versionId.startsWith(`${order.id} `),
  )
  const codes = version ? readNutritionRestrictions(version.kitchenRestrictionCodes) : []
  const added = codes.filter(code => !others.some(mark => mark.code === code))
  const days = known.places
    .filter(({ canteenId, date }) => date !== order.serviceDate || canteenId !== order.canteenId)
    .map(({ date }) => date)
    .filter(date => date >= todayValue())
  if (added.length === 0 || days.length === 0 || known.state === 'unread') return null
  const dates = [...new Set(days)].sort().map(formatShortDate).join(', ')
  return `«${describe(added)}» отмечено только в нём: проверьте меню на ${dates}.`
}

type Question = Pick<SendingQuestion, 'text'> & Partial<SendingQuestion>

function askOfPlanner(added: readonly Missing[]): Question {
  const marked = added.length > 0 ? ` (отмечено: ${describe(added.map(({ code }) => code))})` : ''
  const text = `в «Неделе столовой» есть несохранённые правки этого дня${marked}. Отправить в столовую рацион без них?`
  return { text }
}

/** A "yes" may mean that nothing of it is in this menu: it says nothing about the next one. */
function askToSend(missing: readonly Missing[], isUnread: boolean, day: string): Question {
  const unread = isUnread && 'ограничения из других меню спортсмена проверить не удалось.'
  const codes = missing.map(({ code, marks }) => `«${describe([code])}» (${nameDay(marks, day)})`).join(', ')
  const lacks = codes && `У спортсмена отмечено ${codes}, в этом рационе — нет.`
  const dishes = [...new Set(missing.flatMap(one => one.dishes || []))].join(', ')
  const found = dishes && `В нём есть ${dishes}.`
  return { text: [unread, lacks, found, 'Всё равно отправить в столовую?'].filter(Boolean).join(' ') }
}

/** "«Салат» — рыба (новая версия рецептуры)" */
function listForbiddenNews(
  { kitchenRestrictionCodes, menu }: NutritionOrderVersion,
  missing: readonly Missing[],
  catalog: NutritionRecipeCatalog | undefined,
): string[] {
  const codes = [...kitchenRestrictionCodes, ...missing.map(({ code }) => code)]
  const dishes = menu.meals.flatMap(({ items }) => items)
  const news = dishes.flatMap(dish =>
    listNewAllergens(catalog, dish)
      .filter(allergen => getNutritionRestrictionWarnings(codes, allergen).length > 0)
      .map(allergen => `«${dish.name}» — ${allergen}`),
  )
  return [...new Set(news)]
}

function askOfRecipes(changed: readonly string[]): Question {
  return { text: `${changed.join('; ')}: спортсмену этого нельзя. Всё равно отправить в столовую?` }
}

/** One restriction at a time: an allergy must not end with a diet. */
function askForEnd({ code, dishes, marks }: Missing, day: string): Question {
  const isPast = marks.every(({ date }) => date < day)
  const place = `${isPast ? 'последний раз —' : 'отмечено'} ${nameDay(marks, day)}`
  const question = isPast
    ? 'Ограничение закончилось? «ОК» — закончилось'
    : 'Ограничение действует только в отмеченные дни? «ОК» — только в них'
  const found = dishes && `${dishes} и `
  return {
    answers: marks.flatMap(mark => nameAnswer(mark, day) ?? []),
    text: `в рационе ${found}не отмечено «${describe([code])}» (${place}). ${question}, отправить в столовую.`,
  }
}

/** Where a restriction stands: on the next day that has it, or on the last one. */
function nameDay(marks: readonly RestrictionMark[], day: string): string {
  const dates = marks.map(({ date }) => date).sort()
  return formatShortDate(dates.find(date => date >= day) ?? dates.at(-1))
}

function describe(codes: readonly string[]): string {
  return codes.map(getNutritionKitchenRestrictionLabel).join('; ')
}
