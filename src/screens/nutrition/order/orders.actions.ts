import type { MobileApp } from '../../app/mobile-app'

export class OrderActions {
  constructor(readonly app: MobileApp) {}
}
