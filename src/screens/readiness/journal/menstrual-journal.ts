import type { MobileApiClient } from '../../../api/client'

export class MenstrualJournalController {
  mount(
    _host: HTMLElement | null,
    _owner: string | null,
    _athleteId: string | null,
    _client: MobileApiClient,
    _isOnline: boolean,
  ): void {}
  clear(): void {}
}
