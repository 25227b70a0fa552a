import type { MobileApp } from './mobile-app'

export class DiaryViewport {
  constructor(readonly app: MobileApp) {}

  startAthleteDiaryViewportLifecycle(): void {}
}
