// @vitest-environment happy-dom
import { expect, it, test } from 'vitest'
import { blockOf, exerciseOf, linkOf, makeWorkout, planOf, sessionOf } from '../../../tests/records'
import { html, setMarkup } from '../../lib/markup'
import type { DeviceWorkoutLink } from '../../types/device-health'
import type { AssignedSession } from '../../types/training'
import {
  getAthleteSessionDeviceWorkoutTargetBlocks,
  renderAthleteDeviceWorkoutLinkForBlock,
  renderAthleteSessionDeviceWorkoutLinkSelect,
  renderAthleteUnlinkedDeviceWorkouts,
} from './device-workout-links.view'

const warmUp = blockOf('warm-up')
const run = blockOf('run', { rowKind: 'workout' })
const advice = blockOf('advice', { rowKind: 'instruction' })
const walk = blockOf('walk', { rowKind: 'instruction', name: 'Поход' })
const squat = blockOf('squat', { exercises: [exerciseOf('back squat')] })

test.each<[string, Partial<AssignedSession>, string[]]>([
  ['all its training', { blocks: [warmUp, advice, squat] }, ['warm-up', 'squat']],
  ['all its training, a run included', { blocks: [run, squat] }, ['run', 'squat']],
  [
    'all its training beside the row that names the walk',
    { blocks: [walk, advice, warmUp] },
    ['walk', 'warm-up'],
  ],
  ['nothing when it is linked block by block', { deviceLinkMode: 'block' }, []],
  ['nothing when it is not to be linked', { deviceLinkMode: 'none' }, []],
])('a session is confirmed by %s', (_name, fields, blockIds) => {
  const blocks = getAthleteSessionDeviceWorkoutTargetBlocks(sessionOf([warmUp, squat], fields))
  expect(blocks.map(({ id }) => id)).toEqual(blockIds)
})

it('offers a run and its cool-down to one workout', () => {
  const plan = planOf({ sessions: [sessionOf([run, blockOf('cool-down', { rowKind: 'recovery' })])] })
  const options = { isLocked: false, deviceWorkouts: [makeWorkout()], deviceWorkoutLinks: [] }
  const [crossCountry] = plan.day.sessions
  const select = crossCountry && renderAthleteSessionDeviceWorkoutLinkSelect(plan, crossCountry, options)
  expect(String(select)).toContain('2 строк плана')
})

it('keeps the choice for a session apart from that for its only row that a watch records', () => {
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

function draw(links: DeviceWorkoutLink[]): void {
  const options = { isLocked: false, deviceWorkouts: workouts, deviceWorkoutLinks: links }
  setMarkup(
    document.body,
    html`${[warmUp, squat].map(block => renderAthleteDeviceWorkoutLinkForBlock(plan, block, options))}
      ${renderAthleteSessionDeviceWorkoutLinkSelect(plan, session, options)}
      ${renderAthleteUnlinkedDeviceWorkouts(workouts, links)}`,
  )
}

const read = () =>
  [...document.querySelectorAll('.athlete-device-workout-link')].map(target => [
    target.querySelector('.chip')?.textContent,
    target.querySelector('select')?.value,
  ])

it('shows what each part of the plan is tied to', () => {
  const other = { ...linkOf('squat'), deviceWorkoutId: 'other' }
  const linked = ['привязано', 'workout']
  const none = ['не привязано', '']

  draw([linkOf('warm-up')])
  // Both all and none of it can still be chosen.
  const partial = ['частично', 'partial']
  expect(read()).toEqual([linked, none, partial])
  // The squat is a block of one exercise, which has links of its own.
  draw([linkOf('warm-up'), linkOf('squat')])
  expect(read()).toEqual([linked, none, linked])
  draw([linkOf('squat', 'back squat')])
  expect(read()).toEqual([none, linked, none])
  draw([linkOf('warm-up'), other])
  expect(read()).toEqual([linked, none, partial])
  expect(document.body.textContent).toContain('всё связано с планом')
})
