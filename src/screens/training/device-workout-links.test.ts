// @vitest-environment happy-dom
import { expect, it, test } from 'vitest'
import { blockOf, exerciseOf, linkOf, makeWorkout, planOf, sessionOf } from '../../../tests/records'
import { html, setMarkup } from '../../lib/markup'
import type { DeviceWorkout, DeviceWorkoutLink } from '../../types/device-health'
import type { AssignedSession } from '../../types/training'
import {
  getAthleteSessionDeviceWorkoutTargetBlocks,
  renderAthleteDeviceWorkoutLinkForBlock,
  renderAthleteSessionDeviceWorkoutLinkSelect,
  renderAthleteUnlinkedDeviceWorkouts,
} from './device-workout-links.view'

/**
 * These blocks are shared by the tests below. They cover the kinds that matter for links: ordinary
 * training, a plain instruction, an instruction that names an activity, and a block with a single
 * exercise.
 */
const warmUp = blockOf('warm-up')
const run = blockOf('run', { rowKind: 'workout' })
const advice = blockOf('advice', { rowKind: 'instruction' })
const walk = blockOf('walk', { rowKind: 'instruction', name: 'Поход' })
const squat = blockOf('squat', { exercises: [exerciseOf('back squat')] })

// Each row overrides fields of a session that has the warm-up and the squat. The last two rows
// keep these blocks, so their empty lists come from `deviceLinkMode` alone.
test.each<[string, Partial<AssignedSession>, string[]]>([
  ['all training blocks, without instructions', { blocks: [warmUp, advice, squat] }, ['warm-up', 'squat']],
  ['all training blocks, including a run', { blocks: [run, squat] }, ['run', 'squat']],
  [
    'an instruction that names a walk, and all training blocks',
    { blocks: [walk, advice, warmUp] },
    ['walk', 'warm-up'],
  ],
  ['no blocks if each block is linked separately', { deviceLinkMode: 'block' }, []],
  ['no blocks if the plan excludes links', { deviceLinkMode: 'none' }, []],
])('a workout that is linked to a session confirms %s', (_name, fields, blockIds) => {
  const blocks = getAthleteSessionDeviceWorkoutTargetBlocks(sessionOf([warmUp, squat], fields))
  expect(blocks.map(({ id }) => id)).toEqual(blockIds)
})

it('lets one workout be linked to both blocks of a session, a run and its cool-down', () => {
  const plan = planOf({ sessions: [sessionOf([run, blockOf('cool-down', { rowKind: 'recovery' })])] })
  const options = { isLocked: false, deviceWorkouts: [makeWorkout()], deviceWorkoutLinks: [] }
  // The first session may be undefined for the type checker, hence the guard in the next line. An
  // undefined or null select would turn into text without the expected hint and fail the test.
  const [crossCountry] = plan.day.sessions
  const select = crossCountry && renderAthleteSessionDeviceWorkoutLinkSelect(plan, crossCountry, options)
  expect(String(select)).toContain('2 строк плана')
})

it('gives the selects of a session and of its only linkable block different `data-keep` names', () => {
  // Only the walk can be linked here, so the select of the block and that of the session cover the
  // same block id. The target type in the `data-keep` name is what keeps them apart.
  const hike = sessionOf([advice, walk])
  const plan = planOf({ sessions: [hike] })
  const options = { isLocked: false, deviceWorkouts: [makeWorkout()], deviceWorkoutLinks: [] }
  setMarkup(
    document.body,
    html`${renderAthleteDeviceWorkoutLinkForBlock(plan, walk, options)}
      ${renderAthleteSessionDeviceWorkoutLinkSelect(plan, hike, options)}`,
  )
  const names = [...document.querySelectorAll<HTMLElement>('details')].map(({ dataset }) => dataset['keep'])
  expect(new Set(names).size).toBe(2)
})

const session = sessionOf([warmUp, squat])
const plan = planOf({ sessions: [session] })
const workouts = [
  makeWorkout({ id: 'workout' }),
  makeWorkout({ id: 'other', startTime: '2026-03-11T15:00:00Z' }),
]

