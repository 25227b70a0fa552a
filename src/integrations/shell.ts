export type ShellPlatform = 'android' | 'ios' | 'web'

interface ShellBridge {
  getPlatform?: () => unknown
  Plugins?: Record<string, unknown>
}

/** Returns the platform of the native app, or "web" in a browser. */
export function shellPlatform(): ShellPlatform {
  const platform = shellBridge()?.getPlatform?.()
  return platform === 'android' || platform === 'ios' ? platform : 'web'
}

/**
 * Returns a native plugin, or null if this build lacks it. Call this before each use, because a plugin can be
 * published after the app has loaded. The type `Plugin` is not checked, so validate all responses.
 */
export function shellPlugin<Plugin extends object>(name: string): Plugin | null {
  const plugin = shellBridge()?.Plugins?.[name]
  return plugin instanceof Object ? (plugin as Plugin) : null
}

function shellBridge(): ShellBridge | undefined {
  return (globalThis as { Capacitor?: ShellBridge }).Capacitor
}
