import { PluginEvents } from './plugin-events'

/** The health store of an iPhone. */
export class AppleHealth extends PluginEvents {}
