import type { MobileApp } from '../../app/mobile-app'

export class CanteenActions {
  constructor(readonly app: MobileApp) {}
}
