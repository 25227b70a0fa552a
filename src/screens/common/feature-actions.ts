import type { MobileApp } from '../app/mobile-app'

/**
 * Base class for a feature whose actions are split into several classes. Its constructor sets `app` before
 * the fields of the subclass create these classes.
 */
export class FeatureActions {
  constructor(protected readonly app: MobileApp) {}
}
