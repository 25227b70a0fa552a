import { escapeHtml } from '../../src/lib/markup'
import { buildHeartRateChart, renderLongWorkout } from './watch'

const LONG_NOTE = 'Схватки в партере, темп "соревновательный". '.repeat(50)

/** Functions without a screen that run often or process much data. To measure another one, add a line. */
export const rules: Record<string, () => void> = {
  'escape a long note': () => escapeHtml(LONG_NOTE),
  'chart of 10,000 samples': buildHeartRateChart,
  'two hours, a value a second': renderLongWorkout,
}
