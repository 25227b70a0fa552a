import type { MobileApp } from '../../app/mobile-app'

export class TargetActions {
  constructor(readonly app: MobileApp) {}
}
