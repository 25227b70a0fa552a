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
import { canDiscardNutritionDraft } from '../week/week-days'
import {
  buildAnswerKey,
  type KnownRestrictions,
  listApplicableOccurrences,
  listMissingRestrictions,
  listOccurrencesInDrafts,
  listRestrictionCodes,
  type RestrictionOccurrence,
} from './known-restrictions'
import { getNutritionRestrictionWarnings, listNutritionMealWarnings } from './restriction-warnings'

/**
 * A question to the coach before a menu is sent to the canteen. The menu is sent only if the coach confirms.
 */
export interface SendingQuestion {
  text: string
  /**
   * What to store if the coach confirms, so that the question is not asked again: keys of `buildAnswerKey`.
   */
  answers: readonly string[]
}

/**
 * Returns the questions to the coach before a saved menu is sent to the canteen. They are about restrictions
 * that the menu lacks, unsaved changes in the week planner, and new allergens in its recipes. `unsavedMenus`
 * contains the athlete's unsaved menus.
 */
export function listSendingQuestions(
  order: NutritionOrder,
  known: KnownRestrictions,
  unsavedMenus: readonly NutritionCoachDraft[],
  catalog: NutritionRecipeCatalog | undefined,
): SendingQuestion[] {
  const { canteenId, serviceDate: day } = order
  const current = getCurrentNutritionOrderVersion(order)
  if (!current) return []
  const version = readNutritionOrderVersion(current)
  const isPlannerDraft = (menu: NutritionCoachDraft): boolean =>
    isNutritionWeekDraftKey(menu.key) && menu.canteenId === canteenId && menu.serviceDate === day
  const saved = createNutritionCoachDraftFromOrder(order)
  // Leaves out an unsaved menu that equals the saved one: it was saved, but the response was lost.
  const plannerDrafts = unsavedMenus.filter(
    menu => isPlannerDraft(menu) && !canDiscardNutritionDraft(menu, saved),
  )
  const others = unsavedMenus.filter(menu => !isPlannerDraft(menu))
  const savedOccurrences = known.marks.filter(({ versionId }) => versionId !== null)
  const marks = [...savedOccurrences, ...listOccurrencesInDrafts(others)]
  const missing = findMissingRestrictions(version, listApplicableOccurrences({ ...known, marks }, day))

  const isIncomplete = known.state === 'unread'
  const canBeOver = (restriction: MissingRestriction): boolean =>
    !isIncomplete && restriction.marks.every(mark => buildAnswerKey(mark, day))
  const otherMissing = missing.filter(restriction => !canBeOver(restriction))
  const newAllergens = listForbiddenNewAllergens(version, missing, catalog)
  const questions = [
    ...(plannerDrafts.length > 0
      ? [createPlannerQuestion(findMissingRestrictions(version, listOccurrencesInDrafts(plannerDrafts)))]
      : []),
    ...(isIncomplete || otherMissing.length > 0
      ? [createMissingRestrictionsQuestion(otherMissing, isIncomplete, day)]
      : []),
    ...(newAllergens.length > 0 ? [createNewAllergensQuestion(newAllergens)] : []),
    ...missing.filter(canBeOver).map(restriction => createEndQuestion(restriction, day)),
  ]
  return questions.map(({ answers = [], text }) => ({ answers, text: `${formatShortDate(day)}: ${text}` }))
}

/** A restriction that the menu lacks, although other menus have it. */
interface MissingRestriction {
  code: string
  /** The names of the dishes in the menu that may break the restriction. */
  dishes: string
  marks: readonly RestrictionOccurrence[]
}

function findMissingRestrictions(
  version: NutritionOrderVersion,
  marks: readonly RestrictionOccurrence[],
): MissingRestriction[] {
  return listMissingRestrictions(version, listRestrictionCodes(marks)).map(code => ({
    code,
    dishes: describeDishesAgainst(version, code),
    marks: marks.filter(mark => mark.code === code),
  }))
}

/** For example "«Треска», «Уха»" (cod, fish soup). */
function describeDishesAgainst({ menu }: NutritionOrderVersion, code: string): string {
  const dishes = menu.meals.flatMap(({ items }) => items)
  const found = dishes.filter(dish => listNutritionMealWarnings({ items: [dish] }, [code]).length > 0)
  return [...new Set(found.map(({ name }) => `«${name}»`))].join(', ')
}

