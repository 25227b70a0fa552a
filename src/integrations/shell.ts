export type ShellPlatform = 'android' | 'ios' | 'web'

interface ShellBridge {
  getPlatform?: () => unknown
  Plugins?: Record<string, unknown>
}

/** The native shell that holds the page, or "web" in a plain browser. */
export function shellPlatform(): ShellPlatform {
  const platform = shellBridge()?.getPlatform?.()
  return platform === 'android' || platform === 'ios' ? platform : 'web'
}

/**
 * A native plugin by its name, or null where this build lacks it. It is looked up at each call, since the
 * shell may publish a plugin later than the page loads. `Plugin` says which operations the caller relies on;
 * what they answer is outside data.
 */
export function shellPlugin<Plugin extends object>(name: string): Plugin | null {
  const plugin = shellBridge()?.Plugins?.[name]
  return plugin instanceof Object ? (plugin as Plugin) : null
}

function shellBridge(): ShellBridge | undefined {
  return (globalThis as { Capacitor?: ShellBridge }).Capacitor
}
