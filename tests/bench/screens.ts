import { drawTeam } from './coach-review'
import { drawKitchen } from './kitchen'
import { drawMenu } from './menu'
import { drawNutritionWeek } from './nutrition-week'
import { drawPlans } from './plans'
import { drawRecipes } from './recipes'
import { drawResults } from './results'
import { drawShell } from './shell'
import { type ScreenTime, timeRender } from './timing'

/** Each draws its screen in full, from the state to the page. A new screen joins with one line. */
const screens: Record<string, (root: HTMLElement) => void> = {
  shell: drawShell('dashboard'),
  plans: drawPlans('current'),
  'history of plans': drawPlans('history'),
  'a catalog of 300 recipes': drawRecipes(),
  'results of an athlete': drawResults('athlete'),
  'results for a coach': drawResults('coach'),
  'a team of 30': drawTeam('dashboard'),
  'inbox of a team of 30': drawTeam('inbox'),
  'review of a day': drawTeam('results'),
  'a menu of 120 dishes': drawMenu(),
  'a week of menus': drawNutritionWeek,
  'a kitchen with 45 orders': drawKitchen(),
}

export async function timeScreens(): Promise<ScreenTime[]> {
  const root = document.body.appendChild(document.createElement('div'))
  const times: ScreenTime[] = []
  for (const [name, draw] of Object.entries(screens)) {
    times.push(await timeRender(name, root, () => draw(root)))
  }
  return times
}

export { timeDemoScreens } from './demo-screens'
