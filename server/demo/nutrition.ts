/*
 * Fills the server with a week of nutrition data around today: canteen orders, daily targets, meal
 * progress, menus for an athlete at home and a weekly template. `saveMenusAndTargets` sets up the
 * canteen and the recipes, then walks through the athletes and days. An order and a target of the
 * same day are tied together by an id that both sides build from the login and the date. The day's
 * offset from today decides what is accepted, sent, published or still a draft.
 */
import { addDays } from '../../src/lib/dates'
import type { NutritionDailyTargetValues, NutritionOrderVersion } from '../../src/types/nutrition'
import type { ServerOrder, ServerOrderVersion } from '../records'
import type { Server } from '../server'
import { toTimestamp } from './calendar'
import { createMeals } from './menu'
import { CANTEEN_ID, type Character, DEMO_ATHLETES, type DemoAthlete } from './people'
import { saveRecipes } from './recipes'

/**
 * Offsets count days from today, so the data covers seven days, from four days ago to the day
 * after tomorrow.
 */
const FIRST_DAY_OFFSET = -4
const LAST_DAY_OFFSET = 2
/**
 * Used twice: `saveTarget` publishes targets up to this day, and `createVersion` links orders to
 * targets up to the same day. A shared limit keeps orders from pointing at drafts.
 */
const LAST_PUBLISHED_TARGET_OFFSET = 1
/** The logins of the athletes who eat at the canteen. The others eat at home. */
const CANTEEN_ATHLETES = ['artyom', 'magomed', 'alina', 'ilya', 'daria', 'stepan', 'kirill']

/**
 * The keys are logins, and an athlete without an entry has no restrictions. The nutrition test
 * expects an order with `fish_free`, so one canteen athlete must keep that code.
 */
const RESTRICTIONS: Partial<Record<string, { codes: string[]; notes: string[] }>> = {
  alina: { codes: ['lactose_free'], notes: ['Соус подавать отдельно'] },
  magomed: { codes: ['pork_free'], notes: [] },
  stepan: { codes: ['fish_free', 'shellfish_free'], notes: ['Аллергия на рыбу подтверждена врачом'] },
}

export function saveMenusAndTargets(server: Server): void {
  const { records, today } = server
  const timeZone = Intl.DateTimeFormat().resolvedOptions().timeZone
  records.save('canteen', { id: CANTEEN_ID, name: 'Столовая базы «Олимп»', timeZone })
  records.save('canteen-staff', { id: 'user-stolovaya', canteenId: CANTEEN_ID })
  saveRecipes(server)
  saveMenuTemplate(server)
  savePersonalPlans(server)
  for (const athlete of DEMO_ATHLETES) {
    if (!CANTEEN_ATHLETES.includes(athlete.login)) continue
    for (let offset = FIRST_DAY_OFFSET; offset <= LAST_DAY_OFFSET; offset += 1) {
      const date = addDays(today(), offset)
      saveOrder(server, athlete, offset, date)
      saveTarget(server, athlete, offset, date)
    }
  }
}

/** Creates menus for Vera, who eats at home. The coach has withdrawn the last one. */
function savePersonalPlans(server: Server): void {
  const vera = DEMO_ATHLETES.find(({ login }) => login === 'vera')
  if (!vera) return
  for (let offset = FIRST_DAY_OFFSET; offset <= LAST_DAY_OFFSET; offset += 1) {
    const serviceDate = addDays(server.today(), offset)
    const id = `athlete-plan:vera-${serviceDate}`
    // Stored like an accepted order with a single version, but under a separate record type and
    // with its own canteen id for home.
    server.records.save('athlete-plan', {
      id,
      athleteId: vera.id,
      canteenId: 'athlete-plan:home',
      serviceDate,
      currentVersion: 1,
      publishedVersion: 1,
      versions: [createVersion(vera, id, 1, 'accepted', offset, serviceDate)],
      archivedAt: offset === LAST_DAY_OFFSET ? toTimestamp(addDays(server.today(), -1), '18:00') : null,
    })
  }
}

/** Creates a menu template for a week, written by the head coach. */
function saveMenuTemplate({ records }: Server): void {
  // Uses a portion factor of 1 and no restrictions, because a template belongs to no athlete.
  // `createMeals` marks each dish as confirmed, so both marks are taken back here.
  const days = Array.from({ length: 7 }, (_, dayOffset) => {
    const meals = createMeals('template', dayOffset, 1, []).map(meal => ({
      ...meal,
      note: null,
      items: meal.items.map(item => ({ ...item, allergensConfirmed: false, recipeConfirmed: false })),
    }))
    return { dayOffset, menu: { meals } }
  })
  const id = 'template-olimp-1'
  const name = 'Обычная неделя сборов'
  records.save('nutrition-template', { id, authorId: 'user-trener', name, canteenId: CANTEEN_ID, days })
}

/**
 * Creates the order of a day. The canteen has accepted all orders up to today. The order for tomorrow is sent
 * but not accepted yet, and the next one is a draft.
 */