/**
 * Returns a hint if the menu has a restriction that no other saved menu of the athlete has. The coach has to
 * check the menus for today and later, which were planned without it. Returns null if there are none, or if
 * some menus could not be loaded.
 */
export function describeNewRestrictions(order: NutritionOrder, known: KnownRestrictions): string | null {
  const version = getCurrentNutritionOrderVersion(order)
  const applicable = listApplicableOccurrences(known, order.serviceDate)
  const others = applicable.filter(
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
  return `«${describeCodes(added)}» отмечено только в нём: проверьте меню на ${dates}.`
}

type Question = Pick<SendingQuestion, 'text'> & Partial<SendingQuestion>

function createPlannerQuestion(added: readonly MissingRestriction[]): Question {
  const marked = added.length > 0 ? ` (отмечено: ${describeCodes(added.map(({ code }) => code))})` : ''
  const text = `в «Неделе столовой» есть несохранённые правки этого дня${marked}. Отправить в столовую рацион без них?`
  return { text }
}

/**
 * Asks about missing restrictions without storing the answer. The coach may confirm because this menu suits
 * the athlete anyway, which says nothing about the next menu.
 */
function createMissingRestrictionsQuestion(
  missing: readonly MissingRestriction[],
  isIncomplete: boolean,
  day: string,
): Question {
  const unread = isIncomplete && 'ограничения из других меню спортсмена проверить не удалось.'
  const codes = missing
    .map(({ code, marks }) => `«${describeCodes([code])}» (${formatOccurrenceDate(marks, day)})`)
    .join(', ')
  const lacks = codes && `У спортсмена отмечено ${codes}, в этом рационе — нет.`
  const dishes = [...new Set(missing.flatMap(restriction => restriction.dishes || []))].join(', ')
  const found = dishes && `В нём есть ${dishes}.`
  return { text: [unread, lacks, found, 'Всё равно отправить в столовую?'].filter(Boolean).join(' ') }
}

/**
 * Returns new allergens that the athlete must not eat, for example "«Салат» — рыба (новая версия рецептуры)"
 * (salad: fish, new version of the recipe).
 */
function listForbiddenNewAllergens(
  { kitchenRestrictionCodes, menu }: NutritionOrderVersion,
  missing: readonly MissingRestriction[],
  catalog: NutritionRecipeCatalog | undefined,
): string[] {
  const codes = [...kitchenRestrictionCodes, ...missing.map(({ code }) => code)]
  const dishes = menu.meals.flatMap(({ items }) => items)
  const newAllergens = dishes.flatMap(dish =>
    listNewAllergens(catalog, dish)
      .filter(allergen => getNutritionRestrictionWarnings(codes, allergen).length > 0)
      .map(allergen => `«${dish.name}» — ${allergen}`),
  )
  return [...new Set(newAllergens)]
}

function createNewAllergensQuestion(changed: readonly string[]): Question {
  return { text: `${changed.join('; ')}: спортсмену этого нельзя. Всё равно отправить в столовую?` }
}

/**
 * Asks whether a restriction has ended. Each restriction gets its own question, so that the coach doesn't end
 * an allergy together with a diet.
 */
function createEndQuestion({ code, dishes, marks }: MissingRestriction, day: string): Question {
  const isPast = marks.every(({ date }) => date < day)
  const place = `${isPast ? 'последний раз —' : 'отмечено'} ${formatOccurrenceDate(marks, day)}`
  const question = isPast
    ? 'Ограничение закончилось? «ОК» — закончилось'
    : 'Ограничение действует только в отмеченные дни? «ОК» — только в них'
  const found = dishes && `${dishes} и `
  return {
    answers: marks.flatMap(mark => buildAnswerKey(mark, day) ?? []),
    text: `в рационе ${found}не отмечено «${describeCodes([code])}» (${place}). ${question}, отправить в столовую.`,
  }
}

/** Returns the next date on which a menu has the restriction, or the last such date if there is no later one. */
function formatOccurrenceDate(marks: readonly RestrictionOccurrence[], day: string): string {
  const dates = marks.map(({ date }) => date).sort()
  return formatShortDate(dates.find(date => date >= day) ?? dates.at(-1))
}

function describeCodes(codes: readonly string[]): string {
  return codes.map(getNutritionKitchenRestrictionLabel).join('; ')
}
