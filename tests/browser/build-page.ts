import { buildPageWhenStale } from '../../scripts/page.js'

/** Once for a whole run, before the first browser opens. */
export default buildPageWhenStale
