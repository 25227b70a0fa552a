/*
 * Measures every screen in the table and returns the times. This code runs inside a browser page,
 * where its exports become the members of the global `bench` that the runner calls. Each entry of
 * the table prepares its own app on its first call, and all of them draw into one shared element.
 */
import { createCanteenRenderer } from './canteen'
import { createTeamRenderer } from './coach-review'
import { createMenuRenderer } from './menu'
import { renderNutritionWeek } from './nutrition-week'
import { createPlansRenderer } from './plans'
import { createRecipesRenderer } from './recipes'
import { createResultsRenderer } from './results'
import { createAppRenderer } from './shell'
import { type ScreenTime, timeRender } from './timing'

/** Functions that render a complete screen from the state. To measure another screen, add a line. */
const screens: Record<string, (root: HTMLElement) => void> = {
  shell: createAppRenderer('dashboard'),
  plans: createPlansRenderer('current'),
  'history of plans': createPlansRenderer('history'),
  'a catalog of 300 recipes': createRecipesRenderer(),
  'results of an athlete': createResultsRenderer('athlete'),
  'results for a coach': createResultsRenderer('coach'),
  'a team of 30': createTeamRenderer('dashboard'),
  'inbox of a team of 30': createTeamRenderer('inbox'),
  'review of a day': createTeamRenderer('results'),
  'a menu of 120 dishes': createMenuRenderer(),
  'a week of menus': renderNutritionWeek,
  'a kitchen with 45 orders': createCanteenRenderer(),
}

/**
 * The screens are measured one at a time, because each replaces the content of `root`. The first
 * render of a screen, which includes its preparation, happens before its measurement starts.
 */
export async function timeScreens(): Promise<ScreenTime[]> {
  const root = document.body.appendChild(document.createElement('div'))
  const times: ScreenTime[] = []
  for (const [name, render] of Object.entries(screens)) {
    times.push(await timeRender(name, root, () => render(root)))
  }
  return times
}

export { timeDemoScreens } from './demo-screens'
