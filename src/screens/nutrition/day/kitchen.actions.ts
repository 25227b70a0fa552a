import type { MobileApp } from '../../app/mobile-app'

export class KitchenActions {
  constructor(readonly app: MobileApp) {}
}
