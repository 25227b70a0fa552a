/*
 * Shows the coach which planned sessions have a workout from the athlete's device and offers a
 * select to link one. The panel first derives the link targets from the blocks of the plan, then
 * looks up the link group of each target by its block ids. Those pairs feed both the totals in the
 * summary and the rows below. Nothing is saved here: the markup carries data attributes and
 * controls for handlers to pick up.
 */
import { formatTimeRange, todayValue } from '../../lib/dates'
import {
  type DeviceWorkoutLinkGroup,
  type DeviceWorkoutLinkTarget,
  getCoachDeviceWorkoutLinkGroups,
  getDeviceWorkoutLinkGroupForBlocks,
} from '../../lib/device-health/workouts/device-workout-links'
import { formatDeviceWorkoutTitle } from '../../lib/device-health/workouts/device-workout-texts'
import { html, type Markup } from '../../lib/markup'
import type { DeviceWorkout } from '../../types/device-health'
import type { CoachDayData } from '../../types/training-day'
import { disableWhileBusy } from '../common/busy-controls'
import { renderDeviceWorkoutSelect } from '../device-health/workout-select.view'
import { renderDeviceWorkoutMetrics } from '../watch/workouts/parameter-panel.view'

/**
 * Pairs a session of the plan with the state of its links, so that a row needs no lookup of its
 * own.
 */
interface LinkTarget {
  target: DeviceWorkoutLinkTarget
  group: DeviceWorkoutLinkGroup
}

const NO_WORKOUTS =
  'Выбор станет активным после того, как спортсмен синхронизирует детальные тренировки часов или приложения здоровья за эту дату.'

/**
 * Renders the panel in which the coach links workouts from the athlete's watch to the training sessions of
 * the plan. A link confirms the load of the session. Until the coach opens the values of the day,
 * the class `is-more` hides a closed panel that needs no attention.
 */
export function renderCoachDeviceWorkoutPanel(
  { athleteId, blocks, date, deviceWorkoutLinks, deviceWorkouts }: CoachDayData,
  isBusy: boolean,
): Markup {
  // The group is looked up with all block ids of the target, because one session can consist of
  // several blocks and be linked only in part.
  const targets = getCoachDeviceWorkoutLinkGroups(blocks).map(target => ({
    target,
    group: getDeviceWorkoutLinkGroupForBlocks(deviceWorkoutLinks, target.assignedBlockIds),
  }))
  // Partly linked sessions don't count. With three targets, one linked fully and one in part, the
  // summary shows 1/3.
  const linkedCount = targets.filter(({ group }) => group.isFullyLinked).length
  const hasWorkouts = deviceWorkouts.length > 0
  // This looks from the side of the workouts, which the count above can't do. If two workouts
  // arrived for one session and one of them is linked, the count is 1/1, yet the other workout
  // still needs attention.
  const hasUnlinkedWorkout = deviceWorkouts.some(
    ({ id }) => !deviceWorkoutLinks.some(({ deviceWorkoutId }) => deviceWorkoutId === id),
  )
  // An unlinked workout needs attention, because the load of the day doesn't contain it. So does a past
  // session without a workout, because the workout should have arrived by now.
  const needsAttention = hasUnlinkedWorkout || (linkedCount < targets.length && date < todayValue())
  // Without workouts, the small caption is hidden visually, because the heading already says that
  // there are none. The refresh button stays available in both cases.
  return html`<details class="day-support muted ${!needsAttention && 'is-more'}" data-keep="workouts ${athleteId} ${date}">
    <summary>
      <span>
        <small class="${!hasWorkouts && 'visually-hidden'}">Данные тренировки с устройства</small>
        <h3>${hasWorkouts ? `${deviceWorkouts.length} тренировок пришло` : 'Нет тренировок устройства'}</h3>
      </span>
      <strong>${linkedCount}/${targets.length}</strong>
    </summary>
    <div>
      <button class="text-action" type="button" data-refresh ${disableWhileBusy(isBusy)}>Обновить</button>
      ${!hasWorkouts && html`<p>${NO_WORKOUTS}</p>`}
      <div class="rows">${targets.map(target => renderTarget(target, deviceWorkouts, isBusy))}</div>
    </div>
  </details>`
}

function renderTarget(
  { group, target: { assignedBlockIds, assignedPlanId, description, label } }: LinkTarget,
  workouts: readonly DeviceWorkout[],
  isBusy: boolean,
): Markup {
  const { linkedWorkout } = group
  const status = describeLinks(group, workouts.length > 0)
  // The select is locked while the day has no workouts to choose from. A workout that the group
  // already holds is still shown below it, since that depends on the group and not on the list.
  return html`<div class="device-workout-target">
    <div class="card-head">
      <strong>${label}</strong>
      <span class="chip ${status.tone}">${status.text}</span>
    </div>
    <p class="muted">${description}</p>
    ${renderDeviceWorkoutSelect({
      label: `Тренировка устройства · ${label}`,
      noneLabel: 'Выбрать тренировку устройства',
      assignedPlanId,
      assignedBlockIds,
      group,
      workouts,
      isBusy,
      isLocked: workouts.length === 0,
    })}
    ${linkedWorkout && renderLinkedWorkout(linkedWorkout)}
  </div>`
}

function renderLinkedWorkout(workout: DeviceWorkout): Markup {
  return html`<p><strong>${formatDeviceWorkoutTitle(workout)}</strong> <small>устройство · ${formatTimeRange(workout.startTime, workout.endTime)}</small></p>
    ${renderDeviceWorkoutMetrics(workout)}
    <button class="secondary-action" type="button" data-keep="workout ${workout.id}" data-coach-device-workout-detail="${workout.id}">Детали тренировки</button>`
}

/**
 * The order of the checks matters. Links are examined before the list of workouts, so an existing
 * link is reported even when the list is empty. Only a group without links is described by whether
 * there is anything to link.
 */
function describeLinks(group: DeviceWorkoutLinkGroup, hasWorkouts: boolean): { text: string; tone: string } {
  if (group.isFullyLinked) return { text: 'связано с устройством', tone: 'is-good' }
  if (group.links.length > 0) return { text: 'частично связано', tone: '' }
  return hasWorkouts ? { text: 'не связано', tone: '' } : { text: 'нет данных устройства', tone: 'is-none' }
}
