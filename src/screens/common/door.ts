import type { MobileApp } from '../app/mobile-app'

/** Of a theme with several classes: it knows the application before the first of them is made. */
export class Door {
  constructor(protected readonly app: MobileApp) {}
}
