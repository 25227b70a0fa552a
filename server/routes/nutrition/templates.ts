/*
 * Saves weekly menus under the coach who wrote them and lists them for one canteen at a time. A
 * new template passes through the canteen lookup, the day checks and the text check before it is
 * stored. The author's id is kept in the record for filtering but is removed from both responses.
 */
import { Hono } from 'hono'
import { createId } from '../../../src/lib/ids'
import { containsUnsafeNutritionText } from '../../../src/lib/nutrition/safety/unsafe-text'
import { type AuthenticatedEnv, requireCoach } from '../../access'
import { Refusal } from '../../http-error'
import { type Input, readInput } from '../../input'
import { readTemplateMenu } from '../../nutrition/menu'
import type { ServerWeekTemplate } from '../../records'
import type { Server } from '../../server'

/**
 * Days are counted from 0, so 6 is the seventh day of the week.
 */
const MAX_DAY_OFFSET = 6

/**
 * Lets coaches save the menus of a week as a template and list their own templates. A template can't be
 * changed.
 */
export function nutritionTemplateRoutes({ records, respondIdempotently }: Server): Hono<AuthenticatedEnv> {
  const routes = new Hono<AuthenticatedEnv>()

  routes.get('/nutrition/weekly-templates', c => {
    const { id } = requireCoach(c)
    const canteenId = c.req.query('canteenId')
    // Both conditions must hold. Without `canteenId` in the query nothing matches, and the list is
    // empty.
    const templates = records
      .list('nutrition-template')
      .filter(template => template.authorId === id && template.canteenId === canteenId)
    return c.json({ templates: templates.map(withoutAuthor) })
  })

  routes.post('/nutrition/weekly-templates', async c => {
    const { id: authorId } = requireCoach(c)
    const input = await readInput(c)
    return respondIdempotently(c, () => {
      const canteenId = input.text('canteenId')
      if (!records.find('canteen', canteenId)) throw new Refusal(404, 'Canteen was not found')
      const name = input.text('name', 100).trim()
      const days = readDays(input)
      // The name and the menus are checked together, before anything is saved.
      if (containsUnsafeNutritionText([name, days])) {
        throw new Refusal(400, 'Заполните безопасное меню перед сохранением шаблона.')
      }
      const template = { id: createId('template'), authorId, name, canteenId, days }
      return { template: withoutAuthor(records.save('nutrition-template', template)) }
    })
  })

  return routes
}

function readDays(input: Input): ServerWeekTemplate['days'] {
  const days = input.inputList('days').map(day => ({
    dayOffset: day.integer('dayOffset', 0, MAX_DAY_OFFSET),
    menu: readTemplateMenu(day),
  }))
  // The set drops repeated offsets: 0, 3 and 3 leave two entries for three days, which gets a 400.
  // Together with the offset range this limits a template to seven days.
  const offsets = new Set(days.map(({ dayOffset }) => dayOffset))
  if (days.length === 0 || offsets.size < days.length) {
    throw new Refusal(400, 'days must hold at least one day, and none of them twice')
  }
  return days
}

function withoutAuthor({
  id,
  name,
  canteenId,
  days,
}: ServerWeekTemplate): Omit<ServerWeekTemplate, 'authorId'> {
  // Fields are copied by name, so a field added to the template reaches coaches only once it is
  // listed here.
  return { id, name, canteenId, days }
}