function saveOrder(server: Server, athlete: DemoAthlete, offset: number, serviceDate: string): void {
  const id = `order-${athlete.serviceNumber}-${serviceDate}`
  const status = offset <= 0 ? 'accepted' : offset === 1 ? 'sent' : 'draft'
  const version = createVersion(athlete, id, 1, status, offset, serviceDate)
  const order: ServerOrder = {
    id,
    athleteId: athlete.id,
    canteenId: CANTEEN_ID,
    serviceDate,
    currentVersion: 1,
    publishedVersion: status === 'accepted' ? 1 : null,
    versions: [version],
  }
  // For one athlete, adds a newer version of today's menu. The canteen can still accept it, because no meal has
  // been issued yet.
  const isChanged = offset === 0 && athlete.login === 'daria'
  // The new version goes first in the list, while `publishedVersion` stays at 1, the version
  // accepted earlier. Passing `offset + 1` picks another variant of each meal, so the two menus
  // differ. The result, 1, is still within the limit for linking a target.
  if (isChanged) {
    order.currentVersion = 2
    order.versions = [createVersion(athlete, id, 2, 'sent', offset + 1, serviceDate), version]
  }
  server.records.save('nutrition-order', order)
  // The changed order gets no meal progress, since an issued meal would contradict a version still
  // waiting for the canteen.
  if (status === 'accepted' && !isChanged) saveMealProgress(server, version, id, serviceDate)
}

/**
 * `dayNumber` selects the menu variant and also decides whether the version links to a target. It
 * can differ from the real offset of `serviceDate`, as in a changed order.
 */
function createVersion(
  { login, weightClass }: DemoAthlete,
  orderId: string,
  version: number,
  status: string,
  dayNumber: number,
  serviceDate: string,
): ServerOrderVersion {
  const { codes, notes } = RESTRICTIONS[login] ?? { codes: [], notes: [] }
  // Anything past a draft counts as confirmed by the head coach at 16:00 on the day before the
  // meals. The portion factor below grows with weight: 72 kg gives 0.55 + 0.45 = 1, and 96 kg
  // gives 1.15.
  const isConfirmed = status !== 'draft'
  return {
    id: `${orderId}-v${version}`,
    version,
    status,
    confirmations: {
      restrictionsConfirmed: isConfirmed,
      recipesConfirmed: isConfirmed,
      allergensConfirmed: isConfirmed,
      confirmedByCoachUserId: isConfirmed ? 'user-trener' : null,
      confirmedAt: isConfirmed ? toTimestamp(addDays(serviceDate, -1), '16:00') : null,
    },
    menu: { meals: createMeals(orderId, dayNumber, 0.55 + weightClass / 160, codes) },
    kitchenRestrictionCodes: codes,
    restrictionNotes: notes,
    dailyTargetVersionId:
      dayNumber <= LAST_PUBLISHED_TARGET_OFFSET ? `target-${login}-${serviceDate}-v1` : null,
  }
}

function saveMealProgress(
  { records, timestamp }: Server,
  { menu }: NutritionOrderVersion,
  orderId: string,
  serviceDate: string,
): void {
  for (const meal of menu.meals) {
    // Skips meals that are still ahead. At 14:00 today, breakfast and lunch have been issued, but
    // the snack and dinner have no record yet. On past days each meal gets one.
    if (toTimestamp(serviceDate, meal.serviceTime) > timestamp()) continue
    const intakeStatus = meal.kind === 'afternoon_snack' ? 'partial' : 'full'
    records.save('meal-progress', {
      id: `${orderId}:${meal.id}`,
      mealId: meal.id,
      issueStatus: 'issued',
      intakeStatus,
    })
  }
}

/**
 * Kilocalories per kilogram of the weight class. Characters that aren't listed get 42.
 */
const ENERGY_PER_KG: Partial<Record<Character, number>> = {
  'cutting weight': 36,
  eager: 46,
  'back from injury': 38,
}

function saveTarget({ records }: Server, athlete: DemoAthlete, offset: number, targetDate: string): void {
  // `createVersion` builds the same id with `-v1` at the end. Change the two together, or orders
  // lose their targets.
  const id = `target-${athlete.login}-${targetDate}`
  const isPublished = offset <= LAST_PUBLISHED_TARGET_OFFSET
  records.save('nutrition-target', {
    id,
    athleteId: athlete.id,
    targetDate,
    currentVersion: 1,
    publishedVersion: isPublished ? 1 : null,
    versions: [
      {
        id: `${id}-v1`,
        version: 1,
        status: isPublished ? 'published' : 'draft',
        dayContext: offset === 0 ? 'double_session' : offset === -2 ? 'rest_recovery' : 'single_session',
        values: createTargetValues(athlete, offset),
        referenceBodyMass: {
          valueKg: athlete.weightClass,
          observedDate: targetDate,
          source: 'coach_entered',
        },
        privateCoachNote: athlete.character === 'cutting weight' ? 'Согласовано с врачом команды.' : null,
      },
    ],
  })
}

function createTargetValues(
  { weightClass, character }: DemoAthlete,
  offset: number,
): NutritionDailyTargetValues {
  // Today has two sessions, so it gets 4 kcal more per kilogram. At 70 kg and the default of 42
  // that is 3220 kcal, rounded to 3200.
  const energyPerKg = (ENERGY_PER_KG[character] ?? 42) + (offset === 0 ? 4 : 0)
  const energyKcal = Math.round((weightClass * energyPerKg) / 50) * 50
  const proteinG = Math.round(weightClass * 1.9)
  const fatG = Math.round(weightClass * 1.1)
  // Carbohydrates fill the energy left after protein and fat, at 4, 4 and 9 kcal per gram. For
  // 3200 kcal with 133 g of protein and 77 g of fat, 1975 kcal remain, which gives 494 g.
  const carbohydrateG = Math.round((energyKcal - proteinG * 4 - fatG * 9) / 4)
  return { energyKcal, proteinG, carbohydrateG, fatG, fiberG: 30, sodiumMg: null }
}
