import { buildPageWhenStale } from '../../scripts/page.js'

/** Builds the page if its sources have changed. Vitest calls this one time, before it runs the browser tests. */
export default buildPageWhenStale