/**
 * Replaces the page with the selects of the warm-up, the squat and the session, in this order,
 * followed by the list of unlinked workouts. The expected arrays below rely on this order.
 */
function render(links: DeviceWorkoutLink[], isLocked = false, deviceWorkouts = workouts): void {
  const options = { isLocked, deviceWorkouts, deviceWorkoutLinks: links }
  setMarkup(
    document.body,
    html`${[warmUp, squat].map(block => renderAthleteDeviceWorkoutLinkForBlock(plan, block, options))}
      ${renderAthleteSessionDeviceWorkoutLinkSelect(plan, session, options)}
      ${renderAthleteUnlinkedDeviceWorkouts(workouts, links)}`,
  )
}

/**
 * Returns the status text and the selected value of each select, in page order.
 */
const readStatuses = () =>
  [...document.querySelectorAll('.athlete-device-workout-link')].map(target => [
    target.querySelector('.chip')?.textContent,
    target.querySelector('select')?.value,
  ])

it('shows for each block and for the session if it is linked completely, partly or not at all', () => {
  const other = { ...linkOf('squat'), deviceWorkoutId: 'other' }
  const linked = ['привязано', 'workout']
  const none = ['не привязано', '']

  render([linkOf('warm-up')])
  // Only one of the two blocks is linked, so the session is linked partly.
  const partial = ['частично', 'partial']
  // The value `partial` stands for a state that isn't a workout, so the select doesn't claim one
  // for the whole session.
  expect(readStatuses()).toEqual([linked, none, partial])
  // The squat block has only one exercise. Its select shows the links of this exercise, not those of the block.
  render([linkOf('warm-up'), linkOf('squat')])
  expect(readStatuses()).toEqual([linked, none, linked])
  render([linkOf('squat', 'back squat')])
  // A link to the exercise fills the squat's select, but the session counts only links to whole
  // blocks and stays unlinked.
  expect(readStatuses()).toEqual([none, linked, none])
  render([linkOf('warm-up'), other])
  // Both blocks are linked, but to different workouts, so the session is linked partly. The squat
  // shows nothing, because its link belongs to the block. Each of the two workouts has a link, so
  // the list reports that none is left over.
  expect(readStatuses()).toEqual([linked, none, partial])
  expect(document.body.textContent).toContain('всё связано с планом')
})

const bothBlocks = [linkOf('warm-up'), linkOf('squat')]

// The columns are the number of hidden selects, the name, the links, the lock and the workouts
// offered. A block's select is hidden if the session's select already tells the same and the
// athlete has nothing else to choose, because the report is locked or there is only one workout.
// In the third row from the top, the lock hides both although two workouts exist. In the fourth,
// the squat has an extra link to `other`, so only the warm-up is hidden.
it.each<[number, string, DeviceWorkoutLink[], boolean, DeviceWorkout[]]>([
  [2, 'the only workout is linked to both', bothBlocks, false, workouts.slice(0, 1)],
  [0, 'one workout is linked to both, but another one can be linked', bothBlocks, false, workouts],
  [2, 'one workout is linked to both in a locked report', bothBlocks, true, workouts],
  [
    1,
    'an exercise is also linked to another workout',
    [...bothBlocks, { ...linkOf('squat', 'back squat'), deviceWorkoutId: 'other' }],
    true,
    workouts,
  ],
  [0, 'only one of them is linked', [linkOf('warm-up')], true, workouts],
  [0, 'none is linked, but can be', [], false, workouts],
  [2, 'none is linked in a locked report', [], true, workouts],
])('hides the selects of %i blocks if %s', (hiddenCount, _name, links, isLocked, deviceWorkouts) => {
  render(links, isLocked, deviceWorkouts)
  // Only selects of blocks can have this class, because the target of a session never sets
  // `isRepeated`.
  expect(document.querySelectorAll('.is-repeated')).toHaveLength(hiddenCount)
})
