import type { MobileApp } from '../app/mobile-app'

/**
 * Base class for the actions of a feature that has several classes. It sets `app` before the fields of the
 * subclass are initialized, which pass it on to the other classes.
 */
export class Door {
  constructor(protected readonly app: MobileApp) {}
}
