import { toFriendlyError } from '../../../lib/friendly-error'
import type { MobileApp } from '../../app/mobile-app'
import { beginConfirmedWrite } from '../../common/confirmed-write'

export class PrescriptionChangeActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Tells the server that the athlete has read a change of the plan. This needs a connection and is never
   * queued, because the server accepts it only for the current version. Refreshes the data afterwards, even
   * if the server has refused.
   */
  async acknowledgePrescriptionChange(id: string): Promise<void> {
    const { app } = this
    const { data, isBusy, isOnline, session } = app.state
    const change = data.prescriptionChanges?.find(candidate => candidate.id === id)
    const isPossible = change?.isCurrent && !isBusy && !data.prescriptionChangesUnavailable
    if (!isPossible || session.user?.role !== 'athlete') return
    if (!isOnline) {
      app.update({ error: 'Для подтверждения актуальной версии нужен интернет.' })
      return
    }

    app.coachMessages.keepMessagePosition(id)
    const write = beginConfirmedWrite(app, 'acknowledgePrescriptionChange')
    const { api, isCurrent } = write.operation.owner
    try {
      await api.acknowledgePrescriptionChange(id)
    } catch (error) {
      if (isCurrent()) await app.refresh.refreshData(true)
      write.fail(toFriendlyError(error))
      return
    }
    if (!write.invalidateReads()) return
    // Marks the change as acknowledged before the refresh, which may fail. Otherwise the athlete would be
    // asked again.
    app.changeData(data => ({
      ...data,
      prescriptionChanges: (data.prescriptionChanges ?? []).map(item =>
        item.id === id ? { ...item, acknowledgedAt: new Date().toISOString() } : item,
      ),
    }))
    await app.refresh.refreshData(true)
    if (isCurrent()) {
      write.operation.end({}, { message: 'Ознакомление с этой версией задания подтверждено сервером.' })
    }
  }
}
