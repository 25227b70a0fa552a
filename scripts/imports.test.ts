/*
 * Checks the import rules on a small invented source tree. The files are passed as an object of
 * paths and texts, so nothing is read from the disk, and one call covers layers, server limits,
 * screens and cycles together.
 */
import { expect, test } from 'vitest'
import { checkImports } from './imports.js'

test('reports imports between the wrong folders and circular imports', () => {
  // Some imports are here because they must not be reported: `watch/menu.ts` may import the type
  // `MobileApp`, while `food/state.ts` may not import a type from `start-up`. The type import in
  // `session.ts` breaks the layers but forms no cycle. The import in `dates.ts` spans several
  // lines.
  const violations = checkImports({
    'src/types/session.ts': "import type { Dates } from '../lib/dates'",
    'src/lib/dates.ts': "import {\n  a,\n  b,\n} from './texts'",
    'src/lib/texts.ts': "export * from '../screens/plans'",
    'src/screens/plans.ts': "import { a } from '../lib/dates'\nimport '../../server/app'",
    'server/app.ts': "import type { Plans } from '../src/screens/plans'\nimport '../src/types/session'",
    'server/demo.ts': "const plans = await import('../src/screens/plans')",
    'src/main.ts': "import './screens/app/start-up'",
    'src/screens/app/start-up.ts': "import '../watch/day'",
    'src/screens/watch/day.ts': "import '../food/meals'",
    'src/screens/food/meals.ts': "import '../app/start-up'",
    'src/screens/food/menu.ts': "import '../watch/menu'",
    'src/screens/watch/menu.ts': "import type { MobileApp } from '../app/mobile-app'",
    'src/screens/app/mobile-app.ts': "import { Menu } from '../watch/menu'",
    'src/screens/food/state.ts': "import type { StartUp } from '../app/start-up'",
  })

  // The order counts: forbidden imports by file, then cycles of files, then cycles of screen
  // folders. The last cycle exists only between folders: `watch/day` imports from food and
  // `food/menu` from watch.
  expect(violations).toEqual([
    'src/types/session.ts must not import src/lib/dates.ts',
    'src/lib/texts.ts must not import src/screens/plans.ts',
    'src/screens/plans.ts must not import server/app.ts',
    'server/app.ts must not import src/screens/plans.ts',
    'server/demo.ts must not import src/screens/plans.ts',
    'src/screens/food/meals.ts must not import src/screens/app/start-up.ts',
    'src/screens/food/state.ts must not import src/screens/app/start-up.ts',
    'Imports run in a circle: src/lib/dates.ts -> src/lib/texts.ts -> src/screens/plans.ts -> src/lib/dates.ts',
    'Imports run in a circle: src/screens/app/start-up.ts -> src/screens/watch/day.ts -> src/screens/food/meals.ts -> src/screens/app/start-up.ts',
    'Imports run in a circle: src/screens/app -> src/screens/watch -> src/screens/food -> src/screens/app',
    'Imports run in a circle: src/screens/watch -> src/screens/food -> src/screens/watch',
  ])
})
