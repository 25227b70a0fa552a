import { todayValue } from '../../lib/dates'
import { onEach } from '../../lib/hooks'
import type { MobileApp } from '../app/mobile-app'

export function bindDeviceHealthHooks(app: MobileApp, root: HTMLElement): void {
  onEach(root, 'data-device-health-sync', 'click', button =>
    app.deviceHealth.syncDeviceHealth(button.dataset['deviceHealthDate'] || todayValue(), {
      trigger: 'manual',
    }),
  )
  onEach<HTMLSelectElement>(root, 'data-device-workout-link', 'change', select =>
    app.workoutLinks.linkDeviceWorkoutToBlock(select),
  )
}
