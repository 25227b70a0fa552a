import type { MobileApp } from '../../app/mobile-app'

export class IntakeActions {
  constructor(readonly app: MobileApp) {}
}
