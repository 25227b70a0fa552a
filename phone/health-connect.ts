import { PluginEvents } from './plugin-events'

/** The health store of an Android phone. */
export class HealthConnect extends PluginEvents {}
