import { PluginEvents } from './plugin-events'

/** The native link to a watch. */
export class DirectWatch extends PluginEvents {}
