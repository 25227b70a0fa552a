import { shellPlatform, shellPlugin } from './shell'

/** Whether this phone's health store is Apple Health. */
export function isAppleHealthRuntime(): boolean {
  return shellPlatform() === 'ios' || shellPlugin('AppleHealth') !== null
}
