import { toFriendlyError } from '../../../lib/friendly-error'
import type { MobileApp } from '../../app/mobile-app'
import { beginConfirmedWrite } from '../../common/confirmed-write'

export class PrescriptionChangeActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Only the version that is current on the server can be acknowledged, so this never waits in the queue, and
   * the feed is read again however it ends.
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

    app.coachMessages.keepPlace(id)
    const write = beginConfirmedWrite(app, 'acknowledgePrescriptionChange')
    const { api, isCurrent } = write.operation.owner
    try {
      await api.acknowledgePrescriptionChange(id)
    } catch (error) {
      if (isCurrent()) await app.refresh.refreshData(true)
      write.fail(toFriendlyError(error))
      return
    }
    if (!write.outdateReads()) return
    // The read may fail, and the same question would be asked again.
    app.changeData(data => ({
      ...data,
      prescriptionChanges: (data.prescriptionChanges ?? []).map(known =>
        known.id === id ? { ...known, acknowledgedAt: new Date().toISOString() } : known,
      ),
    }))
    await app.refresh.refreshData(true)
    if (isCurrent()) {
      write.operation.end({}, { message: 'Ознакомление с этой версией задания подтверждено сервером.' })
    }
  }
}
