import { PluginEvents } from './plugin-events'

/** Tells which watch applications the phone has. */
export class WatchSourceDetector extends PluginEvents {}
