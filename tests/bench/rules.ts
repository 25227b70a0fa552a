import { escapeHtml } from '../../src/lib/markup'
import { chartLongDay, openLongWorkout } from './watch'

const LONG_NOTE = 'Схватки в партере, темп "соревновательный". '.repeat(50)

/** Rules that run often or over much data. A new one joins with one line. */
export const rules: Record<string, () => void> = {
  'escape a long note': () => escapeHtml(LONG_NOTE),
  'chart of 10,000 samples': chartLongDay,
  'two hours, a value a second': openLongWorkout,
}
